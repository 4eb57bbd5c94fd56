/*
 * Lets the owner see active promotions, and no cashier.
 */
import type { Procedures } from '../audiences.ts'

export default {
  ads_active_promotions: 'owner',
} satisfies Procedures
