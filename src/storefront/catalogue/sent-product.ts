import type { QueryClient } from '@tanstack/react-query'
import { inSizeOrder } from '@/services/products/size-order'
import type { MarketplaceProductViewRow } from './product-row'
import { productQuery, variantsQuery } from './product-service'

/** The listing that a product's page is opened for, with all of the product's. */
export interface SentProduct {
  product: MarketplaceProductViewRow
  variants: MarketplaceProductViewRow[]
}

declare global {
  /** Written into a product's page by the server that serves it. */
  var merovantProduct: SentProduct | undefined
}

/** Shows what came with the page at once; it is read again meanwhile, as this shopper may have other prices. */
export function keepSentProduct(queryClient: QueryClient): void {
  const sentProduct = globalThis.merovantProduct
  if (!sentProduct) return
  const { product, variants } = sentProduct
  queryClient.setQueryData(productQuery(product.product_slug).queryKey, product, { updatedAt: 0 })
  queryClient.setQueryData(variantsQuery(product.product_id).queryKey, inSizeOrder(variants), {
    updatedAt: 0,
  })
}
