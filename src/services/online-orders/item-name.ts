/** An ordered item with its variant, such as its size, which the stored name lacks. */
export const itemNameOf = (productName: string, variantName: string | null | undefined) =>
  !variantName || variantName === 'Default' || ` ${productName} `.includes(` ${variantName} `)
    ? productName
    : `${productName} – ${variantName}`
