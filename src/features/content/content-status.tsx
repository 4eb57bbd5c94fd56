/*
 * Ties the content statuses to their labels and badge colours; the options are built from the same
 * list, in its order.
 */
import { capitalize } from '@/foundation/text/words'
import { StatusBadge, type Tone } from '@/ui/badge'

export const STATUSES = ['draft', 'scheduled', 'published', 'archived'] as const

const CONTENT_STATUS_COLORS: Record<string, Tone> = {
  draft: 'neutral',
  scheduled: 'warning',
  published: 'success',
  archived: 'danger',
}

export const STATUS_OPTIONS = STATUSES.map((value) => ({ value, label: capitalize(value) }))

export function ContentStatusBadge({ status, tone }: { status: string; tone?: Tone }) {
  // A given tone wins over the table, and a status that the table lacks passes an undefined tone.
  return <StatusBadge tone={tone ?? CONTENT_STATUS_COLORS[status]}>{capitalize(status)}</StatusBadge>
}
