/*
 * Sends the queued template messages and clears old entries from their activity log. A message
 * about an order gets its items and button when the job runs, not when it was queued, so a late
 * attempt shows the order as it is by then.
 */
import { z } from 'zod'
import { defineJob, PermanentFailure } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { orWait } from '../mail/allowance.ts'
import { MAIL_ATTEMPTS } from '../mail/mail.jobs.ts'
import { describeOrder } from './order-details.ts'
import { isFinal, sendTemplate } from './send-template.ts'
import { TRIGGER_KEYS } from './templates.ts'

/** Enqueued by `app.queue_template`. */
export const templateJob = defineJob({
  name: 'messages.send',
  attempts: MAIL_ATTEMPTS,
  payload: z.object({
    trigger: z.enum(TRIGGER_KEYS),
    channel: z.enum(['email', 'sms']),
    to: z.string(),
    variables: z.record(z.string(), z.string()),
  }),
  async run(message, context) {
    const { backend, storeId } = context
    if (!storeId) throw new PermanentFailure('The message names no store')
    // `order_id` only serves to look the order up and isn't handed to the template as a variable.
    const { order_id, ...variables } = message.variables
    const order = order_id && (await describeOrder(backend, order_id, message.trigger))
    const templateMessage = order
      ? {
          ...message,
          variables: { ...variables, order_items: order.items },
          appendix: { text: [], button: order.button },
          // Texts that waited arrive together, in any order. Mails bear the date of their news.
          isOutdated: message.channel === 'sms' && context.attempt > 1 && order.isPast,
        }
      : message
    // The context goes along as the job, so that each further attempt updates the same activity
    // row.
    return orWait(context, sendTemplate(backend, storeId, templateMessage, context)).catch(
      (error: unknown) => {
        // A rejection is logged under Activity, and a retry would not change it.
        if (!isFinal(error)) throw error
      },
    )
  },
})

/**
 * Counts from the last update, so a message that was tried for days stays 90 days after its last
 * attempt.
 */
export const pruneActivity = defineSchedule({
  name: 'messages.prune-activity',
  every: 'day',
  run: ({ backend }) =>
    backend.database.query(
      `delete from customer_message_activity where updated_at < app.now() - interval '90 days'`,
    ),
})
