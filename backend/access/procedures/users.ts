/*
 * Lets `anyone` check an invitation's use; listing them needs `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  is_used_invitation: 'anyone',
  list_user_invitations: 'owner',
} satisfies Procedures
