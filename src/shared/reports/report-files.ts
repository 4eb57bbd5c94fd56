import { protectFromSpreadsheet } from '@/foundation/files/spreadsheet-text'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { openStoreDay } from '@/services/reports/open-store-day'
import { getDaysRange, getStoreDay, type ReportDateRange } from '@/services/reports/report-periods'

export interface ReportContext {
  storeName: string | null
  timeZone: string
  formatPrice: (amount: number) => string
  /** Stands below the period. */
  note?: string
}

export const periodText = ({ startDate, endDate }: { startDate: string; endDate: string }) =>
  `${formatStoreDate(startDate)} to ${formatStoreDate(endDate)}`

/** The ends of a period, with the time where it begins amid a day, or its figures would pass for those of whole days. */
export function periodEnds({ start, end }: ReportDateRange, timeZone: string): [string, string] {
  const firstDay = getStoreDay(timeZone, { at: Date.parse(start) })
  const isFromMidnight = Date.parse(start) === Date.parse(getDaysRange(firstDay, firstDay, timeZone).start)
  const format = isFromMidnight ? formatStoreDate : formatStoreDateTime
  return [format(start, timeZone), format(end, timeZone)]
}

/** A CSV line with every field in quotes, safe to open in a spreadsheet. */
export const quotedLine = (...fields: (string | number | null)[]) =>
  fields.map((field) => `"${protectFromSpreadsheet(String(field ?? '')).replaceAll('"', '""')}"`).join(',')

export const csvFile = (report: string, text: string, type = 'text/csv;charset=utf-8;') =>
  new File([text], `${report}-${openStoreDay()}.csv`, { type })
