/*
 * Lists a store's distance-based delivery tiers, lets the user add, edit and delete them, and
 * warns where they clash with other delivery settings. Three queries work together: the tiers
 * themselves, the store's location with its delivery range, and the zone that the store's own
 * position falls in. The zone lookup depends on the coordinates from the location. The warnings
 * are worked out on each render from whatever has loaded, so they can appear after the list does.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Ruler } from 'lucide-react'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatDistance } from '@/services/online-store/coordinates'
import {
  DeliveryPricing,
  type DeliveryPricingTier,
  pricingTiersQuery,
  zoneAtQuery,
} from '@/services/online-store/delivery-pricing'
import { storeLocationQuery } from '@/services/online-store/location-service'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { Notice } from '@/ui/notice'
import { DeliveryPriceRow, PRICE_LIST } from './delivery-price-row'
import { nextPriority } from './delivery-price-schemas'
import { TierDialog } from './tier-dialog'

/**
 * Gives the two ends as separate texts, so the summary and the rows can join them with different
 * separators.
 */
const band = (tier: DeliveryPricingTier) =>
  [tier.min_distance_meters, tier.max_distance_meters].map(formatDistance)

export function DeliveryPricingTiers() {
  const storeId = useStoreId()
  const query = useQuery(pricingTiersQuery(storeId))
  const { data: location } = useQuery(storeLocationQuery(storeId))
  const { latitude = null, longitude = null } = location ?? {}
  // Both coordinates are needed for a point. The comparison is with null because 0 is a valid
  // latitude or longitude, which a truthiness check would drop. While the location is loading, the
  // defaults above make both null.
  const point = latitude === null || longitude === null ? null : { latitude, longitude }
  const { data: zoneHere } = useQuery(zoneAtQuery(storeId, point))
  const { formatPrice, currency } = useCurrency()
  // Null means closed, an empty object opens the dialog for a new tier, and an object with `tier`
  // opens it to edit that one.
  const [open, setOpen] = useState<{ tier?: DeliveryPricingTier } | null>(null)
  // `deletePricingTier` takes the id before the store, the reverse of the order in which the
  // mutation function receives them.
  const remove = useStoreMutation({
    mutationFn: (storeId, id: string) => DeliveryPricing.deletePricingTier(id, storeId),
    invalidates: [['delivery-tiers']],
    successToast: 'Tier deleted successfully',
    errorToast: 'Failed to delete tier',
  })
  const fee = (tier: DeliveryPricingTier) => DeliveryPricing.formatDeliveryFee(tier.delivery_fee, currency)
  // Builds one tier's part of the notice at the top, where the parts are joined with commas. A
  // threshold of null or 0 adds no "free over" text.
  const summary = (tier: DeliveryPricingTier) => {
    const freeOver = tier.free_delivery_threshold
    return `${band(tier).join('-')}: ${fee(tier)}${freeOver ? ` (free over ${formatPrice(freeOver)})` : ''}`
  }
  /** A zone for parcels may cover the store, too. One that is cheaper than the tiers is meant to. */
  const isDearHere = (tiers: DeliveryPricingTier[]) =>
    tiers.some(
      ({ min_distance_meters, delivery_fee }) =>
        min_distance_meters === 0 && zoneHere && zoneHere.delivery_fee > delivery_fee,
    )
  /** The tiers' end and the range are set apart, and only orders show that they differ. */
  const mismatch = (tiers: DeliveryPricingTier[]) => {
    // `toSorted` returns a new array, so the query's cached list, which the rows are drawn from,
    // keeps its order. Sorting by descending maximum puts the tier that reaches furthest first;
    // with no tiers this is undefined.
    const last = tiers.toSorted((a, b) => b.max_distance_meters - a.max_distance_meters)[0]
    // Without tiers, or before the location has loaded, there is nothing to compare and no
    // warning.
    if (!last || !location) return null
    // A range that is missing or 0 counts as 5000 meters.
    const meters = location.delivery_radius_meters || 5000
    // The formatted texts are compared, not the meters. A difference that formatting hides raises
    // no warning, which would otherwise name the same distance twice.
    const [range, end] = [meters, last.max_distance_meters].map(formatDistance)
    if (range === end) return null
    // With a range of 5000 and tiers up to 10000 the first text applies, about refused orders.
    // With a range of 15000 and the same tiers it is the second, naming the last tier's fee as
    // what customers beyond 10000 pay.
    return meters < last.max_distance_meters
      ? `Your tiers go up to ${end}, but your saved Delivery Range is ${range}: orders from further away are refused, except in your delivery zones.`
      : `Your saved Delivery Range is ${range}, but your tiers end at ${end}: customers further away pay the fee of "${last.tier_name}" (${fee(last)}).`
  }

  // The content is a function that receives the loaded tiers, so the warnings and `nextPriority`
  // work on real rows. The zone warning needs a zone at the store whose fee is above that of a
  // tier starting at 0: a zone at 8 against a first tier at 5 shows it, a zone at 4 doesn't.
  return (
    <QueryState
      query={query}
      loading={<ListRowsSkeleton rows={3} />}
      errorTitle="Failed to load pricing tiers"
    >
      {(tiers) => (
        <div className="flex flex-col gap-3">
          <Notice title="Your Delivery Pricing:">
            {tiers.map(summary).join(', ') || 'No pricing tiers configured'}
          </Notice>
          {mismatch(tiers) && <Notice tone="warning">{mismatch(tiers)}</Notice>}
          {zoneHere && isDearHere(tiers) && (
            <Notice tone="warning">
              {`Your store is inside your zone “${zoneHere.zone_name}”, so customers nearby pay ${formatPrice(zoneHere.delivery_fee)} instead of these fees. To charge less near you, add a zone for your town, then give “${zoneHere.zone_name}” a higher priority number than that one.`}
            </Notice>
          )}
          <div className="flex items-center justify-between gap-2">
            <h3 className="font-medium text-sm">Distance-Based Tiers</h3>
            <Button size="sm" icon={<Plus />} onClick={() => setOpen({})}>
              Add Tier
            </Button>
          </div>
          {tiers.length === 0 ? (
            <EmptyState
              icon={<Ruler />}
              title="No pricing tiers yet"
              description="Until you add one, delivery outside your delivery zones is free."
              action={<Button onClick={() => setOpen({})}>Add Your First Tier</Button>}
            />
          ) : (
            <ul className={PRICE_LIST}>
              {tiers.map((tier) => (
                <DeliveryPriceRow
                  key={tier.id}
                  noun="tier"
                  name={tier.tier_name}
                  badge={tier.delivery_fee === 0 && <Badge tone="success">FREE</Badge>}
                  facts={[band(tier).join(' - '), fee(tier)]}
                  freeOver={tier.free_delivery_threshold}
                  onEdit={() => setOpen({ tier })}
                  onDelete={() => remove.mutate(tier.id)}
                />
              ))}
            </ul>
          )}
          {open && (
            <TierDialog tier={open.tier} priority={nextPriority(tiers)} onClose={() => setOpen(null)} />
          )}
        </div>
      )}
    </QueryState>
  )
}
