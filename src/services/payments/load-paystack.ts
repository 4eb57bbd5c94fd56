/*
 * Adds Paystack's inline script to the page on first need and resolves to the global that it sets.
 * Calls made while it loads share one promise; later ones get the global at once.
 */
import { settings } from '@/foundation/runtime/settings'

interface PaystackPopup {
  setup(options: {
    key: string
    email: string
    amount: number
    currency: string
    ref: string
    channels?: string[]
    metadata: Record<string, string | boolean>
    callback: () => void
    onClose: () => void
  }): { openIframe(): void }
}

declare global {
  /** Brought by Paystack's own script. */
  var PaystackPop: PaystackPopup | undefined
}

let loading: Promise<PaystackPopup> | undefined

export async function loadPaystack(): Promise<PaystackPopup> {
  if (globalThis.PaystackPop) return globalThis.PaystackPop
  loading ??= new Promise((resolve, reject) => {
    const script = document.createElement('script')
    const settle = () => {
      // Cleared on success and failure alike, so a call after a failed load tries again instead of
      // receiving the old rejection.
      loading = undefined
      if (globalThis.PaystackPop) return resolve(globalThis.PaystackPop)
      script.remove()
      reject(new Error('Paystack’s payment window could not be loaded.'))
    }
    script.src = `${settings.paystackScriptsUrl}/v1/inline.js`
    // A script can load and still not set the global, so both events lead to the same check.
    script.onload = settle
    script.onerror = settle
    document.head.append(script)
  })
  return loading
}
