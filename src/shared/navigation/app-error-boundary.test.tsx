// @vitest-environment happy-dom
import { act, useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { click, find, render } from '@/ui/testing/render'

/**
 * Shared by the tests and read on each render of `Page`, so a test can repair or break the page
 * without new props.
 */
let broken = true
const Page = () => {
  if (broken) throw new Error('Broken')
  return <p>Works</p>
}

beforeEach(() => {
  broken = true
  vi.useFakeTimers()
  // The failures are intended; silencing the console keeps them out of the output, and the spy
  // lets a test count them.
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => vi.useRealTimers())

const text = () => document.body.textContent

test('a page that fails counts down to one that works, unless it is tried again', async () => {
  const leave = vi.spyOn(window.location, 'assign').mockReturnValue()
  await render(
    <AppErrorBoundary>
      <Page />
    </AppErrorBoundary>,
  )
  expect(text()).toContain('This section hit a problem')
  // Two ticks of one second take the 12 seconds down to 10.
  await act(() => vi.advanceTimersByTime(2000))
  expect(text()).toContain('in 10s.')
  broken = false
  await click('button', 'Try again')
  expect(text()).toBe('Works')
  // Longer than the whole countdown, so a timer that survived "Try again" would have left the page
  // by now.
  await act(() => vi.advanceTimersByTime(20_000))
  expect(leave).not.toHaveBeenCalled()

  broken = true
  await render(
    <AppErrorBoundary>
      <Page />
    </AppErrorBoundary>,
  )
  await act(() => vi.advanceTimersByTime(12_000))
  // With no stored permissions the landing path falls back to `/app`. Exactly one call also shows
  // that the timer stops once it has fired.
  expect(leave).toHaveBeenCalledExactlyOnceWith('/app')
  expect(find('button', 'Go to a working page')).toBeTruthy()
})

/**
 * The key changes in the same render that brings in the failing page, the case in which a careless
 * reset would render and report it again.
 */
function Pages() {
  const [step, setStep] = useState(0)
  return (
    <>
      <button type="button" onClick={() => setStep(step + 1)}>
        Next
      </button>
      <AppErrorBoundary resetKey={step}>{step === 1 ? <Page /> : `Page ${step}`}</AppErrorBoundary>
    </>
  )
}

test('a page that fails on arrival is reported once, and the next page is drawn', async () => {
  await render(<Pages />)
  vi.mocked(console.error).mockClear()
  await click('button', 'Next')
  // React writes to `console.error` too, so only the boundary's own entries are counted.
  const caught = vi.mocked(console.error).mock.calls.filter(([first]) => first === 'AppErrorBoundary caught:')
  expect(caught).toHaveLength(1)
  await click('button', 'Next')
  expect(text()).toContain('Page 2')
})
