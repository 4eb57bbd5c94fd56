// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { click, find, render } from '@/ui/testing/render'
import { AppErrorBoundary } from './app-error-boundary'

/**
 * Read whenever `Page` renders, so the test can mend the page or break it again between renders.
 */
let broken = true
const Page = () => {
  if (broken) throw new Error('Broken')
  return <p>Works</p>
}

// Fake timers have to be in place before anything is rendered, so that the countdown can be moved
// by hand. The console is muted because React logs errors thrown while rendering.
beforeEach(() => {
  broken = true
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => vi.useRealTimers())

const text = () => document.body.textContent

// The first half tries again after 2 of 12 seconds, then lets 20 more pass to prove that no
// countdown is left. The second half waits out all 12 and expects exactly one departure.
test('a page that fails counts down to one that works, unless it is tried again', async () => {
  // Records the departure instead of navigating.
  const leave = vi.spyOn(window.location, 'assign').mockReturnValue()
  await render(
    <AppErrorBoundary>
      <Page />
    </AppErrorBoundary>,
  )
  expect(text()).toContain('This section hit a problem')
  await act(() => vi.advanceTimersByTime(2000))
  expect(text()).toContain('in 10s.')
  broken = false
  await click('button', 'Try again')
  expect(text()).toBe('Works')
  await act(() => vi.advanceTimersByTime(20_000))
  expect(leave).not.toHaveBeenCalled()

  broken = true
  await render(
    <AppErrorBoundary>
      <Page />
    </AppErrorBoundary>,
  )
  await act(() => vi.advanceTimersByTime(12_000))
  expect(leave).toHaveBeenCalledExactlyOnceWith('/sales')
  expect(find('button', 'Go to a working page')).toBeTruthy()
})
