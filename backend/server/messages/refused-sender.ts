import type { Backend } from '../backend.ts'
import { readCredential } from '../integrations/connector-settings.ts'
import { tellDisconnected } from '../oauth/connection.ts'
import { ProviderError } from '../providers/provider-error.ts'

const SENDERS = {
  resend: { switch: 'email_enabled', credential: 'resend_api_key' },
  twilio: { switch: 'sms_enabled', credential: 'twilio_auth_token' },
}

/** A text that can't go out until the store connects its SMS account again. */
export class TextWaits extends ProviderError {
  /** Why, as a sentence. */
  readonly reason: string

  constructor(reason = 'Twilio refuses this account or its sender number.') {
    const sentence = reason.replace(/\.?$/, '.')
    super('provider_busy', `${sentence} The message waits until Twilio is connected again.`)
    this.reason = sentence
  }
}

/**
 * Switches a refused sender off and tells the store, once. `usedCredential` is the one that was refused: where the
 * merchant has replaced it meanwhile, the message is to be sent again.
 */
export async function switchOffSender(
  backend: Backend,
  storeId: string,
  provider: keyof typeof SENDERS,
  usedCredential: string | null,
): Promise<void> {
  const sender = SENDERS[provider]
  if ((await readCredential(backend, storeId, sender.credential)) !== usedCredential)
    throw new ProviderError('provider_busy', 'The account was just replaced.')
  await tellDisconnected(
    backend,
    storeId,
    'notifications',
    `update integration_settings set ${sender.switch} = false,
       notification_provider = case when email_enabled and $2 <> 'resend' then 'resend' when sms_enabled and $2 <> 'twilio' then 'twilio' end
     where store_id = $1 and ${sender.switch} returning id`,
    [provider],
  )
}
