/*
 * Opens the delivery zone, fee and radius questions to `anyone`, without signing in.
 */
import type { Procedures } from '../audiences.ts'

export default {
  calculate_delivery_fee: 'anyone',
  find_stores_within_radius: 'anyone',
  get_applicable_delivery_zone: 'anyone',
  is_within_delivery_zone: 'anyone',
} satisfies Procedures
