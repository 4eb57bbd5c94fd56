/*
 * Checks, in tables of cases, which initials stand for a person and how a deletion's age is told,
 * in words and as days left out of 90.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { avatarInitials } from './avatars/avatar-initials'
import { deletedAgoLabel, restoreDaysLeft } from './deleted/deleted-ago'

test.each([
  ['north east wind', null, 'NW'],
  ['solo', '', 'S'],
  ['  ', 'first.last@shop.test', 'FL'],
  [null, 'ada', 'A'],
  ['-_.', undefined, '?'],
  [undefined, undefined, '?'],
  ['🌊 Wave', null, '🌊W'],
])('"%s" with %s is shown as %s', (name, email, initials) => {
  expect(avatarInitials(name, email)).toBe(initials)
})

afterEach(() => vi.useRealTimers())

// Days are full spans of 24 hours, not calendar dates: 47 hours make one day, so 89 are left. A
// time in the future counts as today, and the days left stop at 0.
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
