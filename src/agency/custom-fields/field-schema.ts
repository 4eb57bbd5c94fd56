/*
 * Checks the form for a new custom field and converts it into the data that is sent. The stored
 * name is derived from the label, and the multi-line choices become `field_options`.
 */
import * as z from 'zod'
import { fieldNameFromLabel } from '@/foundation/text/slug'
import {
  CUSTOM_FIELD_CHOICE_TYPES,
  CUSTOM_FIELD_ENTITY_TYPES,
  CUSTOM_FIELD_TYPES,
  parseCustomFieldChoices,
} from '@/services/custom-fields'
import { requiredText } from '@/shared/forms/schemas'

/**
 * Both the check and the transform use this helper, so the name that was checked is exactly the
 * name that is sent, cut to 64 characters.
 */
const toCustomFieldName = (label: string) => fieldNameFromLabel(label).slice(0, 64)

/**
 * The letter rule tests the derived name, so a label that leaves an empty name is refused too.
 * Choices are required only for choice types, and text made of spaces or blank lines counts as
 * none.
 */
export const fieldSchema = z
  .object({
    field_label: requiredText('Give the field a name.').refine(
      (label) => /^[a-z]/.test(toCustomFieldName(label)),
      'Start the name with a letter.',
    ),
    entity_type: z.enum(CUSTOM_FIELD_ENTITY_TYPES),
    field_type: z.enum(CUSTOM_FIELD_TYPES),
    choices: z.string(),
    is_required: z.boolean(),
    is_public: z.boolean(),
  })
  .refine(({ field_type, choices }) => !CUSTOM_FIELD_CHOICE_TYPES.includes(field_type) || choices.trim(), {
    path: ['choices'],
    message: 'Add at least one choice for this field type.',
  })
  .transform(({ choices, ...field }) => ({
    ...field,
    field_name: toCustomFieldName(field.field_label),
    field_options: parseCustomFieldChoices(field.field_type, choices),
  }))

export type NewAgencyField = z.output<typeof fieldSchema>
