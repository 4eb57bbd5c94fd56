/*
 * Checks the scoring and the choice of segments on small groups of customers, passing figures in
 * and comparing what comes out. The first cases fix how ties, groups under five and empty groups
 * are scored; later ones feed scores straight to the segment rules, then run both steps together.
 */
import { expect, test } from 'vitest'
import { calculateRfmScores, determineRfmSegment, rfmScore } from './rfm-scoring.ts'

test.each([
  [
    [1, 2, 2, 5],
    [2, 4, 4, 5],
  ],
  [
    [1, 2, 3, 4, 5, 6],
    [1, 1, 2, 2, 3, 3],
  ],
  [
    [10, 9, 8, 7, 6, 5, 4, 3, 2, 1],
    [5, 5, 4, 4, 3, 3, 2, 2, 1, 1],
  ],
  [
    [3, 3, 3, 3, 9],
    [1, 1, 1, 1, 5],
  ],
  [[], []],
])('purchase counts %j score %j', (counts, scores) => {
  const scored = calculateRfmScores(
    counts.map((transaction_count) => ({ transaction_count, last_purchase: '2026-01-01' })),
  )
  expect(scored.map(({ rfm_score }) => rfm_score.frequency)).toEqual(scores)
})

test('a lone customer is a champion once they have bought', () => {
  expect(calculateRfmScores([{ last_purchase: new Date().toISOString() }])).toMatchObject([
    { rfm_segment: 'Champions', days_since_last_purchase: 0 },
  ])
  expect(calculateRfmScores([{}])).toMatchObject([
    { rfm_score: rfmScore(1, 1, 1), rfm_segment: 'Lost', days_since_last_purchase: null },
  ])
})

test.each([
  [1, 4, 4, 'Loyal Customers'],
  [4, 3, 3, 'Potential Loyalists'],
  [5, 2, 5, 'Recent Customers'],
  [3, 2, 5, 'Promising'],
  [2, 2, 2, 'About to Sleep'],
  [1, 2, 2, 'Hibernating'],
  [5, 3, 1, 'Lost'],
])('R %i, F %i, M %i is %s', (r, f, m, segment) => {
  expect(determineRfmSegment(rfmScore(r, f, m))).toBe(segment)
})

// Rank 1 bought longest ago, but most often and for the most money. Among five customers that
// scores 1, 5, 5, so the slipping rules apply; among four the same customer scores 2, 5, 5 and
// stays loyal.
test.each([
  [
    [1, 2, 3, 4, 5],
    ['Cannot Lose Them', 'At Risk', 'Need Attention', 'Recent Customers', 'Recent Customers'],
  ],
  [
    [1, 2, 3, 4],
    ['Loyal Customers', 'Loyal Customers', 'Potential Loyalists', 'Recent Customers'],
  ],
])('when the best of the customers %j stay away longest, they are %j', (ranks, segments) => {
  const scored = calculateRfmScores(
    ranks.map((rank) => ({
      last_purchase: `202${rank}-01-01`,
      transaction_count: 10 - rank,
      total_spent: 100 - rank,
    })),
  )
  expect(scored.map(({ rfm_segment }) => rfm_segment)).toEqual(segments)
})
