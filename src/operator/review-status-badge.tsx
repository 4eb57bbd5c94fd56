/*
 * Turns a review status into a coloured badge, with its snake_case value made readable as the
 * label.
 */
import { humanizeSnakeCase } from '@/foundation/text/words'
import { StatusBadge, type Tone } from '@/ui/badge'

const TONES: Record<string, Tone> = {
  pending: 'warning',
  pending_platform: 'warning',
  agency_review: 'brand',
  approved: 'success',
  rejected: 'danger',
}

/** Where an application or a request stands. */
export function ReviewStatusBadge({ status }: { status: string }) {
  // A status that isn't in TONES gives an undefined tone here, though the Record type doesn't say
  // so; its label still appears.
  return <StatusBadge tone={TONES[status]}>{humanizeSnakeCase(status)}</StatusBadge>
}
