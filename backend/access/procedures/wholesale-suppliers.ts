/*
 * Lets `anyone` validate a supplier invitation, so before they sign in.
 */
import type { Procedures } from '../audiences.ts'

export default {
  validate_supplier_invite: 'anyone',
} satisfies Procedures
