import type { Backend } from '../backend.ts'
import { throughOutage } from '../database/through-outage.ts'
import { type EdgeFunction, HttpError } from '../edge-function.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { signatureOf } from './signature.ts'
import type { PayingStore } from './store.ts'

/**
 * Goes in M-Pesa's callback URL, since its callbacks are unsigned. It is for one payment, so that whoever reads the URL in a
 * log can't report another.
 */
export const callbackToken = (backend: Backend, storeId: string, paymentId: string) =>
  signatureOf(`mpesa-callback:${storeId}:${paymentId}`, backend.keys.secret)

/** What pushes of earlier versions carry in its place. */
export const storeCallbackToken = (backend: Backend, storeId: string) =>
  signatureOf(`mpesa-callback:${storeId}`, backend.keys.secret)

/** For what M-Pesa reports, which it does only once: a payment must not be missed because the database is away for a moment. */
export const reportedOnce =
  (record: EdgeFunction): EdgeFunction =>
  (call) =>
    throughOutage(() => record(call))

/** The time in Nairobi as M-Pesa writes it: 20260131235959. */
function timestamp(now = new Date()): string {
  const there = new Date(now.getTime() + 3 * 3_600_000)
  return there.toISOString().replace(/\D/g, '').slice(0, 14)
}

export async function connectMpesa(store: PayingStore): Promise<string> {
  const { access_token } = await store.ask<{ access_token: string }>('mpesa', '/oauth/v1/generate', {
    query: { grant_type: 'client_credentials' },
    basic: [await store.credential('mpesa_api_key'), await store.credential('mpesa_api_secret')],
  })
  return access_token
}

/** What M-Pesa wants to know of the store with each request about a push. */
async function signPush(store: PayingStore, shortcode: string) {
  const passkey = await store.credential('mpesa_passkey')
  const bearer = await connectMpesa(store)
  const now = timestamp()
  const Password = Buffer.from(shortcode + passkey + now).toString('base64')
  return { bearer, fields: { BusinessShortCode: shortcode, Password, Timestamp: now } }
}

/** Whether a customer has paid a push whose report may be lost. M-Pesa doesn't name the receipt here. */
export async function isPushPaid(store: PayingStore, reference: string): Promise<boolean> {
  const shortcode = store.setting('mpesa_business_number')
  if (!shortcode) return false
  const { bearer, fields } = await signPush(store, shortcode)
  const answer = await store.ask<{ ResultCode?: string | number }>('mpesa', '/mpesa/stkpushquery/v1/query', {
    bearer,
    json: { ...fields, CheckoutRequestID: reference },
  })
  return String(answer.ResultCode) === '0'
}

export interface Push {
  /** Our own id of the payment, under which M-Pesa reports it. */
  paymentId: string
  phoneNumber: string
  amount: number
  accountReference: string
  description: string
}

interface PushAnswer {
  ResponseCode: string
  ResponseDescription?: string
  CustomerMessage?: string
  CheckoutRequestID: string
}

/** Whether M-Pesa may have acted on a request that failed: it refuses with a code of its own. */
const mayHaveActed = (error: unknown) =>
  error instanceof ProviderError &&
  (error.code === 'provider_unreachable' ||
    ((error.providerStatus ?? 0) >= 500 && !(error.answer as { errorCode?: string } | null)?.errorCode))

/** Puts a payment prompt on a customer's phone. Null if M-Pesa doesn't answer: the prompt may have been sent. */
export async function sendPush(
  store: PayingStore,
  shortcode: string,
  push: Push,
): Promise<PushAnswer | null> {
  const { bearer, fields } = await signPush(store, shortcode)
  const { settings } = store.backend
  const callback = new URL(
    store.setting('mpesa_callback_url') ?? `${settings.publicUrl}/functions/v1/mpesa-callback`,
  )
  callback.searchParams.set('store_id', store.id)
  callback.searchParams.set('payment', push.paymentId)
  callback.searchParams.set('token', callbackToken(store.backend, store.id, push.paymentId))
  const ask = (type: 'CustomerPayBillOnline' | 'CustomerBuyGoodsOnline') =>
    store.ask<PushAnswer>('mpesa', '/mpesa/stkpush/v1/processrequest', {
      bearer,
      json: {
        ...fields,
        TransactionType: type,
        Amount: push.amount,
        PartyA: push.phoneNumber,
        PartyB: shortcode,
        PhoneNumber: push.phoneNumber,
        CallBackURL: callback.href,
        // Longer texts are refused.
        AccountReference: push.accountReference.slice(0, 12),
        TransactionDesc: push.description.slice(0, 13),
      },
    })
  // The settings don't distinguish till numbers from paybill numbers. A rejected push has reached no phone.
  return ask('CustomerPayBillOnline')
    .catch((error: unknown) => {
      if (error instanceof HttpError && /transaction ?type/i.test(error.message))
        return ask('CustomerBuyGoodsOnline')
      throw error
    })
    .catch((error: unknown) => {
      if (mayHaveActed(error)) return null
      throw error
    })
}
