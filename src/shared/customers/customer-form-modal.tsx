/*
 * Adds or edits a customer in a dialog. A submission runs in a fixed order: the custom fields
 * panel saves first, then the email address is looked up among the other customers, and last the
 * caller's onSubmit gets the values with the id. A step that says no ends the submission and
 * leaves the dialog open with what was typed. The panel's save is not undone when a later step
 * stops.
 */
import { useRef, useState } from 'react'
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { looksLikeEmail } from '@/foundation/text/email'
import { findCustomerWithEmail } from '@/services/customers/customers-service'
import {
  CustomFieldsPanel,
  type CustomFieldsPanelHandle,
  type CustomFieldsPanelProps,
} from '@/shared/custom-fields/custom-fields-panel'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useWhileShown } from '@/ui/use-while-shown'

/**
 * The address may stay empty but is still a string, so the caller gets an empty string, not null,
 * for a customer without one.
 */
const schema = z.object({
  name: z.string().min(1, 'Name is required'),
  email: z.string().min(1, 'Email is required').refine(looksLikeEmail, 'Invalid email address'),
  phone: z.string().min(1, 'Phone number is required'),
  address: z.string(),
})

export type CustomerFormValues = z.output<typeof schema>

interface CustomerFormModalProps {
  /** The customer to edit; without one the form adds. */
  customer?: {
    id: string
    name: string
    email?: string | null
    phone?: string | null
    address?: string | null
  }
  /**
   * Without these no panel is shown, and submitting saves the customer alone.
   */
  customFieldProps?: CustomFieldsPanelProps
  /**
   * The dialog closes afterwards, unless this resolves to `false` or rejects. A rejection is shown in the form.
   * A new customer keeps its `id` when the form is submitted again, so that a retry adds nobody twice.
   */
  onSubmit: (values: CustomerFormValues & { id: string }) => Promise<unknown>
  onClose: () => void
}

export function CustomerFormModal({ customer, customFieldProps, onSubmit, onClose }: CustomerFormModalProps) {
  // For use after the awaited save, by which time the user may have closed the dialog. Cancelling
  // calls onClose directly.
  const closeAfterwards = useWhileShown(onClose)
  // Kept in state so that it is chosen once per mounted dialog; calling newId on each render would
  // give a retry another id.
  const [id] = useState(() => customer?.id ?? newId())
  const storeId = useStoreId()
  const { confirm, dialog } = useConfirmDialog()
  // Resolves to whether the save may go on. An address that differs from the stored one only in
  // upper and lower case skips the lookup. A new customer has no stored address, so theirs is
  // looked up.
  const isMeant = async ({ name, email, id }: CustomerFormValues & { id: string }) => {
    if (email.toLowerCase() === customer?.email?.toLowerCase()) return true
    // An address that can't be looked up holds nobody up: two customers may share one.
    const other = await findCustomerWithEmail(storeId, { id, email }).catch(() => null)
    // Null stands for both nobody found and a failed lookup.
    if (!other) return true
    return confirm({
      title: `${other.name} has this email address already`,
      message: `If ${name} is the same person, purchases and offers are then spread over two customers. If ${email} is your own address, given for somebody without one, save it.`,
      confirmLabel: 'Save anyway',
      cancelLabel: 'Go back',
    })
  }
  // Stays null when no panel is shown. The optional call in onSubmit then gives undefined, which
  // is not false, so the submission goes on.
  const ownFields = useRef<CustomFieldsPanelHandle>(null)
  const form = useZodForm({
    schema,
    defaultValues: {
      name: customer?.name ?? '',
      email: customer?.email ?? '',
      phone: customer?.phone ?? '',
      address: customer?.address ?? '',
    },
    // The return type is written out because the callback uses form inside the expression that
    // defines it, and TypeScript can't infer a type from itself.
    onSubmit: async (values): Promise<void> => {
      // They have their own button, but saving the customer saves them too.
      if ((await ownFields.current?.save()) === false) return
      if (!(await isMeant({ ...values, id }))) return
      // Only a strict false keeps the dialog open, so a caller that returns nothing still closes
      // it. Both handlers go into one call of then, so the second one catches a rejected save but
      // not an error thrown while closing.
      await onSubmit({ ...values, id }).then(
        (result) => result !== false && closeAfterwards(),
        (error) =>
          form.setError('root', {
            message: getErrorMessage(error, 'An error occurred while saving the customer'),
          }),
      )
    },
  })
  // A scanned code is nobody's name, address or number.
  const field = { form, disabled: form.isSubmitting, 'data-scanner-input': true }
  // This error belongs to no single input, so it is shown above them all.
  const failure = form.formState.errors.root?.message
  // The question about a shared address is rendered beside the form dialog, which stays open while
  // isMeant waits for the answer.
  return (
    <>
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
          hint={`${customer ? 'Invoices go there.' : 'Invoices go there, and a welcome at once, unless you have switched that message off under Integrations, “Email & SMS”.'} For somebody without one enter your own: an invented one may be a stranger’s.`}
        />
        <TextField
          {...field}
          name="phone"
          type="tel"
          label="Phone"
          required
          placeholder="Enter phone number"
        />
        <TextareaField
          {...field}
          name="address"
          label="Address (Optional)"
          rows={3}
          placeholder="Enter address"
        />
        {customFieldProps && (
          <div className="border-line-soft border-t pt-4 empty:hidden">
            <CustomFieldsPanel {...customFieldProps} ref={ownFields} />
          </div>
        )}
      </FormDialog>
      {dialog}
    </>
  )
}
