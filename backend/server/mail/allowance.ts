import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { Continuation, type JobContext } from '../jobs/job.ts'

/** A store has sent what it may through the platform's mail server in this hour. */
export class MailWaits extends HttpError {
  constructor(seconds: number) {
    const minutes = Math.ceil(seconds / 60)
    super(
      'mail_waits',
      `This store has sent all mails that it may in this hour. Please try again in ${minutes === 1 ? 'a minute' : `${minutes} minutes`}.`,
      429,
      seconds,
    )
  }
}

/** Counts a mail that a store is about to send through the platform's mail server, or refuses it. */
export async function takeMail({ database, settings }: Backend, storeId: string): Promise<void> {
  const [taken] = await database.query<{ wait: number }>('select app.take_mail($1, $2::integer) as wait', [
    storeId,
    settings.mailAllowance,
  ])
  if (taken?.wait) throw new MailWaits(taken.wait)
}

/** A job's mail that is over the allowance waits for the next hour, with all others of its store. */
export async function orWait<T>(
  { backend, storeId }: Pick<JobContext, 'backend' | 'storeId'>,
  sending: Promise<T>,
): Promise<T | Continuation> {
  try {
    return await sending
  } catch (failure) {
    if (!(failure instanceof MailWaits)) throw failure
    const { database, settings } = backend
    await database.query('select app.postpone_mails($1, $2::integer)', [storeId, settings.mailAllowance])
    return new Continuation({ afterSeconds: failure.retryAfter })
  }
}
