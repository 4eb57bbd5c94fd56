import { DEFAULT_ATTEMPTS, type JobContext } from '../jobs/job.ts'

interface DueRefund {
  /** The payment by the processor's name for it, or by ours. */
  payment: string
  /** Why the money goes back, and what the operators can do. */
  about: string
}

/**
 * One attempt of a job that gives money back through the platform's account. No page lists what is due, so operators are
 * told once it has failed for an hour. Give the job a week of attempts.
 */
export async function attemptRefund(
  { backend, attempt }: JobContext,
  { payment, about }: DueRefund,
  refund: () => Promise<void>,
): Promise<void> {
  try {
    await refund()
  } catch (failure) {
    if (attempt === DEFAULT_ATTEMPTS) {
      const reason = failure instanceof Error ? failure.message : 'The reason is unknown.'
      const letter = {
        subject: `The payment ${payment} could not be refunded`,
        text: [about, `The refund has failed: ${reason}`, 'It is tried again every hour for a week.'],
      }
      await backend.database.query('select app.mail_operators($1, $2::text::jsonb)', [
        'money_movement',
        JSON.stringify(letter),
      ])
    }
    throw failure
  }
}
