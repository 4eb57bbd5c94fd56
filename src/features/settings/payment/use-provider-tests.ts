/*
 * Runs the tests of M-Pesa, Paystack and Stripe for the open store and keeps their progress and
 * result texts. `testConfiguration` marks a provider as running, clears its old result, calls its
 * test and unmarks it when that is over. A Stripe QR test is the exception: it goes on until
 * `resetStripeTest`.
 */
import { useState } from 'react'
import type { PaymentSettingsForm } from '@/services/settings/payment-settings'
import { createStripeTest, type TestedProvider, testMpesa, testPaystack } from './provider-tests'

/** Tries of the stored keys. They may run side by side, each with a result of its own. */
export function useProviderTests(storeId: string | null, { environment, mpesa }: PaymentSettingsForm) {
  const [testing, setTesting] = useState({ mpesa: false, paystack: false, stripe: false })
  const [testResults, setTestResults] = useState<Record<TestedProvider, string | null>>({
    mpesa: null,
    paystack: null,
    stripe: null,
  })
  const [stripeTestType, setStripeTestType] = useState<'qr' | 'direct'>('qr')
  const [stripeTestCheckoutUrl, setStripeTestCheckoutUrl] = useState('')

  // Both setters start from the state before them, so that tests ending close together do not wipe
  // out each other's entries.
  const setRunning = (provider: TestedProvider, isRunning: boolean) =>
    setTesting((before) => ({ ...before, [provider]: isRunning }))
  const tell = (provider: TestedProvider, result: string | null) =>
    setTestResults((before) => ({ ...before, [provider]: result }))

  /** Returns whether the test is over: a code to scan stays until it is put away. */
  const tryStripe = async (id: string): Promise<boolean> => {
    const answer = await createStripeTest(id)
    if ('result' in answer) tell('stripe', answer.result)
    else if (stripeTestType === 'qr') {
      setStripeTestCheckoutUrl(answer.url)
      tell('stripe', '📱 Scan the QR code below to test payment')
      // False leaves Stripe marked as running while the code is on screen.
      return false
    } else {
      tell('stripe', '🔄 Redirecting to checkout...')
      // The browser leaves the page only after this code has run on, so the test still counts as
      // over.
      window.location.assign(answer.url)
    }
    return true
  }

  // Outside production the number is blank, and `testMpesa` then leaves it out of the request.
  const testPhoneNumber = environment.mpesa === 'production' ? mpesa.testPhoneNumber : ''

  const testConfiguration = async (provider: TestedProvider) => {
    if (!storeId) return
    setRunning(provider, true)
    tell(provider, null)
    let isOver = true
    // This wait ends when the window opens. The button is free again from then on, and the result
    // is told later, when Paystack calls back.
    if (provider === 'paystack') await testPaystack(storeId, (result) => tell('paystack', result))
    else if (provider === 'stripe') isOver = await tryStripe(storeId)
    else tell('mpesa', await testMpesa(storeId, testPhoneNumber))
    if (isOver) setRunning(provider, false)
  }

  const resetStripeTest = () => {
    setStripeTestCheckoutUrl('')
    setRunning('stripe', false)
    tell('stripe', null)
  }
  return {
    testing,
    testResults,
    stripeTestType,
    setStripeTestType,
    stripeTestCheckoutUrl,
    resetStripeTest,
    testConfiguration,
  }
}
