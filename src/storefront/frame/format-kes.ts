/** The storefront sells in Kenyan shillings, written in the viewer's number format; cents only where there are some. */
export function formatKes(amount: number): string {
  const minimumFractionDigits = Number.isInteger(amount) ? 0 : 2
  return `KES ${amount.toLocaleString(undefined, { minimumFractionDigits, maximumFractionDigits: 2 })}`
}
