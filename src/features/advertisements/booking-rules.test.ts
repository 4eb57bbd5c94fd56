import { expect, test } from 'vitest'
import type { MeasuredBooking } from './ads-service'
import { performanceTotals } from './booking-rules'

test('what was paid for a placement counts as spent before it runs, and a budget as far as it is used', () => {
  const stats = { impressions: 0, billable_impressions: 0, clicks: 0, ctr: 0, spent: 0 }
  const bookings = [
    { currency: 'USD', budget: null, amount_paid: 86.45, spent: null, stats },
    { currency: 'USD', budget: null, amount_paid: null, spent: null, stats: null },
    { currency: 'USD', budget: 50, amount_paid: 50, spent: 12, stats: { ...stats, spent: 12 } },
  ]
  expect(performanceTotals(bookings as MeasuredBooking[]).spent).toBe('$98.45')
})
