/*
 * Tries a store's payment keys through edge functions and puts the outcome into words for the
 * merchant. Failed calls end as a text too, so callers need no catch of their own. M-Pesa returns
 * its text and Stripe either a page address or a text, whereas Paystack reports through a
 * callback, since its outcome comes after its window has opened.
 */
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { settings } from '@/foundation/runtime/settings'
import { loadPaystack } from '@/services/payments/load-paystack'

export type TestedProvider = 'mpesa' | 'paystack' | 'stripe'

const PAYSTACK_PREFIX = { live: 'pk_live_', test: 'pk_test_' }

const reasonOf = (error: unknown) => getEdgeErrorMessage(error, 'Unknown error')

/** Opens Paystack's window with the stored public key; `onResult` gets the outcome, now or once it closes. */
export async function testPaystack(storeId: string, onResult: (result: string) => void): Promise<void> {
  const answer = await invokeEdgeFunction<{ publicKey?: string; environment?: string }>(
    'get-paystack-public-key',
    { storeId },
    { skipLog: true },
  ).catch(() => null)
  // A failed call was turned into null above, so it ends here in the same way as an answer without
  // a key.
  if (!answer?.publicKey) {
    onResult('❌ Could not retrieve your public key. Save your settings first.')
    return
  }
  // Anything but `live`, a missing environment included, counts as test. A key that begins with
  // `pk_live_` is then refused with "Expected pk_test_...".
  const prefix = PAYSTACK_PREFIX[answer.environment === 'live' ? 'live' : 'test']
  if (!answer.publicKey.startsWith(prefix)) {
    onResult(`❌ Invalid public key. Expected ${prefix}...`)
    return
  }
  try {
    const paystack = await loadPaystack()
    // `setup` only prepares the window. The time in `ref` gives each try a reference of its own,
    // as Paystack does not accept one twice.
    const popup = paystack.setup({
      key: answer.publicKey,
      email: settings.walkInEmail,
      amount: 1000,
      currency: 'KES',
      ref: `test_${Date.now()}`,
      metadata: { store_id: storeId, test_transaction: true, description: 'Paystack Configuration Test' },
      callback: () => onResult('✅ Checkout works — your keys are valid.'),
      onClose: () => onResult('ℹ️ Test cancelled. Your public key works (the popup opened).'),
    })
    // Returns once the window is open, so the promise of `testPaystack` resolves before the
    // merchant has paid or closed it.
    popup.openIframe()
  } catch (error) {
    onResult(`❌ ${reasonOf(error)}`)
  }
}

/** The address of a Stripe page that takes a test payment. */
export async function createStripeTest(storeId: string): Promise<{ url: string } | { result: string }> {
  try {
    const { origin } = window.location
    const answer = await invokeEdgeFunction<{ url?: string } | null>('create-stripe-test-checkout', {
      storeId,
      successUrl: `${origin}/payment-success`,
      cancelUrl: `${origin}/payment-cancelled`,
    })
    if (answer?.url) return { url: answer.url }
    return { result: '❌ Could not create a test checkout. Unknown error' }
  } catch (error) {
    return { result: `❌ Could not create a test checkout. ${reasonOf(error)}` }
  }
}

export async function testMpesa(storeId: string, testPhoneNumber?: string): Promise<string> {
  try {
    // An empty or missing phone number adds no key to the request at all.
    const answer = await invokeEdgeFunction<{ success?: boolean; message?: string; error?: string }>(
      'test-payment-config',
      { storeId, provider: 'mpesa', ...(testPhoneNumber && { testPhoneNumber }) },
    )
    // A refusal prefers `message` and falls back to `error`: `{ success: false, error: 'Bad key'
    // }` reads "❌ Bad key".
    return answer.success ? `✅ ${answer.message}` : `❌ ${answer.message ?? answer.error}`
  } catch (error) {
    return `❌ Test failed: ${reasonOf(error)}`
  }
}
