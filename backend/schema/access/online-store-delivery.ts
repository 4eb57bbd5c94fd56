/*
 * Lists the delivery tiers and zones with empty entries, granting nothing here.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  delivery_pricing_tiers: {},
  delivery_zones: {},
} satisfies TableAccess
