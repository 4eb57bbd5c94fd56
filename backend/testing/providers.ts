import type { CreateOrderRequestBody, OrderResponseBody } from '@paypal/paypal-js'
import type Stripe from 'stripe'
import type { PaymentProvider } from '../../src/services/payments/payment-methods.ts'
import type {
  InitializeRequest,
  InitializeResponse,
  VerifiedTransaction,
} from '../server/payments/paystack.ts'
import { type HeardRequest, openStandIn, type Routes, type StandIn } from './stand-in.ts'

type State = 'open' | 'paid' | 'refused'

/**
 * The amount is in the unit that the provider's request used: 1250 for 12.50 dollars at Stripe,
 * but 12.5 at PayPal.
 */
interface Payment {
  state: State
  amount: number
  currency: string
  /** What Stripe was asked to keep with it. */
  metadata?: Record<string, string>
  /** Where M-Pesa is told to report to. */
  callback?: string
  /** PayPal has taken the money that the customer approved. */
  isCaptured?: boolean
  /** PayPal has taken the money, but waits for the merchant to accept it. */
  isHeld?: boolean
  /** The customer's bank refuses what they have approved at PayPal. */
  isDeclined?: boolean
}

export interface Providers extends StandIn {
  /** What was asked for, by the provider's own name for it, the latest last. */
  payments: Map<string, Payment>
  /** The customer pays or refuses. An M-Pesa push is reported as M-Pesa does. */
  settle(reference: string, state: State, send?: typeof fetch): Promise<void>
  /** M-Pesa sends the next prompt, but its answer to the till is lost. */
  loseNextPushAnswer(): void
}

/**
 * What the route tables share. start puts an open payment on the books and returns its reference,
 * and about finds it again, so a route can create a payment and answer with it in one expression.
 */
interface Ledger {
  start(prefix: string, payment: Omit<Payment, 'state'>, reference?: string): string
  /** Answers 404 for a reference that was never started. */
  about(reference: string | undefined, answer: (payment: Payment, reference: string) => unknown): unknown
  payPage(reference: string): string
  isAnswerLost(): boolean
}

/** M-Pesa knows this number as a till, and every other as a paybill. */
export const TILL_NUMBER = '700100'

/**
 * The const type parameter keeps the words as literal types, which the satisfies checks below
 * need. With the state 'paid', the words 'open', 'complete' and 'expired' give 'complete'.
 */
const by = <const T>(state: State, open: T, paid: T, refused: T) => ({ open, paid, refused })[state]
const refusal = (status: number, body: object) => Response.json(body, { status })

function stripeRoutes({ start, about, payPage }: Ledger): Routes {
  const session = ({ state, amount, currency, metadata }: Payment, id: string) =>
    ({
      id,
      metadata: metadata ?? null,
      url: state === 'open' ? payPage(id) : null,
      status: by(state, 'open', 'complete', 'expired'),
      payment_status: state === 'paid' ? 'paid' : 'unpaid',
      amount_total: amount,
      currency,
      payment_intent: state === 'paid' ? `pi_${id}` : null,
    }) satisfies Partial<Stripe.Checkout.Session>
  return {
    'POST /v1/checkout/sessions': ({ form }) => {
      const amount = Number(form['line_items[0][price_data][unit_amount]'])
      // A missing amount becomes NaN and one such as 12.5 stays fractional, so both are refused
      // before anything is put on the books.
      if (!Number.isInteger(amount)) return refusal(400, { error: { message: 'Invalid integer' } })
      const currency = form['line_items[0][price_data][currency]'] ?? ''
      const metadata = Object.fromEntries(
        Object.entries(form).flatMap(([name, value]) => {
          // Form fields arrive flat: metadata[order] gives the key order, while a name that
          // doesn't begin with metadata[ is dropped.
          const key = /^metadata\[(.+)\]$/.exec(name)?.[1]
          return key ? [[key, String(value)]] : []
        }),
      )
      return about(start('cs', { amount, currency, metadata }), session)
    },
    'GET /v1/checkout/sessions/:id': (_, { id }) => about(id, session),
    'POST /v1/checkout/sessions/:id/expire': (_, { id }) =>
      about(id, (payment, reference) => {
        if (payment.state !== 'open')
          return refusal(400, { error: { message: 'Only open sessions can be expired.' } })
        payment.state = 'refused'
        return session(payment, reference)
      }),
  }
}

function paypalRoutes({ start, about, payPage }: Ledger): Routes {
  // isCaptured comes before the state, since a capture leaves the state at 'paid', which alone
  // would read APPROVED.
  const minimal = ({ state, isCaptured }: Payment, id: string) =>
    ({
      id,
      status: isCaptured ? 'COMPLETED' : by(state, 'CREATED', 'APPROVED', 'VOIDED'),
      links: state === 'open' ? [{ rel: 'approve', href: payPage(id), method: 'GET' }] : [],
    }) satisfies OrderResponseBody
  // Captures appear only after the money was taken. A held payment then has a capture that is
  // PENDING inside an order that is COMPLETED, so the order's status alone doesn't tell whether
  // the merchant has the money.
  const complete = (payment: Payment, id: string) => {
    const amount = { value: payment.amount.toFixed(2), currency_code: payment.currency }
    const status = payment.isHeld ? ('PENDING' as const) : ('COMPLETED' as const)
    const payments = { captures: [{ id: `capture_${id}`, status, amount }] }
    return {
      ...minimal(payment, id),
      purchase_units: [{ amount, ...(payment.isCaptured && { payments }) }],
    } satisfies OrderResponseBody
  }
  /** A write answers with id, status and links alone, unless more is asked for. */
  const answerPreferred = ({ headers }: HeardRequest) =>
    headers.prefer === 'return=representation' ? complete : minimal
  const unprocessable = (issue: string) =>
    refusal(422, {
      name: 'UNPROCESSABLE_ENTITY',
      message: 'The action could not be performed.',
      details: [{ issue }],
    })
  return {
    'POST /v1/oauth2/token': () => ({
      access_token: 'paypal-access',
      token_type: 'Bearer',
      expires_in: 32_400,
    }),
    'POST /v2/checkout/orders': (request) => {
      const amount = (request.json as CreateOrderRequestBody).purchase_units[0]?.amount
      if (!amount) return unprocessable('MISSING_REQUIRED_PARAMETER')
      const id = start('order', { amount: Number(amount.value), currency: amount.currency_code })
      return about(id, answerPreferred(request))
    },
    'GET /v2/checkout/orders/:id': (_, { id }) => about(id, complete),
    'POST /v2/checkout/orders/:id/capture': (request, params) =>
      about(params.id, (payment, id) => {
        // The order of the checks matters: approval first, then the bank, then the repeat. A
        // decline leaves isCaptured unset, so the order stays APPROVED and a later capture can
        // succeed once isDeclined is cleared.
        if (payment.state !== 'paid') return unprocessable('ORDER_NOT_APPROVED')
        if (payment.isDeclined) return unprocessable('INSTRUMENT_DECLINED')
        // A repeat that carries a paypal-request-id gets the captured order again; one without it
        // gets an error.
        if (payment.isCaptured && !request.headers['paypal-request-id'])
          return unprocessable('ORDER_ALREADY_CAPTURED')
        payment.isCaptured = true
        return answerPreferred(request)(payment, id)
      }),
  }
}

function paystackRoutes({ start, about, payPage }: Ledger): Routes {
  return {
    'POST /transaction/initialize': ({ json }) => {
      const { amount, currency, email, reference } = json as InitializeRequest
      if (!email) return refusal(400, { status: false, message: 'Invalid Email Address Passed' })
      if (!Number.isInteger(amount)) return refusal(400, { status: false, message: 'Invalid Amount Sent' })
      const id = start('ref', { amount, currency: currency ?? 'NGN' }, reference)
      const data = { authorization_url: payPage(id), access_code: `access_${id}`, reference: id }
      return { status: true, message: 'Authorization URL created', data } satisfies InitializeResponse
    },
    'GET /transaction/verify/:id': (_, { id }) =>
      about(id, ({ state, amount, currency }, reference) => ({
        status: true,
        message: 'Verification successful',
        data: {
          reference,
          amount,
          currency,
          status: by(state, 'abandoned', 'success', 'failed'),
          channel: 'card',
        } satisfies Partial<VerifiedTransaction>,
      })),
  }
}

/** The required fields of a push. M-Pesa publishes no types, so these are written by hand. */
const PUSH_FIELDS = {
  BusinessShortCode: /^\d{5,7}$/,
  Password: /^[A-Za-z0-9+/]+=*$/,
  Timestamp: /^\d{14}$/,
  Amount: /^[1-9]\d*$/,
  PartyA: /^254\d{9}$/,
  PartyB: /^\d{5,7}$/,
  PhoneNumber: /^254\d{9}$/,
  CallBackURL: /^https?:\/\//,
  AccountReference: /^.{1,12}$/,
  TransactionDesc: /^.{1,13}$/,
}

function mpesaRoutes({ start, about, isAnswerLost }: Ledger): Routes {
  return {
    'GET /oauth/v1/generate': () => ({ access_token: 'mpesa-access', expires_in: '3599' }),
    'POST /mpesa/stkpush/v1/processrequest': ({ json }) => {
      const push = json as Record<string, string>
      const { PartyB, TransactionType, Amount, CallBackURL } = push
      const invalid = (field: string) =>
        refusal(400, { errorCode: '400.002.02', errorMessage: `Bad Request - Invalid ${field}` })
      // The first field in PUSH_FIELDS that fails is named in the error. A missing field is tested
      // as an empty text, which none of the patterns accepts, and an Amount of 0 or 12.5 fails as
      // well.
      const [malformed] =
        Object.entries(PUSH_FIELDS).find(([name, form]) => !form.test(push[name] ?? '')) ?? []
      if (malformed) return invalid(malformed)
      // Both sides must agree: the till number needs CustomerBuyGoodsOnline, and a paybill must
      // not have it.
      if ((PartyB === TILL_NUMBER) !== (TransactionType === 'CustomerBuyGoodsOnline'))
        return invalid('TransactionType')
      // The payment is started before the answer can be lost, so a till that gets the 504 still
      // has a prompt that can be settled.
      const id = start('ws_CO', { amount: Number(Amount), currency: 'KES', callback: CallBackURL })
      if (isAnswerLost()) return new Response('Gateway Timeout', { status: 504 })
      const acceptedText = 'Success. Request accepted for processing'
      return {
        MerchantRequestID: `merchant_${id}`,
        CheckoutRequestID: id,
        ResponseCode: '0',
        ResponseDescription: acceptedText,
        CustomerMessage: acceptedText,
      }
    },
    'POST /mpesa/stkpushquery/v1/query': ({ json }) =>
      about((json as { CheckoutRequestID?: string }).CheckoutRequestID, ({ state }, id) =>
        state === 'open'
          ? refusal(500, { errorCode: '500.001.1001', errorMessage: 'The transaction is being processed' })
          : {
              ResponseCode: '0',
              MerchantRequestID: `merchant_${id}`,
              CheckoutRequestID: id,
              ResultCode: state === 'paid' ? '0' : '1032',
            },
      ),
  }
}

/**
 * The report that settle posts. Its ResultCode is a number, whereas the query route answers with a
 * string, and the amount and receipt come along only when the customer paid.
 */
function pushReport(reference: string, { state, amount }: Payment) {
  const isPaid = state === 'paid'
  const items = [
    { Name: 'Amount', Value: amount },
    { Name: 'MpesaReceiptNumber', Value: `R${reference}` },
  ]
  const stkCallback = {
    MerchantRequestID: `merchant_${reference}`,
    CheckoutRequestID: reference,
    ResultCode: isPaid ? 0 : 1032,
    ResultDesc: isPaid ? 'The service request is processed successfully.' : 'Request cancelled by user',
    ...(isPaid && { CallbackMetadata: { Item: items } }),
  }
  return { Body: { stkCallback } }
}

const ROUTES: Record<PaymentProvider, (ledger: Ledger) => Routes> = {
  stripe: stripeRoutes,
  paypal: paypalRoutes,
  paystack: paystackRoutes,
  mpesa: mpesaRoutes,
}

/**
 * Wraps each handler so that a request without an authorization header gets 401 before it can
 * touch the ledger; the header's value isn't compared.
 */
const authorized = (routes: Routes): Routes =>
  Object.fromEntries(
    Object.entries(routes).map(([route, handler]) => [
      route,
      (request, params) =>
        request.headers.authorization
          ? handler(request, params)
          : refusal(401, { message: 'No credentials' }),
    ]),
  )

/** Stands in for all payment providers: it takes every request of the till and no money. */
export async function openProviders(): Promise<Providers> {
  const payments = new Map<string, Payment>()
  let lostAnswers = 0
  const ledger: Ledger = {
    start(prefix, payment, reference = `${prefix}_${crypto.randomUUID().slice(0, 8)}`) {
      payments.set(reference, { ...payment, state: 'open' })
      return reference
    },
    about(reference = '', answer) {
      const payment = payments.get(reference)
      return payment ? answer(payment, reference) : refusal(404, { message: 'No such payment' })
    },
    // standIn is assigned further down, so this may run only once the server is open, as it does
    // when a request is handled.
    payPage: (reference) => `${standIn.url}/pay/${reference}`,
    // Each call uses up one lost answer, and the first comparison keeps the counter from falling
    // below zero: a count of 1 gives true, then false.
    isAnswerLost: () => lostAnswers > 0 && lostAnswers-- > 0,
  }
  // The tables are merged into one, so a method and path may occur in only one of them; a later
  // one would replace it.
  const standIn: StandIn = await openStandIn(
    authorized(Object.assign({}, ...Object.values(ROUTES).map((routesOf) => routesOf(ledger)))),
  )
  return {
    ...standIn,
    payments,
    loseNextPushAnswer() {
      lostAnswers += 1
    },
    async settle(reference, state, send = fetch) {
      const payment = payments.get(reference)
      if (!payment) throw new Error(`no payment ${reference} was asked for`)
      // The state changes before the report goes out, so a backend that asks back while it handles
      // the callback already gets the new state.
      payment.state = state
      if (!payment.callback) return
      await send(payment.callback, { method: 'POST', body: JSON.stringify(pushReport(reference, payment)) })
    },
  }
}
