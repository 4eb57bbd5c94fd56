/*
 * Reads and writes where a store is, finds stores near a point and tells whether a point can be
 * delivered to. Distances shown on the device come from the coordinate helpers, while radius and
 * zone decisions are made by backend functions. Fees are delegated to DeliveryPricing, whose
 * errors become null for the checkout.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Store } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  type Coordinates,
  calculateDistance,
  formatDistance,
  isValidCoordinates,
} from '@/services/online-store/coordinates'
import {
  type DeliveryFeeQuote,
  DeliveryPricing,
  pointParameters,
} from '@/services/online-store/delivery-pricing'

/**
 * Both the read and the update select these columns, so they return the same shape. StoreLocation
 * is inferred from this string, so a column added here appears in the type too.
 */
const COLUMNS =
  'latitude, longitude, delivery_radius_meters, location_source, location_updated_at, allow_delivery, allow_pickup'

type LocationChanges = Partial<Coordinates> &
  Partial<Pick<Store, 'delivery_radius_meters' | 'location_source' | 'allow_delivery' | 'allow_pickup'>>

export type StoreLocation = Awaited<ReturnType<typeof LocationService.getStoreLocation>>

const kenyaCities = {
  nairobi: { latitude: -1.286389, longitude: 36.817223 },
  mombasa: { latitude: -4.043477, longitude: 39.668206 },
  kisumu: { latitude: -0.091702, longitude: 34.767956 },
  nakuru: { latitude: -0.303099, longitude: 36.080026 },
  eldoret: { latitude: 0.514277, longitude: 35.269779 },
  thika: { latitude: -1.033261, longitude: 37.069328 },
}

export const LocationService = {
  /** The device's position, or null when it is refused or unavailable. */
  getUserLocation: () =>
    new Promise<Coordinates | null>((resolve) => {
      // Covers places without a navigator, such as server rendering, as well as browsers without
      // geolocation.
      if (!globalThis.navigator?.geolocation) return resolve(null)
      // The promise never rejects: errors resolve to null, including a timeout after 10 seconds. A
      // cached position up to five minutes old is accepted.
      navigator.geolocation.getCurrentPosition(
        ({ coords }) => resolve({ latitude: coords.latitude, longitude: coords.longitude }),
        () => resolve(null),
        { enableHighAccuracy: true, timeout: 10_000, maximumAge: 300_000 },
      )
    }),

  async findNearbyStores(point: Coordinates, radiusMeters = 10_000) {
    // No store context is set here, since the search is not tied to one store.
    return unwrap(
      await backendClient.rpc('find_stores_within_radius', {
        ...pointParameters(point),
        radius_meters: radiusMeters,
      }),
    )
  },

  async isWithinDeliveryZone(storeId: string, point: Coordinates): Promise<boolean> {
    await setStoreContext(storeId)
    const parameters = { store_id_param: storeId, ...pointParameters(point) }
    // Anything but a literal true, such as null, counts as not deliverable.
    return unwrap(await backendClient.rpc('is_within_delivery_zone', parameters)) === true
  },

  async updateStoreLocation(storeId: string, changes: LocationChanges) {
    await setStoreContext(storeId)
    // The later spread wins, so a new latitude without a source is marked 'manual'. Comparing with
    // undefined lets latitude 0, on the equator, count as a change. A change of the radius alone
    // leaves the source as it was but still renews location_updated_at.
    const row = {
      ...changes,
      ...(changes.latitude !== undefined && { location_source: changes.location_source ?? 'manual' }),
      location_updated_at: new Date().toISOString(),
    }
    return unwrap(await backendClient.from('stores').update(row).eq('id', storeId).select(COLUMNS).single())
  },

  async getStoreLocation(storeId: string) {
    await setStoreContext(storeId)
    return unwrap(await backendClient.from('stores').select(COLUMNS).eq('id', storeId).single())
  },

  /** Null when there is no quote. */
  getDeliveryFeeForCheckout: (
    storeId: string,
    point: Coordinates,
    total: number,
  ): Promise<DeliveryFeeQuote | null> =>
    DeliveryPricing.calculateDeliveryFee(storeId, point, total).catch((error: unknown) => {
      // Also reached when setting the store context fails, because the async method turns each
      // throw into a rejection.
      console.error('[Location] Error calculating delivery fee:', error)
      return null
    }),

  calculateDistance,
  formatDistance,
  isValidCoordinates,
  kenyaCities,
  // Returns the shared kenyaCities entry itself, so callers must not modify it.
  getDefaultLocation: (): Coordinates => kenyaCities.nairobi,
  formatDeliveryFee: DeliveryPricing.formatDeliveryFee,
  formatDeliveryReason: DeliveryPricing.formatDeliveryReason,
}

export const storeLocationQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'store-location'],
    queryFn: () => LocationService.getStoreLocation(storeId),
  })
