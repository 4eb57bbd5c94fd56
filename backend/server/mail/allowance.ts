import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { Continuation, type JobContext } from '../jobs/job.ts'

/** A store has sent what it may through the platform's mail server in this hour. */
export class MailWaits extends HttpError {
  constructor(
    seconds: number,
    readonly mayWait: boolean,
  ) {
    const minutes = Math.ceil(seconds / 60)
    super(
      'mail_waits',
      `This store has sent all mails that it may in this hour. Please try again in ${minutes === 1 ? 'a minute' : `${minutes} minutes`}.`,
      429,
      seconds,
    )
  }
}

/**
 * Counts a mail that a store is about to send through the platform's mail server, or refuses it. One that `mayWait`
 * leaves room for those that somebody expects.
 */
export async function takeMail({ database, settings }: Backend, storeId: string, mayWait = false) {
  const [turn] = await database.query<{ wait: number }>('select app.take_mail($1, $2::integer, $3) as wait', [
    storeId,
    settings.mailAllowance,
    mayWait,
  ])
  if (turn?.wait) throw new MailWaits(turn.wait, mayWait)
}

/** A job's mail that is over the allowance waits for the next hour, with all others of its store. */
export async function orWait<T>(
  { backend, storeId }: Pick<JobContext, 'backend' | 'storeId'>,
  delivery: Promise<T>,
): Promise<T | Continuation> {
  try {
    return await delivery
  } catch (failure) {
    if (!(failure instanceof MailWaits)) throw failure
    const { database, settings } = backend
    await database.query('select app.postpone_mails($1, $2::integer, $3)', [
      storeId,
      settings.mailAllowance,
      failure.mayWait,
    ])
    return new Continuation({ afterSeconds: failure.retryAfter })
  }
}
