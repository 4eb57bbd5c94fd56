/*
 * Lets a merchant connect, test and disconnect their own Twilio and Resend accounts. Each card
 * shows the stored sender once it is configured and the form while it isn't sending, so a refused
 * account shows both. Saving and disconnecting invalidate the integration settings, so that the
 * status behind the cards is read anew. Both cards open the same test dialog, whose state is held
 * by the panel at the bottom.
 */
import { Mail, MessageSquare } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { capitalize } from '@/foundation/text/words'
import { FieldError, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { ConfigurableSectionCard } from '@/shared/providers/configurable-section-card'
import { Button } from '@/ui/button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import type { NotificationSendersStatus } from '../connector-statuses'
import { CredentialFormField } from '../credential-form-field'
import { INTEGRATION_SETTINGS_KEY } from '../use-integration-settings'
import {
  type Channel,
  disconnectSender,
  type ResendDetails,
  saveResend,
  saveTwilio,
} from './messages-service'
import { SendTestMessageModal } from './send-test-message-modal'

/**
 * Trimming comes before the checks for emptiness below, so a field holding only spaces becomes ''
 * and counts as missing.
 */
const text = z.string().trim()
/**
 * Each field alone accepts an empty string; the three are judged together afterwards. One message
 * therefore covers any gap and always appears under the sender number, even when it is the token
 * that is missing.
 */
const twilioSchema = z
  .object({ account_sid: text, auth_token: text, from_number: text })
  .refine((values) => Object.values(values).every(Boolean), {
    path: ['from_number'],
    message: 'Enter Account SID, Auth Token, and sender number.',
  })
/**
 * Built per store because an empty sender name falls back to the store's name. With the store
 * "Corner Shop", a from_name of '  ' comes out as 'Corner Shop' and an empty reply_to as null. The
 * output thus differs from what was typed, and both saving and testing work with the output.
 */
const resendSchema = (storeName: string) =>
  z
    .object({
      api_key: text,
      from_email: text,
      from_name: text.transform((name) => name || storeName),
      reply_to: text.transform((address) => address || null),
    })
    .refine(({ api_key, from_email }) => api_key && from_email, {
      path: ['from_email'],
      message: 'Enter your Resend API key and a from email.',
    })

interface SenderProps {
  status: NotificationSendersStatus
  storeName: string
  /**
   * Gets details only when the email form is tested before saving. A stored sender calls it with
   * nothing.
   */
  onTest: (unsaved?: ResendDetails) => void
}

/**
 * The two buttons are the same whether the provider accepts the account or refuses it; only the
 * sentence passed as children tells these states apart.
 */
function StoredSender({
  provider,
  onTest,
  children,
}: {
  provider: 'twilio' | 'resend'
  /**
   * The button calls this through an arrow function, which keeps the click event out. The email
   * card passes its own `onTest` here, and that one would take a first argument for unsaved
   * details.
   */
  onTest: () => void
  children: ReactNode
}) {
  const disconnect = useStoreMutation({
    mutationFn: disconnectSender,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    errorToast: 'Could not disconnect',
  })
  // The question is drawn by `dialog`, so it has to stay in the output below for
  // `confirmDisconnect` to get an answer.
  const { confirmDisconnect, dialog } = useConfirmDialog()
  // Nothing is sent unless the merchant confirms. `mutate` is used rather than its promise form,
  // so a failure is told by the toast and doesn't reject this click handler.
  const askToDisconnect = async () => {
    const message = 'Your messages no longer go through your own account there.'
    if (await confirmDisconnect(capitalize(provider), message)) disconnect.mutate(provider)
  }
  return (
    <>
      {dialog}
      <p className="break-words text-sm">{children}</p>
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => onTest()}>
          {provider === 'twilio' ? 'Send test SMS' : 'Send test email'}
        </Button>
        <Button busy={disconnect.isPending} onClick={askToDisconnect}>
          {disconnect.isPending ? 'Disconnecting…' : 'Disconnect'}
        </Button>
      </div>
    </>
  )
}

/**
 * Has three states. Not configured shows the form alone; configured and enabled shows the stored
 * sender alone; configured but not enabled shows the refusal above the form, so new details can be
 * entered without disconnecting first.
 */
function TwilioCard({ status, onTest }: Omit<SenderProps, 'storeName'>) {
  // The toast is off because the form prints the error message beneath its button.
  const save = useStoreMutation({
    mutationFn: saveTwilio,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    errorToast: false,
  })
  // Only the sender number is filled in from the status. The two credentials start empty, and
  // since the schema wants all three, correcting just the number still means typing both again.
  const form = useZodForm({
    schema: twilioSchema,
    defaultValues: { account_sid: '', auth_token: '', from_number: status.twilioFromNumber ?? '' },
    async onSubmit(values): Promise<void> {
      // Must come before the reset: when saving fails this throws, the reset is skipped, and the
      // merchant can correct what was typed instead of starting over.
      await save.mutateAsync(values)
      // Clears the credentials from the form once they are stored, and keeps the number in its
      // trimmed form.
      form.reset({ ...values, account_sid: '', auth_token: '' })
    },
  })
  return (
    <ConfigurableSectionCard
      title="Twilio (SMS)"
      description="Send SMS to customers from your own Twilio account."
      icon={MessageSquare}
      badge="SMS"
      active={status.smsEnabled}
      defaultExpanded={status.smsConfigured}
    >
      {status.smsConfigured && (
        <StoredSender provider="twilio" onTest={onTest}>
          {status.smsEnabled
            ? `Sending SMS from ${status.twilioFromNumber}.`
            : 'Twilio refuses this account or its sender number. Your messages wait until you enter valid details.'}
        </StoredSender>
      )}
      {!(status.smsConfigured && status.smsEnabled) && (
        <Form form={form} className="max-w-xl">
          <CredentialFormField
            form={form}
            name="account_sid"
            label="Account SID"
            type="secret"
            placeholder="ACxxxxxxxxxxxxxxxx"
          />
          <CredentialFormField form={form} name="auth_token" label="Auth Token" type="secret" />
          <TextField
            form={form}
            name="from_number"
            label="Sender number (From)"
            type="tel"
            placeholder="+15551234567"
            hint="A Twilio phone number in E.164 format."
          />
          <Button type="submit" variant="primary" className="self-start" busy={save.isPending}>
            {save.isPending ? 'Saving…' : 'Save SMS provider'}
          </Button>
          <FieldError>{save.error?.message}</FieldError>
        </Form>
      )}
    </ConfigurableSectionCard>
  )
}

/**
 * Unlike SMS, email has a default address to fall back on, so the texts here say that messages
 * still go out while the merchant's own account is missing or refused.
 */
function ResendCard({ status, storeName, onTest }: SenderProps) {
  const platform = usePlatformDisplayName()
  // Both flags are needed. Enabled without configured leaves the card inactive with only the form,
  // while configured without enabled adds the refusal text above that form. Only when both are
  // true does the form disappear.
  const isSending = status.emailConfigured && status.emailEnabled
  const save = useStoreMutation({
    mutationFn: saveResend,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    errorToast: false,
  })
  // Shared by the form and its test button. The button parses the current values without saving
  // them: with a key and a from address it hands over the trimmed details with the fallbacks
  // applied, and with either one missing `data` is undefined, so the dialog opens without unsaved
  // details.
  const schema = resendSchema(storeName)
  const form = useZodForm({
    schema,
    defaultValues: {
      api_key: '',
      from_email: status.resendFromEmail ?? '',
      from_name: status.resendFromName ?? '',
      reply_to: status.resendReplyTo ?? '',
    },
    async onSubmit(values): Promise<void> {
      // A failed save throws here, which leaves the API key in its field for another try.
      await save.mutateAsync(values)
      // Only the key is cleared. The addresses and the sender name stay as typed, since they are
      // no secrets and the status shows them anyway.
      form.setValue('api_key', '')
    },
  })
  return (
    <ConfigurableSectionCard
      title="Email (Resend)"
      description="Send transactional emails from your own Resend account & domain."
      icon={Mail}
      badge="Email"
      active={isSending}
      defaultExpanded={status.emailConfigured}
    >
      {status.emailConfigured && (
        <StoredSender provider="resend" onTest={onTest}>
          {isSending ? (
            <>
              Emails from {`${status.resendFromName || storeName} <${status.resendFromEmail}>`}
              {status.resendReplyTo && `, replies go to ${status.resendReplyTo}`}.
            </>
          ) : (
            'Resend refuses this account or its addresses, so your emails come from a default one. Enter valid details.'
          )}
        </StoredSender>
      )}
      {!isSending && (
        <Form form={form} className="max-w-xl">
          <p className="text-ink-soft text-sm">
            Connect your own Resend account to send from your verified domain. If you don’t, notifications
            still send from a default {platform} address. The from-address must use a domain you’ve verified
            in Resend.
          </p>
          <CredentialFormField
            form={form}
            name="api_key"
            label="Resend API Key"
            type="secret"
            placeholder="re_xxxxxxxxxxxx"
            hint="Resend → API Keys."
          />
          <TextField
            form={form}
            name="from_email"
            label="From email"
            type="email"
            placeholder="orders@example.com"
            hint="A verified-domain address."
          />
          <TextField
            form={form}
            name="from_name"
            label="Sender name"
            placeholder={storeName}
            hint="Shows in the email From; defaults to your store name."
          />
          <TextField
            form={form}
            name="reply_to"
            label="Reply-to email (optional)"
            type="email"
            placeholder="support@example.com"
            hint="When a customer replies to a notification, their reply goes here (e.g. your support inbox) instead of the from-address."
          />
          <div className="flex flex-wrap gap-2">
            <Button onClick={() => onTest(schema.safeParse(form.getValues()).data)}>Send test email</Button>
            <Button type="submit" variant="primary" busy={save.isPending}>
              {save.isPending ? 'Saving…' : 'Save email provider'}
            </Button>
          </div>
          <FieldError>{save.error?.message}</FieldError>
        </Form>
      )}
    </ConfigurableSectionCard>
  )
}

export function NotificationSendersPanel({ status, storeName }: Omit<SenderProps, 'onTest'>) {
  // Each update replaces the whole object, so unsaved email details, API key included, never carry
  // over into an SMS test. Closing drops them too but keeps the channel, so the dialog's wording
  // doesn't switch from SMS to email as it closes.
  const [test, setTest] = useState<{ open: boolean; channel: Channel; unsaved?: ResendDetails }>({
    open: false,
    channel: 'email',
  })
  return (
    <>
      <p className="max-w-3xl text-ink-soft text-sm">
        Configure how customer notifications are sent. Email and SMS are independent — connect either, both,
        or neither. Connect your own <strong>Resend</strong> account to send email from your domain (or leave
        it and we'll send from a default address on your behalf), and your own <strong>Twilio</strong> account
        to send SMS to your customers.
      </p>
      <TwilioCard status={status} onTest={() => setTest({ open: true, channel: 'sms' })} />
      <ResendCard
        status={status}
        storeName={storeName}
        onTest={(unsaved) => setTest({ open: true, channel: 'email', unsaved })}
      />
      <SendTestMessageModal {...test} onClose={() => setTest({ open: false, channel: test.channel })} />
    </>
  )
}
