// @vitest-environment happy-dom

import { notifyManager, QueryClientProvider } from '@tanstack/react-query'
import { act, type ReactNode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { StepUpDialog } from '@/foundation/auth/step-up-dialog'
import { backendClient } from '@/foundation/backend/backend-client'
import { appQueryClient } from '@/foundation/backend/query-client'
import { click, find, render, type } from '@/ui/testing/render'

/**
 * Both spies sit on the shared client that the dialog uses, so the tests decide whose address is
 * on file and how sending a code turns out.
 */
const sendCode = vi.spyOn(backendClient.functions, 'invoke')
const signedIn = vi.spyOn(backendClient.auth, 'getUser')
const request = { scope: 'agency_go_live', actionLabel: 'take this agency live' }

// By default a mutation's state arrives on a timer, which `act` doesn't wait for.
notifyManager.setScheduler(queueMicrotask)

/**
 * The dialog needs a query client around it, and gets the app's own.
 */
const show = (dialog: ReactNode) =>
  render(<QueryClientProvider client={appQueryClient}>{dialog}</QueryClientProvider>)

beforeEach(() => {
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {}, removeEventListener() {} }))
  // The reset also drops calls recorded by the test before, which would otherwise break the check
  // that nothing was sent.
  sendCode.mockReset().mockResolvedValue({ data: {}, error: null })
  // The cast allows a user with nothing but an address.
  signedIn.mockResolvedValue({ data: { user: { email: 'ada@shop.test' } }, error: null } as never)
})

test('a code goes to the signed-in person’s own address, and comes back without blanks', async () => {
  const finish = vi.fn()
  await show(<StepUpDialog request={request} onFinish={finish} />)
  await click('button', 'Send code')
  // The request names neither sender nor agency, so this also pins the defaults: the function
  // `super-admin-otp` and a null `agency_id`. The action is the scope with "send_" in front.
  const body = { action: 'send_agency_go_live', email: 'ada@shop.test', agency_id: null }
  expect(sendCode).toHaveBeenCalledWith('super-admin-otp', { body })

  const confirm = find('button', 'Confirm')
  await act(async () => document.querySelector('input')?.focus())
  // Blanks don't count towards the length: " 12 " has four characters but only two digits, so the
  // button stays disabled, while " 1234 " enables it.
  for (const [code, ready] of [
    ['123', false],
    [' 12 ', false],
    [' 1234 ', true],
  ] as const) {
    await type(code)
    expect(confirm.hasAttribute('disabled')).toBe(!ready)
  }
  await act(async () => document.querySelector('form')?.requestSubmit())
  // Comparing the whole list of calls also proves that the dialog finished just once.
  expect(finish.mock.calls).toEqual([['1234']])
})

test('without an address nothing is sent, and a refusal can be tried again', async () => {
  // Holds for one call only; the second click gets the address set in `beforeEach` again.
  signedIn.mockResolvedValueOnce({ data: { user: {} }, error: null } as never)
  const finish = vi.fn()
  await show(
    <StepUpDialog request={{ ...request, sender: 'agency-otp', agencyId: 'a1' }} onFinish={finish} />,
  )
  await click('button', 'Send code')
  expect(find('p', 'No email address is on file for this account.')).toBeTruthy()
  expect(sendCode).not.toHaveBeenCalled()

  // The refusal arrives as a resolved answer with an `error`, not as a rejection, and its message
  // must reach the user.
  sendCode.mockResolvedValueOnce({ data: null, error: new Error('Wait a minute') })
  await click('button', 'Send code')
  expect(sendCode.mock.calls[0]?.[0]).toBe('agency-otp')
  expect(find('p', 'Wait a minute')).toBeTruthy()
  await click('button', 'Cancel')
  // Cancelling reports null in place of a code, and the two failed attempts before it reported
  // nothing.
  expect(finish.mock.calls).toEqual([[null]])
})
