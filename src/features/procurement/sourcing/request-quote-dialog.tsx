/*
 * Collects the quantity, an optional target price and an optional message for one listing, and
 * sends them to the supplier as a quote request. The quantity starts at the listing's minimum
 * order and may not go below it. On success the parent both closes the dialog and moves on to the
 * next view.
 */
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { NumberField, TextareaField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredNumber } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { type SourcingListing, sourcingAmount, submitSourcingRfq } from './sourcing-service'

export function RequestQuoteDialog({
  listing,
  onSubmitted,
  onClose,
}: {
  listing: SourcingListing
  onSubmitted: () => void
  onClose: () => void
}) {
  // One id for the whole dialog, so that a retry doesn't send a second request.
  const [id] = useState(newId)
  const send = useStoreMutation({
    mutationFn: submitSourcingRfq,
    invalidates: [WHOLESALE_KEY],
    successToast: { title: 'Request sent', description: 'The supplier will respond with a quote.' },
    errorToast: failureToast('Could not send request'),
    // Both callbacks are needed: the first clears the parent's selected listing, the second only
    // switches the tab.
    onClose: () => {
      onClose()
      onSubmitted()
    },
  })
  // One message serves each way the quantity can fail. With a minimum of 50, an entry of 49 fails
  // `min`; with a minimum of 0, an entry of 0 passes `min` but is stopped by `positive`.
  const tooFew = `Minimum order is ${listing.moq.toLocaleString()} units`
  const form = useZodForm({
    schema: z.object({
      quantity: requiredNumber(tooFew, z.number().positive(tooFew).min(listing.moq, tooFew)),
      target_price: z.number().nullable(),
      message: optionalText(),
    }),
    defaultValues: { quantity: listing.moq, target_price: null, message: '' },
    // The unit price shown as a placeholder is never submitted; a target price left empty goes out
    // as null.
    onSubmit: (values) => send.mutateAsync({ id, listing_id: listing.id, ...values }),
  })
  return (
    <FormDialog
      form={form}
      title="Request a quote"
      description={`${listing.title} — ${listing.supplier_display_name}`}
      submitLabel="Send request"
      sentByButton
      onClose={onClose}
    >
      <NumberField
        form={form}
        name="quantity"
        label={`Quantity (min ${listing.moq.toLocaleString()})`}
        digits={3}
      />
      <NumberField
        form={form}
        name="target_price"
        label="Target price per unit (optional)"
        min={0}
        digits={2}
        step={0.01}
        placeholder={sourcingAmount(listing.currency, listing.unit_price)}
      />
      <TextareaField form={form} name="message" label="Message (optional)" rows={3} />
    </FormDialog>
  )
}
