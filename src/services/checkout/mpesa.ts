import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { filterProduction } from '@/foundation/backend/production'
import { unwrap } from '@/foundation/backend/unwrap'
import type { PaymentOutcome } from '@/services/checkout/payment-links'
import { type PendingC2bPayment, toMpesaPhone } from '@/services/checkout/tenders'

interface PushAnswer {
  success?: boolean
  message?: string
  checkoutRequestID?: string
}

/**
 * Sends the payment prompt to the customer's phone, once for the same `requestKey`. A rejection is returned, not thrown.
 */
export async function sendMpesaPush(
  storeId: string,
  phoneNumber: string,
  amount: number,
  requestKey?: string,
): Promise<PushAnswer> {
  await setStoreContext(storeId)
  return invokeEdgeFunction<PushAnswer>('mpesa-stk-push', {
    storeId,
    phoneNumber: toMpesaPhone(phoneNumber),
    amount,
    requestKey,
    accountReference: 'BrellixPOS',
    transactionDesc: 'Payment for sale',
  })
}

/** What M-Pesa has reported of a push. A failed read throws and changes nothing. */
export async function checkMpesaPush(storeId: string, checkoutRequestId: string): Promise<PaymentOutcome> {
  await setStoreContext(storeId)
  const data = unwrap(
    await backendClient
      .from('payment_transaction_logs')
      .select('status, error_message, receipt:response_payload->>mpesaReceiptNumber')
      .eq('store_id', storeId)
      .contains('response_payload', { CheckoutRequestID: checkoutRequestId })
      .order('created_at', { ascending: false })
      .limit(1)
      .maybeSingle(),
  )
  if (data?.status === 'success') {
    return { state: 'paid', provider: 'mpesa_api', reference: data.receipt || checkoutRequestId }
  }
  if (data?.status === 'failed') {
    return {
      state: 'refused',
      message: data.error_message || 'The customer declined or the request timed out.',
    }
  }
  return { state: 'pending' }
}

/** Begins the wait for a payment that the customer makes from their own phone to the store's number. */
export async function createPendingC2bPayment(
  storeId: string,
  amount: number,
  phoneNumber?: string | null,
  timeoutMinutes = 10,
): Promise<PendingC2bPayment> {
  await setStoreContext(storeId)
  const { data, error } = await backendClient
    .from('pending_c2b_payments')
    .insert({
      store_id: storeId,
      amount,
      phone_number: phoneNumber || null,
      reference_code: `PAY-${Date.now()}`,
      status: 'pending',
      expires_at: new Date(Date.now() + timeoutMinutes * 60_000).toISOString(),
    })
    .select('*')
    .single()
  if (error) throw new Error(`Failed to create pending payment: ${error.message}`)
  return data
}

/** Payments that came in lately and that no sale has used, the newest first. */
export async function getRecentConfirmedC2bPayments(
  storeId: string,
  windowMinutes = 30,
): Promise<PendingC2bPayment[]> {
  await setStoreContext(storeId)
  const { data, error } = await filterProduction(
    backendClient.from('pending_c2b_payments').select('*').eq('store_id', storeId),
  )
    .eq('status', 'confirmed')
    .is('sale_id', null)
    .gte('confirmed_at', new Date(Date.now() - windowMinutes * 60_000).toISOString())
    .order('confirmed_at', { ascending: false })
    .limit(DEFAULT_QUERY_CAP)
  if (error) throw new Error(`Failed to load confirmed payments: ${error.message}`)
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
