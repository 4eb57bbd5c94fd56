/*
 * Gives the stored codes of a return's status, type and condition their labels and colours, and
 * draws them as badges. The tables are searched by `value`; a code that isn't in its table still
 * gets a badge, only without the table's look. The conditions also serve as options where a return
 * is entered, so a change there reaches both the form and the badges.
 */
import { humanizeSnakeCase } from '@/foundation/text/words'
import { Badge, type BadgeProps, StatusBadge, type Tone } from '@/ui/badge'

/**
 * Spread into `Badge` as it is: a named tone, or classes for colours given by hand.
 */
type Look = Pick<BadgeProps, 'tone' | 'className'>

const ORANGE: Look = { className: 'bg-orange-50 text-orange-800' }

/**
 * These hold a bare `tone` instead of a `Look`, as that is what `StatusBadge` is given.
 */
export const RETURN_STATUSES: { value: string; label: string; tone: Tone }[] = [
  { value: 'pending', label: 'Pending', tone: 'warning' },
  { value: 'approved', label: 'Approved', tone: 'brand' },
  { value: 'processed', label: 'Processed', tone: 'success' },
  { value: 'cancelled', label: 'Cancelled', tone: 'danger' },
]

export const RETURN_TYPES: { value: string; label: string; look: Look }[] = [
  { value: 'full_refund', label: 'Full Refund', look: { tone: 'success' } },
  { value: 'partial_refund', label: 'Partial Refund', look: { tone: 'brand' } },
  { value: 'exchange', label: 'Exchange', look: ORANGE },
  { value: 'store_credit', label: 'Store Credit', look: { className: 'bg-purple-50 text-purple-800' } },
]

/**
 * The condition field lists them in this order. "expired" has no look, so its badge keeps the
 * default of `Badge`.
 */
export const RETURN_CONDITIONS: { value: string; label: string; look?: Look }[] = [
  { value: 'sellable', label: 'Sellable', look: { tone: 'success' } },
  { value: 'damaged', label: 'Damaged', look: ORANGE },
  { value: 'defective', label: 'Defective', look: { tone: 'danger' } },
  { value: 'expired', label: 'Expired' },
]

/**
 * "sellable", "expired" and null give false, so none of them brings up advice on repairing.
 */
export const isRepairable = (condition: string | null) => condition === 'damaged' || condition === 'defective'

/** Under an item that can't be sold as it is. */
export const RepairNote = () => (
  <p className="text-pretty text-ink-soft text-xs">
    Stays out of stock, as a loss. Once it is repaired, add it under Inventory again, and take back the loss
    by a journal entry with its cost: debit Owners Capital, credit Inventory Adjustments.
  </p>
)

export function ReturnStatusBadge({ status }: { status: string }) {
  // A status without an entry shows its raw code.
  const option = RETURN_STATUSES.find(({ value }) => value === status)
  return <StatusBadge tone={option?.tone}>{option?.label ?? status}</StatusBadge>
}

/**
 * `lowerCase` passes over the table's label and shows the humanized code, but the colour still
 * comes from the table.
 */
export function ReturnTypeBadge({ type, lowerCase }: { type: string | null; lowerCase?: boolean }) {
  if (!type) return null
  const option = RETURN_TYPES.find(({ value }) => value === type)
  // Spreading undefined adds no props, so an unknown type needs no case of its own.
  return <Badge {...option?.look}>{option && !lowerCase ? option.label : humanizeSnakeCase(type)}</Badge>
}

export function ChannelBadge({ channel }: { channel: string | null }) {
  // Whatever isn't "online" reads "In-store", null included.
  return <Badge>{channel === 'online' ? 'Online' : 'In-store'}</Badge>
}

export function ConditionBadge({ condition }: { condition: string | null }) {
  const look = RETURN_CONDITIONS.find(({ value }) => value === condition)?.look
  // Shows the code itself, not the label of the table. Null or an empty string is returned as it
  // is, and React draws nothing for it.
  return condition && <Badge {...look}>{condition}</Badge>
}
