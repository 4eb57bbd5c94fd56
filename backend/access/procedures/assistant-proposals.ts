/*
 * Leaves the decision on an assistant's proposal, either way, to `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  ai_approve_proposal: 'owner',
  ai_reject_proposal: 'owner',
} satisfies Procedures
