/*
 * Asks for one reason and rejects a store's whole submission with it. The reason picker feeds the
 * form, the schema checks the choice, and the parent gets the resolved text and sends it.
 */
import * as z from 'zod'
import { FieldError } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { resolveItemReason } from './item-decisions'
import { ReasonPicker } from './reason-picker'

/**
 * The resolved text itself is the test: an empty string fails, so a custom reason of three spaces
 * is refused. The error lands on `reason` as a whole, where the dialog reads it.
 */
const schema = z.object({
  reason: z
    .object({ reasonPreset: z.string(), reasonCustom: z.string() })
    .refine(resolveItemReason, 'A reason is required to reject the whole listing.'),
})

interface RejectListingDialogProps {
  storeName: string
  onReject: (reason: string) => Promise<unknown>
  onClose: () => void
}

export function RejectListingDialog({ storeName, onReject, onClose }: RejectListingDialogProps) {
  const form = useZodForm({
    schema,
    defaultValues: { reason: { reasonPreset: '', reasonCustom: '' } },
    // Returns the parent's promise, so the form can wait for the outcome.
    onSubmit: ({ reason }) => onReject(resolveItemReason(reason)),
  })
  return (
    <FormDialog
      form={form}
      title="Reject entire listing"
      description={`Rejects every product in ${storeName}’s submission. They can fix and resubmit.`}
      submitLabel="Reject listing"
      pendingLabel="Rejecting…"
      submitVariant="danger"
      bodyClassName="gap-1.5"
      onClose={onClose}
    >
      <p className="font-medium text-ink text-sm">Reason</p>
      <ReasonPicker
        multiline
        value={form.watch('reason')}
        onValueChange={(reason) => {
          // The picker isn't a registered input, so its value is written by hand.
          form.setValue('reason', reason, { shouldDirty: true })
          // Removes the old message as soon as the reason changes.
          form.clearErrors('reason')
        }}
      />
      <FieldError>{form.formState.errors.reason?.message}</FieldError>
    </FormDialog>
  )
}
