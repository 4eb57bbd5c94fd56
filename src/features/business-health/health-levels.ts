/*
 * Turns stored levels and raw scores into the labels, notes and colours that the Business Health
 * screens show. Stored text is matched without regard to case, and each lookup has a fallback, so
 * an unknown level still gives something to display.
 */
import { SCORE_BAND_ORDER, type ScoreBandKey, scoreBandKey } from '@/services/business-health/score-bands'
import type { Tone } from '@/ui/badge'
import type { CreditScoreCalculation } from './health-service'

/**
 * `range` is display text only: `scoreBandKey` decides which band a score falls in, so moving a
 * boundary means changing both.
 */
export const SCORE_BANDS: Record<ScoreBandKey, { label: string; range: string; tone: Tone; colour: string }> =
  {
    excellent: { label: 'Excellent', range: '800–850', tone: 'success', colour: '#22c55e' },
    strong: { label: 'Strong', range: '720–799', tone: 'brand', colour: '#3b82f6' },
    good: { label: 'Good', range: '640–719', tone: 'brand', colour: '#3b82f6' },
    fair: { label: 'Fair', range: '560–639', tone: 'warning', colour: '#eab308' },
    building: { label: 'Building', range: '460–559', tone: 'warning', colour: '#f97316' },
    at_risk: { label: 'At risk', range: '300–459', tone: 'danger', colour: '#ef4444' },
  }

/**
 * The first entry doubles as the fallback in `resolveBaselineStatus`, so keep the least mature
 * status at the top.
 */
const BASELINE_STATUSES = [
  {
    key: 'establishing',
    label: 'Establishing',
    tone: 'warning',
    note: 'Keep selling to sharpen your Business Health profile — the more history your store builds, the more precise this score becomes.',
  },
  {
    key: 'established',
    label: 'Established',
    tone: 'brand',
    note: 'Your store has enough history for a reliable read. It keeps refining as you trade.',
  },
  {
    key: 'mature',
    label: 'Mature',
    tone: 'success',
    note: 'A deep trading history backs this score — it reflects sustained performance across your business.',
  },
] as const

/** The stored band wins over the score's own. */
export const resolveScoreBand = (level: string | null, score: number) =>
  SCORE_BANDS[SCORE_BAND_ORDER.find((key) => key === level?.toLowerCase()) ?? scoreBandKey(score)]

export function resolveBaselineStatus(
  score: Pick<CreditScoreCalculation, 'component_details' | 'baseline_status'>,
) {
  // `||` rather than `??`, so that an empty confidence also gives way to the baseline status.
  const level = (score.component_details?.confidence || score.baseline_status)?.toLowerCase()
  return BASELINE_STATUSES.find(({ key }) => key === level) ?? BASELINE_STATUSES[0]
}

/**
 * Works on the 0–100 scale of a dimension, not the 300–850 scale of the bands. Lower bounds are
 * inclusive: 65 gets the brand colour, 64.9 the yellow.
 */
export function getDimensionBarClass(score: number): string {
  if (score >= 80) return 'bg-success'
  if (score >= 65) return 'bg-brand-600'
  if (score >= 50) return 'bg-[#eab308]'
  return score >= 35 ? 'bg-[#f97316]' : 'bg-danger'
}
