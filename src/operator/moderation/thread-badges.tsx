/*
 * Shows a thread's status and priority as coloured badges by looking each string up in a tone
 * table. An unlisted priority, such as 'normal', becomes 'brand'; an unlisted status passes an
 * undefined tone.
 */
import { Badge, StatusBadge, type Tone } from '@/ui/badge'

const STATUS_TONES: Record<string, Tone> = {
  open: 'brand',
  active: 'brand',
  pending: 'warning',
  resolved: 'success',
}
const PRIORITY_TONES: Record<string, Tone> = { urgent: 'danger', high: 'warning', low: 'neutral' }

export function ThreadStatusBadge({ status }: { status: string }) {
  return <StatusBadge tone={STATUS_TONES[status]}>{status}</StatusBadge>
}

export function ThreadPriorityBadge({ priority }: { priority: string }) {
  return <Badge tone={PRIORITY_TONES[priority] ?? 'brand'}>{priority}</Badge>
}
