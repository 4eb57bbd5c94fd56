/*
 * Shows one support request as a conversation and lets the store answer it. The row from the list
 * fills the heading at once, while a separate query fetches the current ticket and its messages.
 * The reply box belongs to the same form dialog, so it is there even while the messages are
 * loading or could not be loaded. Sending a reply invalidates the support ticket queries and
 * leaves the dialog open.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { sanitizeHtml } from '@/services/html-sanitiser'
import { TextareaField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { RequestStatusBadge } from './request-status-badge'
import { replyToSupportTicket, type SupportTicket, supportTicketQuery } from './support-service'

/**
 * Trimming happens on validation, so onSubmit gets the reply without outer spaces, while the field
 * keeps what was typed.
 */
const schema = z.object({ message: z.string().trim() })

/** One request with its messages and a reply box. */
export function RequestDialog({ listed, onClose }: { listed: SupportTicket; onClose: () => void }) {
  const timeZone = useStoreTimezone()
  // The query is keyed by the ticket's number, not by its id, because the number is what the
  // backend takes to find a request.
  const query = useQuery(supportTicketQuery(useStoreId(), listed.frappe_ticket_id))
  // The fetched ticket wins as soon as it is there, so a status that changed since the list was
  // loaded shows up here. Until then, or if the fetch fails without earlier data, the listed row
  // stands in.
  const ticket = query.data?.ticket ?? listed
  // One id per reply. It is kept across failed attempts and replaced after a successful one.
  const [message_id, setMessageId] = useState(newId)
  const reply = useStoreMutation({
    mutationFn: replyToSupportTicket,
    invalidates: [['support-tickets']],
    successToast: 'Reply sent.',
    errorToast: (error) => ({ title: getEdgeErrorMessage(error, 'Could not send your reply.') }),
  })
  const form = useZodForm({
    schema,
    defaultValues: { message: '' },
    onSubmit: async ({ message }): Promise<void> => {
      // A rejection here skips the two steps below, so the typed reply and its id remain for
      // another attempt.
      await reply.mutateAsync({ message_id, ticket_id: ticket.frappe_ticket_id, message })
      // The dialog stays open after a reply, so the next one needs an id of its own; without this
      // line it would be sent under the id of the previous reply.
      setMessageId(newId())
      form.discard()
    },
  })

  return (
    <FormDialog
      form={form}
      title={ticket.subject || 'Support request'}
      description={
        <>
          #{ticket.frappe_ticket_id} · Raised {formatStoreDateTime(ticket.created_at, timeZone)}{' '}
          <RequestStatusBadge status={ticket.status} />
        </>
      }
      submitLabel="Send reply"
      cancelLabel="Close"
      submitDisabled={!form.watch('message').trim()}
      onClose={onClose}
    >
      <QueryState
        query={query}
        loading={<Skeleton className="h-20" />}
        errorTitle="Could not load this request."
        isEmpty={query.data?.messages.length === 0}
        empty={<p className="text-ink-faint text-sm">No messages on this request yet.</p>}
      >
        {({ messages }) => (
          <ol className="flex flex-col gap-3 text-sm">
            {messages.map(({ id, sent_or_received, communication_date, content }) => (
              <li
                key={id}
                className={cn(
                  'rounded-lg p-3',
                  sent_or_received === 'Sent' ? 'bg-info-surface' : 'bg-canvas',
                )}
              >
                <p className="mb-1 flex justify-between gap-3 text-ink-soft text-xs">
                  <span className="font-medium text-ink">
                    {sent_or_received === 'Sent' ? 'Support' : 'You'}
                  </span>
                  {formatStoreDateTime(communication_date, timeZone)}
                </p>
                {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised against an allow-list. */}
                <div className="break-words" dangerouslySetInnerHTML={{ __html: sanitizeHtml(content) }} />
              </li>
            ))}
          </ol>
        )}
      </QueryState>
      <TextareaField form={form} name="message" label="Reply" hideLabel rows={3} placeholder="Add a reply" />
    </FormDialog>
  )
}
