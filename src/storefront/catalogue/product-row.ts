import type { Database } from '@/foundation/backend/database'
import { textOfHtml } from '@/foundation/text/html'

/** One variant that is on sale. `final_price` is what the shopper is charged. */
export type MarketplaceProductViewRow = Database['public']['Views']['marketplace_products_view']['Row']

export const productPath = ({ product_slug }: { product_slug: string }) => `/product/${product_slug}`

export const isOnSale = (product: MarketplaceProductViewRow) => product.final_price < product.online_price

/** What tells this variant from the product's others; null for a product's only one. */
export const variantLabel = ({ variant_name }: Partial<MarketplaceProductViewRow>) =>
  variant_name && variant_name !== 'Default' ? variant_name : null

/** The product with its size, for buttons that stand beside those of others. */
export const fullNameOf = (product: MarketplaceProductViewRow) =>
  [product.product_name, variantLabel(product)].filter(Boolean).join(' ')

/** As HTML. Merchants write it in the product editor, or as plain text for the online store alone. */
export const descriptionHtml = (product: MarketplaceProductViewRow) =>
  product.online_description || product.product_description || ''

/** The description without its formatting, for places that have a line or two for it. */
export const descriptionText = (product: MarketplaceProductViewRow) => textOfHtml(descriptionHtml(product))
