import { capitaliseWords } from '@/shared/receipts/receipt-rules'
import { StatusBadge, type Tone } from '@/ui/badge'

const TONES: Partial<Record<string, Tone>> = { pending: 'warning', approved: 'success', rejected: 'danger' }

export function ReviewStatusBadge({ status }: { status: string }) {
  return <StatusBadge tone={TONES[status]}>{capitaliseWords(status)}</StatusBadge>
}
