/*
 * Lets a manager reword a prepared message to an applicant, then store it or send it. Saving and
 * sending share storeEdits, because the sending call takes only the notice's id and the texts must
 * be stored first. The texts last known to be stored are kept in state and serve as the base for
 * merging and for detecting changes. Once sent, the message can still be read here but not
 * changed.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { DraftDialog } from '@/ui/draft-dialog'
import { Notice } from '@/ui/notice'
import { useAgency, useIsManager } from '../use-agency'
import {
  type ApplicantNotice,
  applicantNoticesQuery,
  listApplicantNotices,
  sendApplicantNotice,
  updateApplicantNotice,
} from './notices-service'

/**
 * Both buttons validate against this, so even a draft saved for later needs a subject and a
 * message.
 */
const schema = z.object({ subject: requiredText('Enter a subject.'), body: requiredText('Enter a message.') })

type Texts = z.output<typeof schema>

export function ApplicantNoticeDialog({ notice, onClose }: { notice: ApplicantNotice; onClose: () => void }) {
  const { agency } = useAgency()
  const invalidates = [applicantNoticesQuery(agency.id).queryKey]
  // A failed sending has stored the edits, which may be undone before the next.
  const [seen, setSeen] = useState<Texts>({ subject: notice.subject ?? '', body: notice.body ?? '' })

  // Merges the form's texts with the currently stored ones, writes them if they differ from the
  // last known state, and remembers the result. It rejects when reading or writing fails, which
  // stops a sending that waits for it.
  async function storeEdits(texts: Texts): Promise<void> {
    const readAgain = async () => {
      // If the notice is no longer in the list, the last known texts take its place, so the merge
      // still has something to work with.
      const { subject, body } =
        (await listApplicantNotices(agency.id)).find(({ id }) => id === notice.id) ?? seen
      // Nullable columns become strings, the same form as in the state and the form fields.
      // Otherwise null would count as a change.
      return { subject: subject ?? '', body: body ?? '' }
    }
    const { subject, body } = await mergedRecord(texts, seen, readAgain)
    // Sending an unedited message therefore skips the write.
    if (subject === seen.subject && body === seen.body) return
    await updateApplicantNotice(notice.id, subject, body)
    // Runs only after the write has succeeded. If the sending then fails, the next attempt
    // compares with what is really stored, so restoring the old wording counts as an edit and is
    // written.
    setSeen({ subject, body })
  }

  const save = useAppMutation({
    mutationFn: storeEdits,
    invalidates,
    successToast: {
      title: 'Saved',
      description: 'Your changes are kept. Nothing has been sent yet.',
      variant: 'success',
    },
    errorToast: 'Could not save',
    onClose,
  })
  const send = useAppMutation({
    // The order matters: sending first would deliver the previous wording.
    mutationFn: (texts: Texts) => storeEdits(texts).then(() => sendApplicantNotice(notice.id)),
    invalidates,
    successToast: {
      title: 'Sent',
      description: `Your message went to ${notice.recipient_email}.`,
      variant: 'success',
    },
    errorToast: 'Could not send',
    onClose,
  })
  // Submitting the form means sending. "Save for later" goes through handleSubmit with its own
  // callback, so it is validated too but never sends.
  const form = useZodForm({
    schema,
    defaultValues: seen,
    onSubmit: send.mutateAsync,
  })
  const isSent = notice.status === 'sent'
  // The hook stands first so that it is called on every render. With the operands swapped, a sent
  // notice would skip it and break the order of hooks.
  const isLocked = !useIsManager() || isSent
  // Covers both mutations, so neither button can start a second write while the other is still
  // running.
  const busy = save.isPending || send.isPending
  return (
    <DraftDialog
      title={isSent ? 'Message sent' : 'Message to your applicant'}
      description={`To ${notice.recipient_email}`}
      onClose={onClose}
      isSending={form.isSending}
      unsaved={form.formState.isDirty}
      bodyClassName="flex flex-col gap-4"
      footer={
        !isLocked && (
          <>
            <Button disabled={busy} onClick={form.handleSubmit((texts) => save.mutate(texts))}>
              Save for later
            </Button>
            <Button variant="primary" disabled={busy} onClick={() => form.submit()}>
              {send.isPending ? 'Sending…' : 'Send to applicant'}
            </Button>
          </>
        )
      }
    >
      {notice.status === 'failed' && notice.error && (
        <Notice tone="danger">This did not send last time. You can try again.</Notice>
      )}
      <TextField form={form} name="subject" label="Subject" maxLength={200} disabled={isLocked} />
      <TextareaField
        form={form}
        name="body"
        label="Message"
        rows={12}
        disabled={isLocked}
        hint="Sent under your own brand and reply-to address. Reword it however you like."
      />
    </DraftDialog>
  )
}
