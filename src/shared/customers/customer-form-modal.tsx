import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { looksLikeEmail } from '@/foundation/text/email'
import type { Customer } from '@/services/customers/customers-service'
import { CustomFieldsPanel, type CustomFieldsPanelProps } from '@/shared/custom-fields/custom-fields-panel'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Notice } from '@/ui/notice'

const customerSchema = z.object({
  name: requiredText('Name is required'),
  email: requiredText('Email is required').refine(looksLikeEmail, 'Invalid email address'),
  phone: requiredText('Phone number is required'),
  address: z.string(),
})

export type CustomerFormValues = z.infer<typeof customerSchema>

export interface CustomerFormModalProps {
  /** The one to edit; a new one without it. */
  customer?: Pick<Customer, 'id' | 'name' | 'email' | 'phone' | 'address'>
  /** Saves the values. The dialog then closes, unless this throws or resolves to `false`. */
  onSubmit: (values: CustomerFormValues & { id?: string }) => Promise<unknown>
  onClose: () => void
  customFieldProps?: CustomFieldsPanelProps
}

export function CustomerFormModal({ customer, onSubmit, onClose, customFieldProps }: CustomerFormModalProps) {
  const form = useZodForm({
    schema: customerSchema,
    defaultValues: {
      name: customer?.name ?? '',
      email: customer?.email ?? '',
      phone: customer?.phone ?? '',
      address: customer?.address ?? '',
    },
    onSubmit: (values): Promise<void> =>
      onSubmit({ ...values, id: customer?.id }).then(
        (outcome) => (outcome === false ? undefined : onClose()),
        (error: unknown) =>
          form.setError('root', {
            message: getErrorMessage(error, 'An error occurred while saving the customer'),
          }),
      ),
  })
  const failure = form.formState.errors.root?.message
  const field = { form, disabled: form.isSubmitting }
  return (
    <FormDialog
      form={form}
      title={customer ? 'Edit Customer' : 'Add New Customer'}
      submitLabel={customer ? 'Update Customer' : 'Add Customer'}
      pendingLabel={customer ? 'Updating...' : 'Adding...'}
      onClose={onClose}
    >
      {failure && <Notice tone="danger">{failure}</Notice>}
      <TextField {...field} name="name" label="Name" required placeholder="Enter customer name" />
      <TextField
        {...field}
        name="email"
        type="email"
        label="Email"
        required
        placeholder="Enter email address"
      />
      <TextField {...field} name="phone" type="tel" label="Phone" required placeholder="Enter phone number" />
      <TextareaField
        {...field}
        name="address"
        label="Address (Optional)"
        rows={3}
        placeholder="Enter address"
      />
      {customFieldProps && (
        <div className="border-line-soft border-t pt-4 empty:hidden">
          <CustomFieldsPanel {...customFieldProps} />
        </div>
      )}
    </FormDialog>
  )
}
