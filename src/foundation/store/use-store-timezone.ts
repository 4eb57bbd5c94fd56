import type { Store } from '@/foundation/backend/records'
import { DEFAULT_STORE_TIME_ZONE } from '@/foundation/locale/default-time-zone'
import { useCurrentStore } from '@/foundation/store/use-store'

export function timeZoneOf(store: Pick<Store, 'timezone'> | null): string {
  if (!store) return Intl.DateTimeFormat().resolvedOptions().timeZone
  return store.timezone?.trim() ? store.timezone : DEFAULT_STORE_TIME_ZONE
}

/** The open store's time zone, in which the back office shows every moment; the device's where no store is open. */
export function useStoreTimezone(): string {
  return timeZoneOf(useCurrentStore().store)
}
