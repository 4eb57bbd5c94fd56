/** The storefront sells in Kenyan shillings, written in the viewer's number format. */
export const formatKes = (amount: number) => `KES ${amount.toLocaleString()}`
