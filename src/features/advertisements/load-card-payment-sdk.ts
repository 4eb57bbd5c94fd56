import type { Stripe } from '@stripe/stripe-js'
import { loadStripe } from '@stripe/stripe-js/pure'
import { settings } from '@/foundation/runtime/settings'

let loading: Promise<Stripe | null> | undefined

/** The card processor's library, loaded once; null where payments aren't configured. A failed load is tried again. */
export function loadCardPaymentSdk(): Promise<Stripe | null> {
  const key = settings.cardProcessorPublishableKey
  if (!key) return Promise.resolve(null)
  loading ??= loadStripe(key).catch((error: unknown) => {
    loading = undefined
    throw error
  })
  return loading
}
