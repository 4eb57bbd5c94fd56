import { protectFromSpreadsheet } from '@/foundation/files/spreadsheet-text'
import { formatStoreDate } from '@/foundation/locale/dates'
import { openStoreDay } from '@/services/reports/open-store-day'

export interface ReportContext {
  storeName: string | null
  timeZone: string
  formatPrice: (amount: number) => string
}

export const periodText = ({ startDate, endDate }: { startDate: string; endDate: string }) =>
  `${formatStoreDate(startDate)} to ${formatStoreDate(endDate)}`

/** A CSV line with every field in quotes, safe to open in a spreadsheet. */
export const quotedLine = (...fields: (string | number | null)[]) =>
  fields.map((field) => `"${protectFromSpreadsheet(String(field ?? '')).replaceAll('"', '""')}"`).join(',')

export const csvFile = (report: string, text: string, type = 'text/csv;charset=utf-8;') =>
  new File([text], `${report}-${openStoreDay()}.csv`, { type })
