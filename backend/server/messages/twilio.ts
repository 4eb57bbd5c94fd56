import type { CountryCode } from 'libphonenumber-js'
import type { MessageListInstanceCreateOptions } from 'twilio/lib/rest/api/v2010/account/message.js'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { readConnectorSettings, readCredential } from '../integrations/connector-settings.ts'
import { callProvider } from '../providers/call-provider.ts'
import { internationalNumber } from './phone-number.ts'
import { isRefusedAccount, switchOffSender, TextWaits } from './refused-sender.ts'

/** Twilio's form fields are its SDK's options, capitalised. */
type MessageForm = Record<
  Capitalize<keyof Pick<MessageListInstanceCreateOptions, 'to' | 'from' | 'body'>>,
  string
>

const accountPath = (sid: string) => `/2010-04-01/Accounts/${encodeURIComponent(sid)}`

export async function checkTwilioAccount(backend: Backend, sid: string, token: string): Promise<void> {
  await callProvider(backend, 'twilio', `${accountPath(sid)}.json`, { basic: [sid, token] })
}

export async function sendSms(backend: Backend, storeId: string, to: string, text: string): Promise<void> {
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
  await callProvider(backend, 'twilio', `${accountPath(sid)}/Messages.json`, {
    basic: [sid, token],
    form,
  }).catch(async (error: unknown) => {
    if (!isRefusedAccount(error)) throw error
    await switchOffSender(backend, storeId, 'twilio', token)
    throw new TextWaits(error.message)
  })
}
