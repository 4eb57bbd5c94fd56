import { roundToCents } from '@/foundation/money/money'

/** A sum of prices with its tax, at a rate in percent. For display: the backend works out what is stored in the same way. */
export function taxedTotals(sum: number, rate: number, isTaxIncluded: boolean) {
  const tax = roundToCents((sum * rate) / (isTaxIncluded ? 100 + rate : 100))
  return isTaxIncluded
    ? { subtotal: roundToCents(sum - tax), tax, total: sum }
    : { subtotal: sum, tax, total: roundToCents(sum + tax) }
}
