/*
 * Keeps the marketplace's disputes, fulfilment, payouts, refunds and commission with `operator`,
 * the reads as well as the changes. The one entry for `owner` is `get_marketplace_earnings`, so a
 * store can look at its earnings but settles no payout through these calls.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_marketplace_earnings: 'owner',
  list_marketplace_disputes: 'operator',
  list_marketplace_payouts: 'operator',
  marketplace_dispute_resolve: 'operator',
  marketplace_dispute_set_status: 'operator',
  marketplace_operator_fulfill_transition: 'operator',
  marketplace_operator_fulfillment_counts: 'operator',
  marketplace_operator_fulfillment_queue: 'operator',
  marketplace_order_details: 'operator',
  marketplace_payout_adjust: 'operator',
  marketplace_payout_destination: 'operator',
  marketplace_payout_mark_failed: 'operator',
  marketplace_payout_mark_paid: 'operator',
  marketplace_refund_mark_sent: 'operator',
  marketplace_payout_splits: 'operator',
  marketplace_refunds_to_send: 'operator',
  reconcile_marketplace_payouts: 'operator',
  resolve_commission: 'operator',
} satisfies Procedures
