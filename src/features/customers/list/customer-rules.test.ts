/*
 * Checks which customers the filters find and when a customer counts as lapsed. The table of dates
 * passes its own time, while the last test goes through the server clock.
 */
import { expect, test } from 'vitest'
import { compareClocks } from '@/foundation/runtime/server-clock'
import { type CustomerFilters, filterCustomers, hasLapsed } from './customer-rules.ts'

const bought = { total_purchases: 0, transaction_count: 0, total_spent: 0, last_purchase: null }

// Each row gives the filters that differ from the defaults and the expected ids in list order. The
// last one finds both customers, though neither is inactive and Lost at once, because the deleted
// view skips those two filters.
test.each<[Partial<CustomerFilters>, string]>([
  [{ search: '  ' }, 'ab'],
  [{ search: 'ADA ' }, 'a'],
  [{ search: 'costa joao ' }, 'b'],
  [{ search: '0712' }, 'b'],
  [{ status: 'inactive' }, 'b'],
  [{ segment: 'Lost' }, 'a'],
  [{ view: 'deleted', status: 'inactive', segment: 'Lost' }, 'ab'],
])('%j finds "%s"', (filters, ids) => {
  const matchingCustomers = filterCustomers(
    [
      { ...bought, id: 'a', name: 'Ada Obi', status: 'active', rfm_segment: 'Lost' },
      { ...bought, id: 'b', name: 'João Costa', status: 'inactive', phone: '0712', email: null },
    ],
    { search: '', view: 'active', status: 'all', segment: 'all', ...filters },
  )
  expect(matchingCustomers.map(({ id }) => id).join('')).toBe(ids)
})

// Exactly one year is not lapsed yet, one second more is.
test.each([
  [new Date(2025, 5, 1, 12).toISOString(), false],
  [new Date(2025, 5, 1, 11, 59, 59).toISOString(), true],
  [null, false],
])('a last purchase at %s has lapsed: %s', (last_purchase, lapsed) => {
  expect(hasLapsed({ status: 'active', last_purchase }, new Date(2026, 5, 1, 12))).toBe(lapsed)
})

test('a device whose clock is years ahead takes nobody for lapsed', () => {
  // Puts the server clock one month after the purchase, whatever the device says.
  compareClocks(new Response(null, { headers: { date: '2021-06-01T09:00:00Z' } }), 'POST')
  expect(hasLapsed({ status: 'active', last_purchase: '2021-05-01T09:00:00Z' })).toBe(false)
})
