import { DEFAULT_STORE_TIME_ZONE } from '@/foundation/locale/time-zones'
import { useCurrentStore } from '@/foundation/store/use-store'

/** The open store's time zone, in which the back office shows every moment. */
export function useStoreTimezone(): string {
  const { store } = useCurrentStore()
  return store?.timezone?.trim() ? store.timezone : DEFAULT_STORE_TIME_ZONE
}
