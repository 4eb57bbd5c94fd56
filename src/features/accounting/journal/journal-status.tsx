/*
 * Turns a journal status string into a coloured badge; a status outside the table still shows, as
 * its raw text with no tone.
 */
import { StatusBadge, type Tone } from '@/ui/badge'

export const STATUSES: { value: string; label: string; tone: Tone }[] = [
  { value: 'POSTED', label: 'Posted', tone: 'success' },
  { value: 'DRAFT', label: 'Draft', tone: 'neutral' },
  { value: 'REVERSED', label: 'Reversed', tone: 'danger' },
]

export function JournalStatusBadge({ status }: { status: string }) {
  const option = STATUSES.find(({ value }) => value === status)
  return <StatusBadge tone={option?.tone}>{option?.label ?? status}</StatusBadge>
}
