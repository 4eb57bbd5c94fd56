/*
 * Keeps the templates and the taxonomy for the agency, while the starter subcategories are for a
 * store's people, cashiers included.
 */
import type { Procedures } from '../audiences.ts'

export default {
  agency_category_template_upsert: 'agency',
  agency_spec_template_upsert: 'agency',
  agency_subcategory_template_upsert: 'agency',
  agency_taxonomy_get: 'agency',
  agency_taxonomy_seed_from_platform: 'agency',
  store_starter_subcategories: 'till',
} satisfies Procedures
