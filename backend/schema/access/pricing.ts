import type { TableAccess } from '../../testing/table-access.ts'

export default {
  pricing_rule_conditions: {},
  pricing_rules: {},
  search_rules: {},
  shopping_carts: {},
  wishlists: {},
} satisfies TableAccess
