/*
 * Marks contact submissions and the replies to them as hidden from the owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  contact_replies: { hiddenFromOwner: true },
  contact_submissions: { hiddenFromOwner: true },
} satisfies TableAccess
