/**
 * Names six bands on a scale from 300 to 850. Lower bounds are inclusive and tested from the top:
 * 720 is strong, 719 is good.
 */
export const SCORE_MIN = 300
export const SCORE_MAX = 850
export const SCORE_SPAN = SCORE_MAX - SCORE_MIN

export const SCORE_BAND_ORDER = ['excellent', 'strong', 'good', 'fair', 'building', 'at_risk'] as const

export type ScoreBandKey = (typeof SCORE_BAND_ORDER)[number]

export function scoreBandKey(score: number): ScoreBandKey {
  if (score >= 800) return 'excellent'
  if (score >= 720) return 'strong'
  if (score >= 640) return 'good'
  if (score >= 560) return 'fair'
  return score >= 460 ? 'building' : 'at_risk'
}
