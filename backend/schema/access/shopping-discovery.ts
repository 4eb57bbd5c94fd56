/*
 * Lists search_rules with an empty entry, so it names no right.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  search_rules: {},
} satisfies TableAccess
