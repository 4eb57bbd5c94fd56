/*
 * Validates the template form and turns its rows into the fields to store. Each row is trimmed and
 * named first, and the list is then filtered and checked as a whole.
 */
import * as z from 'zod'
import { fieldNameFromLabel } from '@/foundation/text/slug'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import type { AgencySpecTemplate } from '../catalogue/catalogue-service'

/**
 * Bounds what the dialog offers, not what is accepted: `rowSchema` takes any string as
 * `field_type`.
 */
export const AGENCY_SPEC_FIELD_TYPES = [
  'text',
  'textarea',
  'number',
  'boolean',
  'select',
  'multiselect',
  'dimensions',
  'weight',
]

type Field = AgencySpecTemplate['fields'][number]

/** Loose, so that whatever else a stored field carries travels back. */
const rowSchema: z.ZodType<Field, Field> = z.looseObject({
  field_name: z.string(),
  field_label: z.string().trim(),
  field_type: z.string(),
  is_required: z.boolean().optional(),
})

/** A stored field keeps its name when its label changes. */
const fieldSchema = rowSchema.transform((field) => ({
  ...field,
  field_name: fieldNameFromLabel(field.field_name || field.field_label),
}))

/**
 * The order matters: blank rows are dropped before the checks, so a list of blanks counts as
 * empty, and duplicates are sought among the final names.
 */
export const templateSchema = z.object({
  category_name: requiredText('Choose which category this is for.'),
  name: requiredText('Give the specification a name.'),
  description: optionalText(),
  fields: z
    .array(fieldSchema)
    .transform((fields) => fields.filter(({ field_name, field_label }) => field_name && field_label))
    .refine((fields) => fields.length > 0, 'Add at least one field.')
    .refine(
      (fields) => new Set(fields.map(({ field_name }) => field_name)).size === fields.length,
      'Two fields have the same name — give each a distinct label.',
    ),
  is_enabled: z.boolean(),
})
