/*
 * Checks the playback rules against the real scenarios by stepping through them without timers or
 * rendering. The expected numbers therefore change along with the scenario table.
 */
import { expect, test } from 'vitest'
import { advance, delayOf, OPENING, type Playback, startScenario } from './playback'

/**
 * Collects the states of one round and also returns the first state of the next. It stops when the
 * starting step object comes up again.
 */
function playPass(start: Playback) {
  const shown = [start]
  let next = advance(start)
  for (; next.step !== start.step; next = advance(next)) shown.push(next)
  return { shown, next }
}

test('a pass plays every scenario, each counting from zero, and starts over', () => {
  const { shown } = playPass(OPENING)
  // 17 steps of 1350 and 5 closing steps of 2100 make 22,950 + 10,500.
  expect(shown.reduce((sum, playback) => sum + delayOf(playback), 0)).toBe(33_450)
  const endings = shown.filter(({ scenario, step }) => step === scenario.steps.at(-1))
  expect(endings.map(({ scenario, orders, settled }) => [scenario.id, orders, settled])).toEqual([
    ['launch', 0, 0],
    ['online', 1, 128.4],
    ['instore', 1, 64],
    ['ads', 0, 0],
    ['marketplace', 2, 212.75],
  ])
})

test('the return on ad spend grows with each pass up to its cap', () => {
  let playback = playPass(OPENING).next
  expect(playback.roas).toBeCloseTo(3.6)
  // From 3.2 at 0.4 a pass, the 17th pass would reach 10.0, so 21 in all are enough to hit the
  // cap.
  for (let pass = 0; pass < 20; pass++) playback = playPass(playback).next
  expect(playback.roas).toBe(9.9)
})

test('choosing the shown scenario restarts it, unless it is at its first step', () => {
  expect(startScenario(OPENING, OPENING.scenario)).toBe(OPENING)
  const second = advance(OPENING)
  expect(startScenario(second, OPENING.scenario)).toMatchObject({
    step: OPENING.step,
    previousLog: second.step.log,
  })
})
