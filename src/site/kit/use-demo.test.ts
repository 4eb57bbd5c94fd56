// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { runInView } from './use-demo'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a demonstration starts in view, rests outside and goes on where it was', () => {
  vi.useFakeTimers()
  let show: (isIntersecting: boolean) => void = () => undefined
  // Keeps the callback it is given, so that `show` can report visibility by hand.
  const Observer = class {
    constructor(report: (entries: { isIntersecting: boolean }[]) => void) {
      show = (isIntersecting) => report([{ isIntersecting }])
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('IntersectionObserver', Observer)
  const events: string[] = []
  const stop = runInView(document.createElement('p'), false, (_, clock) => {
    events.push('start')
    clock.every(100, () => events.push('tick'))
    clock.after(250, () => events.push('once'))
  })
  // Empties `events` as it reads them, so each assertion sees just what its own stretch of time
  // added.
  const during = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return events.splice(0)
  }
  show(false)
  expect(during(1000)).toEqual([])
  show(true)
  expect(during(120)).toEqual(['start', 'tick'])
  show(false)
  expect(during(1000)).toEqual([])
  show(true)
  // The pause ran from 120 to 1120 ms: interval ticks were dropped, but the step due at 250 was
  // kept for the resume.
  expect(during(0)).toEqual(['once'])
  // The interval kept its beat, so ticks fall at 1200 and 1300.
  expect(during(200)).toEqual(['tick', 'tick'])
  stop()
  expect(during(1000)).toEqual([])
})
