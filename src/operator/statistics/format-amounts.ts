import { formatAmount } from '@/foundation/money/format-amount'
import { formatMoney } from '@/foundation/money/money'

/** An amount with its cents and no currency: that stands beside it or goes without saying. */
export const formatPlainAmount = (amount: number) =>
  amount.toLocaleString(undefined, { minimumFractionDigits: 2 })

/** Totals of several currencies: the first for a counter's figure, and the `others` for the line under it. */
export function formatTotals(totals: { currency: string; amount: number }[], decimals = 0) {
  // Codes, because several currencies share a symbol.
  const [first = '0', ...rest] = totals.map(({ currency, amount }) =>
    totals.length > 1
      ? formatMoney(amount, { code: currency, symbol: currency }, { decimals })
      : formatAmount(amount, currency, decimals),
  )
  return { first, others: rest.map((total) => `+ ${total}`).join(' ') || undefined }
}
