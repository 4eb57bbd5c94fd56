/*
 * Checks what an operator enters for a seller field and turns it into the draft that is sent to
 * the backend. One schema gives both shapes: its input is the form's raw values, and its output
 * carries a derived key, the parsed choices and null for a blank help text.
 */
import * as z from 'zod'
import {
  CUSTOM_FIELD_CHOICE_TYPES,
  CUSTOM_FIELD_ENTITY_TYPES,
  CUSTOM_FIELD_TYPES,
  customFieldKeyFromLabel,
  parseCustomFieldChoices,
} from '@/services/custom-fields'

/**
 * The first letter or digit in the name must be a letter, so “2nd note” is refused while “Lead
 * time 2” passes.
 */
export const sellerFieldSchema = z
  .object({
    field_label: z
      .string()
      .trim()
      .min(1, 'Give the field a name.')
      .regex(/^[^a-z0-9]*[a-z]/i, 'Start the name with a letter, and use letters, numbers or spaces.'),
    entity_type: z.enum(CUSTOM_FIELD_ENTITY_TYPES),
    field_type: z.enum(CUSTOM_FIELD_TYPES),
    choices: z.string(),
    help_text: z.string().trim(),
    is_required: z.boolean(),
    is_public: z.boolean(),
  })
  .refine(({ field_type, choices }) => !CUSTOM_FIELD_CHOICE_TYPES.includes(field_type) || choices.trim(), {
    path: ['choices'],
    error: 'Add at least one choice — a field sellers pick from needs something to pick.',
  })
  .transform(({ choices, help_text, ...field }) => ({
    ...field,
    field_name: customFieldKeyFromLabel(field.field_label),
    field_options: parseCustomFieldChoices(field.field_type, choices),
    help_text: help_text || null,
  }))

export type SellerFieldDraft = z.output<typeof sellerFieldSchema>

export const NEW_SELLER_FIELD: z.input<typeof sellerFieldSchema> = {
  field_label: '',
  entity_type: 'online_orders',
  field_type: 'text',
  choices: '',
  help_text: '',
  is_required: false,
  is_public: false,
}
