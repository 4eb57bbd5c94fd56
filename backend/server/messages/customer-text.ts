import type { Backend } from '../backend.ts'
import { callExtension, selectedExtension } from '../extensions/providers.ts'
import { sendSms } from './twilio.ts'

/** Texts a customer through the store's own provider, else its Twilio account. Returns who carried it. */
export async function sendCustomerText(
  backend: Backend,
  storeId: string,
  to: string,
  text: string,
): Promise<string> {
  const extension = await selectedExtension(backend, storeId, 'SmsProvider')
  if (extension)
    await callExtension(backend, extension, { type: 'sms.send', store_id: storeId, data: { to, text } })
  else await sendSms(backend, storeId, to, text)
  return extension?.name ?? 'twilio'
}
