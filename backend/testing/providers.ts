import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'

type State = 'open' | 'paid' | 'refused'

interface Payment {
  state: State
  amount: number
  currency: string
  /** Where M-Pesa is told to report to. */
  callback?: string
}

export interface Providers {
  /** For STRIPE_URL, PAYPAL_URL, PAYSTACK_URL and MPESA_URL alike. */
  url: string
  /** What was asked for, by the provider's own name for it, the latest last. */
  payments: Map<string, Payment>
  /** The customer pays or refuses. An M-Pesa push is reported as M-Pesa does. */
  settle(reference: string, state: State, send?: typeof fetch): Promise<void>
  close(): Promise<void>
}

async function textOf(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk)
  return Buffer.concat(chunks).toString()
}

const by = (state: State, open: string, paid: string, refused: string) => ({ open, paid, refused })[state]

/** M-Pesa knows this number as a till, and every other as a paybill. */
export const TILL_NUMBER = '700100'

/** Stands in for the payment providers on loopback: it takes every request of the till and no money. */
export async function openProviders(port = 0): Promise<Providers> {
  const payments = new Map<string, Payment>()
  let count = 0
  const start = (kind: string, payment: Omit<Payment, 'state'>, name = `${kind}_${++count}`) => {
    payments.set(name, { ...payment, state: 'open' })
    return name
  }

  function stripe(id: string, { state, amount, currency }: Payment) {
    return {
      id,
      url: `${url}/pay/${id}`,
      status: by(state, 'open', 'complete', 'expired'),
      payment_status: state === 'paid' ? 'paid' : 'unpaid',
      amount_total: amount,
      currency,
      payment_intent: state === 'paid' ? `pi_${id}` : null,
    }
  }

  function paypal(id: string, { state, amount, currency }: Payment, isCaptured = false) {
    const capture = {
      id: `capture_${id}`,
      status: 'COMPLETED',
      amount: { value: amount.toFixed(2), currency_code: currency },
    }
    return {
      id,
      status: isCaptured ? 'COMPLETED' : by(state, 'CREATED', 'APPROVED', 'VOIDED'),
      links: [{ rel: 'approve', href: `${url}/pay/${id}` }],
      purchase_units: [isCaptured ? { payments: { captures: [capture] } } : {}],
    }
  }

  function answer(method: string, path: string, text: string): object | null {
    if (path === '/v1/oauth2/token' || path === '/oauth/v1/generate') return { access_token: 'token' }
    if (path === '/v1/checkout/sessions') {
      const form = new URLSearchParams(text)
      const payment = {
        amount: Number(form.get('line_items[0][price_data][unit_amount]')),
        currency: form.get('line_items[0][price_data][currency]') ?? '',
      }
      const id = start('cs', payment)
      return stripe(id, { ...payment, state: 'open' })
    }
    const body = text ? JSON.parse(text) : {}
    if (path === '/v2/checkout/orders') {
      const { value, currency_code } = body.purchase_units[0].amount
      const payment = { amount: Number(value), currency: currency_code }
      return paypal(start('order', payment), { ...payment, state: 'open' })
    }
    if (path === '/transaction/initialize') {
      start('', { amount: body.amount, currency: body.currency }, body.reference)
      return { status: true, data: { authorization_url: `${url}/pay/${body.reference}` } }
    }
    if (path === '/mpesa/stkpush/v1/processrequest') {
      if ((body.PartyB === TILL_NUMBER) !== (body.TransactionType === 'CustomerBuyGoodsOnline')) {
        return { errorCode: '400.002.02', errorMessage: 'Bad Request - Invalid TransactionType' }
      }
      const name = start('ws_CO', { amount: body.Amount, currency: 'KES', callback: body.CallBackURL })
      return { ResponseCode: '0', CheckoutRequestID: name, CustomerMessage: 'Success. Request accepted' }
    }
    const [, kind, named = ''] =
      path.match(/^\/(v1\/checkout\/sessions|v2\/checkout\/orders|transaction\/verify)\/([^/]+)/) ?? []
    const payment = payments.get(decodeURIComponent(named))
    if (!payment) return null
    if (kind === 'v1/checkout/sessions') return stripe(named, payment)
    if (kind === 'v2/checkout/orders') return paypal(named, payment, method === 'POST')
    const status = by(payment.state, 'abandoned', 'success', 'failed')
    return { status: true, data: { ...payment, status, channel: 'card' } }
  }

  const server = createServer(async (request, response) => {
    const path = new URL(request.url ?? '/', 'http://localhost').pathname
    const found = request.headers.authorization
      ? answer(request.method ?? 'GET', path, await textOf(request))
      : null
    response.writeHead(found ? ('errorCode' in found ? 400 : 200) : 404, {
      'content-type': 'application/json',
    })
    response.end(JSON.stringify(found ?? { message: 'unknown' }))
  })
  await new Promise<void>((done) => server.listen(port, '127.0.0.1', done))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    url,
    payments,
    async settle(reference, state, send = fetch) {
      const payment = payments.get(reference)
      if (!payment) throw new Error(`no payment ${reference} was asked for`)
      payment.state = state
      if (!payment.callback) return
      const isPaid = state === 'paid'
      const paid = [
        { Name: 'Amount', Value: payment.amount },
        { Name: 'MpesaReceiptNumber', Value: `R${reference}` },
      ]
      const result = {
        CheckoutRequestID: reference,
        ResultCode: isPaid ? 0 : 1032,
        ResultDesc: isPaid ? 'The service request is processed successfully.' : 'Request cancelled by user',
        ...(isPaid && { CallbackMetadata: { Item: paid } }),
      }
      await send(payment.callback, {
        method: 'POST',
        body: JSON.stringify({ Body: { stkCallback: result } }),
      })
    },
    close: () => new Promise((done) => server.close(() => done())),
  }
}
