/*
 * Holds what the history page can be narrowed by and translates it into the query for the server
 * and into a part of the file names. The page's filter always has all its fields, with "all" or an
 * empty text for no choice, and toSalesFilter leaves such fields out.
 */
import { type PeriodChoice, periodBounds, periodFileLabel, storeZone } from './period'

export type HistoryView = 'all' | 'by-user' | 'analytics' | 'marketing'

export const MARKETING_TYPES = [
  { value: 'all', label: 'All Marketing' },
  { value: 'promotions', label: 'Promotions Only' },
  { value: 'campaigns', label: 'Campaigns Only' },
  { value: 'giftcards', label: 'Gift Cards Only' },
  { value: 'automation', label: 'Automation Only' },
  { value: 'multiple', label: 'Multiple Types' },
] as const

export interface HistoryFilter extends PeriodChoice {
  search: string
  /** A user's id, or "all". */
  userId: string
  /** Counts in the marketing view alone. */
  marketingType: (typeof MARKETING_TYPES)[number]['value']
  /**
   * While this is off, the two clock times are kept but have no effect.
   */
  isTimed: boolean
  /** Clock times, "HH:MM" or empty. */
  windowStart: string
  windowEnd: string
}

export const INITIAL_FILTER: HistoryFilter = {
  period: '7days',
  customStart: '',
  customEnd: '',
  search: '',
  userId: 'all',
  marketingType: 'all',
  isTimed: true,
  windowStart: '00:00',
  windowEnd: '23:59',
}

/** The server-side filter; absent fields are ignored. */
export type SalesFilter = {
  from?: string
  until?: string
  user_id?: string
  search?: string
  marketing?: string
  /**
   * The clock fields are sent together with the zone or not at all.
   */
  clock_start?: string
  clock_end?: string
  time_zone?: string
}

export function toSalesFilter(filter: HistoryFilter, view: HistoryView): SalesFilter {
  const { userId, search, marketingType, isTimed, windowStart, windowEnd } = filter
  // The initial window covers the whole day, so it narrows nothing and isn't sent.
  const isWholeDay = windowStart === '00:00' && windowEnd === '23:59'
  // Spreading false or an empty text adds no field, which is how the unused ones stay absent.
  return {
    ...periodBounds(filter),
    ...(userId !== 'all' && { user_id: userId }),
    // The books write a sale's number with this sign.
    ...(search && { search: search.replace(/^#/, '') }),
    ...(view === 'marketing' && { marketing: marketingType }),
    ...(isTimed &&
      windowStart &&
      windowEnd &&
      !isWholeDay && { clock_start: windowStart, clock_end: windowEnd, time_zone: storeZone() }),
  }
}

/** Distinguishes this page's files. */
export function historyFileLabel(filter: HistoryFilter): string {
  // Takes out the colon, which some systems forbid in file names: "23:59" becomes "2359", and an
  // empty time stays empty.
  const clock = (time: string) => time.replace(':', '')
  const period = periodFileLabel(filter)
  return filter.isTimed ? `${period}_${clock(filter.windowStart)}-${clock(filter.windowEnd)}` : period
}
