import { readOpenStore } from '@/foundation/store/open-store'
import { timeZoneOf } from '@/foundation/store/use-store-timezone'
import { getStoreDay } from '@/services/reports/report-periods'

/** Today on the open store's clocks, as at its till: the day that decides whether an offer or a gift card is current. */
export const offerDay = (): string => getStoreDay(timeZoneOf(readOpenStore()))
