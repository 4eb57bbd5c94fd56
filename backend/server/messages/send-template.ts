import type { Backend } from '../backend.ts'
import { throughOutage } from '../database/through-outage.ts'
import { HttpError } from '../edge-function.ts'
import { WEEK_OF_ATTEMPTS } from '../jobs/job.ts'
import { logFailure } from '../log.ts'
import { MailWaits } from '../mail/allowance.ts'
import { type CustomerMessage, sendCustomerMessage } from '../mail/customer-message.ts'
import { returnToStore } from '../mail/mail.jobs.ts'
import { isRejectedRecipient } from '../mail/rejected-recipient.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { type SendingJob, sendCustomerText } from './customer-text.ts'
import { TextWaits } from './refused-sender.ts'
import { isAddressRefused } from './resend.ts'
import { type Channel, fillTemplate, forPickup, readTemplates, type Trigger } from './templates.ts'

interface TemplateMessage {
  trigger: Trigger
  channel: Channel
  to: string
  variables: Record<string, string>
  /** The rest of an e-mail; its `text` follows the template's. */
  appendix?: Omit<CustomerMessage, 'to' | 'subject'>
  /** It is no longer true, so it isn't sent. */
  isOutdated?: boolean
}

/** Whether sending the same message again can't help. */
export const isFinal = (error: unknown) =>
  error instanceof ProviderError
    ? !error.isTemporary
    : error instanceof HttpError || isRejectedRecipient(error)

/** For the merchant, who would otherwise write to the customer a second time. */
function reasonOf(error: unknown, isTriedAgain: boolean): string {
  // What the platform's mail server says is the operator's business.
  const reason = error instanceof HttpError ? error.message : 'The mail server did not accept it.'
  return isTriedAgain ? `${reason.replace(/ Please try again.*/, '')} It will be tried again.` : reason
}

/** Sends a template now and records the outcome under Activity. False when the merchant has turned it off, or it came too late. */
export async function sendTemplate(
  backend: Backend,
  storeId: string,
  { trigger, channel, to, variables, appendix, isOutdated }: TemplateMessage,
  job?: SendingJob,
): Promise<boolean> {
  const { database } = backend
  const record = (status: string, provider: string | null, error: string | null) =>
    database.query(
      `insert into customer_message_activity (store_id, job_id, trigger_key, channel, status, provider, error, attempts)
       values ($1, $2, $3, $4, $5, $6, $7, $8)
       on conflict (store_id, job_id) do update set status = $5, provider = $6, error = $7, attempts = $8, updated_at = now()`,
      [storeId, job?.jobId ?? null, trigger, channel, status, provider, error, job?.attempt ?? 1],
    )

  const template = (await readTemplates(database, storeId))(trigger, channel)
  if (!template.enabled) {
    await record('skipped', null, 'This message is turned off')
    return false
  }
  if (isOutdated) {
    await record('skipped', null, 'The order has moved on since')
    return false
  }
  const [store] = await database.query<{ store_name: string }>(
    'select store_name from stores where id = $1',
    [storeId],
  )
  const values = { customer_name: 'there', ...store, ...variables }
  const isCollected = !template.is_custom && Boolean(variables.pickup_address)
  const fill = (text: string) => fillTemplate(isCollected ? forPickup(text) : text, values)
  const body = fill(template.body)
  const subject = fill(template.subject ?? '')

  async function deliver(): Promise<string> {
    if (channel === 'sms') return sendCustomerText(backend, storeId, to, body, job)
    const text = [...body.split(/\n{2,}/), ...(appendix?.text ?? [])]
    const identity = job && { id: `job${job.jobId}`, date: job.enqueuedAt }
    const mayWait = trigger === 'customer_welcome'
    return sendCustomerMessage(backend, storeId, { ...appendix, to, subject, text, mayWait }, identity)
  }
  const provider = await deliver().catch(async (error: unknown) => {
    const isWaiting = error instanceof MailWaits || error instanceof TextWaits
    const isTriedAgain = !isWaiting && !isFinal(error) && job !== undefined && job.attempt < WEEK_OF_ATTEMPTS
    await record(isWaiting ? 'waiting' : 'failed', null, reasonOf(error, isTriedAgain))
    // The customer goes on waiting for news of their order. Nobody misses a welcome.
    if (job && trigger !== 'customer_welcome' && (isRejectedRecipient(error) || isAddressRefused(error)))
      await returnToStore(backend, storeId, { to, subject })
    throw error
  })
  // A failure here would have the message sent again.
  await throughOutage(() => record('sent', provider, null)).catch((error) =>
    logFailure('record of a sent message', error),
  )
  return true
}
