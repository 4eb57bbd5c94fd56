// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { createDemoClock } from '../kit/use-demo'
import { startPromptBuildDemo } from './start-prompt-build-demo'

afterEach(() => void vi.useRealTimers())

// 68 letters at 34 ms each end at 2312 ms, and 650 more bring the first part at 2962, so 2961
// still shows none. The eighth comes 7 × 360 ms later, at 5482.
test.each([
  [false, 2961, 68, 0, true],
  [false, 5482, 68, 8, true],
  [false, 5842, 68, 8, false],
  [false, 9442, 68, 0, true],
  [false, 9842 + 34, 1, 0, true],
  [true, 0, 68, 8, false],
  [true, 9500, 68, 8, false],
])('reduced motion %s, at %i ms: %i letters, %i parts, veiled %s', (reduced, ms, ...expected) => {
  vi.useFakeTimers()
  const root = document.createElement('div')
  root.innerHTML = `<p class="qr-prompt"></p><p class="qr-veil"></p>${'<p class="qr-part"></p>'.repeat(8)}`
  startPromptBuildDemo(root, createDemoClock(reduced))
  vi.advanceTimersByTime(ms)
  // Only the prompt gets text in this markup, so the length of the root's text is the number of
  // letters typed.
  expect([
    root.textContent?.length,
    root.querySelectorAll('.on').length,
    !root.querySelector('.off'),
  ]).toEqual(expected)
})
