/*
 * Keeps workflow changes with `owner`, while the `till` may read the limit.
 */
import type { Procedures } from '../audiences.ts'

export default {
  autonomy_set_enabled: 'owner',
  workflow_limit_for_store: 'till',
  workflow_settings_save: 'owner',
  workflow_update_by_merchant: 'owner',
} satisfies Procedures
