/*
 * Defines a new custom field from within a record's own form. What is typed goes through the
 * schema, which derives the field's key from its name and turns the choices text into a list, and
 * the result goes to the backend through the mutation. The mutation also gets the query key under
 * which the definitions are cached and the callback that closes the form, while a failure is shown
 * in the form itself.
 */
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { humanizeSnakeCase } from '@/foundation/text/words'
import {
  CUSTOM_FIELD_CHOICE_TYPES,
  CUSTOM_FIELD_TYPE_OPTIONS,
  CUSTOM_FIELD_TYPES,
  type CustomFieldEntity,
  customFieldKeyFromLabel,
  parseCustomFieldChoices,
  setCustomFieldDefinition,
} from '@/services/custom-fields'
import { customFieldsKey } from '@/shared/custom-fields/custom-fields-key'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { InnerForm } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'

/**
 * The last check runs on the transformed value, so choices are judged by what was parsed from the
 * text and not by whether something was typed. Its path puts the message back on the choices
 * input. A name without a key is refused before the transform, so the empty fallback for fieldName
 * only satisfies the type.
 */
const schema = z
  .object({
    fieldLabel: requiredText('Give the field a name.').refine(
      customFieldKeyFromLabel,
      'Start the name with a letter.',
    ),
    fieldType: z.enum(CUSTOM_FIELD_TYPES),
    choices: z.string(),
  })
  .transform(({ choices, ...field }) => ({
    ...field,
    fieldName: customFieldKeyFromLabel(field.fieldLabel) ?? '',
    fieldOptions: parseCustomFieldChoices(field.fieldType, choices),
  }))
  .refine(
    ({ fieldType, fieldOptions }) =>
      !CUSTOM_FIELD_CHOICE_TYPES.includes(fieldType) || fieldOptions.length > 0,
    { path: ['choices'], message: 'Add at least one choice.' },
  )

export interface InlineCustomFieldCreatorProps {
  storeId: string
  entityType: CustomFieldEntity
  /**
   * Called by Cancel and also handed to the mutation.
   */
  onClose: () => void
}

/** Adds a custom field to an entity type, from the form of one of its records. */
export function InlineCustomFieldCreator({ storeId, entityType, onClose }: InlineCustomFieldCreatorProps) {
  // The error toast is off because the notice above the inputs shows the same error.
  const add = useAppMutation({
    mutationFn: async (field: z.output<typeof schema>) => {
      const answer = await setCustomFieldDefinition({ ...field, storeId, entityType, isNew: true })
      // The service returns a refusal as a value. Without this throw the mutation would count it
      // as a success, and the notice would stay empty.
      if (!answer.ok) throw new Error(answer.error)
    },
    invalidates: [customFieldsKey(storeId, entityType)],
    errorToast: false,
    onClose,
  })
  // choices starts as an empty string because the schema requires a string even while its input is
  // hidden.
  const form = useZodForm({
    schema,
    defaultValues: { fieldLabel: '', fieldType: 'text', choices: '' },
    onSubmit: add.mutateAsync,
  })

  // The attribute is left out while the name is blank, so spaces alone don't count as a field
  // waiting to be added.
  return (
    <InnerForm
      form={form}
      aria-label="Add a field"
      data-waits-for={form.watch('fieldLabel').trim() ? 'Add field' : undefined}
      className="rounded-lg border border-line bg-canvas p-4"
    >
      <h4 className="font-medium text-sm">Add a field</h4>
      {add.error && <Notice tone="danger">{getErrorMessage(add.error, 'Could not add the field')}</Notice>}
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField form={form} name="fieldLabel" label="Name" autoFocus placeholder="Buyer PO number" />
        <SelectField
          form={form}
          name="fieldType"
          label="Kind of information"
          options={CUSTOM_FIELD_TYPE_OPTIONS}
        />
      </div>
      {CUSTOM_FIELD_CHOICE_TYPES.includes(form.watch('fieldType')) && (
        <TextareaField
          form={form}
          name="choices"
          label="Choices"
          hint="One per line."
          placeholder={'Standard\nExpress'}
        />
      )}
      <p className="text-ink-faint text-xs">
        Added for every {humanizeSnakeCase(entityType)} record, and private until you publish it in Settings →
        Custom Fields.
      </p>
      <div className="flex gap-2">
        <Button variant="primary" size="sm" busy={form.isSubmitting} onClick={form.submit}>
          {form.isSubmitting ? 'Adding…' : 'Add field'}
        </Button>
        <Button size="sm" variant="ghost" onClick={onClose}>
          Cancel
        </Button>
      </div>
    </InnerForm>
  )
}
