/*
 * Checks the trend calculation, the tooltip placement and the precedence of stored levels, passing
 * a fixed `now` wherever the date matters.
 */
import { expect, test } from 'vitest'
import { resolveBaselineStatus, resolveScoreBand } from './health-levels'
import { getScoreTrend, placeScoreTooltip } from './score-trend'

test('older calculations are left out, but still give the next one its change', () => {
  const history = [
    { calculated_at: '2025-06-10', score_value: 640 },
    { calculated_at: '2025-05-10', score_value: 650 },
    { calculated_at: '2025-01-10', score_value: 600 },
  ]
  // The cut-off is 15 March, so January is dropped, yet May still gets 650 − 600 = 50. The average
  // is (50 − 10) / 2 = 20.
  expect(getScoreTrend(history, 3, new Date('2025-06-15'))).toMatchObject({
    totalChange: -10,
    averageChange: 20,
    points: [
      { change: 50, x: 20 },
      { change: -10, x: 380 },
    ],
  })
  // A lone point sits in the middle of the chart, at 20 + 0.5 × 360 = 200.
  expect(getScoreTrend(history, 3, new Date('2025-09-01'))?.points).toMatchObject([{ x: 200, y: 100 }])
  expect(getScoreTrend(history, 3, new Date('2026-01-01'))).toBeNull()
})

// The cases are, in turn: room above, a corner that pushes the box below and to the right, and the
// right edge, where 380 − 120 − 8 = 252.
test.each([
  [200, 100, { x: 140, y: 57 }],
  [20, 20, { x: 28, y: 28 }],
  [380, 100, { x: 252, y: 57 }],
])('the tooltip of %i, %i stays on the chart', (x, y, place) => {
  expect(placeScoreTooltip(x, y, 400, 200)).toEqual(place)
})

test('stored levels win, in any letter case', () => {
  expect([resolveScoreBand('Excellent', 700).label, resolveScoreBand('', 700).label]).toEqual([
    'Excellent',
    'Good',
  ])
  const stored = { baseline_status: 'establishing', component_details: { confidence: 'MATURE' } }
  expect(resolveBaselineStatus(stored).label).toBe('Mature')
})
