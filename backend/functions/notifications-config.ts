/*
 * Handles a store's settings for customer notifications: connecting Twilio and Resend, sending
 * tests, editing templates and listing recent messages. Each call first resolves the store and the
 * caller's permission, then branches on `action`, and each branch parses just the fields it needs.
 * Test sends go through `outcomeOf`, which turns a provider's refusal into an ordinary answer,
 * whereas other actions let their errors through.
 */
import * as z from 'zod'
import { type EdgeFunction, HttpError, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { readConnectorSettings } from '../server/integrations/connector-settings.ts'
import { sendCustomerMessage } from '../server/mail/customer-message.ts'
import { renderMail } from '../server/mail/mail-template.ts'
import { TextWaits } from '../server/messages/refused-sender.ts'
import { sendWithResend } from '../server/messages/resend.ts'
import {
  connectResend,
  connectTwilio,
  disconnectResend,
  disconnectTwilio,
} from '../server/messages/senders.ts'
import { readTemplates, TRIGGER_KEYS, TRIGGERS } from '../server/messages/templates.ts'
import { sendSms } from '../server/messages/twilio.ts'

/**
 * Trims the ends and then allows only printable ASCII without spaces, so a key with a line break
 * or blank inside is refused before it can be stored or sent.
 */
const credential = z
  .string()
  .trim()
  .regex(/^[!-~]{1,300}$/)
const email = z.email('Enter a valid email address.').max(254)
const resendSchema = z.object({
  api_key: credential,
  from_email: email,
  from_name: z.string().max(200).nullish(),
  reply_to: email.nullish(),
})
/**
 * Spaces, dots, hyphens and brackets are removed before the check, so '+1 (555) 123-4567' passes
 * as +15551234567. What remains must be a plus sign and 7 to 15 digits, the first of them not
 * zero.
 */
const twilioSchema = z.object({
  account_sid: credential,
  auth_token: credential,
  from_number: z
    .string()
    .transform((number) => number.replace(/[\s().-]/g, ''))
    .pipe(
      z.string().regex(/^\+[1-9]\d{6,14}$/, 'Enter the sender number in E.164 format, such as +15551234567.'),
    ),
})
/**
 * The key of one template within a store. Saving extends it with the content, and resetting needs
 * nothing more.
 */
const templateKey = z.object({ trigger_key: z.enum(TRIGGER_KEYS), channel: z.enum(['email', 'sms']) })
/**
 * Texts are trimmed before their length is checked, so a message of blanks counts as empty.
 */
const templateSchema = templateKey.extend({
  subject: z.string().trim().max(200, 'The subject can have 200 characters at most.').nullish(),
  tpl_body: z
    .string()
    .trim()
    .min(1, 'Enter a message.')
    .max(5000, 'The message can have 5,000 characters at most.'),
  enabled: z.boolean(),
})

const TEST = { subject: 'Test message', text: ['This is a test. Your notifications are set up correctly.'] }

const RESEND_REFUSED =
  'Resend refuses this account or its addresses, so the message came from a default one. Connect it again with valid details.'

/**
 * Turns an `HttpError` into `{ ok: false }` with its message, so the settings page can show why a
 * test failed. Anything else is unexpected and is thrown on.
 */
const outcomeOf = (sending: Promise<unknown>) =>
  sending.then(
    () => ({ ok: true }),
    (error: unknown) => {
      if (error instanceof HttpError) return { ok: false, error: error.message }
      throw error
    },
  )

const configureNotifications: EdgeFunction = async (call) => {
  const { backend, body } = call
  const { database } = backend
  // The two actions that only read also accept `view_integrations`; every other action, even an
  // unknown one, needs `manage_integrations`.
  const readers =
    body.action === 'get_templates' || body.action === 'recent_activity' ? ['view_integrations'] : []
  const storeId = await storeOfCaller(call, body.store_id, 'manage_integrations', ...readers)

  switch (body.action) {
    case 'save_twilio':
      await connectTwilio(backend, storeId, parseBody(call, twilioSchema))
      return { saved: true }
    case 'save_resend':
      await connectResend(backend, storeId, parseBody(call, resendSchema))
      return { saved: true }
    case 'disconnect_twilio':
      await disconnectTwilio(backend, storeId)
      return {}
    case 'disconnect_resend':
      await disconnectResend(backend, storeId)
      return {}
    case 'test_sms': {
      const { to } = parseBody(call, z.object({ to: z.string().min(1).max(30) }))
      // `TextWaits` is converted to an `HttpError` first, because `outcomeOf` would otherwise
      // rethrow it and the reason would not reach the page.
      return outcomeOf(
        sendSms(backend, storeId, to, TEST.text.join()).catch((error: unknown) => {
          // Only customers' messages wait.
          if (!(error instanceof TextWaits)) throw error
          const advice = "No message was sent. Enter the account's details again."
          throw new HttpError('provider_refused', `${error.reason} ${advice}`)
        }),
      )
    }
    case 'send_test_email': {
      const { to } = parseBody(call, z.object({ to: email }))
      // Without a key in the body, the test takes the same route as a real customer message and so
      // tries what is stored.
      if (!body.api_key) {
        const isConnected = (await readConnectorSettings(database, storeId))?.email_enabled
        const carrier = sendCustomerMessage(backend, storeId, { ...TEST, to })
        return outcomeOf(
          carrier.then((name) => {
            // The message did go out, but through the platform although the store has its own
            // sender. The test has to report that as a failure, or a broken connection would look
            // fine.
            if (isConnected && name === 'platform') throw new HttpError('provider_refused', RESEND_REFUSED)
          }),
        )
      }
      // With a key, the details in the body are tried as they are, without being saved here. The
      // sender's address stands in for an empty name.
      const sender = parseBody(call, resendSchema)
      const mail = renderMail({ ...TEST, to, from: sender.from_name || sender.from_email })
      return outcomeOf(sendWithResend(backend, sender, mail))
    }
    case 'get_templates': {
      // Goes through every known trigger, not the stored rows, so the list is complete even for a
      // store that has saved no template.
      const templateOf = await readTemplates(database, storeId)
      const templates = TRIGGER_KEYS.map((key) => ({
        trigger_key: key,
        label: TRIGGERS[key].label,
        variables: TRIGGERS[key].variables,
        channels: [templateOf(key, 'email'), templateOf(key, 'sms')],
      }))
      return { templates }
    }
    case 'save_template': {
      const { trigger_key, channel, subject, tpl_body, enabled } = parseBody(call, templateSchema)
      // A store has one row for each trigger and channel, so saving again overwrites it. A missing
      // subject is stored as null.
      await database.query(
        `insert into customer_message_templates (store_id, trigger_key, channel, subject, body, enabled)
         values ($1, $2, $3, $4, $5, $6)
         on conflict (store_id, trigger_key, channel) do update set subject = $4, body = $5, enabled = $6`,
        [storeId, trigger_key, channel, subject ?? null, tpl_body, enabled],
      )
      return { saved: true }
    }
    case 'reset_template': {
      const { trigger_key, channel } = parseBody(call, templateKey)
      // Resetting removes the store's row instead of writing a standard text into it. If there is
      // none, nothing happens.
      await database.query(
        'delete from customer_message_templates where store_id = $1 and trigger_key = $2 and channel = $3',
        [storeId, trigger_key, channel],
      )
      return {}
    }
    case 'recent_activity': {
      // Limited to the 100 entries that changed last.
      const activity = await database.query(
        `select trigger_key, channel, status, provider, error, attempts, updated_at
         from customer_message_activity where store_id = $1 order by updated_at desc limit 100`,
        [storeId],
      )
      return { activity }
    }
    default:
      throw new HttpError('invalid_request', 'action is missing or invalid.')
  }
}

export default configureNotifications
