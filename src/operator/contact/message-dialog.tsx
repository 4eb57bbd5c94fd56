/*
 * Shows one contact submission in a form dialog where an operator can change its priority, read
 * the replies already sent and write a new one. Re-filing and replying are separate mutations that
 * report failure through a result object, which is turned into a thrown error so the error
 * handling runs. Each invalidates `INBOX_KEY`, which covers the inbox list and the replies shown
 * here. The dialog stays open after a reply, with the message field emptied for the next one.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  CONTACT_REPLY_PERSONAS,
  type ContactResult,
  sendContactReply,
  setContactPriority,
} from '@/services/contact/contact-service'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { CONTACT_PRIORITIES, personaFor, replySubject } from './inbox-rules'
import { type ContactSubmission, INBOX_KEY, repliesQuery } from './inbox-service'

/**
 * An empty subject or message passes this schema, since it sets only upper limits after trimming.
 * Blank text is held back by `submitDisabled` on the dialog instead.
 */
const schema = z.object({
  persona: z.string(),
  subject: z.string().trim().max(300, 'A subject can be at most 300 characters long.'),
  message: z.string().trim().max(20_000, 'A reply can be at most 20,000 characters long.'),
})

/**
 * The contact calls resolve even when the action failed. Throwing here rejects the promise, so the
 * mutation takes its error path and shows the error toast instead of announcing success.
 */
function requireSuccess(result: ContactResult): void {
  if (!result.success) throw new Error(result.error)
}

/**
 * Loading and empty both render nothing, so the "Already sent" heading appears only once there are
 * replies. An entry with an `error` is still listed, marked as failed.
 */
function SentReplies({ submissionId }: { submissionId: string }) {
  const zone = useStoreTimezone()
  return (
    <QueryState
      query={useQuery(repliesQuery(submissionId))}
      errorTitle="Failed to load replies"
      loading={null}
      empty={null}
    >
      {(replies) => (
        <section className="flex flex-col gap-2">
          <h3 className="font-semibold text-sm">Already sent</h3>
          {replies.map((reply) => (
            <div key={reply.id} className="rounded-lg bg-ink/4 p-3">
              <p className="text-ink-soft text-xs">
                {`${reply.from_persona}@ · ${formatStoreDateTime(reply.sent_at, zone)}`}
                {reply.error && <span className="text-danger-ink"> · failed</span>}
              </p>
              <p className="wrap-anywhere whitespace-pre-wrap text-sm">{reply.body}</p>
            </div>
          ))}
        </section>
      )}
    </QueryState>
  )
}

export function MessageDialog({ message, onClose }: { message: ContactSubmission; onClose: () => void }) {
  const queryClient = useQueryClient()
  const { id, priority, priority_reason: reason } = message
  const refile = useAppMutation({
    // The chosen priority is the mutation variable, which is why the success toast can name it
    // from its second argument.
    mutationFn: (chosen: string) => setContactPriority(id, chosen).then(requireSuccess),
    invalidates: [INBOX_KEY],
    successToast: (_, chosen) => ({
      title: 'Re-filed',
      description: `Marked ${chosen}.`,
      variant: 'success',
    }),
    errorToast: 'Could not re-file',
  })
  const retry = useRetryKey()
  const send = useAppMutation({
    // The id sent with a reply is derived from the serialised persona, subject and message, so it
    // is tied to the exact content being sent. The parsed values are used, which means spaces
    // trimmed from the ends of the subject or message make no difference to it.
    mutationFn: (reply: z.output<typeof schema>) =>
      sendContactReply({ id: retry.keyFor(JSON.stringify(reply)), submissionId: id, ...reply }).then(
        requireSuccess,
      ),
    invalidates: [INBOX_KEY],
    successToast: 'Reply sent',
    errorToast: 'Could not send',
    // A reply that the mail server refused is recorded too.
    onError: () => queryClient.invalidateQueries({ queryKey: INBOX_KEY }),
  })
  // The defaults come from the submission's inquiry type and subject. The operator can overwrite
  // both before sending.
  const form = useZodForm({
    schema,
    defaultValues: {
      persona: personaFor(message.inquiry_type),
      subject: replySubject(message.subject),
      message: '',
    },
    onSubmit: async (reply) => {
      // Awaiting comes first because a rejected send must skip the two steps below. The draft then
      // stays in the form and the retry key is not renewed, so the same text can be submitted
      // again.
      await send.mutateAsync(reply)
      retry.renew()
      // The sent persona and subject become the new defaults and only the message is cleared, so a
      // follow-up starts from the same sender and subject.
      form.reset({ ...reply, message: '' })
    },
  })

  // The submit button stays disabled while either field is blank after trimming: "Re: order" with
  // a message of three spaces cannot be submitted. The button for the current priority is disabled
  // too, and a pending re-file disables the whole group.
  return (
    <FormDialog
      form={form}
      size="lg"
      title={message.subject || '(no subject)'}
      description={`${message.name} <${message.email}>`}
      submitLabel="Send reply"
      cancelLabel="Close"
      submitDisabled={form.watch(['subject', 'message']).some((text) => !text.trim())}
      onClose={onClose}
    >
      {reason && (
        <p className="text-ink-soft text-xs">
          {`Filed ${priority ?? 'unsorted'}${message.priority_source === 'operator' ? ' by an operator' : ''} — ${reason}`}
        </p>
      )}
      <p className="wrap-anywhere whitespace-pre-wrap text-sm">{message.message}</p>
      <fieldset className="flex flex-wrap gap-2">
        <legend className="mb-2 font-semibold text-sm">File this as</legend>
        {CONTACT_PRIORITIES.map(({ value, label }) => (
          <Button
            key={value}
            size="sm"
            variant={value === priority ? 'primary' : undefined}
            aria-pressed={value === priority}
            disabled={value === priority || refile.isPending}
            onClick={() => refile.mutate(value)}
          >
            {label}
          </Button>
        ))}
      </fieldset>
      <SentReplies submissionId={id} />
      {priority === 'spam' && (
        <Notice tone="warning">
          This is filed as spam and will be deleted after six months unless you re-file it.
        </Notice>
      )}
      <h3 className="font-semibold text-sm">Reply</h3>
      <SelectField form={form} name="persona" label="From" options={CONTACT_REPLY_PERSONAS} />
      <TextField form={form} name="subject" label="Subject" />
      <TextareaField form={form} name="message" label="Message" rows={6} placeholder="Write your reply…" />
    </FormDialog>
  )
}
