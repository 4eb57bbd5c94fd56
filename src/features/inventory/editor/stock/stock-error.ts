const SCANNED = 'The stock looks like a barcode. Enter how many there are.'

/** Nobody has as many pieces of one product, but the shortest barcode, scanned into the wrong field, has eight digits. */
export const stockError = (stock: number | null, stored: number | null | undefined) =>
  stock !== null && stock !== stored && stock >= 10_000_000 ? SCANNED : undefined

/** As typed or scanned: a barcode may begin with zeros, and doesn't group its digits. */
export const typedStockError = (typedText: string) => (/\d{8}/.test(typedText) ? SCANNED : null)
