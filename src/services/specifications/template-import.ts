/*
 * Turns the lines of a template-definition file into specification templates and reports what
 * became of them. Lines are grouped by template name, groups whose name the store already has are
 * skipped, and the others are created one after another. The helpers that resolve the category and
 * build the fields throw on unusable input; the loop catches this and records it as an error of
 * that template. Categories and existing names are read once, before the loop.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { unwrap } from '@/foundation/backend/unwrap'
import { isYes } from '@/foundation/files/spreadsheet-text'
import { newId } from '@/foundation/runtime/new-id'
import type { SpecificationFieldInput } from '@/services/specifications/specification-records'
import { createSpecificationTemplate } from '@/services/specifications/template-service'

/** One line of a template-definition file: one field. Category and description count on a template's first line. */
export interface SpecTemplateImportRow {
  rowIndex: number
  template: string
  category: string
  description: string
  field_name: string
  field_label: string
  field_type: string
  required: string
  options: string
  original: string[]
}

export interface SpecTemplateImportReport {
  templates_total: number
  templates_created: number
  templates_skipped: number
  templates_failed: number
  errors: { template: string; reason: string; original: string[] }[]
}

/**
 * Any other type in the file becomes `text`, including types such as `color` that templates
 * otherwise support.
 */
const IMPORTABLE_FIELD_TYPES = new Set([
  'text',
  'number',
  'boolean',
  'select',
  'multiselect',
  'date',
  'textarea',
])
const UUID_PATTERN = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/**
 * Makes names comparable: " Shoes " and "shoes" give the same key.
 */
const keyOf = (text: string) => text.trim().toLowerCase()

function categoryIdOf(nameOrId: string, categories: { id: string; name: string }[]): string {
  if (!nameOrId) throw new Error('category is required')
  // Text in the form of an id is looked up as an id only and never tried as a name. It must be in
  // the list that was read for this store.
  if (UUID_PATTERN.test(nameOrId)) {
    if (!categories.some(({ id }) => id === nameOrId))
      throw new Error(`category id "${nameOrId}" does not exist`)
    return nameOrId
  }
  // Where several categories share a name, the first in the list is taken.
  const category = categories.find(({ name }) => keyOf(name) === keyOf(nameOrId))
  if (!category) throw new Error(`category "${nameOrId}" does not exist — create it first`)
  return category.id
}

function fieldsOf(lines: SpecTemplateImportRow[]): SpecificationFieldInput[] {
  // Lines without a field name are dropped before the list is built, so they leave no gap in the
  // positions that the fields take from it.
  const namedLines = lines.filter((line) => line.field_name.trim())
  if (namedLines.length === 0) throw new Error('template has no fields')
  // A blank label falls back to the field name. Options split at semicolons and bars, and empty
  // pieces vanish: "Red; Blue|" gives Red and Blue.
  return namedLines.map((line) => ({
    field_name: line.field_name.trim(),
    field_label: line.field_label.trim() || line.field_name.trim(),
    field_type: IMPORTABLE_FIELD_TYPES.has(keyOf(line.field_type)) ? keyOf(line.field_type) : 'text',
    field_options: line.options
      .split(/[;|]/)
      .map((option) => option.trim())
      .filter(Boolean),
    is_required: isYes(line.required),
  }))
}

/** Creates the templates whose names the store doesn't have yet. One that fails doesn't stop the others. */
export async function importSpecificationTemplates(
  storeId: string,
  rows: SpecTemplateImportRow[],
): Promise<SpecTemplateImportReport> {
  await setStoreContext(storeId)
  const namesIn = async (table: 'categories' | 'specification_templates') =>
    unwrap(
      await backendClient.from(table).select('id, name').eq('store_id', storeId).limit(DEFAULT_QUERY_CAP),
    )
  const [categories, templates] = await Promise.all([
    namesIn('categories'),
    namesIn('specification_templates'),
  ])
  const existingNames = new Set(templates.map(({ name }) => keyOf(name)))

  const errors: SpecTemplateImportReport['errors'] = []
  // The tuple type records that a group has at least one line, so its first line needs no check
  // later. The map keeps the groups in the order in which the file first names them.
  const groups = new Map<string, [SpecTemplateImportRow, ...SpecTemplateImportRow[]]>()
  for (const row of rows) {
    const key = keyOf(row.template)
    const group = groups.get(key)
    if (!key)
      errors.push({ template: '(missing)', reason: 'template name is required', original: row.original })
    else if (group) group.push(row)
    else groups.set(key, [row])
  }

  const newGroups = [...groups].filter(([key]) => !existingNames.has(key))
  let createdCount = 0
  for (const [, lines] of newGroups) {
    const [first] = lines
    // The spelling of the first line is the one stored, whatever the case of the later lines.
    const name = first.template.trim()
    try {
      // The category and the fields are worked out before the call, so if either throws, nothing
      // is sent for this template.
      await createSpecificationTemplate(storeId, {
        id: newId(),
        categoryId: categoryIdOf(first.category.trim(), categories),
        name,
        description: first.description.trim(),
        fields: fieldsOf(lines),
      })
      createdCount++
    } catch (error) {
      errors.push({
        template: name,
        reason: getErrorMessage(error, 'Unknown error'),
        original: first.original,
      })
    }
  }
  // Lines without a template name belong to no group, so they add to the failures but not to the
  // total. One such line beside two new templates gives 2 in total, 2 created and 1 failed.
  return {
    templates_total: groups.size,
    templates_created: createdCount,
    templates_skipped: groups.size - newGroups.length,
    templates_failed: errors.length,
    errors,
  }
}
