/*
 * Reads, saves and soft-deletes the specification templates of a store. The reads grow from one
 * base query that joins the category and the fields; the lists narrow it to active templates that
 * aren't deleted, while reading by id doesn't. Creating and updating share one save, which passes
 * the template and its fields to a database function in a single call and then reads the result
 * back.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { softDeleteRow } from '@/services/soft-deletion'
import type {
  SpecificationFieldInput,
  SpecificationTemplate,
} from '@/services/specifications/specification-records'
import { specFamilyPrefix } from '@/services/taxonomy/specification-families'

export interface NewTemplate {
  /** Pass the same id when retrying, and the template is created once. */
  id: string
  categoryId: string
  name: string
  description?: string
  fields: SpecificationFieldInput[]
}

export interface TemplateChanges {
  id: string
  name?: string
  description?: string
  isActive?: boolean
  /** Replaces the whole list. */
  fields?: SpecificationFieldInput[]
}

/**
 * The order applies to the fields inside each template, not to the templates themselves.
 */
const templatesOf = (storeId: string) =>
  backendClient
    .from('specification_templates')
    .select('*, category:categories(id, name), fields:specification_fields(*)')
    .eq('store_id', storeId)
    .order('display_order', { referencedTable: 'fields' })

const listedTemplatesOf = (storeId: string) =>
  templatesOf(storeId).eq('is_active', true).is('deleted_at', null).order('name').limit(DEFAULT_QUERY_CAP)

export async function listSpecificationTemplates(storeId: string): Promise<SpecificationTemplate[]> {
  await setStoreContext(storeId)
  return unwrap(await listedTemplatesOf(storeId), 'Error fetching specification templates:')
}

/**
 * The key starts with the store, so two stores never share an entry. With a `staleTime` of 0
 * cached data counts as stale at once: it can be shown again, but a newly mounted reader fetches
 * anew.
 */
export const specificationTemplatesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'specification-templates'],
    queryFn: () => listSpecificationTemplates(storeId),
    staleTime: 0,
  })

/** The category's own templates, else the starter templates of its family. */
export async function getTemplatesByCategory(
  storeId: string,
  categoryId: string,
): Promise<SpecificationTemplate[]> {
  await setStoreContext(storeId)
  const ownTemplates = unwrap(
    await listedTemplatesOf(storeId).eq('category_id', categoryId),
    'Error fetching templates by category:',
  )
  // One template of its own is enough to keep the starter templates out; the two are never mixed.
  if (ownTemplates.length > 0) return ownTemplates

  const category = unwrap(
    await backendClient
      .from('categories')
      .select('name')
      .match({ store_id: storeId, id: categoryId })
      .maybeSingle(),
  )
  // Without a category name there is no family to look for.
  if (!category?.name) return []
  // Matches the beginning of the template name, ignoring case, among all listed templates of the
  // store, whichever category they belong to.
  return unwrap(await listedTemplatesOf(storeId).ilike('name', `${specFamilyPrefix(category.name)}%`))
}

/** Finds deleted and inactive templates too. */
export async function getSpecificationTemplate(
  storeId: string,
  id: string,
): Promise<SpecificationTemplate | null> {
  await setStoreContext(storeId)
  return unwrap(
    await templatesOf(storeId).eq('id', id).maybeSingle(),
    'Error fetching specification template:',
  )
}

/**
 * Keys that are undefined drop out of the JSON request, so the database function can tell what was
 * left out. An update with just an id and the name "Shoes" sends a template holding only that
 * name, and no field list.
 */
async function saveTemplate(
  storeId: string,
  { id, categoryId, name, description, isActive, fields }: TemplateChanges & { categoryId?: string },
  logAs: string,
): Promise<SpecificationTemplate> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('save_specification_template', {
      p_store_id: storeId,
      p_template_id: id,
      p_template: { category_id: categoryId, name, description, is_active: isActive },
      p_fields: fields,
    }),
    logAs,
  )
  // Uses `single`, so a template that can't be read back after the save is an error and not null.
  return unwrap(await templatesOf(storeId).eq('id', id).single(), 'Error fetching specification template:')
}

export const createSpecificationTemplate = (storeId: string, template: NewTemplate) =>
  saveTemplate(storeId, template, 'Error creating specification template:')

/**
 * The changes have no category, so a template's category is given only when it is created.
 */
export const updateSpecificationTemplate = (storeId: string, changes: TemplateChanges) =>
  saveTemplate(storeId, changes, 'Error updating specification template:')

/** A soft delete, which leaves the template's sheets as they are. */
export async function deleteSpecificationTemplate(storeId: string, id: string): Promise<void> {
  // Read first because the built-in flag has to be checked before deleting. A template that isn't
  // found passes this check, and the outcome then rests on `ok` below.
  const template = await getSpecificationTemplate(storeId, id)
  if (template?.is_system_template) throw new Error('Built-in templates cannot be deleted.')
  const { ok } = await softDeleteRow('specification_templates', id, storeId)
  if (!ok) throw new Error('This template could not be deleted — it may already have been removed.')
}
