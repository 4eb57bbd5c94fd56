/*
 * Marks marketplace customers and their addresses as hidden from the owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  marketplace_customer_addresses: { hiddenFromOwner: true },
  marketplace_customers: { hiddenFromOwner: true },
} satisfies TableAccess
