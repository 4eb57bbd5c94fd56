/*
 * Lets `merchants` browse sourcing listings, and leaves supplier reviews to `operator`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  sourcing_browse_listings: 'merchants',
  sourcing_review_supplier: 'operator',
} satisfies Procedures
