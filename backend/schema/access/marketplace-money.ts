/*
 * Marks the marketplace tables for commissions, disputes, order groups, splits and payouts as
 * hidden from the owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  marketplace_commissions: { hiddenFromOwner: true },
  marketplace_disputes: { hiddenFromOwner: true },
  marketplace_order_groups: { hiddenFromOwner: true },
  marketplace_order_splits: { hiddenFromOwner: true },
  marketplace_payouts: { hiddenFromOwner: true },
} satisfies TableAccess
