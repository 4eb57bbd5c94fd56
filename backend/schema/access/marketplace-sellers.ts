import type { TableAccess } from '../../testing/table-access.ts'

export default {
  b2b_supplier_invites: { hiddenFromOwner: true },
  marketplace_rejection_reasons: { hiddenFromOwner: true },
} satisfies TableAccess
