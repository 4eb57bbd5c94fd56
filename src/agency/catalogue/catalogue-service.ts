/*
 * Wraps the backend functions for an agency's catalogue templates and takes the row types from
 * what those functions return. Categories, subcategories and spec templates arrive together in one
 * call and are cached under one key per agency, so a write that invalidates the key refreshes all
 * three.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'

export type AgencyTaxonomy = Database['public']['Functions']['agency_taxonomy_get']['Returns']
export type AgencyCategoryTemplate = AgencyTaxonomy['categories'][number]
export type AgencySubcategoryTemplate = AgencyTaxonomy['subcategories'][number]
export type AgencySpecTemplate = AgencyTaxonomy['spec_templates'][number]

export const AGENCY_CATALOGUE_PAGE_SIZE = 12

/**
 * Uses || rather than ?? so that an empty display name falls back to the name as well.
 */
export const categoryLabel = ({ display_name, name }: AgencyCategoryTemplate) => display_name || name

/**
 * The value is the name and not the id, because a subcategory stores its category by name.
 */
export const categoryOptions = (categories: AgencyCategoryTemplate[]) =>
  categories.map((category) => ({ value: category.name, label: categoryLabel(category) }))

export const getAgencyTaxonomy = async (agencyId: string) =>
  unwrap(await backendClient.rpc('agency_taxonomy_get', { p_agency_id: agencyId }))

/**
 * Code that writes takes queryKey from here to invalidate it, which keeps the two from drifting
 * apart.
 */
export const agencyTaxonomyQuery = (agencyId: string) =>
  queryOptions({ queryKey: ['agency', agencyId, 'taxonomy'], queryFn: () => getAgencyTaxonomy(agencyId) })

/** Returns how many categories were added. */
export const seedAgencyTaxonomyFromPlatform = async (agencyId: string) =>
  unwrap(await backendClient.rpc('agency_taxonomy_seed_from_platform', { p_agency_id: agencyId }))

/** What is left out stays as it is, and an empty text clears its field. */
export async function upsertAgencyCategoryTemplate(
  agencyId: string,
  category: Partial<AgencyCategoryTemplate>,
) {
  // Callers pass an id to change a category and none to add one. Switching a category on or off
  // passes just { id, is_enabled }, which leaves the other arguments undefined.
  return unwrap(
    await backendClient.rpc('agency_category_template_upsert', {
      p_agency_id: agencyId,
      p_id: category.id,
      p_name: category.name,
      p_display_name: category.display_name,
      p_description: category.description,
      p_sort_order: category.sort_order,
      p_is_enabled: category.is_enabled,
      p_image: category.image,
    }),
  )
}

export async function upsertAgencySubcategoryTemplate(
  agencyId: string,
  subcategory: Partial<AgencySubcategoryTemplate>,
) {
  // As with categories, callers give an id for an edit and leave it out for a new row.
  return unwrap(
    await backendClient.rpc('agency_subcategory_template_upsert', {
      p_agency_id: agencyId,
      p_id: subcategory.id,
      p_category_name: subcategory.category_name,
      p_name: subcategory.name,
      p_description: subcategory.description,
      p_parent_name: subcategory.parent_name,
      p_sort_order: subcategory.sort_order,
      p_is_enabled: subcategory.is_enabled,
    }),
  )
}

/** Replaces the category's template, if it has one. */
export async function upsertAgencySpecTemplate(agencyId: string, template: Omit<AgencySpecTemplate, 'id'>) {
  // There is no id to pass: the category name decides which template is replaced.
  return unwrap(
    await backendClient.rpc('agency_spec_template_upsert', {
      p_agency_id: agencyId,
      p_category_name: template.category_name,
      p_name: template.name,
      p_description: template.description,
      p_fields: template.fields,
      p_is_enabled: template.is_enabled,
    }),
  )
}
