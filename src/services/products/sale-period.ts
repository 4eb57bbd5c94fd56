import { TZDate } from '@date-fns/tz'

/** When a sale price counts, in milliseconds since 1970. A start that has passed is null, as is an end that is open. */
export interface SalePeriod {
  price: number
  from: number | null
  until: number | null
}

const SALES = ['sale', 'sale price', 'special', 'special price', 'promo', 'promotion', 'offer', 'discount']
const namesWith = (...ends: string[]) => SALES.flatMap((sale) => ends.map((end) => `${sale} ${end}`))

/** The headings of a sale price's first and last day, as `headerWords` writes them. */
export const SALE_DATES = [
  ['date sale price start', ...namesWith('from', 'from date', 'start', 'start date')],
  ['date sale price end', ...namesWith('to', 'to date', 'until', 'till', 'end', 'end date')],
] as const

/** What stands first in dates such as "3/4/25". */
export type DateOrder = 'day' | 'month'

const SHORT_DATE = /^(\d{1,2})([./-])(\d{1,2})\2(20\d\d|\d\d)(?:,?\s+(.+))?$/
const CLOCK = /^(\d{1,2}):(\d\d)(?::\d\d)?(?:\s*([ap])\.?m\.?)?$/i

/** The order that a date itself gives away: dots stand only between day and month, and no month is above 12. */
function orderIn(date: string): DateOrder | 'unclear' | undefined {
  const [, first, mark, second] = SHORT_DATE.exec(date.trim()) ?? []
  if (!first || (Number(first) > 12 && Number(second) > 12)) return undefined
  if (mark === '.' || Number(first) > 12) return 'day'
  if (Number(second) > 12) return 'month'
  return first === second ? undefined : 'unclear'
}

/** The order of a file's dates, or the first date that can be read in two ways and that no other explains. */
export function dateOrderOf(dates: Iterable<string>): { order?: DateOrder; unclear?: string } {
  const orders = new Set<DateOrder>()
  let unclear: string | undefined
  for (const date of dates) {
    const order = orderIn(date)
    if (order === 'unclear') unclear ??= date.trim()
    else if (order) orders.add(order)
  }
  const [order, ...otherOrders] = orders
  return unclear !== undefined && (!order || otherOrders.length > 0) ? { unclear } : { order }
}

/** Writes "11/30/25" as "2025-11-30". `order` counts only where the date can be read in two ways. */
export function isoDate(date: string, order?: DateOrder): string {
  const [, first = '', , second = '', year = '', time = ''] = SHORT_DATE.exec(date.trim()) ?? []
  const ownOrder = orderIn(date)
  const readOrder = ownOrder === 'unclear' ? order : (ownOrder ?? 'day')
  const [, hour, minute, half] = CLOCK.exec(time) ?? []
  if (!first || !readOrder || (time && !hour)) return date.trim()
  const [day, month] = readOrder === 'day' ? [first, second] : [second, first]
  const hours = half ? (Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hour)
  const clock = hour ? ` ${String(hours).padStart(2, '0')}:${minute}` : ''
  return `20${year.slice(-2)}-${month.padStart(2, '0')}-${day.padStart(2, '0')}${clock}`
}

/** The first and last day of a sale price, from columns of their own, as one text. */
export function salePeriodOf([start = '', end = '']: readonly string[], order?: DateOrder): string {
  // Spreadsheets add midnight to a day without a time, and the last day counts in full.
  const lastDay = isoDate(end, order).replace(/[T ]+00:00(:00)?$/, '')
  return start || end ? `${isoDate(start, order)}/${lastDay}` : ''
}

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
  if (Number(month) > 12 || Number(day) > 31) return Number.NaN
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
