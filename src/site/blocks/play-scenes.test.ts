// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDemoClock } from '../kit/use-demo'
import { playScenes } from './play-scenes'

// The timers are faked before `play` sets up its clock, so that time moves only when a test
// advances it. `void` keeps the hooks from returning a value.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Builds the least markup that `playScenes` looks for, without dots. `after` moves time on by `ms`
 * and returns the text of the whole frame: the caption, then `i`, then `b`.
 */
function play(reduced: boolean) {
  const frame = document.createElement('div')
  frame.innerHTML = '<p class="sc-phase"></p> <p class="sc-scene"><i></i></p> <p class="sc-scene"><b></b></p>'
  const clock = createDemoClock(reduced)
  playScenes([
    {
      label: 'One',
      duration: 1000,
      enter: ({ relabel }) => relabel('i', ['wait', 'grey'], ['done', 'green'], 300),
    },
    {
      label: 'Two',
      duration: 2000,
      enter: ({ countUp }) => countUp('b', 24, (value) => value.toFixed(0), 100, 500),
    },
  ])(frame, clock)
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return frame.textContent?.trim()
  }
  return { clock, after }
}

// The steps add up to 0, 300, 1000, 2000 and 3000 ms. Scene two enters at 1000 and counts from
// 1100 to 1600, so 24 stands at 2000. At 3000 scene one resets its own `i` to `wait`, while `b`
// keeps 24 until its scene enters again.
test('scenes loop, replay their entrance and leave no timer behind', () => {
  const { clock, after } = play(false)
  expect([after(0), after(300), after(700), after(1000), after(1000)]).toEqual([
    'One wait',
    'One done',
    'Two done 0',
    'Two done 24',
    'One wait 24',
  ])
  clock.stop()
  expect(vi.getTimerCount()).toBe(0)
})

// A minute is far longer than both scenes together, so a loop that went on would show in the text
// or the timer count.
test('under reduced motion the first scene enters once and stays', () => {
  expect(play(true).after(60_000)).toBe('One done')
  expect(vi.getTimerCount()).toBe(0)
})
