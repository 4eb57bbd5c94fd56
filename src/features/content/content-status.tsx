import { Badge, type Tone } from '@/ui/badge'

export const STATUSES = ['draft', 'scheduled', 'published', 'archived'] as const

const CONTENT_STATUS_COLORS: Record<string, Tone> = {
  draft: 'neutral',
  scheduled: 'warning',
  published: 'success',
  archived: 'danger',
}

const labelOf = (status: string) => status.charAt(0).toUpperCase() + status.slice(1)

export const STATUS_OPTIONS = STATUSES.map((value) => ({ value, label: labelOf(value) }))

export function ContentStatusBadge({ status, tone }: { status: string; tone?: Tone }) {
  return <Badge tone={tone ?? CONTENT_STATUS_COLORS[status] ?? 'neutral'}>{labelOf(status)}</Badge>
}
