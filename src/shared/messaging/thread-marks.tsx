/*
 * Draws the small marks that tell a conversation's state: a status badge, a type chip and an
 * initial with dots for priority and presence. Values the tables don't know fall back to a plain
 * look.
 */
import { capitalizeWords } from '@/foundation/text/words'
import type { ThreadSummary } from '@/services/messaging/thread-summary'
import { Badge, StatusBadge, type Tone } from '@/ui/badge'
import { cn } from '@/ui/cn'

const STATUS_TONES: Partial<Record<string, Tone>> = {
  active: 'brand',
  resolved: 'success',
  escalated: 'danger',
  pending: 'warning',
}
/**
 * 'low' isn't listed and shares the fallback dot with a missing priority. Only the spoken label
 * tells them apart.
 */
const PRIORITY_DOTS: Partial<Record<string, string>> = {
  urgent: 'bg-danger',
  high: 'bg-warning',
  normal: 'bg-brand-500',
}
const THREAD_TYPE_LABELS: Partial<Record<string, string>> = {
  order_inquiry: 'Order',
  product_inquiry: 'Product',
  support: 'Support',
  complaint: 'Complaint',
  delivery: 'Delivery',
  return: 'Return',
  refund: 'Refund',
  technical: 'Technical',
}
const DOT = 'absolute end-0 size-2.5 rounded-full ring-2 ring-surface'

export function ThreadStatusBadge({ status }: { status: string }) {
  return <StatusBadge tone={STATUS_TONES[status]}>{capitalizeWords(status)}</StatusBadge>
}

export function ThreadTypeChip({ type }: { type: string | null }) {
  // Null and 'general' render nothing, and an unknown type shows its raw name.
  return type && type !== 'general' && <Badge>{THREAD_TYPE_LABELS[type] ?? type}</Badge>
}

export function ThreadInitial({ thread, isOnline }: { thread: ThreadSummary; isOnline: boolean }) {
  // Takes the first character of the string. The default applies when both names are empty.
  const [initial = '?'] = thread.customerName || thread.provider || ''
  return (
    <span className="relative grid size-9 shrink-0 place-items-center rounded-full bg-brand-100 font-semibold text-brand-800 text-sm">
      {initial.toUpperCase()}
      <span
        role="img"
        aria-label={`Priority: ${thread.priority ?? 'none'}`}
        className={cn(DOT, 'top-0', PRIORITY_DOTS[thread.priority ?? ''] ?? 'bg-line-strong')}
      />
      {isOnline && <span role="img" aria-label="Online" className={cn(DOT, 'bottom-0 bg-success')} />}
    </span>
  )
}
