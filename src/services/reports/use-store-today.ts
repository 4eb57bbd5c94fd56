import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { getStoreDay } from '@/services/reports/report-periods'

/** Today in the open store, as forms hold dates. */
export const useStoreToday = (): string => getStoreDay(useStoreTimezone())
