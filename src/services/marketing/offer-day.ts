import { openStoreDay } from '@/services/reports/open-store-day'

/** The day that decides whether an offer or a gift card is current, as at the open store's till. */
export const offerDay = openStoreDay
