/*
 * Collects a subject and a message and creates a ticket from the agency to the platform's support
 * team. On success the mutation refreshes the list of own tickets and closes the dialog.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { newId } from '@/foundation/runtime/new-id'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { useAgency } from '../use-agency'
import { createAgencyTicket, ownTicketsQuery } from './support-service'

/**
 * Both texts are trimmed before they are sent. Empty ones would pass, so the submit button checks
 * for them.
 */
const schema = z.object({ subject: z.string().trim(), message: z.string().trim() })

export function NewAgencySupportRequestDialog({ onClose }: { onClose: () => void }) {
  // One id per opening of the dialog. A retry after a failure sends the same id again, and no
  // setter is needed because success closes the dialog; the next opening mounts a fresh one.
  const [message_id] = useState(newId)
  const create = useAppMutation({
    mutationFn: (request: z.output<typeof schema>) => createAgencyTicket({ message_id, ...request }),
    invalidates: [ownTicketsQuery(useAgency().agency.id).queryKey],
    successToast: `Request sent to ${PRODUCT_NAME}`,
    errorToast: { title: 'Could not send your request' },
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: { subject: '', message: '' },
    onSubmit: create.mutateAsync,
  })
  // Watching re-renders on each change, which keeps the submit button current. A subject of two
  // spaces trims to nothing and leaves it disabled.
  const { subject, message } = form.watch()
  return (
    <FormDialog
      form={form}
      title="New request"
      description={`Goes to the ${PRODUCT_NAME} support team`}
      submitLabel="Send request"
      pendingLabel="Sending…"
      submitDisabled={!subject.trim() || !message.trim()}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="subject"
        required
        label="Subject"
        placeholder="Payouts are a day behind"
        maxLength={200}
      />
      <TextareaField
        form={form}
        name="message"
        required
        label="Message"
        rows={6}
        maxLength={10_000}
        placeholder="What happened, what you expected, and anything you have already tried."
      />
    </FormDialog>
  )
}
