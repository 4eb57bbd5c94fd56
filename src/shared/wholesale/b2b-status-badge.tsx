/*
 * Draws wholesale statuses as badges: one takes its tone from a table keyed by the raw status, the
 * other from a single flag.
 */
import { humanizeSnakeCase } from '@/foundation/text/words'
import { StatusBadge, type Tone } from '@/ui/badge'

/**
 * A status that isn't listed yields `undefined`, and the badge is then drawn without a tone of its
 * own.
 */
const B2B_STATUS_BADGE_COLOURS: Record<string, Tone> = {
  issued: 'brand',
  confirmed: 'brand',
  open: 'brand',
  sent: 'brand',
  awaiting_approval: 'warning',
  partially_fulfilled: 'warning',
  partially_paid: 'warning',
  fulfilled: 'success',
  quoted: 'success',
  accepted: 'success',
  paid: 'success',
  cancelled: 'danger',
  declined: 'danger',
  rejected: 'danger',
  overdue: 'danger',
}

/**
 * A `tone` from the caller wins over the table; without one, `partially_paid` gets `warning`.
 */
export function B2bStatusBadge({
  status,
  tone = B2B_STATUS_BADGE_COLOURS[status],
}: {
  status: string
  tone?: Tone
}) {
  return <StatusBadge tone={tone}>{humanizeSnakeCase(status)}</StatusBadge>
}

/** Of a buyer's account. */
export const AccountStatusBadge = ({ isOnHold }: { isOnHold: boolean }) => (
  <StatusBadge tone={isOnHold ? 'danger' : 'success'}>{isOnHold ? 'On hold' : 'Active'}</StatusBadge>
)
