/*
 * Checks how customers and segments are ranked and which amounts the strategies suggest. The
 * second test feeds the segment function with the first one's ranked customers, as the service
 * does.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { CustomerWithRfm } from './customer-rfm.ts'
import { recommendForCustomers, recommendForSegments } from './recommendations.ts'
import type { RfmSegment } from './rfm-segments.ts'
import { getSegmentStrategy } from './segment-strategies.ts'

afterEach(() => vi.useRealTimers())

/**
 * Everyone spends 200 per purchase, so the average is 200, or 0 for someone without purchases.
 */
const customer = (name: string, segment?: RfmSegment, days = 10, purchases = 2): CustomerWithRfm => ({
  id: name,
  name,
  rfm_segment: segment,
  days_since_last_purchase: days,
  last_purchase: null,
  total_purchases: purchases,
  transaction_count: purchases,
  total_spent: purchases * 200,
})

test('customers are ranked by urgency, and unscored ones left out', () => {
  // Months count from 0, so this is 30 January; 7 days to act make Cy's date 6 February.
  vi.useFakeTimers({ now: new Date(2026, 0, 30, 12) })
  const ranked = recommendForCustomers([
    customer('Ada', 'Champions', 1, 10),
    customer('Ben', 'At Risk', 60, 5),
    customer('Cy', 'At Risk', 61),
    customer('Di'),
    customer('Ed', 'Cannot Lose Them', 95),
    customer('Flo', 'Lost', 400, 0),
  ])
  // Ben at 60 days is high while Cy at 61 is critical. Cy precedes Ed because equal priorities
  // keep their input order, and Di has no segment.
  expect(ranked).toMatchObject([
    {
      customerName: 'Cy',
      priority: 'critical',
      actionBy: '2026-02-06',
      urgencyMessage: expect.stringContaining('for 61 days'),
    },
    { customerName: 'Ed', giftCard: { suggestedAmount: 35 }, bogo: { minimumPurchase: null } },
    { customerName: 'Ben', priority: 'high', confidence: 'medium' },
    { customerName: 'Flo', priority: 'medium', avgPurchaseValue: 0 },
    {
      customerName: 'Ada',
      confidence: 'high',
      giftCard: { suggestedAmount: 15 },
      bogo: { minimumPurchase: 240 },
    },
  ])
  // Cy makes all of At Risk critical. Lost is low as a group, although Flo alone is medium.
  expect(
    recommendForSegments(ranked).map(({ segment, priority, customerCount }) => [
      segment,
      priority,
      customerCount,
    ]),
  ).toEqual([
    ['At Risk', 'critical', 2],
    ['Cannot Lose Them', 'critical', 1],
    ['Champions', 'low', 1],
    ['Lost', 'low', 1],
  ])
})

test('halves round up, and an unknown segment gets the general strategy', () => {
  expect(getSegmentStrategy('Promising', 100).giftCard.suggestedAmount).toBe(7)
  expect(getSegmentStrategy('Recent Customers', 45).bogo.minimumPurchase).toBe(32)
  // Every plain object inherits a `constructor`, so a careless lookup by name would return that
  // instead of the general strategy.
  expect(getSegmentStrategy('constructor', 100).description).toBe('General recommendations')
})
