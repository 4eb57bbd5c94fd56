/*
 * Lets a buyer dispute an escrow by picking a reason and optionally describing the problem. The
 * form passes its validated values to the mutation, which adds the escrow's id and refreshes the
 * wholesale data afterwards. The dialog holds no open flag of its own: the parent mounts it for
 * one escrow and removes it through onClose.
 */
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { SelectField, TextareaField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { disputeSourcingEscrow, type SourcingEscrow, sourcingAmount } from './sourcing-service'

/**
 * Each value is sent to the backend as it stands, while the label is only shown. The form's
 * default reason has to stay one of these values, because the schema accepts any string and would
 * not catch a mismatch.
 */
const SOURCING_DISPUTE_REASONS = [
  { value: 'not_as_described', label: 'Not as described' },
  { value: 'not_received', label: 'Not received' },
  { value: 'damaged', label: 'Arrived damaged' },
  { value: 'wrong_quantity', label: 'Wrong quantity' },
  { value: 'other', label: 'Other' },
]

export function EscrowDisputeDialog({ escrow, onClose }: { escrow: SourcingEscrow; onClose: () => void }) {
  const open = useStoreMutation({
    mutationFn: disputeSourcingEscrow,
    invalidates: [WHOLESALE_KEY],
    successToast: {
      title: 'Dispute opened',
      description: 'Our team will review it. Your funds stay in escrow until it is resolved.',
    },
    errorToast: failureToast('Could not open dispute'),
    onClose,
  })
  const form = useZodForm({
    schema: z.object({ reason: z.string(), description: optionalText() }),
    defaultValues: { reason: 'not_as_described', description: '' },
    // Returns the mutation's promise, so the form can follow the request to its end. The service
    // takes a description that is a string or absent, hence the step from null to undefined.
    onSubmit: ({ reason, description }) =>
      open.mutateAsync({ escrow_id: escrow.id, reason, description: description ?? undefined }),
  })
  return (
    <FormDialog
      form={form}
      title="Report a problem"
      description={`Your escrowed funds (${sourcingAmount(escrow.currency, escrow.gross_amount)}) stay held until this is resolved.`}
      submitLabel="Open dispute"
      onClose={onClose}
    >
      <SelectField form={form} name="reason" label="Reason" options={SOURCING_DISPUTE_REASONS} />
      <TextareaField
        form={form}
        name="description"
        label="What went wrong?"
        rows={4}
        placeholder="Describe the issue so we can help resolve it."
      />
    </FormDialog>
  )
}
