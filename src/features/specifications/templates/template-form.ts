/*
 * Holds the template form's rules and converts between stored records and form values. On the way
 * in, `templateFormOf` and `fieldEntryOf` replace missing values with defaults; on the way out,
 * `fieldInputsOf` lays the edited values over the stored field with the same id and renumbers the
 * list from 0.
 */
import * as z from 'zod'
import type {
  SpecificationField,
  SpecificationTemplate,
} from '@/services/specifications/specification-records'
import { requiredText } from '@/shared/forms/schemas'

/** The options with those of a comma-separated text added, each once. */
export const withOptions = (options: string[], typed: string) => [
  ...new Set([
    ...options,
    ...typed
      .split(',')
      .map((piece) => piece.trim())
      .filter(Boolean),
  ]),
]

/**
 * Only the label must be filled here; an empty or repeated `field_name` is refused below, where
 * the whole list is in view.
 */
const fieldSchema = z.object({
  field_label: requiredText('Field label is required'),
  field_name: z.string(),
  field_type: z.string(),
  field_options: z.array(z.string()),
  is_required: z.boolean(),
  placeholder_text: z.string(),
  help_text: z.string(),
})

export const templateSchema = z.object({
  name: requiredText('Template name is required'),
  category_id: requiredText('Please select a category'),
  description: z.string(),
  fields: z
    // `storedId` finds the columns that the editor doesn't show.
    .array(fieldSchema.extend({ storedId: z.string().nullable() }))
    .min(1, 'Please add at least one field')
    .superRefine((fields, context) => {
      for (const [at, { field_label, field_name }] of fields.entries()) {
        // The path is relative to `fields`, so entry 2 reports at `fields[2].field_label`, the
        // label that the message quotes.
        const refuse = (message: string) =>
          context.addIssue({ code: 'custom', path: [at, 'field_label'], message })
        // Checked first, so that two entries without a name are told what is missing and not that
        // they repeat each other.
        if (!field_name)
          refuse(`"${field_label}" needs a letter (a to z) or a digit to make its field name from`)
        else if (fields.findIndex((other) => other.field_name === field_name) < at) {
          // Only the later entry is refused: for the names a, b, a, entry 2 finds its first match
          // at 0, which is less than 2, while entry 0 finds itself.
          refuse(`"${field_label}" repeats the field name ${field_name}`)
        }
      }
    }),
})

export type TemplateForm = z.infer<typeof templateSchema>

/**
 * Without a stored field this is the blank entry; its null `storedId` matches no stored field on
 * saving.
 */
export const fieldEntryOf = (stored?: SpecificationField): TemplateForm['fields'][number] => ({
  storedId: stored?.id ?? null,
  field_label: stored?.field_label ?? '',
  field_name: stored?.field_name ?? '',
  field_type: stored?.field_type ?? 'text',
  field_options: stored?.field_options ?? [],
  is_required: stored?.is_required ?? false,
  placeholder_text: stored?.placeholder_text ?? '',
  help_text: stored?.help_text ?? '',
})

/**
 * Without a template the list of fields is empty, which the schema refuses until one is added.
 */
export const templateFormOf = (template?: SpecificationTemplate): TemplateForm => ({
  name: template?.name ?? '',
  category_id: template?.category_id ?? '',
  description: template?.description ?? '',
  fields: template?.fields.map((field) => fieldEntryOf(field)) ?? [],
})

/** The fields to save, numbered in the form's order. */
export const fieldInputsOf = (entries: TemplateForm['fields'], stored: SpecificationField[] = []) =>
  entries.map(({ storedId, ...entry }, display_order) => ({
    ...stored.find(({ id }) => id === storedId),
    ...entry,
    display_order,
  }))
