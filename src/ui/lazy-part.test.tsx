// @vitest-environment happy-dom
import { act, Suspense } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { lazyPart } from '@/ui/lazy-part'
import { render } from '@/ui/testing/render'

// Lets the first load fail and the second succeed, on fake timers so that nobody waits for the
// pause.
test('a script that arrives at the second attempt costs the page nothing', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const load = vi
    .fn(async () => ({ default: () => <p>Chart</p> }))
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const Part = lazyPart(load)
  await render(
    <Suspense fallback="Loading">
      <Part />
    </Suspense>,
  )
  // The second attempt comes after 500 ms; a third would come only at 1500.
  await act(() => vi.advanceTimersByTimeAsync(1000))
  expect(document.body.textContent).toBe('Chart')
})
