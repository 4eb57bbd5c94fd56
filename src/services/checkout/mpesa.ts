import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { serverNow } from '@/foundation/runtime/server-clock'
import { type PendingC2bPayment, toMpesaPhone } from '@/services/checkout/tenders'

interface PushAnswer {
  success?: boolean
  message?: string
  checkoutRequestID?: string
  /** Our own id, under which the till asks what became of it. */
  paymentId?: string
}

/**
 * Sends the payment prompt to the customer's phone, once for a checkout. A rejection is returned, not thrown. The till may
 * choose the payment's id, to ask about it before there is an answer.
 */
export async function sendMpesaPush(
  storeId: string,
  phoneNumber: string,
  amount: number,
  { checkoutKey, paymentId }: { checkoutKey?: string; paymentId?: string } = {},
): Promise<PushAnswer> {
  await setStoreContext(storeId)
  return invokeEdgeFunction<PushAnswer>('mpesa-stk-push', {
    storeId,
    phoneNumber: toMpesaPhone(phoneNumber),
    amount,
    checkoutKey,
    paymentId,
    accountReference: 'BrellixPOS',
    transactionDesc: 'Payment for sale',
  })
}

/** Begins the wait for a payment that the customer makes from their own phone to the store's number. */
export async function createPendingC2bPayment(
  storeId: string,
  amount: number,
  phoneNumber?: string | null,
  timeoutMinutes = 10,
  checkoutKey: string | null = null,
): Promise<PendingC2bPayment> {
  await setStoreContext(storeId)
  const { data, error } = await backendClient
    .from('pending_c2b_payments')
    .insert({
      store_id: storeId,
      amount,
      phone_number: phoneNumber || null,
      checkout_key: checkoutKey,
      reference_code: `PAY-${Date.now()}`,
      status: 'pending',
      expires_at: new Date(serverNow() + timeoutMinutes * 60_000).toISOString(),
    })
    .select('*')
    .single()
  if (error) throw new Error(`Failed to create pending payment: ${error.message}`, { cause: error })
  return data
}

/** A channel can be reopened only once it is closed. */
let lastWatch: Promise<unknown> = Promise.resolve()

/** Subscribes to a pending payment's changes; returns the unsubscribe function. */
export function watchPendingC2bPayment(
  pendingPaymentId: string,
  onChange: (payment: PendingC2bPayment) => void,
): () => void {
  let isOver = false
  const tell = (payment: PendingC2bPayment | null) => {
    if (payment && !isOver) onChange(payment)
  }
  const confirmed = () =>
    backendClient
      .from('pending_c2b_payments')
      .select('*')
      .match({ id: pendingPaymentId, status: 'confirmed' })
      .maybeSingle()
  const watch = lastWatch.then(async () => {
    const realtime = await backendClient.realtime()
    const channel = realtime.channel(`pending_c2b_payment:${pendingPaymentId}`)
    channel
      .on<PendingC2bPayment>(
        'postgres_changes',
        {
          event: 'UPDATE',
          schema: 'public',
          table: 'pending_c2b_payments',
          filter: `id=eq.${pendingPaymentId}`,
        },
        (change) => tell(change.new),
      )
      .subscribe((state) => {
        // Events from before the connection opened, or while it was down, are not replayed.
        if (state === 'SUBSCRIBED') void confirmed().then(({ data }) => tell(data))
      })
    return () => realtime.removeChannel(channel)
  })
  return () => {
    isOver = true
    lastWatch = watch.then((end) => end()).catch(() => undefined)
  }
}
