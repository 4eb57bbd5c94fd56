/*
 * Shows a review's status as a coloured badge with capitalised words. A status that is not in
 * `TONES` still shows its text, with an undefined tone.
 */
import { capitalizeWords } from '@/foundation/text/words'
import { StatusBadge, type Tone } from '@/ui/badge'

const TONES: Partial<Record<string, Tone>> = { pending: 'warning', approved: 'success', rejected: 'danger' }

export function ReviewStatusBadge({ status }: { status: string }) {
  return <StatusBadge tone={TONES[status]}>{capitalizeWords(status)}</StatusBadge>
}
