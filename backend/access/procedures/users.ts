import type { Procedures } from '../audiences.ts'

export default {
  list_user_invitations: 'owner',
} satisfies Procedures
