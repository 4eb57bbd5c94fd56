/*
 * Lists pricing rules and their conditions with empty entries, granting nothing here.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  pricing_rule_conditions: {},
  pricing_rules: {},
} satisfies TableAccess
