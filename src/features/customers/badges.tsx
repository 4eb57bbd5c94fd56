/*
 * Turns a customer segment or a follow-up priority into a coloured badge. Both components look
 * their classes up in fixed tables and hand them to Badge. Segments arrive as plain strings and
 * are checked before the lookup, while priorities are typed and go straight to it.
 */
import type { FollowUpPriority } from '@/services/customers/follow-ups'
import { isRfmSegment, type RfmSegment } from '@/services/customers/rfm-segments'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'

// Eleven segments need more hues than the theme has.
const SEGMENT_CLASSES: Record<RfmSegment, string> = {
  Champions: 'border-purple-200 bg-purple-50 text-purple-800',
  'Loyal Customers': 'border-brand-200 bg-brand-50 text-brand-800',
  'Potential Loyalists': 'border-cyan-200 bg-cyan-50 text-cyan-800',
  'Recent Customers': 'border-green-200 bg-green-50 text-green-800',
  Promising: 'border-teal-200 bg-teal-50 text-teal-800',
  'Need Attention': 'border-yellow-200 bg-yellow-50 text-yellow-800',
  'About to Sleep': 'border-orange-200 bg-orange-50 text-orange-800',
  'At Risk': 'border-red-200 bg-red-50 text-red-800',
  'Cannot Lose Them': 'border-rose-200 bg-rose-50 text-rose-800',
  Hibernating: 'border-gray-200 bg-gray-50 text-gray-800',
  Lost: 'border-slate-200 bg-slate-100 text-slate-800',
}

const PRIORITY_CLASSES: Record<FollowUpPriority, string> = {
  critical: 'bg-red-100 text-red-800',
  high: 'bg-orange-100 text-orange-800',
  medium: 'bg-yellow-100 text-yellow-800',
  low: 'bg-green-100 text-green-800',
}

/**
 * A string that is no known segment takes the gray of Hibernating, so the lookup finds classes for
 * it too. SegmentBadge still shows the text as it came.
 */
const rfmSegmentBadgeClass = (segment: string) =>
  SEGMENT_CLASSES[isRfmSegment(segment) ? segment : 'Hibernating']

export function SegmentBadge({ segment }: { segment: string }) {
  return <Badge className={cn('border', rfmSegmentBadgeClass(segment))}>{segment}</Badge>
}

export function FollowUpPriorityBadge({ priority }: { priority: FollowUpPriority }) {
  return <Badge className={PRIORITY_CLASSES[priority]}>{priority.toUpperCase()}</Badge>
}
