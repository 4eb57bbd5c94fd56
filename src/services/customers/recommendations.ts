/*
 * Combines scored customers with follow-up rules and segment strategies into ranked
 * recommendations. Customers come first: each one's average purchase and segment determine the
 * offers, and the segment and days since the last purchase determine the urgency. The segment
 * recommendations are then built from those results, not from the raw customers, and reuse their
 * priorities and averages. Both lists are sorted by the same comparison.
 */
import type { CustomerWithRfm } from '@/services/customers/customer-rfm'
import {
  averagePurchaseValue,
  buildUrgencyMessage,
  FOLLOW_UP_PRIORITIES,
  type FollowUpConfidence,
  type FollowUpPriority,
  followUpActionDate,
  followUpConfidence,
  followUpPriority,
} from '@/services/customers/follow-ups'
import { RFM_SEGMENT_NAMES, type RfmSegment } from '@/services/customers/rfm-segments'
import {
  getSegmentStrategy,
  type SegmentOffers,
  type SegmentStrategy,
} from '@/services/customers/segment-strategies'

export interface CustomerRecommendation extends SegmentOffers {
  segment: RfmSegment
  customerId: string
  customerName: string
  customerEmail: string | null
  priority: FollowUpPriority
  confidence: FollowUpConfidence
  daysSinceLastPurchase: number | null
  avgPurchaseValue: number
  totalLifetimeValue: number
  transactionCount: number
  actionBy: string
  urgencyMessage: string
}

export interface SegmentRecommendation extends SegmentStrategy {
  segment: RfmSegment
  customerCount: number
  priority: FollowUpPriority
}

/**
 * Relies on `FOLLOW_UP_PRIORITIES` being listed from most to least urgent: critical (0) against
 * medium (2) gives -2, so critical sorts first.
 */
const byUrgency = (a: { priority: FollowUpPriority }, b: { priority: FollowUpPriority }) =>
  FOLLOW_UP_PRIORITIES.indexOf(a.priority) - FOLLOW_UP_PRIORITIES.indexOf(b.priority)

/** One for each scored customer, the most urgent first. */
export function recommendForCustomers(customers: readonly CustomerWithRfm[]): CustomerRecommendation[] {
  // `flatMap` drops and converts in one pass, and it returns a new array, so the sort below
  // doesn't reorder the caller's list. Missing days become null here, which the message and the
  // result both expect.
  return customers
    .flatMap(({ rfm_segment: segment, days_since_last_purchase: days = null, ...customer }) => {
      if (!segment) return []
      // Also scales the offers below, so a customer without purchases gets a strategy worked out
      // from an average of 0.
      const average = averagePurchaseValue(customer)
      const priority = followUpPriority(segment, days)
      const { giftCard, bogo, bundle, discount } = getSegmentStrategy(segment, average)
      return {
        segment,
        customerId: customer.id,
        customerName: customer.name,
        customerEmail: customer.email ?? null,
        priority,
        confidence: followUpConfidence(customer.transaction_count),
        giftCard,
        bogo,
        bundle,
        discount,
        daysSinceLastPurchase: days,
        avgPurchaseValue: average,
        totalLifetimeValue: customer.total_spent,
        transactionCount: customer.transaction_count,
        actionBy: followUpActionDate(priority),
        urgencyMessage: buildUrgencyMessage(priority, segment, days),
      }
    })
    .sort(byUrgency)
}

/** Hibernating and lost customers are worth a try one by one, but as a group they come last. */
function segmentPriority(segment: RfmSegment, members: CustomerRecommendation[]): FollowUpPriority {
  // One critical member is enough to lift the whole segment: At Risk with customers at 60 and 61
  // days is critical, with only the first it is high.
  if (members.some(({ priority }) => priority === 'critical')) return 'critical'
  if (members.some(({ priority }) => priority === 'high')) return 'high'
  return segment === 'Potential Loyalists' || segment === 'Promising' ? 'medium' : 'low'
}

/** One for each segment that has customers, the most urgent first. */
export function recommendForSegments(customers: readonly CustomerRecommendation[]): SegmentRecommendation[] {
  // Going through the fixed list of names, not the customers, gives segments of equal priority a
  // steady order.
  return RFM_SEGMENT_NAMES.flatMap((segment) => {
    const members = customers.filter((customer) => customer.segment === segment)
    // Without this, an empty segment would divide 0 by 0 for its average.
    if (members.length === 0) return []
    // Each member weighs the same, however often they bought: averages of 100 and 300 give 200,
    // even if the first made ten purchases and the second one.
    const average = members.reduce((sum, member) => sum + member.avgPurchaseValue, 0) / members.length
    return {
      segment,
      customerCount: members.length,
      priority: segmentPriority(segment, members),
      ...getSegmentStrategy(segment, average),
    }
  }).sort(byUrgency)
}
