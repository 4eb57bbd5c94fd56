/*
 * Checks the report windows and store days against a frozen clock, with expected instants in UTC.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getReportPeriodRange, getStoreDay, type ReportPeriodInput } from './report-periods'

afterEach(() => vi.useRealTimers())

// 22:00 on 11 March in New York, three days after its clocks went forward; already 12 March in Nairobi.
const NOW = '2025-03-12T02:00:00.000Z'

// A week back keeps the wall clock, not the hours: 22:00 on 4 March was still winter time, hence
// 03:00Z. A custom period without an end goes back 30 days, to 9 February. The single day 9 March
// lasts 23 hours.
test.each<[Partial<ReportPeriodInput>, string, string]>([
  [{ period: 'today' }, '2025-03-11T04:00:00.000Z', NOW],
  [{ period: 'day', timeZone: 'Africa/Nairobi' }, '2025-03-11T21:00:00.000Z', NOW],
  [{ period: 'today', timeZone: 'Nowhere/Else' }, '2025-03-11T04:00:00.000Z', NOW],
  [{ period: 'yesterday' }, '2025-03-10T04:00:00.000Z', '2025-03-11T03:59:59.999Z'],
  [{ period: 'week' }, '2025-03-05T03:00:00.000Z', NOW],
  [{ period: 'year' }, '2024-03-12T02:00:00.000Z', NOW],
  [{ customStart: '2025-03-01' }, '2025-02-10T03:00:00.000Z', NOW],
  [
    { customStart: '2025-03-09', customEnd: '2025-03-09' },
    '2025-03-09T05:00:00.000Z',
    '2025-03-10T03:59:59.999Z',
  ],
])('the window of %o', (input, start, end) => {
  vi.setSystemTime(NOW)
  expect(getReportPeriodRange({ period: 'custom', timeZone: 'America/New_York', ...input })).toEqual({
    start,
    end,
  })
})

// May less three is February, and 31 February 2025 is three days past the 28th.
test('three months before 31 May roll over into March', () => {
  vi.setSystemTime('2025-05-31T12:00:00Z')
  expect(getStoreDay('UTC', { monthsAgo: 3 })).toBe('2025-03-03')
})
