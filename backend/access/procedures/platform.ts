/*
 * Collects calls that other features lean on, so the audiences vary widely, up to `accountLookup`,
 * which `find_account` has to itself here.
 */
import type { Procedures } from '../audiences.ts'

export default {
  caller_has_store_permission: 'signedIn',
  close_operator_sessions: 'owner',
  create_owner_store: 'owner',
  find_account: 'accountLookup',
  resolve_store_logo: 'till',
  set_store_context: 'till',
  set_super_admin_context: 'operator',
  write_store_hmac_secret: 'owner',
} satisfies Procedures
