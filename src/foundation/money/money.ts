export interface CurrencyDescriptor {
  code: string
  symbol: string
}

export interface MoneyOptions {
  decimals?: number
  showCode?: boolean
  symbolPosition?: 'before' | 'after'
}

export const DEFAULT_CURRENCY: CurrencyDescriptor = { code: 'USD', symbol: '$' }

/** Words need a space before the number, signs do not. */
export function symbolNeedsSpace(symbol: string): boolean {
  return symbol.length > 1 && /[A-Za-z]/.test(symbol)
}

const formats = new Map<number, Intl.NumberFormat>()

function formatNumber(value: number, decimals: number): string {
  let format = formats.get(decimals)
  if (!format) {
    format = new Intl.NumberFormat(undefined, {
      minimumFractionDigits: decimals,
      maximumFractionDigits: decimals,
    })
    formats.set(decimals, format)
  }
  return format.format(value)
}

/** Formats an amount. A non-finite value shows as 0. */
export function formatMoney(
  amount: unknown,
  currency: CurrencyDescriptor,
  { decimals = 2, showCode = false, symbolPosition }: MoneyOptions = {},
): string {
  const value = typeof amount === 'number' && Number.isFinite(amount) ? amount : 0
  const number = formatNumber(Math.abs(value), decimals)
  const symbol = currency.symbol || currency.code
  const gap = symbolNeedsSpace(symbol) ? ' ' : ''
  const text = symbolPosition === 'after' ? number + gap + symbol : symbol + gap + number
  return `${value < 0 ? '-' : ''}${text}${showCode ? ` ${currency.code}` : ''}`
}

/** Rounds half a cent up, even where the float is just below it: the backend rounds exact decimals. */
export function roundToCents(value: number): number {
  return Math.round(Number((value * 100).toPrecision(15))) / 100
}
