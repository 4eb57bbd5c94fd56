/*
 * Connects and disconnects a store's mail and text message senders. Connecting checks the
 * credentials with the provider first, then keeps them and switches the channel on; disconnecting
 * switches it off before the credentials are forgotten. All four paths save through one
 * transaction, which also works out the store's notification provider afresh.
 */
import type { Backend } from '../backend.ts'
import {
  forgetCredential,
  keepCredential,
  saveConnectorSettings,
} from '../integrations/connector-settings.ts'
import { checkResendKey, type ResendSender } from './resend.ts'
import { checkTwilioAccount } from './twilio.ts'

/** `notification_provider` names Resend whenever it is on, since the invitation form reads it as the mail's sender. */
function saveSender(
  { database }: Backend,
  storeId: string,
  changes: Parameters<typeof saveConnectorSettings>[2],
) {
  return database.transaction(async (inside) => {
    await saveConnectorSettings(inside, storeId, changes)
    // Has to follow the save, since it reads the flags as they stand after it. With both flags off
    // no case matches, and the column becomes null.
    await inside.query(
      `update integration_settings
       set notification_provider = case when email_enabled then 'resend' when sms_enabled then 'twilio' end
       where store_id = $1`,
      [storeId],
    )
  })
}

export async function connectTwilio(
  backend: Backend,
  storeId: string,
  account: { account_sid: string; auth_token: string; from_number: string },
) {
  await checkTwilioAccount(backend, account.account_sid, account.auth_token)
  await keepCredential(backend, storeId, 'twilio_auth_token', account.auth_token)
  // The argument is evaluated before the call, so the account SID is already kept when the
  // transaction that switches texts on begins.
  await saveSender(backend, storeId, {
    sms_enabled: true,
    twilio_from_number: account.from_number,
    twilio_account_sid_vault_id: await keepCredential(
      backend,
      storeId,
      'twilio_account_sid',
      account.account_sid,
    ),
  })
}

export async function disconnectTwilio(backend: Backend, storeId: string) {
  // Switching off comes first: if forgetting fails halfway, the store is left with texts off, not
  // with a sender that lacks a credential.
  await saveSender(backend, storeId, { sms_enabled: false, twilio_account_sid_vault_id: null })
  await forgetCredential(backend.database, storeId, 'twilio_account_sid')
  await forgetCredential(backend.database, storeId, 'twilio_auth_token')
}

export async function connectResend(backend: Backend, storeId: string, sender: ResendSender) {
  await checkResendKey(backend, sender.api_key)
  await saveSender(backend, storeId, {
    email_enabled: true,
    resend_from_email: sender.from_email,
    resend_from_name: sender.from_name ?? null,
    resend_reply_to: sender.reply_to ?? null,
    resend_api_key_vault_id: await keepCredential(backend, storeId, 'resend_api_key', sender.api_key),
  })
}

export async function disconnectResend(backend: Backend, storeId: string) {
  await saveSender(backend, storeId, { email_enabled: false, resend_api_key_vault_id: null })
  await forgetCredential(backend.database, storeId, 'resend_api_key')
}
