/*
 * Shows campaign reach and delivery status at the `till`, the rest to `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  count_campaign_reach: 'till',
  marketing_figures: 'owner',
  proposed_promotion_ids: 'owner',
  store_marketing_delivery_status: 'till',
} satisfies Procedures
