import type { CreateEmailResponseSuccess, ErrorResponse, ListDomainsResponseSuccess } from 'resend'
import type { Backend, Mail } from '../backend.ts'
import { readConnectorSettings, readCredential } from '../integrations/connector-settings.ts'
import { callProvider } from '../providers/call-provider.ts'
import { hasProviderStatus, isRefusedAccount, ProviderError } from '../providers/provider-error.ts'
import { switchOffSender } from './refused-sender.ts'

export interface ResendSender {
  api_key: string
  from_email: string
  from_name?: string | null
  reply_to?: string | null
}

/** How Resend refuses a valid key that may only send. */
const SENDING_ONLY: ErrorResponse['name'] = 'restricted_api_key'

/** How it refuses all mail until the next day or month, with the status of a moment's rest. */
const USED_UP: string[] = ['daily_quota_exceeded', 'monthly_quota_exceeded'] satisfies ErrorResponse['name'][]

/** The field for which it refuses a mail, as in "Invalid `to` field."; null for another failure. */
const refusedField = (error: unknown): string | null =>
  hasProviderStatus(error, 422) ? (/[`'"](\w+)[`'"]/.exec(error.message)?.[1] ?? 'unknown') : null

/** Whether it takes no such recipient. */
export const isAddressRefused = (error: unknown) => refusedField(error) === 'to'

export async function checkResendKey(backend: Backend, key: string): Promise<void> {
  await callProvider<ListDomainsResponseSuccess>(backend, 'resend', '/domains', { bearer: key }).catch(
    (error) => {
      if (!(error instanceof ProviderError) || Object(error.answer).name !== SENDING_ONLY) throw error
    },
  )
}

/** Null where the store's mail goes out through the platform. */
async function resendSenderOf(backend: Backend, storeId: string): Promise<ResendSender | null> {
  const settings = await readConnectorSettings(backend.database, storeId)
  if (!settings?.email_enabled || !settings.resend_from_email) return null
  const key = await readCredential(backend, storeId, 'resend_api_key')
  if (!key) {
    await switchOffSender(backend, storeId, 'resend', null)
    return null
  }
  return {
    api_key: key,
    from_email: settings.resend_from_email,
    from_name: settings.resend_from_name,
    reply_to: settings.resend_reply_to,
  }
}

export async function sendWithResend(
  backend: Backend,
  sender: ResendSender,
  mail: Mail,
  idempotencyKey?: string,
) {
  const name = (sender.from_name || mail.fromName || '').replace(/["\\<>\r\n]/g, '')
  await callProvider<CreateEmailResponseSuccess>(backend, 'resend', '/emails', {
    bearer: sender.api_key,
    headers: idempotencyKey ? { 'idempotency-key': idempotencyKey } : {},
    json: {
      from: name ? `"${name}" <${sender.from_email}>` : sender.from_email,
      to: [mail.to],
      subject: mail.subject,
      text: mail.text,
      html: mail.html,
      reply_to: sender.reply_to || mail.replyTo,
      attachments: mail.attachments?.map(({ filename, contentType, base64 }) => ({
        filename,
        content: base64,
        content_type: contentType,
      })),
    },
  })
}

/** Sends through the store's own account. False if it has none that Resend sends this for: the platform does then. */
export async function sendFromStore(
  backend: Backend,
  storeId: string,
  mail: Mail,
  idempotencyKey?: string,
): Promise<boolean> {
  const sender = await resendSenderOf(backend, storeId)
  if (!sender) return false
  try {
    await sendWithResend(backend, sender, mail, idempotencyKey)
    return true
  } catch (error) {
    if (error instanceof ProviderError && USED_UP.includes(Object(error.answer).name)) return false
    const field = refusedField(error)
    // Without a reply address of its own, the account was given the store's.
    if (isRefusedAccount(error) || field === 'from' || (field === 'reply_to' && sender.reply_to))
      await switchOffSender(backend, storeId, 'resend', sender.api_key)
    else if (!field || field === 'to') throw error
    return false
  }
}
