/*
 * Takes mail out of a queue and sends it, so that it leaves after the transaction that asked for
 * it and survives an outage of the mail server. One job carries mails that are already rendered,
 * one renders letters of the platform or an agency, and one sends a store's messages to its
 * customers. Each hands its sending to `deliver`, which gives the mail its identity and decides
 * whether a failure is final. A customer's message that is refused for good comes back to the
 * store as a new letter. A daily schedule clears old mails from the outbox.
 */
import { z } from 'zod'
import { agencySender, senderToMerchant } from '../agencies/agency-sender.ts'
import type { Backend, Mail, MailIdentity } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import {
  defineJob,
  type EnqueueOptions,
  type JobContext,
  PermanentFailure,
  WEEK_OF_ATTEMPTS,
} from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { isAddressRefused } from '../messages/resend.ts'
import { siteOf } from '../sites.ts'
import { orderButton } from '../storefront/order-link.ts'
import { orWait, takeMail } from './allowance.ts'
import { type CustomerMessage, sendCustomerMessage } from './customer-message.ts'
import { pruneOutbox } from './mail.ts'
import { renderMail } from './mail-template.ts'
import { pageInStore } from './page-in-store.ts'
import { supportMailbox } from './platform-mailbox.ts'
import { isRejectedRecipient } from './rejected-recipient.ts'

export const MAIL_ATTEMPTS = WEEK_OF_ATTEMPTS

/**
 * A new field has to be named in these schemas too, since z.object leaves out keys that it doesn't
 * know.
 */
const envelope = z.object({
  to: z.string(),
  subject: z.string(),
  replyTo: z.string().optional(),
  attachments: z
    .array(z.object({ filename: z.string(), contentType: z.string(), base64: z.string() }))
    .optional(),
})

/**
 * SQL may put null where a paragraph has nothing to say: ['One', null] becomes ['One'].
 */
const letter = envelope.extend({
  text: z.array(z.string().nullable()).transform((all) => all.filter((paragraph) => paragraph !== null)),
  button: z.object({ label: z.string(), url: z.string() }).optional(),
  accent: z.string().nullish(),
  code: z.string().optional(),
  note: z.string().optional(),
})

/** SQL doesn't know the deployment's address, so a button may lead to a path. */
const withOrigin = (button: CustomerMessage['button'], origin: string) =>
  button && { ...button, url: new URL(button.url, origin).href }

/** Only a permanently rejected recipient ends the retries; a wrong password can still be corrected. */
export async function deliver(
  context: JobContext,
  send: (identity: MailIdentity) => Promise<unknown>,
): Promise<unknown> {
  try {
    // The `await` keeps a rejection inside this `try`. The identity depends on the job and not on
    // the attempt: job 42 sends as "job42" with the date of its queueing each time, so a repeat
    // can be recognised as the same mail.
    return await orWait(context, send({ id: `job${context.jobId}`, date: context.enqueuedAt }))
  } catch (failure) {
    // Object() allows reading the code whatever was thrown, even null.
    if (isRejectedRecipient(failure))
      throw new PermanentFailure(`The mail server rejected the recipient (${Object(failure).responseCode})`)
    // Passed on unchanged, so that the job is tried again and a caller can still recognise the
    // kind of failure.
    throw failure
  }
}

export const mailJob = defineJob({
  name: 'mail.send',
  attempts: MAIL_ATTEMPTS,
  payload: envelope.extend({
    text: z.string(),
    html: z.string().optional(),
    fromName: z.string().optional(),
    fromAddress: z.string().optional(),
  }),
  run: (mail, context) =>
    deliver(context, async (identity) => {
      // Stands inside the callback, so that what takeMail throws passes through `orWait`, and
      // before the sending, so that nothing leaves without its share of the allowance. A mail
      // without a store is not counted.
      if (context.storeId) await takeMail(context.backend, context.storeId, true)
      await context.backend.sendMail(mail, identity)
    }),
})

/** Enqueued by `app.queue_mail`. */
export const letterJob = defineJob({
  name: 'mail.letter',
  attempts: MAIL_ATTEMPTS,
  payload: letter.extend({
    from: z.string().optional(),
    replyTo: z.literal('support').optional(),
    agencyId: z.string().optional(),
  }),
  // Looks up the sender when the letter leaves, not when it was queued. A store's letter bears
  // what senderToMerchant gives; with just an agency, the links lead to the agency's address under
  // the platform's name; with neither, both are the platform's.
  async run({ from, button, replyTo, agencyId, ...rest }, context) {
    const { backend, storeId } = context
    const platform = await siteOf(backend, null)
    const { origin, letterhead } = storeId
      ? await senderToMerchant(backend, storeId)
      : {
          origin: agencyId ? (await agencySender(backend, agencyId)).origin : platform.origin,
          letterhead: { from: platform.name },
        }
    // Later entries win: the payload overrides the letterhead, and "support" becomes the mailbox's
    // address. A button of a store's letter is first turned into a link to that store's page, then
    // completed with the origin.
    const mail = renderMail({
      ...letterhead,
      ...rest,
      ...(replyTo && { replyTo: await supportMailbox(backend) }),
      from: from ?? letterhead.from,
      button: withOrigin(
        button && storeId ? { ...button, url: pageInStore(storeId, button.url) } : button,
        origin,
      ),
    })
    await deliver(context, (identity) => backend.sendMail(mail, identity))
  },
})

export const customerMessageJob = defineJob({
  name: 'mail.customer-message',
  attempts: MAIL_ATTEMPTS,
  payload: letter.extend({ orderId: z.string().optional() }),
  async run({ button, orderId, ...rest }, context) {
    const { backend, storeId } = context
    // No further attempt could supply the store, so the job ends at once.
    if (!storeId) throw new PermanentFailure('The message names no store')
    const { origin } = await senderToMerchant(backend, storeId)
    // An order's button is made afresh from the order and takes precedence over one in the
    // payload.
    const message = {
      ...rest,
      button: orderId ? await orderButton(backend, orderId) : withOrigin(button, origin),
      mayWait: true,
    }
    const delivery = deliver(context, (identity) => sendCustomerMessage(backend, storeId, message, identity))
    // Sits behind `deliver`, and so sees its PermanentFailure for a rejected recipient as well as
    // a refusal that isAddressRefused recognises. Anything else is thrown again for another
    // attempt. After a refusal the job counts as done once the store's letter is queued.
    return delivery.catch(async (failure: unknown) => {
      if (!(failure instanceof PermanentFailure || isAddressRefused(failure))) throw failure
      await returnToStore(backend, storeId, message)
    })
  },
})

/** Whoever wrote to a customer believes that they have got it. */
export const returnToStore = (
  { database }: Backend,
  storeId: string,
  { to, subject }: Pick<CustomerMessage, 'to' | 'subject'>,
) =>
  database.query(
    `select app.queue_mail($2::text::jsonb || jsonb_build_object('to', email), store => $1)
     from app.merchant_contact($1)`,
    [
      storeId,
      JSON.stringify({
        subject: `Your message to ${to} was not delivered`,
        text: [
          `The address ${to} was refused, so your message “${subject}” has not arrived. Check the address, or reach the customer in another way.`,
        ],
      }),
    ],
  )

/** Sends a mail once the transaction has committed, and keeps trying while the mail server is down. */
export const queueMail = (inside: Queries, mail: Mail, options?: EnqueueOptions): Promise<void> =>
  mailJob.enqueue(inside, mail, options)

/** The same for a store's message to a customer. */
export const queueCustomerMessage = (
  inside: Queries,
  storeId: string,
  message: CustomerMessage,
): Promise<void> => customerMessageJob.enqueue(inside, message, { storeId })

export const pruneOldMails = defineSchedule({
  name: 'mail.prune-outbox',
  every: 'day',
  // Uses the schedule's time instead of the machine's, so the age of mails follows a moved clock.
  run: ({ backend, now }) => pruneOutbox(backend.settings, now),
})
