import { readOpenStore } from '@/foundation/store/open-store'
import { timeZoneOf } from '@/foundation/store/use-store-timezone'
import { getStoreDay } from '@/services/reports/report-periods'

/** Today on the open store's clocks, in the names of files. */
export const openStoreDay = (): string => getStoreDay(timeZoneOf(readOpenStore()))
