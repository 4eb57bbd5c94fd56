/*
 * Shows a payout's status word as it comes; a word without a tone here gets 'brand'.
 */
import { StatusBadge, type Tone } from '@/ui/badge'

const TONES: Record<string, Tone> = {
  paid: 'success',
  pending: 'warning',
  failed: 'danger',
  settled: 'neutral',
}

export function PayoutStatusBadge({ status }: { status: string }) {
  return <StatusBadge tone={TONES[status] ?? 'brand'}>{status}</StatusBadge>
}
