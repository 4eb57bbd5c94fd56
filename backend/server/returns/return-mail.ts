/*
 * Writes the mails that customers get about a return and sends them through sendCustomerMessage.
 * One query gathers everything a mail may mention, then the template for the requested type
 * decides from these facts whether it still applies and words the message. returnNotification
 * wraps this for requests that name a return by its number, while other callers pass the id
 * directly.
 */
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { throughOutage } from '../database/through-outage.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import { type CustomerMessage, sendCustomerMessage } from '../mail/customer-message.ts'
import type { EmailNotification } from '../mail/email-notification.ts'
import { offerLink } from './offer-link.ts'

/**
 * One row of the query in sendReturnMail. Amounts arrive as finished text from app.money_text, so
 * templates insert them without formatting.
 */
interface Facts {
  id: string
  store_id: string
  return_number: string
  channel: string | null
  status: string
  refund_method: string | null
  credit_offer_status: string | null
  refund: string | null
  gift_card_code: string | null
  to_gift_card: string | null
  credit: string | null
  email: string
  name: string
  /** What they are about: the approved items, or those that an exchange gives for them. */
  goods: string | null
  /**
   * Reads like "2 × Mug (scratched)", with several items joined by commas. An empty reason turns
   * the whole bracket into null, which concat skips, leaving "2 × Mug". Null when nothing was
   * rejected.
   */
  rejected: string | null
  /**
   * False while at least one item is pending. For a return without items the aggregate gives null,
   * which counts as not decided.
   */
  is_decided: boolean
}

interface Template {
  /** A mail is sent only while what it says is true. */
  applies(facts: Facts): boolean
  /**
   * The recipient is left out because sendReturnMail fills it in. A promise is allowed since the
   * credit offer has to sign its link first.
   */
  write(facts: Facts, backend: Backend): Promise<Omit<CustomerMessage, 'to'>> | Omit<CustomerMessage, 'to'>
}

/**
 * The keys double as the mail types; satisfies checks each entry without widening them to plain
 * strings.
 */
const TEMPLATES = {
  return_approved: {
    // Where staff decide item by item, the last decision brings it.
    applies: ({ channel, status, is_decided }) => channel === 'online' && status === 'approved' && is_decided,
    write: ({ return_number, rejected }) => ({
      subject: `Your return ${return_number} was approved`,
      text: [
        'We approved your return, and will write again once it has been processed. If you still have the items, answer this email to agree on how they get back to us.',
      ],
      note: rejected ? `We can't take back ${rejected}.` : undefined,
    }),
  },
  return_processed: {
    // Exchanges are left to return_exchanged, so a processed exchange does not also announce a
    // refund.
    applies: ({ channel, status, refund_method }) =>
      channel === 'online' && status === 'processed' && refund_method !== 'exchange',
    // The refund method is looked at before the gift card. With a refund of 50 of which 20 goes on
    // a card, the text names 50 as the total and 20 as the part on the card.
    write: ({ return_number, refund_method, refund, gift_card_code, to_gift_card }) => ({
      subject: `Your return ${return_number} was processed`,
      text: [
        refund_method === 'store_credit'
          ? `We issued ${refund} of store credit in your name. To spend it in our shop, ask for it on a gift card.`
          : refund_method === 'refunded_with_order'
            ? 'We have taken your items back. They were refunded with your order.'
            : gift_card_code
              ? `We are refunding ${refund} to you, ${to_gift_card} of it on gift card ${gift_card_code}.`
              : `We are refunding ${refund} to you.`,
      ],
    }),
  },
  return_exchanged: {
    applies: ({ channel, refund_method }) => channel === 'online' && refund_method === 'exchange',
    write: ({ return_number }) => ({
      subject: `Your exchange for ${return_number} is confirmed`,
      text: ['We exchanged what you returned. There is nothing to pay, and this is what you get for it:'],
    }),
  },
  // Also for in-store returns: the link is the only way to answer.
  return_credit_offered: {
    // Once the offer has been answered the status is no longer pending, so a late attempt sends
    // nothing.
    applies: ({ credit_offer_status }) => credit_offer_status === 'pending',
    write: async ({ id, store_id, return_number, credit }, backend) => ({
      subject: `Store credit for your return ${return_number}`,
      text: [
        `We would like to offer you ${credit} of store credit, to spend in our shop but not online. You can accept it, or request a refund.`,
      ],
      button: { label: 'Accept or request a refund', url: await offerLink(backend, store_id, id) },
      note: 'You can answer once. Anyone with this link can answer for you, so please do not forward it.',
    }),
  },
} satisfies Record<string, Template>

type ReturnMailType = keyof typeof TEMPLATES

/** Recipient and amounts are read from the return. Returns whether there was a mail to send. */
export async function sendReturnMail(
  backend: Backend,
  storeId: string,
  returnId: string,
  type: ReturnMailType,
): Promise<boolean> {
  // Goods are the lines of the exchange sale, or the return's own lines when there are none. The
  // store id is matched as well, so an id from another store finds no row.
  const [facts] = await backend.database.query<Facts>(
    `select r.id, r.store_id, r.return_number, r.channel, r.status, r.refund_method, r.credit_offer_status, c.email, c.name,
       app.money_text(r.store_id, r.refund_amount) as refund, app.money_text(r.store_id, r.credit_offer_amount) as credit,
       r.gift_card_code, app.money_text(r.store_id, r.gift_card_refund) as to_gift_card,
       coalesce((select string_agg(concat(trim_scale(l.quantity), ' × ', l.name), E'\\n')
         from app.paid_lines(r.store_id, false, r.exchange_sale_id) l), app.return_lines_text(r.id)) as goods,
       items.rejected, items.is_decided
     from returns r, app.return_recipient(r) c, lateral (
       select string_agg(concat(trim_scale(quantity_returned), ' × ', product_name, ' (' || nullif(rejection_reason, '') || ')'), ', ')
           filter (where item_status = 'rejected' and quantity_returned > 0) as rejected,
         bool_and(item_status <> 'pending') as is_decided
       from return_items where return_id = r.id) items
     where r.id = $1 and r.store_id = $2`,
    [returnId, storeId],
  )
  const template: Template = TEMPLATES[type]
  // An unknown return or an outdated mail is no error: a job that gets false simply ends instead
  // of trying again.
  if (!facts || !template.applies(facts)) return false
  const message = await template.write(facts, backend)
  // The greeting comes first and the goods last; empty paragraphs are dropped.
  await sendCustomerMessage(backend, storeId, {
    ...message,
    to: facts.email,
    text: [`Hello ${facts.name},`, ...message.text, facts.goods ?? ''].filter(Boolean),
  })
  // The queued job would mail the same offer again. It is cancelled only after sending, so that if
  // sending throws, the job remains to try later.
  if (type === 'return_credit_offered')
    await throughOutage(() =>
      backend.database.query(`select app.cancel_job('returns.mail-offer', $1)`, [returnId]),
    )
  return true
}

const bodySchema = z.object({ data: z.object({ returnNumber: z.string() }) })

export const returnNotification = (type: ReturnMailType): EmailNotification => ({
  permissions: ['view_returns'],
  async send(call, storeId) {
    // Return numbers are looked up within the store of the call, and the id found is what
    // sendReturnMail works with.
    const [storedReturn] = await call.backend.database.query<{ id: string }>(
      'select id from returns where store_id = $1 and return_number = $2',
      [storeId, parseBody(call, bodySchema).data.returnNumber],
    )
    if (!storedReturn) throw new HttpError('not_found', 'Return not found', 404)
    return { sent: await sendReturnMail(call.backend, storeId, storedReturn.id, type) }
  },
})
