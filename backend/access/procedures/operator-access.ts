/*
 * Keeps the operators' own roles, capabilities and audit figures with `operator`, so no other
 * audience can list or change them.
 */
import type { Procedures } from '../audiences.ts'

export default {
  list_operator_admins: 'operator',
  operator_audit_stats: 'operator',
  operator_record_names: 'operator',
  operator_store_options: 'operator',
  super_admin_capabilities: 'operator',
  super_admin_role_clear: 'operator',
  super_admin_role_set: 'operator',
} satisfies Procedures
