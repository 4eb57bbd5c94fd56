/*
 * Leaves switching categories on and off to `owner`, cascades and bulk changes included.
 */
import type { Procedures } from '../audiences.ts'

export default {
  activate_subcategory_with_ancestors: 'owner',
  set_categories_active_bulk: 'owner',
  set_category_active_cascade: 'owner',
  set_subcategory_active_cascade: 'owner',
} satisfies Procedures
