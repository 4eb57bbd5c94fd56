/*
 * Lets an agency or an operator write a message and send it by email to a whole audience.
 * Submitting runs through a fixed chain: a confirmation, a verification code, saving the message,
 * then sending it by its id. Giving up at either prompt ends the chain before anything is saved.
 * Meanwhile a query counts the recipients of the chosen audience, which feeds the status line, the
 * confirmation text and the Send button.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { useStepUpPrompt } from '@/foundation/auth/use-step-up-prompt'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { formatCount, plural } from '@/foundation/text/plural'
import { BROADCAST_KINDS } from '@/services/notices/broadcast-kinds'
import {
  type BroadcastDraft,
  type BroadcastOutcome,
  broadcastAudienceQuery,
  broadcastsQuery,
  saveBroadcast,
  sendBroadcast,
} from '@/services/notices/broadcast-service'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { audienceOf, BROADCAST_AUDIENCES } from '@/shared/notices/broadcast-audiences'
import { Notice } from '@/ui/notice'
import type { ToastRequest } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

/**
 * Fixes only the shape of the values; a blank subject, message or custom label is held back by
 * `submitDisabled`, which trims them first.
 */
const schema = z.object({
  preset: z.string(),
  typeLabel: z.string(),
  audience: z.string(),
  subject: z.string(),
  body: z.string(),
})

const EXAMPLE = `We are upgrading our systems on **Sunday at 02:00**.

- Checkout pauses for about ten minutes
- No orders or data are affected

There is nothing you need to do.`

/**
 * The order of the checks matters. Of 10 recipients with 7 sent and 1 failed, the failure is
 * reported; with 7 sent and none failed, delivery is still going on; only 10 of 10 counts as
 * success.
 */
function outcomeToast({ recipientCount, sent, failed }: BroadcastOutcome): ToastRequest {
  if (recipientCount === 0)
    return { title: 'Nobody to send to', description: 'That audience is currently empty.' }
  if (failed > 0) {
    return {
      title: `Sent to ${sent}, ${failed} did not go through`,
      description: 'The ones that failed are listed against this message.',
      variant: 'destructive',
    }
  }
  if (sent < recipientCount) {
    return {
      title: `Sending to ${formatCount(recipientCount, 'recipient')}`,
      description: 'Delivery continues in the background.',
    }
  }
  return { title: `Sent to ${formatCount(sent, 'recipient')}`, variant: 'success' }
}

/**
 * Tells an unknown count from zero: `undefined` means that no answer has come yet, while 0 also
 * disables Send.
 */
function Reach({ count }: { count: number | undefined }) {
  if (count === undefined) return 'Working out how many this reaches…'
  if (count === 0) return 'Nobody matches this audience right now, so nothing would be sent.'
  return (
    <>
      This reaches <strong>{count}</strong> {plural(count, 'recipient')}.
    </>
  )
}

/**
 * With an `agencyId` the message goes to that agency's merchants and the audience field is hidden;
 * `null` is the operators' form, where the audience can be chosen.
 */
export function BroadcastComposer({ agencyId, onClose }: { agencyId: string | null; onClose: () => void }) {
  const { confirm, dialog: confirmDialog } = useConfirmDialog()
  const { promptStepUp, dialog: stepUpDialog } = useStepUpPrompt()
  const queryClient = useQueryClient()
  const { queryKey } = broadcastsQuery(agencyId)
  // A failed send may have gone out with only its answer lost. Trying again goes on with the same message.
  const [idOfNew] = useState(newId)
  const send = useAppMutation({
    // The code is taken out of the draft here, so it goes to the sending call only and is not
    // saved with the message.
    mutationFn: async ({ code, ...draft }: BroadcastDraft & { code: string }) => {
      // Saving has to come first, since the send refers to the message by id alone. A retry saves
      // under the same id, with whatever was edited in between.
      await saveBroadcast({ ...draft, newId: idOfNew })
      return sendBroadcast(idOfNew, agencyId, code)
    },
    invalidates: [queryKey],
    successToast: outcomeToast,
    errorToast: 'Could not send',
    onClose,
    // A failed attempt may already have saved the message or sent part of it, so the list is
    // refetched after an error too.
    onError: () => queryClient.invalidateQueries({ queryKey }),
  })
  const form = useZodForm({
    schema,
    defaultValues: { preset: 'announcement', typeLabel: '', audience: 'merchants', subject: '', body: '' },
    onSubmit: (values) => confirmAndSend(values),
  })
  // Watched so that the Send button, the extra label field and the recipient count follow the
  // typing.
  const { preset, typeLabel, audience, subject, body } = form.watch()
  // Keyed by the audience, so choosing another one asks for its own count.
  const reach = useQuery(broadcastAudienceQuery(agencyId, audience))
  const count = reach.data

  async function confirmAndSend(values: z.infer<typeof schema>): Promise<void> {
    const target = agencyId ? 'your merchants' : audienceOf(values.audience).target
    // Placeholder data may belong to the audience chosen before, so the confirmation leaves the
    // number out rather than state a wrong one.
    const isCounted = count !== undefined && !reach.isPlaceholderData
    const message = `This goes to ${target}${isCounted ? ` — ${formatCount(count, 'recipient')}` : ''}. It cannot be recalled once it is sent.`
    if (!(await confirm({ title: 'Send this message?', message, confirmLabel: 'Send' }))) return
    // The label repeats subject and target, so the person sees what the code is for. An agency's
    // prompt uses another scope and names the agency.
    const code = await promptStepUp({
      actionLabel: `send "${values.subject.trim()}" to ${target}`,
      ...(agencyId
        ? { scope: 'agency_broadcast', sender: 'agency-otp', agencyId }
        : { scope: 'broadcast_send' }),
    })
    // `null` means that no code was given, and the form stays open with its text.
    if (code === null) return
    // Awaited so that the submit handler stays pending until saving and sending are done. A custom
    // label typed before switching to another kind is still in the form, so it is replaced by
    // `null` here.
    await send.mutateAsync({
      ...values,
      typeLabel: values.preset === 'other' ? values.typeLabel : null,
      agencyId,
      code,
    })
  }

  return (
    <>
      <FormDialog
        form={form}
        size="lg"
        title="New message"
        description="Everyone in the audience receives this once."
        submitLabel="Send"
        pendingLabel={send.isPending ? 'Sending…' : 'Send'}
        submitDisabled={
          !subject.trim() || !body.trim() || (preset === 'other' && !typeLabel.trim()) || count === 0
        }
        onClose={onClose}
      >
        <div className="grid gap-4 sm:grid-cols-2">
          <SelectField
            form={form}
            name="preset"
            label="What kind of message"
            options={BROADCAST_KINDS}
            hint={BROADCAST_KINDS.find(({ value }) => value === preset)?.hint}
          />
          {preset === 'other' && (
            <TextField
              form={form}
              name="typeLabel"
              label="Call it"
              maxLength={40}
              placeholder="Holiday hours"
              hint="Shown above the subject in the email."
            />
          )}
          {!agencyId && (
            <SelectField form={form} name="audience" label="Who receives it" options={BROADCAST_AUDIENCES} />
          )}
        </div>
        <TextField
          form={form}
          name="subject"
          required
          label="Subject"
          maxLength={200}
          placeholder="Planned maintenance this Sunday"
        />
        <TextareaField
          form={form}
          name="body"
          required
          label="Message"
          rows={9}
          inputClassName="font-mono"
          placeholder={EXAMPLE}
          hint="A blank line starts a paragraph. Use **bold**, *italic*, “- ” for bullets and [text](https://…) for links."
        />
        <p role="status" className="rounded-lg bg-ink/4 px-3 py-2.5 text-ink text-sm">
          <Reach count={count} />
          <span className="block text-ink-soft text-xs">
            Counted again when you send, so anyone who joins before then is included.
          </span>
        </p>
        <Notice tone="warning">
          A sent message cannot be recalled or edited. You will be asked for a verification code.
        </Notice>
      </FormDialog>
      {confirmDialog}
      {stepUpDialog}
    </>
  )
}
