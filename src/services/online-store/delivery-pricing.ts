/*
 * Keeps a store's distance tiers and delivery zones and asks the backend which fee or zone holds
 * at a point. Every call that reaches the backend first awaits setStoreContext for its store, and
 * unwrap handles the response. Zone shapes pass through parseZoneShape and toWkt on the way in.
 * The query options at the end wrap the read methods under keys that begin with the store's id.
 */
import { queryOptions } from '@tanstack/react-query'
import type { Polygon, Position } from 'geojson'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { type CurrencyDescriptor, DEFAULT_CURRENCY, formatMoney } from '@/foundation/money/money'
import { type Coordinates, isValidCoordinates } from '@/services/online-store/coordinates'
import { parseZoneShape, toWkt, ZONE_COLORS } from '@/services/online-store/zone-shapes'

export type DeliveryPricingTier = Row<'delivery_pricing_tiers'>
export type DeliveryZone = Row<'delivery_zones'>
export type DeliveryFeeQuote = Database['public']['Functions']['calculate_delivery_fee']['Returns']

/** The shape is GeoJSON: a geometry or a Feature, as an object or as JSON text. */
type WithShape<Fields> = Omit<Fields, 'zone_polygon'> & { zone_polygon?: unknown }

/**
 * A function rather than a constant, so that each call starts a fresh query builder.
 */
const tiers = () => backendClient.from('delivery_pricing_tiers')
const zones = () => backendClient.from('delivery_zones')

/**
 * The names must match the parameters of the backend functions. The location service spreads the
 * same object into its own calls.
 */
export const pointParameters = ({ latitude, longitude }: Coordinates) => ({
  user_lat: latitude,
  user_lng: longitude,
})

/**
 * Runs for both new and partly changed tiers, so bounds are compared only when both are present. A
 * change of the maximum alone passes here without a comparison. Equal bounds are refused, as the
 * band would be empty, and an absent fee counts as 0.
 */
function checkTier(tier: RowChanges<'delivery_pricing_tiers'>): void {
  const { min_distance_meters: min, max_distance_meters: max, delivery_fee: fee = 0 } = tier
  if (min !== undefined && max !== undefined && min >= max) {
    throw new Error('Minimum distance must be less than maximum distance')
  }
  if (fee < 0) throw new Error('Delivery fee cannot be negative')
}

/** A store's distance tiers and zones, and the fee for a point. The backend refuses tiers that overlap. */
export const DeliveryPricing = {
  async createPricingTier(tier: NewRow<'delivery_pricing_tiers'>): Promise<DeliveryPricingTier> {
    await setStoreContext(tier.store_id)
    checkTier(tier)
    // A threshold of 0 is stored as null, meaning no free delivery, rather than as a limit that
    // every order reaches. A priority of 0 or none becomes 1.
    const row = {
      ...tier,
      free_delivery_threshold: tier.free_delivery_threshold || null,
      priority: tier.priority || 1,
    }
    // With upsert, a tier whose primary key already exists is updated rather than refused as a
    // duplicate.
    return unwrap(await tiers().upsert(row).select().single())
  },

  async updatePricingTier(id: string, storeId: string, changes: RowChanges<'delivery_pricing_tiers'>) {
    await setStoreContext(storeId)
    checkTier(changes)
    // Matching on the store as well as the id keeps an id from another store from being changed.
    // single() turns zero matching rows into an error.
    return unwrap(await tiers().update(changes).match({ id, store_id: storeId }).select().single())
  },

  async deletePricingTier(id: string, storeId: string): Promise<void> {
    await setStoreContext(storeId)
    // Without single(), deleting an id that matches nothing is not an error.
    unwrap(await tiers().delete().match({ id, store_id: storeId }))
  },

  async getPricingTiers(storeId: string): Promise<DeliveryPricingTier[]> {
    await setStoreContext(storeId)
    const orderedTiers = tiers()
      .select()
      .eq('store_id', storeId)
      .order('priority')
      .order('min_distance_meters')
    return unwrap(await orderedTiers.limit(DEFAULT_QUERY_CAP))
  },

  async createDeliveryZone(zone: WithShape<NewRow<'delivery_zones'>>): Promise<DeliveryZone> {
    await setStoreContext(zone.store_id)
    // The shape is parsed before anything is sent, so one that parseZoneShape rejects never
    // reaches the table. Threshold and priority follow the same defaults as a tier's.
    const row = {
      ...zone,
      zone_polygon: toWkt(parseZoneShape(zone.zone_polygon)),
      free_delivery_threshold: zone.free_delivery_threshold || null,
      priority: zone.priority || 1,
      color: zone.color || ZONE_COLORS[0],
    }
    return unwrap(await zones().upsert(row).select().single())
  },

  async updateDeliveryZone(
    id: string,
    storeId: string,
    { zone_polygon, ...fields }: WithShape<RowChanges<'delivery_zones'>>,
  ): Promise<DeliveryZone> {
    await setStoreContext(storeId)
    // An undefined value is dropped when the body is turned into JSON, so leaving out the shape,
    // or passing null, keeps the stored one.
    const changes = {
      ...fields,
      zone_polygon: zone_polygon ? toWkt(parseZoneShape(zone_polygon)) : undefined,
    }
    return unwrap(await zones().update(changes).match({ id, store_id: storeId }).select().single())
  },

  async deleteDeliveryZone(id: string, storeId: string): Promise<void> {
    await setStoreContext(storeId)
    unwrap(await zones().delete().match({ id, store_id: storeId }))
  },

  async getDeliveryZones(storeId: string): Promise<DeliveryZone[]> {
    await setStoreContext(storeId)
    const orderedZones = zones().select().eq('store_id', storeId).order('priority').order('zone_name')
    return unwrap(await orderedZones.limit(DEFAULT_QUERY_CAP))
  },

  async calculateDeliveryFee(
    storeId: string,
    point: Coordinates,
    orderTotal: number,
  ): Promise<DeliveryFeeQuote> {
    await setStoreContext(storeId)
    return unwrap(
      await backendClient.rpc('calculate_delivery_fee', {
        store_id_param: storeId,
        ...pointParameters(point),
        order_total: orderTotal,
      }),
    )
  },

  async getApplicableDeliveryZone(storeId: string, point: Coordinates): Promise<DeliveryZone | null> {
    await setStoreContext(storeId)
    return unwrap(
      await backendClient.rpc('get_applicable_delivery_zone', {
        store_id_param: storeId,
        ...pointParameters(point),
      }),
    )
  },

  // Only a fee of exactly 0 reads 'Free'.
  formatDeliveryFee: (fee: number, currency: CurrencyDescriptor = DEFAULT_CURRENCY) =>
    fee === 0 ? 'Free' : formatMoney(fee, currency),
  formatDeliveryReason: (quote: DeliveryFeeQuote) => quote.reason,
  createPolygonGeoJSON: (rings: Position[][]): Polygon => ({ type: 'Polygon', coordinates: rings }),
  isValidCoordinates,
}

export const pricingTiersQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'delivery-tiers'],
    queryFn: () => DeliveryPricing.getPricingTiers(storeId),
  })

export const deliveryZonesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'delivery-zones'],
    queryFn: () => DeliveryPricing.getDeliveryZones(storeId),
  })

/** The zone whose fee holds at a point, if there is one. */
export const zoneAtQuery = (storeId: string, point: Coordinates | null) =>
  queryOptions({
    queryKey: [storeId, 'delivery-zones', point],
    // Without a point the result is null and no request is made. The key extends that of
    // deliveryZonesQuery, so invalidating [storeId, 'delivery-zones'] also refreshes the zones
    // looked up by point.
    queryFn: () => point && DeliveryPricing.getApplicableDeliveryZone(storeId, point),
  })
