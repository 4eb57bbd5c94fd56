/*
 * Keeps operator keys and branding changes with `operator`, while `anyone` may resolve the
 * branding.
 */
import type { Procedures } from '../audiences.ts'

export default {
  list_operator_keys: 'operator',
  mint_operator_key: 'operator',
  resolve_branding: 'anyone',
  revoke_operator_key: 'operator',
  update_deployment_branding: 'operator',
} satisfies Procedures
