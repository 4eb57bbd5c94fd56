/*
 * Lets `anyone` check opening and order threshold, but `owner` sets the hours.
 */
import type { Procedures } from '../audiences.ts'

export default {
  check_store_is_open: 'anyone',
  set_operating_hours: 'owner',
  validate_order_threshold: 'anyone',
} satisfies Procedures
