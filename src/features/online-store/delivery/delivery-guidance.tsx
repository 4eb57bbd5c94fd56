/*
 * Explains to the merchant how delivery fees are chosen, as fixed text in a notice and a card. It
 * takes no props and reads no settings, so the amounts and distances are examples and don't follow
 * the store's currency or its own tiers.
 */
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'

/**
 * The wording describes rules that are applied elsewhere, so it has to change along with them. By
 * its own examples, a customer 3 km away falls in the "1-5km: $5" tier and pays $5, but pays $8 if
 * the address lies inside "Downtown Zone: $8", because a zone goes before the tiers.
 */
export function DeliveryGuidance() {
  return (
    <>
      <Notice title="Recommended: Use Distance-Based Pricing">
        For most businesses, <strong>Distance-Based Pricing Tiers</strong> provide the simplest and fairest
        delivery pricing. Set up a few tiers (e.g., 0-1km: Free, 1-10km: $5, 10km+: $10) and the system
        automatically calculates fees based on customer distance.
      </Notice>
      <Card title="How Delivery Pricing Works">
        <ul className="flex flex-col gap-2 text-ink-soft text-sm [&_strong]:font-medium [&_strong]:text-ink">
          <li>
            <strong>Distance-Based Tiers:</strong> Simple, automatic pricing based on how far the customer is
            from your store. Create tiers like "0-1km: Free", "1-5km: $5", etc. The system calculates distance
            and applies the matching tier.
          </li>
          <li>
            <strong>Custom Delivery Zones:</strong> Advanced feature for special areas. Draw polygons on a map
            to define zones with custom pricing (e.g., "Downtown Zone: $8").{' '}
            <em>Zones override distance-based tiers</em> - use this only when you need special pricing for
            specific neighborhoods.
          </li>
          <li>
            <strong>Priority System:</strong> If a customer is inside a custom zone, they see the zone's fee.
            If they're outside all zones, the distance-based tier applies. This lets you have special pricing
            for high-demand areas while maintaining standard pricing everywhere else.
          </li>
          <li>
            <strong>Cities:</strong> Shoppers who choose a city from the list, and not their street, pay the
            fee for its centre. The order then names the city under “Delivery fee for”.
          </li>
        </ul>
      </Card>
    </>
  )
}
