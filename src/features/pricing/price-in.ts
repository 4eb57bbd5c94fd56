/** With the currency's code, since prices of several currencies stand side by side here; cents only where there are some. */
export function priceIn(currency: string, amount: number): string {
  const minimumFractionDigits = Number.isInteger(amount) ? 0 : 2
  return `${currency} ${amount.toLocaleString(undefined, { minimumFractionDigits, maximumFractionDigits: 2 })}`
}
