import type { Database } from '@/foundation/backend/database'

/** One variant that is on sale. `final_price` is what the shopper is charged. */
export type MarketplaceProductViewRow = Database['public']['Views']['marketplace_products_view']['Row']
