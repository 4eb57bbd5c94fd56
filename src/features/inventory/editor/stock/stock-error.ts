const SCANNED = 'The stock looks like a barcode. Enter how many there are.'

/** Whoever deletes a barcode that was scanned here doesn't mean that all is gone. */
export const STOCK_MISSING = 'The stock is missing. Enter 0 if there is none.'

/** Nobody has as many pieces of one product, but the shortest barcode, scanned into the wrong field, has eight digits. */
export function stockError(stock: number | null, stored: number | null | undefined): string | undefined {
  if (stock === null) return stored ? STOCK_MISSING : undefined
  return stock !== stored && stock >= 10_000_000 ? SCANNED : undefined
}

/** As typed or scanned: a barcode may begin with zeros, and doesn't group its digits. */
export const typedStockError = (typedText: string) => (/\d{8}/.test(typedText) ? SCANNED : null)
