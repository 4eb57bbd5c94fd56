/*
 * Sends a real test message over the channel the opener chose and tells the outcome inside the
 * dialog. The send button sits in the footer, outside the form, so it goes through `form.submit`,
 * which validates before the mutation runs. Success and failure are both read from the mutation,
 * with no state of their own.
 */
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { INTEGRATION_SETTINGS_KEY } from '../use-integration-settings'
import { type Channel, type ResendDetails, sendTestMessage } from './messages-service'

/**
 * The success notice looks up its noun by the channel of the send itself, not by the current prop.
 * After an email test, opening the dialog for SMS still reports "Test email sent" with the email
 * address.
 */
const WORDING = {
  email: {
    noun: 'email',
    label: 'Send test to (email)',
    type: 'email',
    example: 'you@example.com',
    missing: 'Enter an email address.',
  },
  sms: {
    noun: 'SMS',
    label: 'Send test to (phone)',
    type: 'tel',
    example: '+15551234567',
    missing: 'Enter a phone number.',
  },
}

interface SendTestMessageModalProps {
  open: boolean
  channel: Channel
  /**
   * Email details typed but not saved, passed on with the request as they are; undefined when the
   * test comes from a stored sender or from SMS.
   */
  unsaved?: ResendDetails
  onClose: () => void
}

/** Stays mounted while closed, and so keeps the address and the last result. */
export function SendTestMessageModal({ open, channel, unsaved, onClose }: SendTestMessageModalProps) {
  const { noun, label, type, example, missing } = WORDING[channel]
  // A test can find that the provider refuses the account, which switches it off.
  const send = useStoreMutation({
    mutationFn: sendTestMessage,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    errorToast: false,
  })
  // The schema is built during render so that its message fits the current channel. Spaces are
  // trimmed first, so '  ' fails the minimum of one character.
  const form = useZodForm({
    schema: z.object({ to: z.string().trim().min(1, missing) }),
    defaultValues: { to: '' },
    onSubmit: ({ to }) => send.mutateAsync({ channel, to, unsaved }),
  })
  return (
    <Dialog
      open={open}
      size="sm"
      title={`Send a test ${noun}`}
      description="We'll send a real test message so you can confirm it arrives."
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button variant="primary" busy={send.isPending} onClick={form.submit}>
            {send.isPending ? 'Sending…' : 'Send test'}
          </Button>
        </>
      }
    >
      <Form form={form}>
        <TextField form={form} name="to" label={label} type={type} placeholder={example} />
        {send.isSuccess && (
          <Notice tone="success">
            Test {WORDING[send.variables.channel].noun} sent — check {send.variables.to}.
          </Notice>
        )}
        {send.error && <Notice tone="warning">{send.error.message}</Notice>}
      </Form>
    </Dialog>
  )
}
