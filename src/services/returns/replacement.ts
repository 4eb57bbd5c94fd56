/** Of a return, what its customer gets in exchange. */
export const REPLACEMENT = `replacement:sales!returns_exchange_sale_id_fkey(
  sale_items(id, quantity, variant:product_variants(name, product:products(name))))`

export interface Replacement {
  sale_items: {
    id: string
    quantity: number | null
    variant: { name: string | null; product: { name: string | null } | null } | null
  }[]
}
