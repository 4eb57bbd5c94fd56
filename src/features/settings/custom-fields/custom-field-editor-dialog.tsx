/*
 * Edits or creates one custom field definition in a form dialog. The schema turns form text into
 * the record to save: it settles the stored key, splits the choices and makes blank texts null.
 * For an existing field, the draft is merged with the version first opened and a fresh read before
 * it is saved. A refused save is thrown as an error, which the dialog shows above the inputs.
 */
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  CUSTOM_FIELD_CHOICE_TYPES,
  CUSTOM_FIELD_ENTITY_LABELS,
  CUSTOM_FIELD_TYPE_OPTIONS,
  CUSTOM_FIELD_TYPES,
  CUSTOM_FIELD_UNIT_TYPES,
  type CustomFieldDefinition,
  type CustomFieldEntity,
  customFieldKeyFromLabel,
  getCustomFieldsForEntity,
  parseCustomFieldChoices,
  setCustomFieldDefinition,
} from '@/services/custom-fields'
import { CheckboxField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Notice } from '@/ui/notice'

/** An existing field keeps its key, whatever its label becomes. */
const fieldSchema = (storedKey: string | undefined) =>
  z
    .object({
      fieldLabel: requiredText('Give the field a name.'),
      fieldType: z.string().pipe(z.enum(CUSTOM_FIELD_TYPES)),
      choices: z.string(),
      unitType: z.string().trim(),
      helpText: z.string().trim(),
      isRequired: z.boolean(),
      isPublic: z.boolean(),
    })
    .transform(({ choices, unitType, helpText, ...rest }) => ({
      ...rest,
      fieldName: storedKey ?? customFieldKeyFromLabel(rest.fieldLabel) ?? '',
      fieldOptions: parseCustomFieldChoices(rest.fieldType, choices),
      unitType: unitType || null,
      helpText: helpText || null,
    }))
    .refine(({ fieldName }) => fieldName !== '', {
      path: ['fieldLabel'],
      error: 'That name cannot be used. Try one starting with a letter.',
    })
    .refine(
      ({ fieldType, fieldOptions }) =>
        !CUSTOM_FIELD_CHOICE_TYPES.includes(fieldType) || fieldOptions.length > 0,
      {
        path: ['choices'],
        error: 'Add at least one choice for this field type.',
      },
    )

/**
 * The way back from a stored definition to form text, so it must mirror the schema: choices become
 * one line each, as in "Standard" above "Express", and null texts become ''. Null gives the blank
 * form for a new field, of type text and with both boxes off.
 */
const valuesOf = (field: CustomFieldDefinition | null) => ({
  fieldLabel: field?.field_label ?? '',
  fieldType: field?.field_type ?? 'text',
  choices: field?.field_options.join('\n') ?? '',
  unitType: field?.unit_type ?? '',
  helpText: field?.help_text ?? '',
  isRequired: field?.is_required ?? false,
  isPublic: field?.is_public ?? false,
})

interface CustomFieldEditorDialogProps {
  /**
   * The kind of record the field belongs to. It also narrows which cached definitions are
   * refreshed after a save.
   */
  entity: CustomFieldEntity
  /** Null for a new field. */
  field: CustomFieldDefinition | null
  onClose: () => void
}

/**
 * Whether `field` is null decides between adding and editing throughout: the key, the merge,
 * `isNew`, the hint and the titles.
 */
export function CustomFieldEditorDialog({ entity, field, onClose }: CustomFieldEditorDialogProps) {
  // An existing field passes its stored key, which wins over one derived from the label. A new
  // field passes undefined, so its key comes from the label when the form is parsed.
  const schema = fieldSchema(field?.field_name)
  const save = useStoreMutation({
    // Receives the schema's output, so the key is settled and the blank texts are already null.
    mutationFn: async (storeId, draft: z.output<typeof schema>) => {
      // Fetches the definitions again and finds this one by its stored key, which a new label does
      // not change. If it is no longer in the list, the version the dialog was opened with is
      // used.
      const readAgain = async () => {
        const fields = await getCustomFieldsForEntity(storeId, entity)
        return schema.parse(
          valuesOf(fields.find(({ field_name }) => field_name === field?.field_name) ?? field),
        )
      }
      // Draft, opened version and fresh version must have the same shape to be compared, which is
      // why stored values go through `valuesOf` and the schema as well. A new field has nothing to
      // merge with and is saved as typed.
      const definition = field ? await mergedRecord(draft, schema.parse(valuesOf(field)), readAgain) : draft
      const answer = await setCustomFieldDefinition({
        ...definition,
        storeId,
        entityType: entity,
        isNew: !field,
      })
      // The service reports a refusal as a value, not by throwing. Without this line the mutation
      // would count a refusal as a success, and the notice in the form would have no error to
      // show.
      if (!answer.ok) throw new Error(answer.error)
    },
    invalidates: [['custom-fields', entity]],
    errorToast: false,
    onClose,
  })
  // Passes the promise version of the mutation, so the form can wait for the save and learn
  // whether it failed.
  const form = useZodForm({
    schema,
    defaultValues: valuesOf(field),
    onSubmit: save.mutateAsync,
  })
  // Watched so that the key hint and the inputs for choices and unit follow the form as it is
  // edited.
  const [label, type] = form.watch(['fieldLabel', 'fieldType'])
  // Only previews the key for the hint; the schema derives it again on submit. A label that yields
  // no key shows no hint, and on submit it becomes '' and is rejected with a message under the
  // name.
  const key = customFieldKeyFromLabel(label)
  const keyHint = field ? (
    <>
      Stored as <code>{field.field_name}</code>. Renaming the label is safe; the stored name never changes, so
      nothing you have already recorded is lost.
    </>
  ) : (
    key && (
      <>
        Referred to as <code>{key}</code> in exports and your API.
      </>
    )
  )

  // The choices box and the unit box appear only for the types listed for them. A choice type
  // needs at least one parsed choice, and that error is attached to `choices`, the box shown for
  // exactly those types.
  return (
    <FormDialog
      form={form}
      title={field ? `Edit "${field.field_label}"` : 'Add a custom field'}
      description={`On ${CUSTOM_FIELD_ENTITY_LABELS[entity].toLowerCase()}`}
      submitLabel={field ? 'Save changes' : 'Add field'}
      pendingLabel="Saving…"
      onClose={onClose}
    >
      {save.error && <Notice tone="danger">{save.error.message || 'Could not save the field'}</Notice>}
      <TextField
        form={form}
        name="fieldLabel"
        label="Field name"
        placeholder="Buyer PO number"
        hint={keyHint}
      />
      <SelectField
        form={form}
        name="fieldType"
        label="Kind of information"
        options={CUSTOM_FIELD_TYPE_OPTIONS}
      />
      {CUSTOM_FIELD_CHOICE_TYPES.some((choiceType) => choiceType === type) && (
        <TextareaField
          form={form}
          name="choices"
          label="Choices"
          hint="One per line."
          rows={4}
          placeholder={'Standard\nExpress'}
        />
      )}
      {CUSTOM_FIELD_UNIT_TYPES.some((unitType) => unitType === type) && (
        <TextField form={form} name="unitType" label="Unit (optional)" placeholder="kg" />
      )}
      <TextField
        form={form}
        name="helpText"
        label="Hint (optional)"
        placeholder="Shown under the field when filling it in"
      />
      <CheckboxField form={form} name="isRequired" label="Must be filled in" />
      <CheckboxField
        form={form}
        name="isPublic"
        label="Show this to shoppers"
        hint="Off by default. Leave it off for anything internal — a cost, a supplier reference, a private note. Only fields you turn on can appear on a storefront, which shows those of products."
      />
    </FormDialog>
  )
}
