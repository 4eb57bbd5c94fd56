/*
 * Keeps the shopper's position and search radius in one module-level `state`, outside React, so
 * that all components agree on them. Changes go through `update`, which replaces the state and
 * tells the listeners that `useSyncExternalStore` registered. Only the position is also written to
 * `localStorage`, from where it is read once as the module loads.
 */
import { useMutation } from '@tanstack/react-query'
import { useSyncExternalStore } from 'react'
import { LocationService } from '@/services/online-store/location-service'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { CITIES } from './cities'
import { parsePosition, type ShopperCoordinates } from './shopper-position'

const STORAGE_KEY = 'shop_user_location'

/**
 * Browsers can refuse access to `localStorage` by throwing; the shopper then starts without a
 * position.
 */
function readStored(): ShopperCoordinates | null {
  try {
    return parsePosition(localStorage.getItem(STORAGE_KEY))
  } catch {
    return null
  }
}

/**
 * The radius is in metres and isn't stored, so a reload brings back 10,000.
 */
let state = { location: readStored(), radius: 10_000 }
const listeners = new Set<() => void>()

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/**
 * Must make a new object: React compares the snapshots by identity, and changing `state` in place
 * would leave the components as they were.
 */
function update(changes: Partial<typeof state>) {
  state = { ...state, ...changes }
  for (const listener of listeners) listener()
}

/**
 * Updates the state first, so the position takes effect even when storing it fails.
 */
function setLocation(location: ShopperCoordinates | null) {
  update({ location })
  try {
    if (location) localStorage.setItem(STORAGE_KEY, JSON.stringify(location))
    else localStorage.removeItem(STORAGE_KEY)
  } catch {} // Without storage the position lasts until the page is reloaded.
}

/**
 * The thrown message becomes `error` in the hook, and the position set before stays.
 */
async function detect() {
  const location = await LocationService.getUserLocation()
  if (!location) throw new Error('Could not detect location. Please enable location services.')
  setLocation(location)
}

/** The shopper's position and search radius, one for the whole storefront. */
export function useShopperLocation() {
  const { location, radius } = useSyncExternalStore(subscribe, () => state)
  const detection = useMutation({ mutationFn: detect })
  // An exact match is enough, as a chosen city's coordinates come from this list and JSON gives
  // the same numbers back after a reload.
  const city = CITIES.find(
    ({ position }) => position.latitude === location?.latitude && position.longitude === location.longitude,
  )
  return {
    location,
    hasLocation: location !== null,
    /** Of a position that was detected, nothing. */
    cityName: city?.name,
    placeName: location && (city?.name ?? 'Custom Location'),
    radius,
    isLoading: detection.isPending,
    error: detection.error?.message ?? null,
    detectLocation: () => detection.mutate(),
    // Clears the message of a detection that failed before, which would otherwise stay beside the
    // chosen city.
    setLocation(position: ShopperCoordinates) {
      detection.reset()
      setLocation(position)
    },
    // The radius is kept for the next position.
    clearLocation: () => setLocation(null),
    setRadius: (meters: number) => update({ radius: meters }),
  }
}

/** The filters for "near me", or null without a position. The radius follows once its slider rests. */
export function useNearbyFilters() {
  // Only the radius waits: a new or cleared position counts at once.
  const { location, radius } = useShopperLocation()
  const radiusMeters = useDebouncedValue(radius)
  return location && { userLatitude: location.latitude, userLongitude: location.longitude, radiusMeters }
}
