/*
 * Pins down how money is reported for bookings that are prepaid, unpaid, budgeted or refunded. The
 * fixtures hold just some fields and are cast to the full type, so the compiler won't notice when
 * the tested functions start to read another one.
 */
import { expect, test } from 'vitest'
import type { MeasuredBooking } from './ads-service'
import { performanceTotals, unspentText } from './booking-rules'

test('what was paid for a placement counts as spent before it runs, and a budget as far as it is used', () => {
  const stats = { impressions: 0, billable_impressions: 0, clicks: 0, ctr: 0, spent: 0 }
  const bookings = [
    { currency: 'USD', budget: null, amount_paid: 86.45, spent: null, stats },
    { currency: 'USD', budget: null, amount_paid: null, spent: null, stats: null },
    { currency: 'USD', budget: 50, amount_paid: 50, spent: 12, stats: { ...stats, spent: 12 } },
  ]
  // 86.45 counts whole, the unpaid booking adds 0, and the last adds the 12 used, not the 50 paid:
  // 98.45.
  expect(performanceTotals(bookings as MeasuredBooking[]).spent).toBe('$98.45')
})

test('a refund counts as made once the card processor has taken it', () => {
  const booking = {
    currency: 'USD',
    status: 'cancelled',
    budget: null,
    refund_amount: 86.45,
    refunded_at: null,
  }
  expect(unspentText(booking as MeasuredBooking)).toBe('$86.45 to be refunded')
  // Just the refund date differs from the case above, so it alone decides the wording.
  expect(unspentText({ ...booking, refunded_at: '2026-12-29' } as MeasuredBooking)).toBe('$86.45 refunded')
})
