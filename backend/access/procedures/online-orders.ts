/*
 * Leaves online orders, their notes and threads to `owner`; the `till` can find a unit and read
 * the analytics.
 */
import type { Procedures } from '../audiences.ts'

export default {
  add_order_status_note: 'owner',
  ensure_order_thread: 'owner',
  find_unit_for_sale: 'till',
  get_online_order_analytics: 'till',
  get_online_order_stats: 'owner',
  get_review_stats: 'owner',
  resolve_order_status_preset: 'owner',
  update_online_order: 'owner',
} satisfies Procedures
