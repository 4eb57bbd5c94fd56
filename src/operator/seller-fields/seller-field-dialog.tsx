/*
 * Collects the definition of a custom field and adds it to the marketplace's sellers in one
 * request. The form validates against the shared schema and starts from its blank values, then
 * passes the result to the mutation. On success the list of seller fields is invalidated and a
 * toast says how many sellers received the field. The form's watched values drive what is on
 * screen: whether the button can be pressed and whether the choices box is there.
 */
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import {
  CUSTOM_FIELD_CHOICE_TYPES,
  CUSTOM_FIELD_ENTITY_OPTIONS,
  CUSTOM_FIELD_TYPE_OPTIONS,
} from '@/services/custom-fields'
import { CheckboxField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { NEW_SELLER_FIELD, sellerFieldSchema } from './seller-field-form'
import { provisionSellerField, sellerFieldsQuery } from './seller-fields-service'

/**
 * It takes no existing field, so it can only add. The same onClose serves the form's own closing
 * and the mutation.
 */
export function SellerFieldDialog({ onClose }: { onClose: () => void }) {
  const add = useAppMutation({
    mutationFn: provisionSellerField,
    invalidates: [sellerFieldsQuery.queryKey],
    // The first argument is what provisionSellerField returned, a number of sellers; the label
    // comes from the submitted values, so the toast names what was actually sent.
    successToast: (sellers, { field_label }) =>
      `“${field_label}” added to ${formatCount(sellers, 'seller')}.`,
    errorToast: 'Could not add the field',
    onClose,
  })
  const form = useZodForm({
    schema: sellerFieldSchema,
    defaultValues: NEW_SELLER_FIELD,
    onSubmit: add.mutateAsync,
  })
  // Watching field_label renders the dialog again as it changes, and a label of spaces alone keeps
  // the button disabled. Watching field_type does the same for the choices box, which appears only
  // for the types listed in CUSTOM_FIELD_CHOICE_TYPES.
  return (
    <FormDialog
      form={form}
      title="Add a field for every seller"
      submitLabel="Add to every seller"
      pendingLabel="Adding…"
      submitDisabled={!form.watch('field_label').trim()}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="field_label"
        label="Field name"
        placeholder="Handling code"
        hint="What sellers see beside the box. It cannot be changed once sellers start filling it in."
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField
          form={form}
          name="entity_type"
          label="Recorded on"
          options={CUSTOM_FIELD_ENTITY_OPTIONS}
        />
        <SelectField
          form={form}
          name="field_type"
          label="Kind of information"
          options={CUSTOM_FIELD_TYPE_OPTIONS}
        />
      </div>
      {CUSTOM_FIELD_CHOICE_TYPES.includes(form.watch('field_type')) && (
        <TextareaField
          form={form}
          name="choices"
          label="Choices"
          rows={3}
          placeholder={'Standard\nExpress'}
          hint="One per line. A field sellers pick from needs at least one choice."
        />
      )}
      <TextField
        form={form}
        name="help_text"
        label="Guidance for sellers"
        placeholder="Optional — shown under the box"
      />
      <CheckboxField form={form} name="is_required" label="Must be filled in" />
      <CheckboxField
        form={form}
        name="is_public"
        label="Show this to shoppers"
        hint="Leave off for anything internal to your sellers’ businesses."
      />
      <p className="text-ink-soft text-sm">
        This is added to every seller trading on your marketplace, and to any seller you admit later. Where a
        seller already has a field of their own by the same name, theirs is left exactly as it is.
      </p>
    </FormDialog>
  )
}
