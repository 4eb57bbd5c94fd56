/** An amount of money with its cents, where the currency stands beside it or is the marketplace's own. */
export const formatAmount = (amount: number) => amount.toLocaleString(undefined, { minimumFractionDigits: 2 })
