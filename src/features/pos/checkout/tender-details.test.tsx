// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { click, render } from '@/ui/testing/render'
import { TenderDetails } from './tender-details.tsx'
import type { Checkout } from './use-checkout'

vi.mock('@/foundation/money/use-currency', () => ({
  useCurrency: () => ({ formatPrice: (amount: number) => `KSh ${amount}`, currency: { code: 'KES' } }),
}))

test('a customer is not told to pay nothing while the total is unknown', async () => {
  // A null due marks the total as unknown. The zero in totals must not reach the text.
  const checkout = { selectedPayment: 'mpesa_c2b', totals: { total: 0 }, due: null, phoneNumber: '' }
  await render(<TenderDetails checkout={checkout as Checkout} />)
  expect(document.body.textContent).toContain('Amount: …')
})

test('a customer is asked for whole shillings, as M-Pesa takes no others', async () => {
  const checkout = { selectedPayment: 'mpesa_c2b', missing: 156.59, due: 156.59, phoneNumber: '' }
  await render(<TenderDetails checkout={checkout as Checkout} />)
  expect(document.body.textContent).toContain('Amount: KSh 157')
})

/**
 * Starts without a wait and begins one on a click, because the notice depends on how long
 * c2bWaiting has been true since it changed.
 */
function Till() {
  const [c2bWaiting, setWaiting] = useState(false)
  return (
    <>
      <TenderDetails
        checkout={
          { selectedPayment: 'mpesa_c2b', missing: 130, due: 130, phoneNumber: '', c2bWaiting } as Checkout
        }
      />
      <button type="button" onClick={() => setWaiting(true)}>
        Wait
      </button>
    </>
  )
}

test('a cashier learns what to do with a payment to the store’s number that is never reported', async () => {
  vi.useFakeTimers()
  // Real timers come back even if the test fails, so later tests don't hang on a frozen clock.
  onTestFinished(() => void vi.useRealTimers())
  await render(<Till />)
  await click('button', 'Wait')
  const isTold = async () => {
    // Inside act, so that the state set by a timer is rendered before the text is read.
    await act(async () => vi.advanceTimersByTime(60_000))
    return /search for its code.* Take the sale as cash/.test(document.body.textContent ?? '')
  }
  // The two calls run one after the other: 60 seconds in, the notice must be absent, and at 120
  // seconds it must be there.
  expect([await isTold(), await isTold()]).toEqual([false, true])
})

test.each(['cash', 'paypal'])(
  'a cashier who gave up waiting for a silent provider reads so beside %s',
  async (method) => {
    // With isAwaited left out, the wait counts as given up. Neither method shows this warning by
    // itself here, as there is no qrUrl, so it has to come from TenderDetails.
    const checkout = { selectedPayment: method, isSilent: true, totals: { total: 130 }, cashAmount: '130' }
    await render(<TenderDetails checkout={checkout as Checkout} />)
    expect(document.body.textContent).toContain('Ask to see their receipt')
  },
)
