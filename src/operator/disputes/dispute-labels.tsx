/*
 * Gives the dispute screens a shared vocabulary: the status tabs, a badge coloured from them, and
 * a resolution text.
 */
import { formatAmount } from '@/foundation/money/format-amount'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { StatusBadge } from '@/ui/badge'

/**
 * Doubles as the badge's colour table. The value all is a tab only; disputesQuery turns it into no
 * status filter.
 */
export const DISPUTE_STATUS_TABS = [
  { value: 'open', label: 'Open', tone: 'warning' },
  { value: 'under_review', label: 'Under Review', tone: 'brand' },
  { value: 'awaiting_buyer', label: 'Awaiting Buyer', tone: 'brand' },
  { value: 'awaiting_seller', label: 'Awaiting Seller', tone: 'brand' },
  { value: 'resolved', label: 'Resolved', tone: 'success' },
  { value: 'rejected', label: 'Rejected', tone: 'neutral' },
  { value: 'cancelled', label: 'Cancelled', tone: 'danger' },
  { value: 'all', label: 'All', tone: 'neutral' },
] as const

export function DisputeStatusBadge({ status, className }: { status: string; className?: string }) {
  // A status without an entry still shows its text, just with an undefined tone.
  return (
    <StatusBadge tone={DISPUTE_STATUS_TABS.find(({ value }) => value === status)?.tone} className={className}>
      {humanizeSnakeCase(status)}
    </StatusBadge>
  )
}

export function resolutionOf({
  resolution,
  resolution_amount: amount,
  currency,
}: {
  resolution: string | null
  resolution_amount: number | null
  currency: string | null
}): string {
  // No resolution gives a dash.
  if (!resolution) return '—'
  // Compares with null, so an amount of 0 is still shown in brackets.
  return amount === null ? resolution : `${resolution} (${formatAmount(amount, currency)})`
}
