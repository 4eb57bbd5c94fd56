/*
 * Shows customer figures and purchases at the `till`, but leaves assigning a tier to `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  assign_customer_tier: 'owner',
  customer_figures: 'till',
  customer_purchases: 'till',
  customer_segment_figures: 'till',
  customer_tier_counts: 'till',
  get_customer_rfm: 'till',
  sync_customer_statistics: 'till',
} satisfies Procedures
