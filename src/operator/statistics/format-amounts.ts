import { getCurrencySymbol } from '@/foundation/money/currencies'
import { DEFAULT_CURRENCY, formatMoney } from '@/foundation/money/money'

/** An amount in the currency of the store that it belongs to. */
export const formatAmount = (amount: number, code: string | null, decimals = 2) =>
  formatMoney(amount, code ? { code, symbol: getCurrencySymbol(code) } : DEFAULT_CURRENCY, { decimals })

/** An amount with its cents and no currency: that stands beside it or goes without saying. */
export const formatPlainAmount = (amount: number) =>
  amount.toLocaleString(undefined, { minimumFractionDigits: 2 })

/** Totals of several currencies: the first for a counter's figure, and the `others` for the line under it. */
export function formatTotals(totals: { currency: string; amount: number }[]) {
  // Codes, because several currencies share a symbol.
  const [first = '0', ...rest] = totals.map(({ currency, amount }) =>
    totals.length > 1
      ? formatMoney(amount, { code: currency, symbol: currency }, { decimals: 0 })
      : formatAmount(amount, currency, 0),
  )
  return { first, others: rest.map((total) => `+ ${total}`).join(' ') || undefined }
}
