import type Stripe from 'stripe'
import { agencyOrPlatformSender } from '../agencies/agency-sender.ts'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { queueMail } from '../mail/mail.jobs.ts'
import { renderMail } from '../mail/mail-template.ts'
import { minorUnits, platformStripe } from '../payments/platform-stripe.ts'
import { siteOf } from '../sites.ts'

// An escrow is a hold on the buyer's card under the platform's own key. Capturing it pays the supplier's account.

interface Escrow {
  id: string
  status: string
  currency: string
  amount: number
  title: string | null
  payout_account: string | null
  checkout_session_id: string | null
  payment_intent_id: string | null
}

type Session = Pick<Stripe.Checkout.Session, 'id' | 'url' | 'status'> & { payment_intent: string | null }
type Intent = Pick<Stripe.PaymentIntent, 'id' | 'status'>

const ask = platformStripe('Escrow')

export async function loadEscrow({ database }: Backend, storeId: string, id: string): Promise<Escrow> {
  const [escrow] = await database.query<Escrow>(
    `select e.*, e.gross_amount::float8 as amount, l.title,
       case when s.verification_tier <> 'suspended' then s.stripe_connect_account_id end as payout_account
     from sourcing_escrows e
     left join sourcing_quotes q on q.id = e.quote_id left join sourcing_rfqs r on r.id = q.rfq_id
     left join sourcing_listings l on l.id = r.listing_id left join sourcing_suppliers s on s.id = l.supplier_id
     where e.id = $1 and e.buyer_store_id = $2`,
    [id, storeId],
  )
  if (!escrow) throw new HttpError('not_found', 'Order not found.', 404)
  return escrow
}

function requireStatus({ status }: Escrow, ...allowed: string[]): void {
  if (!allowed.includes(status))
    throw new HttpError('wrong_status', `This order is ${status.replaceAll('_', ' ')}.`, 409)
}

/** Changes the row only if it still is as it was read, so that two windows can't both act. */
async function save({ database }: { database: Queries }, read: Escrow, changes: Partial<Escrow>) {
  const next = { ...read, ...changes }
  const [saved] = await database.query(
    `update sourcing_escrows set status = $4, checkout_session_id = $5, payment_intent_id = $6
     where id = $1 and status in ($2, $4) and coalesce(checkout_session_id, '') in ($3, $5) returning id`,
    [
      read.id,
      read.status,
      read.checkout_session_id ?? '',
      next.status,
      next.checkout_session_id,
      next.payment_intent_id,
    ],
  )
  if (!saved) throw new HttpError('conflict', 'This order was changed meanwhile. Please try again.', 409)
  return { status: next.status }
}

const sessionOf = async (backend: Backend, { checkout_session_id: id }: Escrow) =>
  id ? ask<Session>(backend, `checkout/sessions/${id}`) : null

/** Captures or cancels a hold, unless an earlier attempt did so and only its answer was lost. */
async function endHold(backend: Backend, id: string | null, how: 'capture' | 'cancel', form = {}) {
  const { status } = await ask<Intent>(backend, `payment_intents/${id}`)
  if (status === (how === 'capture' ? 'succeeded' : 'canceled')) return
  if (status === 'canceled') throw new HttpError('hold_lapsed', 'The hold on the card has lapsed.', 409)
  await ask<Intent>(backend, `payment_intents/${id}/${how}`, form)
}

/** Returns the page on which to pay, and `held` once the processor confirms the hold. It leads back to `origin`. */
export async function payEscrow(backend: Backend, escrow: Escrow, origin: string | null) {
  if (escrow.status === 'held') return { status: escrow.status }
  requireStatus(escrow, 'pending_payment')
  const earlier = await sessionOf(backend, escrow)
  if (earlier?.status === 'open') return { status: escrow.status, checkout_url: earlier.url }
  if (earlier?.payment_intent) {
    const intent = await ask<Intent>(backend, `payment_intents/${earlier.payment_intent}`)
    if (intent.status === 'requires_capture')
      return save(backend, escrow, { status: 'held', payment_intent_id: intent.id })
    if (intent.status !== 'canceled')
      throw new HttpError('not_held', 'The payment is not authorized yet.', 409)
  }
  if (backend.settings.platformStripeKey && !escrow.payout_account) {
    throw new HttpError('no_payout_account', 'This supplier cannot receive payments yet.', 409)
  }
  const page = `${(await siteOf(backend, origin)).origin}/procurement?sourcing=orders`
  const session = await ask<Session>(
    backend,
    'checkout/sessions',
    {
      mode: 'payment',
      success_url: `${page}&paid=${escrow.id}`,
      cancel_url: page,
      'payment_method_types[0]': 'card',
      'payment_intent_data[capture_method]': 'manual',
      'payment_intent_data[transfer_data][destination]': escrow.payout_account ?? '',
      'line_items[0][quantity]': '1',
      'line_items[0][price_data][currency]': escrow.currency.toLowerCase(),
      'line_items[0][price_data][unit_amount]': minorUnits(escrow.amount, escrow.currency),
      'line_items[0][price_data][product_data][name]': escrow.title ?? 'Sourcing order',
    },
    `escrow-${escrow.id}-after-${earlier?.id ?? 'none'}`,
  )
  return { ...(await save(backend, escrow, { checkout_session_id: session.id })), checkout_url: session.url }
}

export async function approveEscrow(backend: Backend, escrow: Escrow) {
  requireStatus(escrow, 'held', 'released')
  await endHold(backend, escrow.payment_intent_id, 'capture')
  return save(backend, escrow, { status: 'released' })
}

export async function cancelEscrow(backend: Backend, escrow: Escrow) {
  requireStatus(escrow, 'pending_payment', 'held', 'cancelled')
  const session = await sessionOf(backend, escrow)
  if (session?.status === 'open') await ask(backend, `checkout/sessions/${session.id}/expire`, {})
  else if (session?.payment_intent) await endHold(backend, session.payment_intent, 'cancel')
  return save(backend, escrow, { status: 'cancelled' })
}

/**
 * Brings an order in line with its hold. One that was paid is held, also if the buyer never came back from the payment
 * page. A lapsed hold pays nobody, so the order has to be paid again: the supplier and the buyer are told.
 */
export async function followHold(backend: Backend, storeId: string, id: string): Promise<void> {
  const escrow = await loadEscrow(backend, storeId, id)
  if (escrow.status === 'pending_payment') {
    const session = await sessionOf(backend, escrow)
    const intent = session?.payment_intent
      ? await ask<Intent>(backend, `payment_intents/${session.payment_intent}`)
      : null
    if (intent?.status === 'requires_capture')
      await save(backend, escrow, { status: 'held', payment_intent_id: intent.id })
    return
  }
  if (escrow.status !== 'held') return
  const hold = await ask<Intent>(backend, `payment_intents/${escrow.payment_intent_id}`)
  if (hold.status !== 'canceled') return
  const order = `${escrow.title ?? 'Sourcing order'} (${escrow.currency} ${escrow.amount.toFixed(2)})`
  const recipients = await backend.database.query<{ email: string; agency_id: string | null }>(
    `select u.email, s.agency_id from stores s join users u on u.id = s.owner_id where s.id = $1
     union select s.contact_email, null from sourcing_escrows e join sourcing_quotes q on q.id = e.quote_id
       join sourcing_rfqs r on r.id = q.rfq_id join sourcing_listings l on l.id = r.listing_id
       join sourcing_suppliers s on s.id = l.supplier_id where e.id = $2 and s.contact_email <> ''`,
    [storeId, id],
  )
  const writing = recipients.map(async ({ email, agency_id }) =>
    renderMail({
      ...(await agencyOrPlatformSender(backend, agency_id)).letterhead,
      to: email,
      subject: `No longer paid: ${order}`,
      text: [
        'The hold on the buyer’s card has lapsed, so no money is held for this order any more.',
        'Nothing should be shipped until the buyer has paid again, under Procurement.',
      ],
    }),
  )
  const mails = await Promise.all(writing)
  await backend.database.transaction(async (inside) => {
    await save({ database: inside }, escrow, { status: 'pending_payment' })
    for (const mail of mails) await queueMail(inside, mail)
  })
}

export async function disputeEscrow(
  { database }: Backend,
  escrow: Escrow,
  reason: string,
  description?: string,
) {
  requireStatus(escrow, 'held')
  const [dispute] = await database.query<{ id: string }>(
    `with disputed as (update sourcing_escrows set status = 'disputed' where id = $1 and status = 'held' returning id)
     insert into marketplace_disputes (sourcing_escrow_id, reason, description)
     select id, $2, $3 from disputed returning id`,
    [escrow.id, reason, description ?? null],
  )
  if (!dispute) throw new HttpError('conflict', 'This order was changed meanwhile. Please try again.', 409)
  return { status: 'disputed', dispute_id: dispute.id }
}

export interface Verdict {
  dispute_id: string
  remedy: string
  amount?: number
}

/** Closes a dispute over an escrow: a refund of `amount` (all, without one) leaves the rest to the supplier. */
export async function adjudicate(backend: Backend, operatorId: string, verdict: Verdict) {
  const { database } = backend
  const { dispute_id: disputeId, remedy } = verdict
  const [open] = await database.query<{ id: string; buyer_store_id: string }>(
    `select e.id, e.buyer_store_id from marketplace_disputes d join sourcing_escrows e on e.id = d.sourcing_escrow_id
     where d.id = $1 and e.status = 'disputed'`,
    [disputeId],
  )
  if (!open) throw new HttpError('not_found', 'No escrow is held for this dispute.', 404)
  if (remedy !== 'refund' && remedy !== 'release_to_seller') {
    throw new HttpError('invalid_remedy', 'An escrow is either refunded or released to the supplier.')
  }
  const escrow = await loadEscrow(backend, open.buyer_store_id, open.id)
  const refund = remedy === 'refund' ? (verdict.amount ?? escrow.amount) : 0
  if (refund > escrow.amount) throw new HttpError('invalid_amount', 'The refund exceeds what is held.')
  const status = refund === 0 ? 'released' : refund < escrow.amount ? 'partially_refunded' : 'refunded'
  const decision = [disputeId, remedy, refund || null]

  // Claimed before any money moves: from here on only this decision can close the dispute.
  const [claimed] = await database.query(
    `update marketplace_disputes set resolution = $2, resolution_amount = $3 where id = $1
       and (resolution is null or resolution = $2 and resolution_amount is not distinct from $3) returning id`,
    decision,
  )
  if (!claimed) throw new HttpError('conflict', 'Another resolution is already being applied.', 409)
  try {
    if (status === 'refunded') await endHold(backend, escrow.payment_intent_id, 'cancel')
    else {
      await endHold(backend, escrow.payment_intent_id, 'capture', {
        amount_to_capture: minorUnits(escrow.amount - refund, escrow.currency),
      })
    }
  } catch (error) {
    // The claim stays where the card may have been charged, so that a retry records the same amount.
    const hold = await ask<Intent>(backend, `payment_intents/${escrow.payment_intent_id}`).catch(() => null)
    if (!backend.settings.platformStripeKey || (hold && hold.status !== 'succeeded')) {
      await database.query(
        `update marketplace_disputes set resolution = null, resolution_amount = null
         where id = $1 and status <> 'resolved'`,
        [disputeId],
      )
    }
    throw error
  }
  await database.query(
    `with settled as (update sourcing_escrows set status = $5 where id = $4 and status = 'disputed' returning id),
     closed as (update marketplace_disputes set status = 'resolved', resolution = $2, resolution_amount = $3
       where id = $1 and exists (select from settled) returning *)
     insert into super_admin_audit (actor_user_id, actor_email_at_time, action, target_table, target_id, payload)
     select u.id, u.email, 'DISPUTE_ADJUDICATE', 'marketplace_disputes', closed.id,
       jsonb_build_object('remedy', resolution, 'amount', resolution_amount)
     from closed, users u where u.id = $6`,
    [...decision, escrow.id, status, operatorId],
  )
  return { status }
}
