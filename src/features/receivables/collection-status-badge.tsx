/*
 * Turns a collection's status value into a labelled, coloured badge with an icon, looking it up in
 * one table that the list's status filter also uses.
 */
import { Ban, CircleAlert, CircleCheck, CircleDashed, Clock, FileX, type LucideIcon } from 'lucide-react'
import { Badge, type Tone } from '@/ui/badge'

export const COLLECTION_STATUSES: { value: string; label: string; tone: Tone; Icon: LucideIcon }[] = [
  { value: 'pending', label: 'Pending', tone: 'warning', Icon: Clock },
  { value: 'partial', label: 'Partial', tone: 'brand', Icon: CircleDashed },
  { value: 'overdue', label: 'Overdue', tone: 'danger', Icon: CircleAlert },
  { value: 'paid', label: 'Paid', tone: 'success', Icon: CircleCheck },
  { value: 'cancelled', label: 'Cancelled', tone: 'neutral', Icon: Ban },
  { value: 'written_off', label: 'Written Off', tone: 'warning', Icon: FileX },
]

export function CollectionStatusBadge({ status }: { status: string }) {
  // `find` gives undefined for a value outside the table; the badge then has no tone or icon and
  // shows the raw status text instead of a label.
  const option = COLLECTION_STATUSES.find(({ value }) => value === status)
  return (
    <Badge tone={option?.tone} icon={option && <option.Icon aria-hidden="true" />}>
      {option?.label ?? status}
    </Badge>
  )
}
