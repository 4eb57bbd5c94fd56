/*
 * Collects a new support request and sends it to the backend as a ticket. The parent keeps the
 * component mounted and switches it with isOpen, so the form's draft and the message id outlive a
 * closed dialog. A successful send replaces the id, closes the dialog and clears the form.
 */
import { useState } from 'react'
import * as z from 'zod'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { SUPPORT_TOPICS } from '@/shared/support-requests'
import { createSupportTicket } from './support-service'

const schema = z.object({ subject: z.string().trim(), topic: z.string(), message: z.string().trim() })

/** Stays mounted while closed, so that a half-written request is still there at the next opening. */
export function NewRequestDialog({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  // Passing newId itself, not its result, makes React call it only on the first render. The id
  // then stays the same until a send succeeds.
  const [message_id, setMessageId] = useState(newId)
  const send = useStoreMutation({
    mutationFn: createSupportTicket,
    invalidates: [['support-tickets']],
    successToast: 'Support request sent — we have emailed you a confirmation.',
    errorToast: (error) => ({ title: getEdgeErrorMessage(error, 'Could not send your request.') }),
  })
  const form = useZodForm({
    schema,
    defaultValues: { subject: '', topic: '', message: '' },
    onSubmit: async (request): Promise<void> => {
      // If this rejects, the lines below are skipped: the dialog stays open with its text, and
      // another attempt carries the same message_id.
      await send.mutateAsync({ message_id, ...request })
      setMessageId(newId())
      onClose()
      form.discard()
    },
  })
  // Topic is optional and therefore not checked. A subject of "Help" with a message of two spaces
  // still counts as incomplete.
  const isIncomplete = form.watch(['subject', 'message']).some((text) => !text.trim())
  // This return has to come after the hooks, which React needs to run in the same order on every
  // render, open or closed.
  if (!isOpen) return null

  return (
    <FormDialog
      form={form}
      title="New support request"
      submitLabel="Send request"
      submitDisabled={isIncomplete}
      guarded={form.isSubmitting}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="subject"
        required
        label="What do you need help with?"
        placeholder="A short summary"
        maxLength={200}
      />
      <SelectField
        form={form}
        name="topic"
        label={
          <>
            What is this about? <span className="font-normal text-ink-faint">(optional)</span>
          </>
        }
        hint="Helps us check the right things first and get your request to the right person."
        options={SUPPORT_TOPICS}
      />
      <TextareaField
        form={form}
        name="message"
        required
        label="Tell us more"
        rows={5}
        placeholder="What happened, and what were you expecting?"
      />
    </FormDialog>
  )
}
