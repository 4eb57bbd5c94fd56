/*
 * Does the arithmetic behind the score chart: which calculations to show, where each point goes,
 * what colour a change gets and where the tooltip fits. It draws nothing itself, and its
 * coordinates are in the units of `TREND_CHART`.
 */
import { serverNow } from '@/foundation/runtime/server-clock'
import type { CreditScoreCalculation } from './health-service'

export const SCORE_TOOLTIP_WIDTH = 120
export const SCORE_TOOLTIP_HEIGHT = 35
const SCORE_TOOLTIP_GAP = 8

/**
 * The plot sizes are the outer sizes less a margin on both sides, 400 − 2 × 20 = 360 and 200 − 2 ×
 * 20 = 160. Change them together.
 */
export const TREND_CHART = { width: 400, height: 200, margin: 20, plotWidth: 360, plotHeight: 160 }

export type ScoreTrend = NonNullable<ReturnType<typeof getScoreTrend>>

/** The calculations (given newest first) of the last months, oldest first and placed on the chart. */
export function getScoreTrend(
  history: Pick<CreditScoreCalculation, 'calculated_at' | 'score_value'>[],
  months: number,
  now = new Date(serverNow()),
) {
  // `Date` carries a negative month into the year before, and a day the month lacks into the next:
  // three months before 31 May 2025 becomes 3 March.
  const cutOff = new Date(now.getFullYear(), now.getMonth() - months, now.getDate())
  // The change is worked out before the filter, so the oldest point shown still compares with the
  // one left out. The very first calculation has no predecessor and gets 0.
  const shownScores = history
    .map(({ calculated_at: date, score_value: score }, index) => ({
      date,
      score,
      change: score - (history[index + 1]?.score_value ?? score),
    }))
    .filter(({ date }) => new Date(date) >= cutOff)
    .reverse()
  const [first] = shownScores
  const last = shownScores.at(-1)
  if (!first || !last) return null

  const lowest = Math.min(...shownScores.map(({ score }) => score))
  const highest = Math.max(...shownScores.map(({ score }) => score))
  const { margin, plotWidth, plotHeight } = TREND_CHART
  // The 10 points of padding at each end keep the line off the edges and prevent a division by
  // zero when all scores are equal. With scores from 640 to 650, 650 lands at 180 − 20/30 × 160 ≈
  // 73.
  return {
    lowest,
    highest,
    totalChange: last.score - first.score,
    averageChange:
      Math.round((shownScores.reduce((sum, { change }) => sum + change, 0) / shownScores.length) * 10) / 10,
    points: shownScores.map((point, index) => ({
      ...point,
      x: margin + (shownScores.length > 1 ? index / (shownScores.length - 1) : 0.5) * plotWidth,
      y: margin + plotHeight - ((point.score - lowest + 10) / (highest - lowest + 20)) * plotHeight,
    })),
  }
}

export function changeColour(change: number): string {
  // Exactly 10 is still blue, whereas exactly −10 is already red.
  if (change > 0) return change > 10 ? '#10b981' : '#3b82f6'
  if (change === 0) return '#6b7280'
  return change > -10 ? '#f59e0b' : '#ef4444'
}

/** Above the point, or below or beside it near an edge. */
export function placeScoreTooltip(x: number, y: number, width: number, height: number) {
  let left = x - SCORE_TOOLTIP_WIDTH / 2
  let top = y - SCORE_TOOLTIP_GAP - SCORE_TOOLTIP_HEIGHT
  if (top < 0) top = y + SCORE_TOOLTIP_GAP
  if (left < 0) left = x + SCORE_TOOLTIP_GAP
  // Runs after the left-edge correction, so it tests the moved box as well. The clamp at the end
  // covers charts too small for either side.
  if (left + SCORE_TOOLTIP_WIDTH > width) left = x - SCORE_TOOLTIP_WIDTH - SCORE_TOOLTIP_GAP
  return {
    x: Math.max(0, Math.min(left, width - SCORE_TOOLTIP_WIDTH)),
    y: Math.max(0, Math.min(top, height - SCORE_TOOLTIP_HEIGHT)),
  }
}
