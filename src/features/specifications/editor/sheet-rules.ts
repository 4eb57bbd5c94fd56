/*
 * Holds the rules of the editor that need no screen: what counts as a valid value, how a stored
 * sheet becomes form values and back, and which template to offer. formValuesOf and sheetSchema
 * are a pair, tied by position, and must be given the same fields in the same order. The template
 * choices try one criterion after another and take the first hit.
 */
import * as z from 'zod'
import type { Json } from '@/foundation/backend/database'
import type { InventoryItem } from '@/services/products/product-records'
import type {
  SpecificationData,
  SpecificationField,
  SpecificationTemplate,
} from '@/services/specifications/specification-records'
import { specFamilyPrefix, starterSpecTemplateName } from '@/services/taxonomy/specification-families'
import { ownValue, valueText } from '../value-text'

type Field = Pick<SpecificationField, 'field_name' | 'field_label' | 'field_type' | 'is_required'>
type Template = Pick<SpecificationTemplate, 'id' | 'name' | 'category_id'>

export const isWebAddress = (text: string) => /^https?:\/\/./.test(text)

export function valueError(
  { field_label, field_type, is_required }: Field,
  value: unknown,
): string | undefined {
  const text = valueText(value)
  // False counts as empty, so a required checkbox has to be ticked, whereas the number 0 is a
  // value. An optional empty field returns here and skips the format checks.
  if (text === '' || value === false) return is_required ? `${field_label} is required` : undefined
  // Numbers stored as text pass if they convert as a whole: '12' does, '1.2 kg' doesn't.
  if (field_type === 'number' && Number.isNaN(Number(value))) return `${field_label} must be a valid number`
  if (field_type === 'email' && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text))
    return `${field_label} must be a valid email`
  if (field_type === 'url' && !isWebAddress(text)) return `${field_label} must be a valid URL`
  return undefined
}

/** The form holds values by position, because a field's name may contain what a form path can't. */
export const formValuesOf = (fields: Field[], data: SpecificationData): { values: unknown[] } => ({
  values: fields.map((field) => ownValue(data, field.field_name) ?? null),
})

/** Parses to the whole sheet: the form's values, and the stored entries that belong to no field. */
export const sheetSchema = (fields: Field[], stored: SpecificationData) =>
  z
    .object({ values: z.array(z.unknown()) })
    .superRefine(({ values }, context) => {
      // The issue's path matches the input's name in the form, such as values.2, which puts the
      // message under the right field.
      for (const [at, field] of fields.entries()) {
        const message = valueError(field, values[at])
        if (message) context.addIssue({ code: 'custom', path: ['values', at], message })
      }
    })
    .transform(({ values }): SpecificationData => {
      // Puts the names back by position; a missing value becomes null and is dropped below.
      const entered = Object.fromEntries(
        fields.map((field, at) => [field.field_name, (values[at] ?? null) as Json]),
      )
      // Entered values override stored ones, nulls included, and the nulls are filtered out
      // afterwards. Leaving the nulls out before the merge would bring a cleared field's stored
      // value back.
      return Object.fromEntries(
        Object.entries({ ...stored, ...entered }).filter(([, value]) => value !== null),
      )
    })

/** A new sheet starts with the product's brand. */
export const blankSheet = (fields: Field[], brand: string | null): SpecificationData =>
  brand && fields.some((field) => field.field_name === 'brand') ? { brand } : {}

/**
 * The exact starter name for the category wins over a template that merely begins with the prefix
 * of its family.
 */
const starterFor = <T extends Template>(templates: T[], category: string) =>
  templates.find(({ name }) => name === starterSpecTemplateName(category)) ??
  templates.find(({ name }) => name.startsWith(specFamilyPrefix(category)))

/**
 * Gives undefined just when there are no templates at all.
 */
export const recommendedTemplate = <T extends Template>(templates: T[], category: string): T | undefined =>
  starterFor(templates, category) ??
  templates.find(({ name }) => name.startsWith(specFamilyPrefix('General'))) ??
  templates[0]

/** The template that the editor opens with: one that the variant has a sheet under, else its category's. */
export function openingTemplate<T extends Template>(
  templates: T[],
  usedTemplateIds: string[],
  { category_id, category_name }: Pick<InventoryItem, 'category_id' | 'category_name'>,
): T | undefined {
  // The used ids are tried in their given order. An id whose template is gone maps to undefined
  // and is passed over, so ['deleted', 't0'] yields t0.
  return (
    usedTemplateIds.map((used) => templates.find(({ id }) => id === used)).find(Boolean) ??
    templates.find((template) => template.category_id === category_id) ??
    (category_name ? starterFor(templates, category_name) : undefined) ??
    templates[0]
  )
}
