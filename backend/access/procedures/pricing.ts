/*
 * Leaves the saving of a pricing rule to the `owner` audience.
 */
import type { Procedures } from '../audiences.ts'

export default {
  save_pricing_rule: 'owner',
} satisfies Procedures
