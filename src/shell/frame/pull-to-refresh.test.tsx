// @vitest-environment happy-dom
import { act } from 'react'
import { afterAll, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { PullToRefreshIndicator } from './pull-to-refresh'

// PullToRefreshIndicator renders nothing outside the native shell, so without this mock no touch
// listener would exist to test.
vi.mock('@/foundation/runtime/shell-kind', () => ({ isNativeShell: () => true }))
vi.useFakeTimers()
afterAll(() => vi.useRealTimers())

/**
 * Running the timers inside act lets the delayed reload fall within the same pull, so the spy can
 * be checked right after it.
 */
async function pull(id: string, travel: number) {
  const touch = (type: string, clientY: number) =>
    document
      .getElementById(id)
      ?.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { touches: [{ clientY }] }))
  await act(() => {
    touch('touchstart', 0)
    touch('touchmove', travel)
    touch('touchend', travel)
    vi.runAllTimers()
  })
}

// Travel counts half: 140 gives 70, short of the threshold, while 150 gives 75 and reaches it.
test('only a long pull on the page itself loads it anew', async () => {
  const reload = vi.spyOn(window.location, 'reload').mockReturnValue()
  await render(
    <>
      <PullToRefreshIndicator />
      <div className="main-content">
        <p id="page" />
        <ul id="list" />
      </div>
      <div id="dialog" />
    </>,
  )
  // Any scroll offset other than 0 between the touched element and the page rules the pull out.
  Object.assign(document.getElementById('list') ?? {}, { scrollTop: 40 })
  await pull('page', 140)
  await pull('dialog', 300)
  await pull('list', 300)
  expect(reload).not.toHaveBeenCalled()
  await pull('page', 150)
  expect(reload).toHaveBeenCalledOnce()
})
