/*
 * Decides how urgently a customer should be followed up, by when, and in what words. The segment
 * and the days since the last purchase give a priority, which in turn selects the number of days
 * to act and the standard message. Confidence depends on the number of purchases alone. Nothing is
 * stored here, though the action date depends on the open store's time zone.
 */
import { readOpenStore } from '@/foundation/store/open-store'
import { timeZoneOf } from '@/foundation/store/use-store-timezone'
import { getStoreDay } from '@/services/reports/report-periods'

/** The most urgent first. */
export const FOLLOW_UP_PRIORITIES = ['critical', 'high', 'medium', 'low'] as const

export type FollowUpPriority = (typeof FOLLOW_UP_PRIORITIES)[number]
export type FollowUpConfidence = 'high' | 'medium' | 'low'
export type PriorityCounts = Record<FollowUpPriority, number>

const DAYS_TO_ACT: PriorityCounts = { critical: 7, high: 14, medium: 30, low: 60 }

const URGENCY: Record<FollowUpPriority, string> = {
  critical: '🔴 Critical: Immediate action required within 7 days',
  high: '🟠 High Priority: Action recommended within 14 days',
  medium: '🟡 Medium Priority: Action recommended within 30 days',
  low: '🟢 Low Priority: Maintain current relationship',
}

/**
 * Exactly 60 days is not yet long, 61 is. Unknown days count as 0, so they never raise the
 * priority.
 */
const isLongAtRisk = (segment: string, days?: number | null) => segment === 'At Risk' && (days ?? 0) > 60

/**
 * Per purchase, unlike the aggregate statistic of the same name, which is per buyer. No purchases
 * give 0.
 */
export const averagePurchaseValue = (customer: { total_spent: number; transaction_count?: number | null }) =>
  customer.transaction_count ? customer.total_spent / customer.transaction_count : 0

/**
 * The critical check must come first, since a customer at risk for 61 days would otherwise match
 * the next line and be only high.
 */
export function followUpPriority(segment: string, daysSinceLastPurchase?: number | null): FollowUpPriority {
  if (segment === 'Cannot Lose Them' || isLongAtRisk(segment, daysSinceLastPurchase)) return 'critical'
  if (['At Risk', 'About to Sleep', 'Need Attention'].includes(segment)) return 'high'
  if (['Hibernating', 'Lost', 'Potential Loyalists', 'Promising'].includes(segment)) return 'medium'
  return 'low'
}

export function followUpConfidence(transactionCount: number): FollowUpConfidence {
  if (transactionCount >= 10) return 'high'
  return transactionCount >= 5 ? 'medium' : 'low'
}

export function followUpActionDate(priority: FollowUpPriority): string {
  // A negative `daysAgo` lies ahead: critical passes -7, a week from the store's today.
  return getStoreDay(timeZoneOf(readOpenStore()), { daysAgo: -DAYS_TO_ACT[priority] })
}

export function buildUrgencyMessage(
  priority: FollowUpPriority,
  segment: string,
  days: number | null,
): string {
  // These two cases get messages of their own and must precede the general one, as both are also
  // critical.
  if (segment === 'Cannot Lose Them') {
    const absence = days === null ? 'Long inactive' : `${days}+ days inactive`
    return `🚨 EMERGENCY: ${absence}. Previously your best customer. Act immediately!`
  }
  if (isLongAtRisk(segment, days)) {
    return `⚠️ CRITICAL: High-value customer inactive for ${days} days. Urgent intervention needed.`
  }
  return URGENCY[priority]
}

export function countPriorities(followUps: readonly { priority: FollowUpPriority }[]): PriorityCounts {
  const counts = { critical: 0, high: 0, medium: 0, low: 0 }
  for (const { priority } of followUps) counts[priority] += 1
  return counts
}
