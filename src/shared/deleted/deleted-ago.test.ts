/*
 * Checks the label and the remaining days of a deleted record under a fixed time, around the
 * points where another day is complete.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { deletedAgoLabel, restoreDaysLeft } from './deleted-ago'

afterEach(() => vi.useRealTimers())

// 47 hours round down to 1 day, 48 make 2. A deletion in the future counts as 0.
test.each([
  [-1, 'deleted today', 90],
  [23, 'deleted today', 90],
  [47, 'deleted yesterday', 89],
  [48, 'deleted 2 days ago', 88],
  [80 * 24, 'deleted 80 days ago', 10],
  [100 * 24, 'deleted 100 days ago', 0],
])('%i hours after its deletion a record is "%s" with %i days left', (hours, label, left) => {
  vi.useFakeTimers({ now: Date.parse('2026-05-10T12:00:00Z') })
  const deletedAt = new Date(Date.now() - hours * 3_600_000).toISOString()
  expect(deletedAgoLabel(deletedAt)).toBe(label)
  expect(restoreDaysLeft(deletedAt)).toBe(left)
})

test('a record that lives has nothing to say', () => {
  expect([deletedAgoLabel(null), restoreDaysLeft(null)]).toEqual(['', null])
})
