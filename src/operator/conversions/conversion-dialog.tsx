/*
 * Lets an operator decide one request to turn a store into a wholesale store, next to the trading
 * figures and notes that inform the decision. The three footer buttons end in the same `send`
 * function: two call it directly, and the primary one goes through the form's submit. From there a
 * single mutation picks the service call, refreshes the conversion queue and the merchant data,
 * and shows a toast worded for the decision. Requests that can no longer be decided show the same
 * details without the buttons or the note field.
 */
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { TextareaField } from '@/shared/forms/fields'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { DraftDialog } from '@/ui/draft-dialog'
import { StatCard } from '@/ui/stat-card'
import { toastError } from '@/ui/toast'
import { MERCHANT_KEYS } from '../merchants/merchants-service'
import { formatFigure } from '../statistics/format-figure'
import { agencyOf, revenueOf, vendorTypeOf } from './conversion-labels'
import {
  type ConversionQueueEntry,
  requestConversionClarification,
  reviewB2bConversion,
} from './conversions-service'

/**
 * The first two values go to the review procedure, while `needs_clarification` goes to a procedure
 * of its own.
 */
type Decision = 'approved' | 'rejected' | 'needs_clarification'

const schema = z.object({ note: z.string() })

/**
 * Builds the wording for all three decisions and picks one by key. The party named is the agency
 * when there is one and otherwise the store, so a declined request without an agency reads as the
 * store having been notified. Approval names the store in both cases, because the store is what
 * changes.
 */
function outcomeOf({ store_name, agency_name }: ConversionQueueEntry, decision: Decision) {
  const asker = agency_name ?? store_name
  return {
    approved: {
      title: 'Store converted to wholesale',
      description: `${store_name} can now quote, take purchase orders and invoice on terms.`,
    },
    rejected: { title: 'Request declined', description: `${asker} has been notified.` },
    needs_clarification: {
      title: agency_name ? 'Sent back to the agency' : 'Sent back to the merchant',
      description: `${asker} has been told what is needed.`,
    },
  }[decision]
}

export function ConversionDialog({ entry, onClose }: { entry: ConversionQueueEntry; onClose: () => void }) {
  const timeZone = useStoreTimezone()
  const asker = entry.agency_name ? 'agency' : 'merchant'
  // A store answers a question by mail, so its own request can still be decided.
  const isOpen = entry.status === 'pending' || (entry.status === 'needs_clarification' && !entry.agency_name)
  // The note travels with the decision as one variable, so the success toast can look up its text
  // from the decision that was actually sent. Merchant queries are invalidated as well because an
  // approval changes the store itself.
  const decide = useAppMutation({
    mutationFn: ({ decision, note }: { decision: Decision; note: string }) =>
      decision === 'needs_clarification'
        ? requestConversionClarification(entry, note)
        : reviewB2bConversion(entry, decision, note),
    invalidates: [['operator', 'conversions'], ...MERCHANT_KEYS],
    successToast: (_, { decision }) => ({ ...outcomeOf(entry, decision), variant: 'success' }),
    errorToast: 'Action failed',
    onClose,
  })
  // Submitting the form means approval, including a submit from the keyboard. The callback may
  // name `send` before its declaration because function declarations are hoisted.
  const form = useZodForm({ schema, defaultValues: { note: '' }, onSubmit: () => send('approved') })
  // Reads the note from the form directly, since two of the buttons bypass form submission. A note
  // of only spaces counts as empty: it stops a request for more detail with an error toast and
  // sends nothing, but an approval or a refusal goes ahead with an empty note.
  function send(decision: Decision): void {
    const note = form.getValues('note').trim()
    if (decision === 'needs_clarification' && !note)
      toastError('Say what you need', `Add a note so the ${asker} knows what to send.`)
    else decide.mutate({ decision, note })
  }
  // Either value can be missing. The detail list filters on `value`, so a request without a
  // decision note gets no blank row.
  const notes = [
    { label: entry.agency_name ? "Agency's note" : "Merchant's note", value: entry.rationale },
    { label: 'Decision note', value: entry.review_notes },
  ]
  return (
    <DraftDialog
      title={entry.store_name}
      onClose={onClose}
      isSending={form.isSending}
      unsaved={form.formState.isDirty}
      onSubmit={form.submit}
      bodyClassName="flex flex-col gap-4"
      footer={
        isOpen && (
          <>
            <Button disabled={decide.isPending} onClick={() => send('needs_clarification')}>
              Ask for more detail
            </Button>
            <Button disabled={decide.isPending} onClick={() => send('rejected')}>
              Decline
            </Button>
            <Button type="submit" variant="primary" disabled={decide.isPending}>
              {decide.isPending ? 'Working…' : 'Convert to wholesale'}
            </Button>
          </>
        )
      }
    >
      <div className="grid grid-cols-2 gap-2">
        <StatCard label="Paid orders" value={formatFigure(entry.paid_orders)} />
        <StatCard label="Revenue" value={revenueOf(entry)} />
        <StatCard label="Products" value={formatFigure(entry.product_count)} />
        <StatCard label="Customers" value={formatFigure(entry.customer_count)} />
      </div>
      <DetailList
        items={[
          { label: 'Agency', value: agencyOf(entry) },
          { label: 'Requested as', value: vendorTypeOf(entry) },
          { label: 'Store age', value: formatCount(entry.store_age_days, 'day') },
          { label: 'Requested', value: formatStoreDate(entry.requested_at, timeZone) },
          ...notes.filter(({ value }) => value),
        ]}
      />
      {isOpen && (
        <TextareaField
          form={form}
          name="note"
          label="Decision note (optional)"
          rows={2}
          placeholder={`Shared with the ${asker}`}
          hint="Approving lets this merchant quote, take purchase orders and invoice on terms. Being listed as a verified supplier is a separate review."
        />
      )}
    </DraftDialog>
  )
}
