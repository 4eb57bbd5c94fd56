import type Stripe from 'stripe'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { stripeUnits } from '../payments/money.ts'
import { minorUnits, requirePlatformStripeKey } from '../payments/platform-stripe.ts'
import { siteOf } from '../sites.ts'
import { type Escrow, groupOf, moveMoney, processorFor, Refusal, readPayment } from './escrow-money.ts'

// What buyers and operators do with an order that is paid into escrow: schema/wholesale-sourcing.sql draws its states.

export async function loadEscrow({ database }: Backend, storeId: string, id: string): Promise<Escrow> {
  const [escrow] = await database.query<Escrow>(
    `select e.id, e.buyer_store_id, e.status, e.currency, e.gross_amount::float8 as amount, e.checkout_session_id,
       e.payment_intent_id, e.decision, e.refund_amount::float8 as refund_amount, e.decided_at::text as decided_at,
       r.listing_title as title, s.stripe_connect_account_id as account,
       coalesce(s.verification_tier = 'suspended', false) as is_suspended
     from sourcing_escrows e
     left join sourcing_quotes q on q.id = e.quote_id left join sourcing_rfqs r on r.id = q.rfq_id
     left join sourcing_listings l on l.id = r.listing_id left join sourcing_suppliers s on s.id = l.supplier_id
     where e.id = $1 and e.buyer_store_id = $2`,
    [id, storeId],
  )
  if (!escrow) throw new HttpError('not_found', 'Order not found.', 404)
  return escrow
}

function requireStatus({ status, decision }: Escrow, ...allowedStatuses: string[]): void {
  if (decision && decision !== status) {
    const text = `It is already decided that this order is ${decision.replaceAll('_', ' ')}.`
    throw new HttpError('conflict', text, 409)
  }
  if (!allowedStatuses.includes(status))
    throw new HttpError('wrong_status', `This order is ${status.replaceAll('_', ' ')}.`, 409)
}

/** Changes the row only if it still is as it was read, so that two windows can't both act. */
async function save({ database }: Backend, escrow: Escrow, changes: Partial<Escrow>) {
  const next = { ...escrow, ...changes }
  const [savedEscrow] = await database.query(
    `update sourcing_escrows set status = $4, checkout_session_id = $5, payment_intent_id = $6,
       payment_opened_at = case when checkout_session_id is distinct from $5 then app.now() else payment_opened_at end
     where id = $1 and status in ($2, $4) and coalesce(checkout_session_id, '') in ($3, $5) and decision is null
     returning id`,
    [
      escrow.id,
      escrow.status,
      escrow.checkout_session_id ?? '',
      next.status,
      next.checkout_session_id,
      next.payment_intent_id,
    ],
  )
  if (!savedEscrow)
    throw new HttpError('conflict', 'This order was changed meanwhile. Please try again.', 409)
  return { status: next.status }
}

/** Returns the page on which to pay, and `held` once the processor has the money. It leads back to `origin`. */
export async function payEscrow(backend: Backend, escrow: Escrow, origin: string | null) {
  if (escrow.status === 'held') return { status: escrow.status }
  requireStatus(escrow, 'pending_payment')
  const { session: earlierSession, intent, isPaid, returned } = await readPayment(backend, escrow)
  if (intent && returned < intent.amount) {
    if (isPaid) return save(backend, escrow, { status: 'held', payment_intent_id: intent.id })
    if (earlierSession?.status === 'complete')
      throw new HttpError('not_held', 'The payment is not authorized yet.', 409)
  }
  if (backend.settings.platformStripeKey && (!escrow.account || escrow.is_suspended)) {
    throw new HttpError('no_payout_account', 'This supplier cannot receive payments at present.', 409)
  }
  if (earlierSession?.status === 'open') return { status: escrow.status, checkout_url: earlierSession.url }
  const page = `${(await siteOf(backend, origin)).origin}/procurement?sourcing=orders`
  const session = await processorFor(escrow)<Pick<Stripe.Checkout.Session, 'id' | 'url'>>(
    backend,
    'checkout/sessions',
    {
      mode: 'payment',
      success_url: `${page}&paid=${escrow.id}`,
      cancel_url: page,
      'allowed_payment_method_types[0]': 'card',
      'payment_intent_data[transfer_group]': groupOf(escrow),
      'line_items[0][quantity]': '1',
      'line_items[0][price_data][currency]': escrow.currency.toLowerCase(),
      'line_items[0][price_data][unit_amount]': minorUnits(escrow.amount, escrow.currency),
      'line_items[0][price_data][product_data][name]': escrow.title ?? 'Sourcing order',
    },
    `escrow-${escrow.id}-after-${earlierSession?.id ?? 'none'}`,
  )
  return { ...(await save(backend, escrow, { checkout_session_id: session.id })), checkout_url: session.url }
}

interface Outcome {
  status: string
  /** Set while the processor hasn't confirmed that the money has moved; a job goes on until it has. */
  decision?: string
}

/** Moves the money of a decided order, and closes the order once the processor has confirmed it. */
async function settle(backend: Backend, { id, buyer_store_id }: Escrow): Promise<Outcome> {
  const { database } = backend
  const [ownDecision] = await database.query(
    `update sourcing_escrows set moving_until = app.now() + interval '5 minutes'
     where id = $1 and decision <> status and coalesce(moving_until <= app.now(), true) returning id`,
    [id],
  )
  const escrow = await loadEscrow(backend, buyer_store_id, id)
  if (ownDecision) {
    try {
      await moveMoney(backend, escrow)
    } catch (failure) {
      await database.query(
        `update sourcing_escrows set moving_until = null, decision = case when not $2 then decision end,
           refund_amount = case when not $2 then refund_amount end where id = $1`,
        [id, failure instanceof Refusal],
      )
      throw failure
    }
    await database.query('select app.close_escrow($1)', [id])
    return { status: String(escrow.decision) }
  }
  const { status, decision } = escrow
  return decision && decision !== status ? { status, decision } : { status }
}

interface Decision {
  /** The status that the order takes. */
  outcome: string
  refund: number
  operatorId?: string
}

/** Decides who gets the money. Pressed again, or in another window, the same decision is carried on. */
async function decide(backend: Backend, escrow: Escrow, { outcome, refund, operatorId }: Decision) {
  if (escrow.status !== 'pending_payment' || escrow.checkout_session_id)
    requirePlatformStripeKey(backend, 'Escrow')
  const [decisionState] = await backend.database.query<{ isFirst: boolean }>(
    'select app.decide_escrow($1, $2, $3, $4, $5) as "isFirst"',
    [escrow.id, escrow.status, outcome, refund, operatorId ?? null],
  )
  if (!decisionState?.isFirst) {
    const currentEscrow = await loadEscrow(backend, escrow.buyer_store_id, escrow.id)
    if (currentEscrow.decision !== outcome || currentEscrow.refund_amount !== refund) {
      requireStatus(currentEscrow)
      throw new HttpError('conflict', 'This order was changed meanwhile. Please try again.', 409)
    }
  }
  return settle(backend, escrow).catch((failure): Outcome => {
    if (failure instanceof Refusal || !(failure instanceof HttpError)) throw failure
    return { status: escrow.status, decision: outcome }
  })
}

export async function approveEscrow(backend: Backend, escrow: Escrow) {
  if (escrow.status === 'released') return { status: escrow.status }
  if (escrow.decision !== 'released') requireStatus(escrow, 'held')
  return decide(backend, escrow, { outcome: 'released', refund: 0 })
}

/**
 * Ends an order that isn't paid. Of a paid one the supplier has heard, and may have shipped it, so there it is a request:
 * the payment stays where it is until an operator has heard the supplier.
 */
export async function cancelEscrow(backend: Backend, escrow: Escrow) {
  if (escrow.status === 'cancelled') return { status: escrow.status }
  if (!escrow.decision && (escrow.status === 'held' || escrow.status === 'disputed'))
    return disputeEscrow(backend, escrow, 'cancellation')
  if (escrow.decision !== 'cancelled') requireStatus(escrow, 'pending_payment', 'held')
  return decide(backend, escrow, { outcome: 'cancelled', refund: escrow.amount })
}

/**
 * Brings an order in line with what the processor has done. One that was paid is held, also if the buyer never came back
 * from the payment page. A decision whose answer was lost is carried on. A card hold that has lapsed pays nobody, so the
 * order has to be paid again; one that was captured has paid the supplier.
 */
export async function followPayment(backend: Backend, storeId: string, id: string): Promise<Outcome> {
  const escrow = await loadEscrow(backend, storeId, id)
  const { status, decision } = escrow
  if (decision && decision !== status) return settle(backend, escrow)
  if (status !== 'pending_payment' && status !== 'held') return { status }
  const { intent, isPaid, isDirect, isPaidOut, returned } = await readPayment(backend, escrow)
  if (!intent) return { status }
  const hasAllBack = returned === intent.amount
  if (status === 'pending_payment') {
    if (!isPaid || hasAllBack) return { status }
    return save(backend, escrow, { status: 'held', payment_intent_id: intent.id })
  }
  if (hasAllBack) return save(backend, escrow, { status: isPaid ? 'refunded' : 'pending_payment' })
  return isDirect && isPaidOut ? save(backend, escrow, { status: 'released' }) : { status }
}

export async function disputeEscrow(
  backend: Backend,
  staleEscrow: Escrow,
  reason: string,
  description?: string,
) {
  if (staleEscrow.status === 'disputed') {
    // Sent again after a lost response.
    const [dispute] = await backend.database.query<{ id: string }>(
      `select id from marketplace_disputes where sourcing_escrow_id = $1 and reason = $2
         and description is not distinct from $3 and status not in ('resolved', 'rejected', 'cancelled')`,
      [staleEscrow.id, reason, description ?? null],
    )
    if (dispute) return { status: staleEscrow.status, dispute_id: dispute.id }
  }
  requireStatus(staleEscrow, 'held')
  await followPayment(backend, staleEscrow.buyer_store_id, staleEscrow.id)
  const escrow = await loadEscrow(backend, staleEscrow.buyer_store_id, staleEscrow.id)
  requireStatus(escrow, 'held')
  const [dispute] = await backend.database.query<{ id: string }>(
    `with disputed as (
       update sourcing_escrows set status = 'disputed' where id = $1 and status = 'held' and decision is null returning id)
     insert into marketplace_disputes (sourcing_escrow_id, reason, description)
     select id, $2, $3 from disputed returning id`,
    [escrow.id, reason, description ?? null],
  )
  if (!dispute) throw new HttpError('conflict', 'This order was changed meanwhile. Please try again.', 409)
  return { status: 'disputed', dispute_id: dispute.id }
}

/**
 * Has an operator decide over an order whose buyer says nothing for a month after the delivery time. Else the supplier
 * would never be paid.
 */
export async function endSilence(backend: Backend, storeId: string, id: string): Promise<void> {
  const [silent] = await backend.database.query(
    `select e.id from sourcing_escrows e left join sourcing_quotes q on q.id = e.quote_id
     where e.id = $1 and e.status = 'held' and e.decision is null and coalesce(e.payment_opened_at, e.created_at)
       + make_interval(days => 30 + coalesce(q.lead_time_days, 0)) <= app.now()`,
    [id],
  )
  if (silent) await disputeEscrow(backend, await loadEscrow(backend, storeId, id), 'not_approved')
}

export interface Verdict {
  dispute_id: string
  remedy: string
  amount?: number
}

/** Closes a dispute over an escrow: a refund of `amount` (all, without one) leaves the rest to the supplier. */
export async function adjudicate(backend: Backend, operatorId: string, verdict: Verdict) {
  const { dispute_id: disputeId, remedy } = verdict
  const [disputedEscrow] = await backend.database.query<{ id: string; buyer_store_id: string }>(
    `select e.id, e.buyer_store_id from marketplace_disputes d join sourcing_escrows e on e.id = d.sourcing_escrow_id
     where d.id = $1`,
    [disputeId],
  )
  if (!disputedEscrow) throw new HttpError('not_found', 'No escrow is held for this dispute.', 404)
  if (remedy !== 'refund' && remedy !== 'release_to_seller') {
    throw new HttpError('invalid_remedy', 'An escrow is either refunded or released to the supplier.')
  }
  const escrow = await loadEscrow(backend, disputedEscrow.buyer_store_id, disputedEscrow.id)
  const unitsOf = (amount: number) => Number(minorUnits(amount, escrow.currency))
  const [heldUnits, requestedUnits] = [unitsOf(escrow.amount), unitsOf(verdict.amount ?? escrow.amount)]
  if (remedy === 'refund' && (requestedUnits === 0 || requestedUnits > heldUnits)) {
    const limits = `between the smallest coin and the ${escrow.currency} ${escrow.amount.toFixed(2)} that are held`
    throw new HttpError('invalid_amount', `A refund is ${limits}.`)
  }
  const refund =
    remedy !== 'refund'
      ? 0
      : requestedUnits === heldUnits
        ? escrow.amount
        : requestedUnits / stripeUnits(escrow.currency)
  const outcome = refund === 0 ? 'released' : refund < escrow.amount ? 'partially_refunded' : 'refunded'
  if (escrow.status === outcome && (escrow.refund_amount ?? 0) === refund) return { status: escrow.status }
  if (escrow.decision !== outcome) requireStatus(escrow, 'disputed')
  return decide(backend, escrow, { outcome, refund, operatorId })
}
