/*
 * Adds or edits one way for customers to pay an invoice. The chosen type's template decides which
 * detail fields appear, and toRow turns the form's values into the stored row, including the
 * printed instructions and the QR data. A new method is saved whole. An edit is first merged with
 * the row as it is stored now, and then only its changed fields are written. valuesOf and toRow
 * are opposite directions between row and form, so a field added to one usually needs its
 * counterpart in the other.
 */
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  getPaymentMethods,
  type InvoicePaymentMethod,
  savePaymentMethod,
  updatePaymentMethod,
} from '@/services/receivables/invoice-payment-methods'
import { buildPaymentInstructions } from '@/services/receivables/payment-instructions'
import {
  PAYMENT_METHOD_TEMPLATES,
  TEXT_FIELDS,
  type TextFieldName,
  templateOf,
} from '@/services/receivables/payment-method-templates'
import { editedFields } from '@/shared/forms/edited-fields'
import { SelectField, SwitchField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'

/**
 * Feeds both the select and the enum in methodSchema, so the types on offer and the types accepted
 * cannot drift apart.
 */
const TYPES = PAYMENT_METHOD_TEMPLATES.map(({ id, name }) => ({ value: id, label: name }))

/**
 * Object.fromEntries loses the names of the keys, hence the cast below. The details are optional
 * because a method fills in just those that its type shows.
 */
const textFields = Object.fromEntries(Object.keys(TEXT_FIELDS).map((name) => [name, z.string().optional()]))
const detailsSchema = z.object({
  ...(textFields as Record<TextFieldName, z.ZodOptional<z.ZodString>>),
  show_qr: z.boolean().optional(),
})
/**
 * template_id is a plain string going in and one of the template ids coming out. That lets a new
 * form start with '', which the enum then refuses with its message until a type is chosen.
 */
const methodSchema = detailsSchema.extend({
  template_id: z.string().pipe(
    z.enum(
      TYPES.map(({ value }) => value),
      'Payment method type is required',
    ),
  ),
  method_name: requiredText('Display name is required'),
  is_active: z.boolean(),
})

type MethodValues = z.output<typeof methodSchema>

/** With every detail named, also those that only a colleague has filled in. */
const valuesOf = (method: InvoicePaymentMethod): MethodValues => ({
  ...Object.fromEntries(Object.keys(detailsSchema.shape).map((name) => [name, undefined])),
  ...detailsSchema.safeParse(method.account_details).data,
  template_id: method.method_type,
  method_name: method.method_name,
  is_active: method.is_active ?? true,
})

/**
 * Also used on the stored method during an edit, so that derived columns such as the instructions
 * are compared after the same treatment on both sides.
 */
function toRow(values: MethodValues) {
  const template = templateOf(values.template_id)
  // The form keeps what was typed for another type, but a link that it no longer shows must not be printed.
  const hasLink = template?.fields.includes('payment_url') === true
  // account_details keeps the whole set of form values, even details of a type no longer chosen.
  // If a link was typed and the type then changed to one without payment_url, the link stays in
  // account_details, but show_qr_code is false and qr_code_data is ''.
  return {
    method_name: values.method_name,
    method_type: values.template_id,
    instructions: buildPaymentInstructions(values.template_id, values),
    account_details: values,
    is_active: values.is_active,
    show_qr_code: hasLink && values.show_qr === true,
    qr_code_data: (hasLink && values.payment_url) || '',
    icon_name: template?.icon,
    color_hex: template?.color,
  }
}

interface Props {
  /** The one to edit; a new one without it. */
  method?: InvoicePaymentMethod
  /**
   * Used for a new method only; an edit leaves the stored position as it is.
   */
  displayOrder: number
  onClose: () => void
}

export function PaymentMethodForm({ method, displayOrder, onClose }: Props) {
  // The initializer runs once, so the id of a new method stays the same across renders, and a
  // second try after a failed save sends the same id again.
  const [id] = useState(() => method?.id ?? newId())
  const save = useStoreMutation({
    // The values from the form are laid over `seen`, so a detail missing from the parsed values
    // falls back to what the form was opened with. mergedRecord gets that record, the values seen
    // at opening, and a way to read the current ones, which it needs to tell this user's edits
    // from a colleague's.
    mutationFn: async (storeId, values: MethodValues) => {
      if (!method) return savePaymentMethod(storeId, { ...toRow(values), id, display_order: displayOrder })
      let storedMethod = method
      const seen = valuesOf(method)
      const row = toRow(
        await mergedRecord({ ...seen, ...values }, seen, async () => {
          // The assignment reaches out of the callback on purpose: the comparison below must be
          // made with the row just read. If the method is no longer in the list, the one passed in
          // stands in for it.
          storedMethod = (await getPaymentMethods(storeId)).find((one) => one.id === id) ?? method
          return valuesOf(storedMethod)
        }),
      )
      // The details repeat the name and the switch, which alone are no reason to write an account's number again.
      const { method_name, is_active } = row
      // The new name and switch are put into the stored details before comparing. After a mere
      // rename from "Bank" to "Main account", method_name differs but account_details is equal on
      // both sides and is left out of the update.
      const storedRow = toRow(valuesOf(storedMethod))
      const account_details = { ...storedRow.account_details, method_name, is_active }
      return updatePaymentMethod(storeId, id, editedFields(row, { ...storedRow, account_details }))
    },
    invalidates: [['invoice-payment-methods']],
    successToast: method ? 'Payment method updated successfully' : 'Payment method added successfully',
    errorToast: 'Error',
    onClose,
  })
  const form = useZodForm({
    schema: methodSchema,
    defaultValues: method ? valuesOf(method) : { template_id: '', method_name: '', is_active: true },
    onSubmit: save.mutateAsync,
  })
  // Suggests the type's name only while the name is empty, so typed text is kept. A suggestion
  // counts as text too: after picking one type and then another, the first type's name remains.
  // Clearing the error removes a "required" message from an earlier attempt to submit.
  const nameAfterType = (type: string) => {
    if (form.getValues('method_name')) return
    form.setValue('method_name', templateOf(type)?.name ?? '')
    form.clearErrors('method_name')
  }

  return (
    <FormDialog
      form={form}
      title={method ? 'Edit Payment Method' : 'Add Payment Method'}
      submitLabel={method ? 'Update Method' : 'Add Method'}
      onClose={onClose}
    >
      <SelectField
        form={form}
        name="template_id"
        label="Payment Method Type"
        placeholder="Select payment method type"
        options={TYPES}
        onValueChange={nameAfterType}
      />
      <TextField
        form={form}
        name="method_name"
        label="Display Name"
        placeholder="How this will appear on invoices"
        hint='For example "Pay by Card" or "Business Bank Account"'
      />
      {templateOf(form.watch('template_id'))?.fields.map((name) => {
        // Must come before the lookup in TEXT_FIELDS, since show_qr is a switch and not one of the
        // text fields.
        if (name === 'show_qr')
          return <SwitchField key={name} form={form} name={name} label="Show QR Code on Invoice" />
        // The schema leaves these details optional, so whether a field is required is read from
        // its label: one containing "(Optional)" is not. Rewording a label can therefore change
        // this.
        const field = {
          form,
          name,
          ...TEXT_FIELDS[name],
          required: !TEXT_FIELDS[name].label.includes('(Optional)'),
        }
        return name === 'custom_instructions' ? (
          <TextareaField key={name} {...field} rows={6} />
        ) : (
          <TextField key={name} {...field} />
        )
      })}
      <SwitchField form={form} name="is_active" label="Show on invoices" />
    </FormDialog>
  )
}
