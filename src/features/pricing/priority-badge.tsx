/*
 * Shows a priority as a coloured badge. A null priority counts as 5, so it reads P5 in grey, and a
 * number outside 1 to 5 is grey too.
 */
import { Badge } from '@/ui/badge'

const GREY = 'bg-line-soft text-ink-soft'
const PRIORITY_BADGES: Record<number, string> = {
  1: 'bg-danger-surface text-danger-ink',
  2: 'bg-warning-line text-warning-ink',
  3: 'bg-warning-surface text-warning-ink',
  4: 'bg-brand-50 text-brand-700',
  5: GREY,
}

const getPriorityBadgeClass = (priority: number | null) => PRIORITY_BADGES[priority ?? 5] ?? GREY

export function PriorityBadge({ priority }: { priority: number | null }) {
  return <Badge className={getPriorityBadgeClass(priority)}>{`P${priority ?? 5}`}</Badge>
}
