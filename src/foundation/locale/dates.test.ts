/*
 * Checks how moments and calendar days are shown, and which dates a form accepts. The first tests
 * name their zones or compare two results, so they hold in whatever zone the device is; the later
 * ones stop the clock, because ages and "today" depend on it. The expected texts are in American
 * English.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  clampDateToToday,
  formatShortTimeAgo,
  formatStoreDate,
  formatStoreDateTime,
  formatStoreTime,
  formatTimeAgo,
  todayIsoDate,
  validateDateNotPast,
  validateDateRange,
} from './dates.ts'

/**
 * Intl may put a narrow no-break space before AM and PM, which would not equal the plain space
 * typed in the expected texts.
 */
const plain = (text: string) => text.replace(/\s/g, ' ')

// Nairobi is three hours ahead of UTC, so 21:30 on March 1 is already 00:30 on March 2 there; Los
// Angeles, eight behind, is still on the day before.
test.each([
  ['2025-03-01T21:30:00Z', 'Africa/Nairobi', 'Mar 2, 2025, 12:30 AM'],
  ['2025-03-01T02:30:00Z', 'America/Los_Angeles', 'Feb 28, 2025, 6:30 PM'],
  ['2025-03-01T11:30:00Z', 'Pacific/Auckland', 'Mar 2, 2025, 12:30 AM'],
  // The hour that New York skips in spring, and the one that it has twice in autumn.
  ['2025-03-09T06:59:00Z', 'America/New_York', 'Mar 9, 2025, 1:59 AM'],
  ['2025-03-09T07:00:00Z', 'America/New_York', 'Mar 9, 2025, 3:00 AM'],
  ['2025-11-02T05:30:00Z', 'America/New_York', 'Nov 2, 2025, 1:30 AM'],
  ['2025-11-02T06:30:00Z', 'America/New_York', 'Nov 2, 2025, 1:30 AM'],
  // Lord Howe turns its clocks by half an hour.
  ['2025-10-04T15:30:00Z', 'Australia/Lord_Howe', 'Oct 5, 2025, 2:30 AM'],
])('%s in %s is %s', (moment, zone, text) => {
  expect(plain(formatStoreDateTime(moment, zone))).toBe(text)
  expect(plain(formatStoreDateTime(new Date(moment).getTime(), zone))).toBe(text)
  // The date and the time formatted apart must name the same moment as the two together.
  expect(plain(`${formatStoreDate(moment, zone)}, ${formatStoreTime(moment, zone)}`)).toBe(text)
})

test.each(['America/Los_Angeles', 'UTC', 'Pacific/Kiritimati', 'Nowhere/At_All', undefined])(
  'a day of the calendar is the same day in %s',
  (zone) => {
    // Such a text is parsed as midnight UTC, which in Los Angeles is still the evening before;
    // formatting it in UTC keeps the day, and the zone given is not even looked at.
    expect(['2025-01-01', '2025-03-09', '2025-12-31'].map((day) => formatStoreDate(day, zone))).toEqual([
      'Jan 1, 2025',
      'Mar 9, 2025',
      'Dec 31, 2025',
    ])
  },
)

test('an unknown zone gives the time of the device, and no date at all a dash', () => {
  const moment = '2025-03-01T21:30:00Z'
  // Compared with the result for no zone, not with a fixed text, since the device's zone varies.
  expect(formatStoreDateTime(moment, 'Nowhere/At_All')).toBe(formatStoreDateTime(moment))
  expect([null, undefined, '', 'soon'].map((value) => formatStoreDate(value, 'UTC'))).toEqual([
    '—',
    '—',
    '—',
    '—',
  ])
  expect(['', 'soon'].map(formatTimeAgo)).toEqual(['—', '—'])
})

describe('by the clock of the device', () => {
  // Months count from 0, so this is June 9, half an hour before local midnight. West of Greenwich
  // it is June 10 in UTC by then, so a "today" taken from UTC would fail there.
  beforeEach(() => void vi.useFakeTimers({ now: new Date(2025, 5, 9, 23, 30) }))
  afterEach(() => vi.useRealTimers())

  test.each([
    [-5, 'just now'],
    [59, 'just now'],
    [61, '1 minute ago'],
    [59 * 60, '59 minutes ago'],
    [90 * 60, '1 hour ago'],
    [47 * 3600, '1 day ago'],
    [400 * 86400, '400 days ago'],
  ])('%i seconds ago is "%s"', (seconds, text) => {
    // Units are rounded down: 47 hours are 1 day, and 90 minutes 1 hour.
    expect(formatTimeAgo(Date.now() - seconds * 1000)).toBe(text)
  })

  // A time 60 seconds ahead gives -1 minutes and still reads "just now". Exactly seven days is the
  // first age shown as a date.
  test.each([
    [-60, 'just now'],
    [59 * 60 + 59, '59m ago'],
    [24 * 3600 - 1, '23h ago'],
    [7 * 86400 - 1, '6d ago'],
    [7 * 86400, 'Jun 2'],
  ])('%i seconds ago is in short "%s"', (seconds, text) => {
    expect(formatShortTimeAgo(new Date(Date.now() - seconds * 1000).toISOString())).toBe(text)
    expect(formatShortTimeAgo(null)).toBe('never')
  })

  test('a date field takes no new date of the past', () => {
    expect(todayIsoDate()).toBe('2025-06-09')
    // This is the earliest day to offer, so a later date gives today, while a past one is kept.
    expect([null, '2025-07-01', '2025-06-09', '2025-06-08'].map(clampDateToToday)).toEqual([
      '2025-06-09',
      '2025-06-09',
      '2025-06-09',
      '2025-06-08',
    ])
    expect(validateDateNotPast('')).toBe('Date is required')
    expect(validateDateNotPast('', { required: false })).toBeUndefined()
    expect(validateDateNotPast('2025-06-08', { label: 'Due date' })).toBe('Due date cannot be in the past')
    expect(validateDateNotPast('2025-06-08', { original: '2025-06-08' })).toBeUndefined()
    expect(validateDateNotPast('2025-06-09')).toBeUndefined()
  })

  // The fourth range starts in the past too, but a missing date ends the check before that is
  // looked at.
  test.each([
    [{ startDate: '2025-06-01', endDate: '2025-06-05', originalStartDate: '2025-06-01' }, {}],
    [{ startDate: '2025-06-01', endDate: '2025-06-05' }, { startDate: 'Start date cannot be in the past' }],
    [
      { startDate: '2025-06-10', endDate: '2025-06-09' },
      { endDate: 'End date must be on or after the start date' },
    ],
    [{ startDate: '2025-06-01', endDate: '' }, { endDate: 'End date is required' }],
    [{ startDate: '2025-06-10', endDate: '2025-06-10' }, {}],
  ])('the range %o has the faults %o', (range, errors) => {
    expect(validateDateRange(range)).toEqual(errors)
  })
})
