import type { Backend } from '../backend.ts'
import { callExtension, selectedExtension } from '../extensions/providers.ts'
import type { JobContext } from '../jobs/job.ts'
import { nameOfMail } from '../mail/mail.ts'
import { sendSms } from './twilio.ts'

export type SendingJob = Pick<JobContext, 'jobId' | 'enqueuedAt' | 'attempt'>

/**
 * Texts a customer through the store's own provider, else its Twilio account. Returns who carried it. With its job, a
 * text that is tried again arrives once.
 */
export async function sendCustomerText(
  backend: Backend,
  storeId: string,
  to: string,
  text: string,
  job?: SendingJob,
): Promise<string> {
  const extension = await selectedExtension(backend, storeId, 'SmsProvider')
  if (extension) {
    const id = job && `${storeId}-${nameOfMail({ id: `job${job.jobId}`, date: job.enqueuedAt })}`
    await callExtension(backend, extension, { id, type: 'sms.send', store_id: storeId, data: { to, text } })
  } else await sendSms(backend, storeId, to, text, job && job.attempt > 1 ? job.enqueuedAt : undefined)
  return extension?.name ?? 'twilio'
}
