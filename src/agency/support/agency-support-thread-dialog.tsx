/*
 * Shows the latest reply on one of the agency's own tickets and lets the agency write back.
 * Sending leaves the dialog open, as the mutation is not given `onClose`. It invalidates the list
 * of own tickets instead, from which the parent picks the `ticket` it passes in.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { newId } from '@/foundation/runtime/new-id'
import { TextareaField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { useAgency } from '../use-agency'
import { type AgencySupportTicket, ownTicketsQuery, replyToAgencyTicket } from './support-service'
import { ticketStatusBadge, ticketSubject } from './ticket-display'

/**
 * Trims but accepts an empty message; the disabled submit button is what holds back blank text.
 */
const schema = z.object({ message: z.string().trim() })

export function AgencySupportThreadDialog({
  ticket,
  onClose,
}: {
  ticket: AgencySupportTicket
  onClose: () => void
}) {
  // `newId` is passed uncalled, so React runs it once on mount. The id stays the same when a
  // failed send is tried again.
  const [message_id, setMessageId] = useState(newId)
  // `useAgency` is a hook called inside the options object. That is allowed because the object is
  // built on every render, in the same place.
  const reply = useAppMutation({
    mutationFn: ({ message }: z.output<typeof schema>) =>
      replyToAgencyTicket(ticket, { message_id, message }),
    invalidates: [ownTicketsQuery(useAgency().agency.id).queryKey],
    successToast: 'Reply sent',
    errorToast: { title: 'Could not send your reply' },
    // Runs after a send, when `form`, declared further down, already exists. The written return
    // type keeps the types of `reply` and `form` from depending on each other.
    onSuccess: (): void => {
      // The next message is a different one and needs its own id.
      setMessageId(newId())
      form.discard()
    },
  })
  const form = useZodForm({ schema, defaultValues: { message: '' }, onSubmit: reply.mutateAsync })
  return (
    <FormDialog
      form={form}
      title={ticketSubject(ticket)}
      description={
        <span className="flex flex-wrap items-center gap-2">
          {ticketStatusBadge(ticket)}
          {`Raised ${formatStoreDateTime(ticket.created_at)}`}
        </span>
      }
      submitLabel="Send reply"
      pendingLabel="Sending…"
      cancelLabel="Close"
      submitDisabled={!form.watch('message').trim()}
      onClose={onClose}
    >
      <div className="flex flex-col gap-1.5 text-sm">
        <h3 className="font-medium text-ink">Last reply</h3>
        {ticket.last_reply ? (
          <>
            <p className="whitespace-pre-wrap break-words rounded-lg bg-canvas p-3 text-ink">
              {ticket.last_reply}
            </p>
            <p className="text-ink-faint text-xs">{formatStoreDateTime(ticket.last_reply_at)}</p>
          </>
        ) : (
          <p className="text-ink-faint">{`No reply yet. ${PRODUCT_NAME} will answer you by email.`}</p>
        )}
      </div>
      <TextareaField
        form={form}
        name="message"
        label="Your reply"
        rows={5}
        maxLength={10_000}
        placeholder="Add anything else that would help."
      />
    </FormDialog>
  )
}
