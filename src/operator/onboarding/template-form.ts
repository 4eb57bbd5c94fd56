/*
 * Defines the editor's form for an onboarding template and converts it in both directions.
 * templateFormOf turns a stored template, or none, into form values; templateSchema checks those
 * values and transforms them into the template record and its scope rows. The two must be changed
 * together, since the editor sends stored templates through both to compare them with a draft.
 */
import * as z from 'zod'
import type { Row } from '@/foundation/backend/records'
import type { OnboardingTemplate } from '@/services/provisioning/merchant-applications'

type TemplateScope = Pick<Row<'merchant_template_scopes'>, 'scope' | 'category_id'>
export type ScopedTemplate = OnboardingTemplate & { scopes: TemplateScope[] }

/**
 * Feeds both the type picker and the schema's enum, so an entry added here is offered and accepted
 * at once.
 */
export const APPLICATION_FIELD_TYPES = [
  { value: 'text', label: 'Text' },
  { value: 'number', label: 'Number' },
  { value: 'email', label: 'Email' },
  { value: 'select', label: 'Dropdown' },
  { value: 'checkbox', label: 'Checkbox' },
  { value: 'file_url', label: 'File URL' },
] as const

export const LISTING_MODES = [
  {
    value: 'operator_approval',
    label: 'Operator approval',
    help: 'You review the merchant’s products before they go live.',
  },
  {
    value: 'self_serve',
    label: 'Self-serve',
    help: 'Any listed product satisfies the gate — no review needed.',
  },
] as const

/**
 * The options are typed as one comma-separated text and come out as a list. Blank pieces vanish,
 * because flatMap drops the empty array: 'a , b,, c' gives ['a', 'b', 'c'].
 */
const fieldSchema = z.object({
  key: z.string().trim(),
  label: z.string().trim(),
  type: z.enum(APPLICATION_FIELD_TYPES.map(({ value }) => value)),
  required: z.boolean(),
  help: z.string().trim(),
  options: z.string().transform((text) => text.split(',').flatMap((piece) => piece.trim() || [])),
})

export const NEW_FIELD: z.input<typeof fieldSchema> = {
  key: '',
  label: '',
  type: 'text',
  required: false,
  help: '',
  options: '',
}

/**
 * Runs on parsed fields, so keys and labels are already trimmed and options are already a list.
 * The issue path is relative to the array: [1, 'key'] ends up as fields.1.key, which puts the
 * message at the right input.
 */
const fieldsSchema = z.array(fieldSchema).superRefine((fields, context) => {
  for (const [at, { key, label, type, options }] of fields.entries()) {
    const refuse = (name: string, message: string) =>
      context.addIssue({ code: 'custom', path: [at, name], message })
    // Refuses the later duplicate and not the first: with keys a, b, a the third finds index 0,
    // which is below 2. Blank keys stop at the first message and are not also reported as
    // duplicates.
    if (!key) refuse('key', `Field ${at + 1} needs a key.`)
    else if (fields.findIndex((field) => field.key === key) < at) refuse('key', 'Field keys must be unique.')
    if (!label) refuse('label', `Field ${at + 1} needs a label.`)
    if (type === 'select' && options.length === 0)
      refuse('options', `Field "${label}" is a dropdown and needs at least one option.`)
  }
})

/**
 * The transform leaves out what does not apply: empty help is omitted, options stay on dropdowns
 * alone, and an empty description becomes null. With the gate on, an empty threshold is stored as
 * 0. Ticking both scope boxes and two categories yields four scope rows, of which just the last
 * two carry a category_id.
 */
export const templateSchema = z
  .object({
    name: z.string().trim(),
    description: z.string().trim(),
    fields: fieldsSchema,
    is_default: z.boolean(),
    listing_required: z.boolean(),
    listing_mode: z.enum(LISTING_MODES.map(({ value }) => value)),
    threshold: z.int('Enter a whole number.').min(0).nullable(),
    scopeAll: z.boolean(),
    scopeSelectable: z.boolean(),
    scopeCategoryIds: z.array(z.string()),
  })
  .transform(({ scopeAll, scopeSelectable, scopeCategoryIds, threshold, fields, ...template }) => ({
    template: {
      ...template,
      description: template.description || null,
      fields: fields.map(({ help, options, ...field }) => ({
        ...field,
        ...(help && { help }),
        ...(field.type === 'select' && { options }),
      })),
      // An emptied box switches auto-approval off; with the gate off, the stored number stays.
      ...(template.listing_required && { listing_auto_approve_threshold: threshold ?? 0 }),
    },
    scopes: [
      ...(scopeAll ? [{ scope: 'all' }] : []),
      ...(scopeSelectable ? [{ scope: 'selectable' }] : []),
      ...scopeCategoryIds.map((category_id) => ({ scope: 'category', category_id })),
    ],
  }))

export type TemplateForm = z.input<typeof templateSchema>
export type TemplateDraft = z.output<typeof templateSchema>

/**
 * Without a template this gives the blank form for a new one. Otherwise it undoes the transform:
 * ['a', 'b'] becomes 'a, b', missing help becomes '', and the scope rows are split into two flags
 * and a list of category ids, where rows without a category_id add nothing.
 */
export function templateFormOf(template?: ScopedTemplate): TemplateForm {
  const scopes = template?.scopes ?? []
  return {
    name: template?.name ?? '',
    description: template?.description ?? '',
    fields: (template?.fields ?? []).map(({ help = '', options = [], ...field }) => ({
      ...field,
      help,
      options: options.join(', '),
    })),
    is_default: template?.is_default ?? false,
    listing_required: template?.listing_required ?? false,
    listing_mode: template?.listing_mode ?? 'operator_approval',
    threshold: template?.listing_auto_approve_threshold ?? null,
    scopeAll: scopes.some(({ scope }) => scope === 'all'),
    scopeSelectable: scopes.some(({ scope }) => scope === 'selectable'),
    scopeCategoryIds: scopes.flatMap(({ category_id }) => category_id ?? []),
  }
}
