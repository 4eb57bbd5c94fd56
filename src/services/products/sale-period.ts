import { TZDate } from '@date-fns/tz'

/** When a sale price counts, in milliseconds since 1970. A start that has passed is null, as is an end that is open. */
export interface SalePeriod {
  price: number
  from: number | null
  until: number | null
}

/** The headings of a sale price's first and last day, as `headerWords` writes them. */
export const SALE_DATES = [
  ['date sale price start', 'date sale price end'],
  ['special price from date', 'special price to date'],
  ['special from date', 'special to date'],
] as const

const MOMENT =
  /^(\d{4})-(\d\d)-(\d\d)(?:[T ]+(\d\d):(\d\d)(?::\d\d(?:\.\d+)?)?)?\s*(?:(Z)|([+-]\d\d):?(\d\d))?$/i

/** A moment without an offset is meant on the store's clock; a last day counts in full. */
function momentOf(text: string, zone: string, isEnd: boolean): number {
  const [, year, month, day, hour, minute, utc, offsetHours, offsetMinutes] = MOMENT.exec(text.trim()) ?? []
  const clock = [
    Number(year),
    Number(month) - 1,
    Number(day) + (isEnd && !hour ? 1 : 0),
    Number(hour ?? 0),
    Number(minute ?? 0),
  ] as const
  if (!utc && !offsetHours) return new TZDate(...clock, zone).getTime()
  const offset = Number(offsetHours ?? 0) * 60
  return Date.UTC(...clock) - (offset + Math.sign(offset || 1) * Number(offsetMinutes ?? 0)) * 60_000
}

/** Reads "2028-06-01T00:00+0300/2028-06-30T23:59+0300"; either side may be open. Null if it can't be read. */
export function readSalePeriod(
  text: string,
  { zone, now }: { zone: string; now: number },
): Omit<SalePeriod, 'price'> | null {
  const [start = '', end = '', ...otherParts] = text.split('/')
  const from = start.trim() ? momentOf(start, zone, false) : null
  const until = end.trim() ? momentOf(end, zone, true) : null
  if (otherParts.length || Number.isNaN(from) || Number.isNaN(until)) return null
  return { from: from !== null && from <= now ? null : from, until }
}
