import type Stripe from 'stripe'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { stripeUnits } from '../payments/money.ts'
import { isRefused, platformStripe } from '../payments/platform-stripe.ts'

// The platform takes the payment itself, and sends the supplier's share on once that is decided. Orders paid before it
// did so are card holds in the supplier's favour: capturing one pays the supplier, and refunding it takes that back.

export interface Escrow {
  id: string
  buyer_store_id: string
  status: string
  currency: string
  amount: number
  title: string | null
  /** The supplier's account at the processor. */
  account: string | null
  is_suspended: boolean
  checkout_session_id: string | null
  payment_intent_id: string | null
  decision: string | null
  refund_amount: number | null
  decided_at: string | null
}

type Session = Pick<Stripe.Checkout.Session, 'id' | 'url' | 'status'> & { payment_intent: string | null }
type Intent = Pick<Stripe.PaymentIntent, 'id' | 'status' | 'amount' | 'amount_received' | 'transfer_data'> & {
  latest_charge:
    | (Pick<Stripe.Charge, 'id' | 'amount_refunded' | 'disputed'> & {
        balance_transaction: Pick<Stripe.BalanceTransaction, 'amount' | 'currency'> | null
      })
    | null
}

interface Payment {
  session: Session | null
  intent: Intent | null
  /** Held or taken, also if it has gone back since. */
  isPaid: boolean
  /** Only held on the card. */
  isHold: boolean
  /** Paid in the supplier's favour, in the older way. */
  isDirect: boolean
  /** What the buyer has back, in the currency's smallest unit. */
  returned: number
  /** Whether the supplier has got its share. */
  isPaidOut: boolean
  /** What was transferred to it, in the smallest unit of the currency in which the platform has received the payment. */
  transferred: number
  /** The buyer's bank has taken the payment back, and may yet return it. */
  isContested: boolean
}

/** The processor, asked about one order. */
export const processorFor = ({ id, buyer_store_id }: Escrow) =>
  platformStripe('Escrow', `Escrow ${id} of store ${buyer_store_id}:`)

/** The money can't go where it was decided, and is where it was. */
export class Refusal extends HttpError {}

export const groupOf = ({ id }: Escrow) => `escrow-${id}`

/** What of a hold wasn't captured has gone back, and may be counted among the refunds or not. */
const isDivided = ({ status, amount, amount_received }: Intent) =>
  status === 'succeeded' && amount_received < amount

function returnedOf(intent: Intent): number {
  if (intent.status === 'canceled') return intent.amount
  if (isDivided(intent)) return intent.amount - intent.amount_received
  return intent.latest_charge?.amount_refunded ?? 0
}

/** What the buyer's bank has taken back for good, and whether it may still decide so. */
async function readChargeback(backend: Backend, escrow: Escrow, { id, latest_charge }: Intent) {
  if (!latest_charge?.disputed) return { taken: 0, isContested: false }
  const { data } = await processorFor(escrow)<{ data: Pick<Stripe.Dispute, 'amount' | 'status'>[] }>(
    backend,
    `disputes?payment_intent=${id}`,
  )
  const isClosed = ({ status }: { status: string }) => ['won', 'lost', 'warning_closed'].includes(status)
  return {
    taken: data.reduce((sum, { amount, status }) => sum + (status === 'lost' ? amount : 0), 0),
    isContested: !data.every(isClosed),
  }
}

/** An unpaid order is judged by its newest payment page, since a lapsed hold leaves its name behind. */
async function findIntent(backend: Backend, escrow: Escrow, session: Session | null): Promise<string | null> {
  if (escrow.status !== 'pending_payment') return escrow.payment_intent_id
  if (session?.payment_intent || session?.status === 'open') return session.payment_intent
  // A restored backup doesn't know a page that was opened since.
  if (!backend.settings.platformStripeKey) return null
  const { data } = await processorFor(escrow)<{
    data: (Pick<Stripe.Charge, 'paid' | 'refunded'> & { payment_intent: string })[]
  }>(backend, `charges?transfer_group=${groupOf(escrow)}`)
  return data.find(({ paid, refunded }) => paid && !refunded)?.payment_intent ?? null
}

/** What the processor has done with an order's payment, whoever asked for it and whether or not its answer came. */
export async function readPayment(backend: Backend, escrow: Escrow): Promise<Payment> {
  const callProcessor = processorFor(escrow)
  const session =
    escrow.status === 'pending_payment' && escrow.checkout_session_id
      ? await callProcessor<Session>(backend, `checkout/sessions/${escrow.checkout_session_id}`)
      : null
  const id = await findIntent(backend, escrow, session)
  const intent = id
    ? await callProcessor<Intent>(backend, `payment_intents/${id}?expand[]=latest_charge.balance_transaction`)
    : null
  const isHold = intent?.status === 'requires_capture'
  const isTaken = intent?.status === 'succeeded'
  const isDirect = Boolean(intent?.transfer_data)
  const chargeback = intent && !isDirect ? await readChargeback(backend, escrow, intent) : null
  const returnedAmount = intent ? Math.min(intent.amount, returnedOf(intent) + (chargeback?.taken ?? 0)) : 0
  const transfers =
    isTaken && !isDirect
      ? await callProcessor<{ data: Pick<Stripe.Transfer, 'amount'>[] }>(
          backend,
          `transfers?transfer_group=${groupOf(escrow)}`,
        )
      : { data: [] }
  return {
    session,
    intent,
    isPaid: isHold || isTaken,
    isHold,
    isDirect,
    returned: returnedAmount,
    isPaidOut: transfers.data.length > 0 || (isTaken && isDirect && returnedAmount < intent.amount),
    transferred: transfers.data.reduce((sum, { amount }) => sum + Number(amount), 0),
    isContested: chargeback?.isContested ?? false,
  }
}

type Step = [path: string, form: Record<string, string>]

/** What is still to be asked of the processor for a decision; nothing once the money is where it belongs. */
function nextStep(escrow: Escrow, payment: Payment): Step | null {
  const { session, intent, returned, isDirect } = payment
  if (session?.status === 'open') return [`checkout/sessions/${session.id}/expire`, {}]
  if (intent?.status === 'processing')
    throw new HttpError('not_held', 'The payment is still being processed.', 409)
  if (!intent || !(payment.isPaid || returned)) {
    if (escrow.decision === 'cancelled') return null
    throw new Refusal('not_paid', 'The payment processor knows of no payment for this order.', 409)
  }
  if (payment.isContested) {
    const text =
      'The buyer’s bank has taken this payment back. Decide once the payment processor has closed that case.'
    throw new Refusal('contested', text, 409)
  }
  const refund = Math.round((escrow.refund_amount ?? 0) * stripeUnits(escrow.currency))
  const isWhole = escrow.decision === 'refunded' || escrow.decision === 'cancelled'
  const due = isWhole ? intent.amount : refund
  if (payment.isHold) {
    if (isWhole) return [`payment_intents/${intent.id}/cancel`, {}]
    return [`payment_intents/${intent.id}/capture`, { amount_to_capture: String(intent.amount - due) }]
  }
  if (returned > due || (returned < due && isDivided(intent))) {
    const back = `${escrow.currency} ${(returned / stripeUnits(escrow.currency)).toFixed(2)}`
    throw new Refusal(
      'already_refunded',
      `The buyer has got ${back} back already: only a refund of that amount can be recorded.`,
      409,
    )
  }
  // A restored backup doesn't know what the supplier has got since.
  const share = receivedPart(escrow, intent, intent.amount - due).amount
  if (payment.isPaidOut && !isDirect && (isWhole || payment.transferred !== share)) {
    throw new Refusal('already_released', 'The supplier has been paid already.', 409)
  }
  if (!isWhole && !payment.isPaidOut) return ['transfers', transferOf(escrow, intent, intent.amount - due)]
  if (returned === due) return null
  return [
    'refunds',
    {
      payment_intent: intent.id,
      amount: String(due - returned),
      ...(isDirect && { reverse_transfer: 'true' }),
    },
  ]
}

/** A part of a payment, in the currency in which the platform has received it: a transfer is made in that. */
function receivedPart(escrow: Escrow, { amount, latest_charge: charge }: Intent, part: number) {
  const currency = escrow.currency.toLowerCase()
  const balanceEntry = charge?.balance_transaction
  return !balanceEntry || balanceEntry.currency === currency
    ? { amount: part, currency }
    : { amount: Math.floor((balanceEntry.amount * part) / amount), currency: balanceEntry.currency }
}

function transferOf(escrow: Escrow, intent: Intent, share: number) {
  if (!escrow.account)
    throw new Refusal('no_payout_account', 'This supplier cannot receive payments yet.', 409)
  const { amount, currency } = receivedPart(escrow, intent, share)
  return {
    amount: String(amount),
    currency,
    destination: escrow.account,
    transfer_group: groupOf(escrow),
    ...(intent.latest_charge && { source_transaction: intent.latest_charge.id }),
  }
}

/**
 * Moves the money of an order as it was decided, or throws a `Refusal`. It can be repeated at any time: each step begins
 * with what the processor has done.
 */
export async function moveMoney(backend: Backend, escrow: Escrow): Promise<void> {
  const failures = new Map<string, Error>()
  for (let steps = 0; steps < 6; steps++) {
    const payment = await readPayment(backend, escrow)
    const step = nextStep(escrow, payment)
    if (!step) return
    const [path, form] = step
    const failure = failures.get(path)
    // Still to be done, so it wasn't only the answer that was lost.
    if (failure) {
      const hasMoved = payment.isPaidOut && !payment.isDirect
      throw isRefused(failure) && !hasMoved ? new Refusal('refused', failure.message, 502) : failure
    }
    const key = `escrow-${escrow.id}-${escrow.decided_at}-${path}`
    await processorFor(escrow)(backend, path, form, key).catch((error: Error) => failures.set(path, error))
  }
  throw new Error(`The payment of escrow ${escrow.id} does not follow its decision`)
}
