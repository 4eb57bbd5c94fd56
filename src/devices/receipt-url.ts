/** The page where whoever holds the receipt sees the sale. */
export const getReceiptUrl = (saleId: string) => `${location.origin}/transaction-lookup/${saleId}`
