/*
 * Keeps the CMS figures, category seeding and post links with `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_cms_post_breakdown: 'owner',
  get_cms_stats: 'owner',
  seed_cms_categories_for_store: 'owner',
  set_post_links: 'owner',
} satisfies Procedures
