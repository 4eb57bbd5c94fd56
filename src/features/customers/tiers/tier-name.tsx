/*
 * Shows a tier's name after a dot of its colour, which screen readers skip; a null colour leaves
 * the dot unfilled.
 */
import type { CustomerTier } from './tiers-service'

export function TierName({ tier }: { tier: CustomerTier }) {
  return (
    <span className="inline-flex items-center gap-2">
      <span
        aria-hidden="true"
        className="size-3 shrink-0 rounded-full border border-line"
        style={{ backgroundColor: tier.color ?? undefined }}
      />
      {tier.name}
    </span>
  )
}
