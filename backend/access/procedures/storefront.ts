/*
 * Opens the storefront's reads to `anyone`, so that products, stores, collections and reviews can
 * be browsed without an account.
 */
import type { Procedures } from '../audiences.ts'

export default {
  storefront_collections: 'anyone',
  storefront_directory: 'anyone',
  storefront_facet: 'anyone',
  storefront_listings: 'anyone',
  storefront_products: 'anyone',
  storefront_reviews: 'anyone',
  storefront_specifications: 'anyone',
  storefront_stats: 'anyone',
  storefront_stores: 'anyone',
} satisfies Procedures
