import { inPlainDigits } from '@/ui/plain-digits'

/**
 * Reads an amount as people type or paste it ("1,234.5", "$ 12", "12,50") into a number with at most `digits`
 * decimals. Null for what is no amount or is finer than the currency: nothing is rounded behind anyone's back.
 */
export function parseMoney(text: string, digits: number): number | null {
  const bare = inPlainDigits(text)
    .replace(/^\s*([A-Z]{3}|[KTU][Ss]h)\b|\b[A-Z]{3}\s*$|\p{Sc}/gu, '')
    // Blanks part thousands, or two numbers.
    .replace(/(\d)['’\s](?=\d{3}(?!\d))/g, '$1')
    .replace(/\s+$|(^|\D)\s+/g, '$1')
    .replace(/^[−–]/, '-')
  const parts = /^(-?)([\d.,]*\d[\d.,]*)$/.exec(bare)
  if (!parts) return null
  const [, sign = '', amount = ''] = parts
  const point = decimalPoint(amount, digits)
  const whole = point < 0 ? amount : amount.slice(0, point)
  const fraction = point < 0 ? '' : amount.slice(point + 1)
  // A lakh is written 1,00,000.
  const isWhole = /^\d*$|^\d{1,3}([.,])\d{3}(\1\d{3})*$|^\d\d?(,\d\d)+,\d{3}$/.test(whole)
  if (!isWhole || !/^\d*$/.test(fraction)) return null
  if (fraction.length > digits) return null
  const value = Number(`${whole.replace(/[.,]/g, '') || '0'}.${fraction || '0'}`)
  return sign && value !== 0 ? -value : value
}

/** Whether this browser writes 1.5 as "1,5". To its user "12,500" is twelve and a half: dinars have three decimals. */
export const isCommaDecimal = (1.5).toLocaleString().includes(',')

/**
 * Where the decimals begin, or -1: a sign that comes twice parts thousands, and so does a lone comma before three digits,
 * unless this browser begins decimals with it. So does either sign where there are no decimals, as in a count of "1.250".
 */
function decimalPoint(amount: string, digits: number): number {
  const last = Math.max(amount.lastIndexOf('.'), amount.lastIndexOf(','))
  const sign = amount[last]
  if (sign === undefined || amount.indexOf(sign) !== last) return -1
  const isLone = !/[.,]/.test(amount.slice(0, last))
  const maySeparateThousands = isLone && (digits === 0 || (sign === ',' && !isCommaDecimal))
  return maySeparateThousands && /^[1-9]\d{0,2}[.,]\d{3}$/.test(amount) ? -1 : last
}

/**
 * How to write a typed amount that can't be read. Undefined for one that can, and for none. `finer` says what to do about one
 * with more decimals.
 */
export function unreadAmount(text: string, digits: number, finer = ''): string | undefined {
  if (!text.trim() || parseMoney(text, digits) !== null) return undefined
  // "1.250" may be meant as 1250.
  const isTooFine = digits > 0 && parseMoney(text, Infinity) !== null && parseMoney(text, 0) === null
  return isTooFine
    ? `Write “${text.trim()}” with at most ${digits} decimals. ${finer}`.trim()
    : `Write “${text.trim()}” as a plain number, such as 1250 or 12.50`
}

/** An amount as the text that a `MoneyInput` starts from. */
export function moneyText(amount: number | null | undefined, digits: number): string {
  if (amount === null || amount === undefined || !Number.isFinite(amount)) return ''
  // Shifting the point in the text, not by a sum, keeps 1.005 from becoming 1.00.
  const units = Math.round(Number(`${Math.abs(amount)}e${digits}`))
  if (!Number.isSafeInteger(units)) return amount.toFixed(digits)
  const text = Number(`${units}e-${digits}`).toFixed(digits)
  return amount < 0 && units !== 0 ? `-${text}` : text
}

/** Goods sold by weight have finer prices, per gram or 10 g. From 1 on, "1.250" may be 1250. */
export const priceDigits = (text: string) => (/^\s*0*[.,]\d/.test(inPlainDigits(text)) ? 6 : 2)

/** The price or cost of one piece as the text that a `MoneyInput` starts from. */
export const priceText = (price: number | null | undefined) =>
  moneyText(
    price,
    price && price < 1 ? Math.max(2, /\.(\d*?)0*$/.exec(price.toFixed(6))?.[1]?.length ?? 0) : 2,
  )

export const parsePrice = (text: string) => parseMoney(text, priceDigits(text))
