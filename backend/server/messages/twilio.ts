import type { CountryCode } from 'libphonenumber-js'
import type { MessageListInstanceCreateOptions } from 'twilio/lib/rest/api/v2010/account/message.js'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { readConnectorSettings, readCredential } from '../integrations/connector-settings.ts'
import { callProvider } from '../providers/call-provider.ts'
import { isRefusedAccount, ProviderError } from '../providers/provider-error.ts'
import { internationalNumber } from './phone-number.ts'
import { switchOffSender, TextWaits } from './refused-sender.ts'

/** Twilio's form fields are its SDK's options, capitalised. */
type MessageForm = Record<
  Capitalize<keyof Pick<MessageListInstanceCreateOptions, 'to' | 'from' | 'body'>>,
  string
>

/** The part of Twilio's message list that is read here. */
interface MessageList {
  messages: { body: string; date_created: string }[]
}

/** Twilio's clock may be behind. */
const CLOCK_SKEW_MS = 60_000

/** Its codes for a sender's number that is none of the account's. */
const REFUSED_NUMBERS = [21212, 21659, 21660]

const accountPath = (sid: string) => `/2010-04-01/Accounts/${encodeURIComponent(sid)}`

export async function checkTwilioAccount(backend: Backend, sid: string, token: string): Promise<void> {
  await callProvider(backend, 'twilio', `${accountPath(sid)}.json`, { basic: [sid, token] })
}

/**
 * `triedSince` is when the same text was first tried. Twilio takes no idempotency key, and may have sent it although its
 * answer was lost, so its list is read before the text is sent again.
 */
export async function sendSms(
  backend: Backend,
  storeId: string,
  to: string,
  text: string,
  triedSince?: Date,
): Promise<void> {
  const settings = await readConnectorSettings(backend.database, storeId)
  const from = settings?.twilio_from_number
  const sid = await readCredential(backend, storeId, 'twilio_account_sid')
  const token = await readCredential(backend, storeId, 'twilio_auth_token')
  if (!from || !sid || !token) throw new HttpError('provider_not_configured', 'Twilio is not connected.')
  if (!settings?.sms_enabled) throw new TextWaits()
  const [store] = await backend.database.query<{ country: CountryCode | null }>(
    'select app.country_code(country) as country from stores where id = $1',
    [storeId],
  )
  const form: MessageForm = { To: internationalNumber(to, store?.country), From: from, Body: text }
  const callTwilio = <Answer>(request: { form: MessageForm } | { query: Record<string, string> }) =>
    callProvider<Answer>(backend, 'twilio', `${accountPath(sid)}/Messages.json`, {
      basic: [sid, token],
      ...request,
    })
  try {
    if (triedSince) {
      const { messages } = await callTwilio<MessageList>({ query: { To: form.To, PageSize: '100' } })
      const isOurs = ({ body, date_created }: MessageList['messages'][number]) =>
        // A trial account puts a sentence in front.
        body.endsWith(text.trim()) && Date.parse(date_created) >= +triedSince - CLOCK_SKEW_MS
      if (messages.some(isOurs)) return
    }
    await callTwilio({ form })
  } catch (error) {
    const isOfSender = error instanceof ProviderError && REFUSED_NUMBERS.includes(Object(error.answer).code)
    if (!isOfSender && !isRefusedAccount(error)) throw error
    await switchOffSender(backend, storeId, 'twilio', token)
    throw new TextWaits(error.message)
  }
}
