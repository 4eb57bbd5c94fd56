/*
 * Defines which columns the exported files of sales and sellers have, and how each cell is read
 * from its row. Every builder takes a CellFormat and passes amounts and times through it, so the
 * same columns can fill a CSV file, the default, or a workbook. Absent texts become a dash, so
 * that an empty cell isn't taken for a mistake in the file.
 */
import { type CellFormat, type ExportColumn, TEXTS } from './export-files'
import { countMarketing, customerLabel, type MarketingCounts, sellerOf } from './sale-figures'
import type { ListedSale, UserSalesStats } from './sales-history-service'

type Columns<T> = readonly ExportColumn<T>[]

/**
 * The columns that the lists of sales start with. The zone is the one whose clocks the dates are
 * written by.
 */
const identity = (timeZone: string, write: CellFormat): Columns<ListedSale> => [
  ['Transaction ID', (sale) => sale.id],
  ['Date', (sale) => write.time(sale.created_at, timeZone)],
]

/**
 * A sale paid in several parts stays on one line, with its references joined by commas.
 */
export const transactionColumns = (timeZone: string, write: CellFormat = TEXTS): Columns<ListedSale> => [
  ...identity(timeZone, write),
  ['Customer', customerLabel],
  ['Total', (sale) => write.amount(sale.total)],
  ['Change', (sale) => write.amount(sale.change)],
  ['Payment Method', (sale) => sale.payment_method || '-'],
  ['Payment Provider', (sale) => sale.payment_provider || '-'],
  ['Processed By', sellerOf],
  ['User Role', (sale) => sale.user_store_role || '-'],
  ['Payment Reference', (sale) => sale.payments.map(({ reference }) => reference).join(', ') || '-'],
]

export const byUserColumns = (timeZone: string, write: CellFormat = TEXTS): Columns<ListedSale> => [
  ...identity(timeZone, write),
  ['Processed By', sellerOf],
  ['Role', (sale) => sale.user_store_role || '-'],
  ['Total', (sale) => write.amount(sale.total)],
]

/**
 * Has a line for each person instead of each sale, and no times, so it needs no zone.
 */
export const userAnalyticsColumns = (write: CellFormat = TEXTS): Columns<UserSalesStats> => [
  ['User Name', (person) => person.name],
  ['Role', (person) => person.role],
  ['Transactions', (person) => person.transactions],
  ['Total Sales', (person) => write.amount(person.totalSales)],
  ['Average Transaction', (person) => write.amount(person.avgTransaction)],
]

type Breakdown = NonNullable<ListedSale['discount_breakdown']>

/** In the workbook, whose sheet says what is counted, the counts have shorter names. */
export function marketingColumns(
  timeZone: string,
  countSuffix: ' Count' | '' = ' Count',
  write: CellFormat = TEXTS,
): Columns<ListedSale> {
  // Counts skip the CellFormat: they stay whole numbers, 1 and not "1.00", in either kind of file.
  const count = (name: string, kind: keyof MarketingCounts): ExportColumn<ListedSale> => [
    name + countSuffix,
    (sale) => countMarketing(sale)[kind],
  ]
  const discount = (name: string, part: keyof Breakdown): ExportColumn<ListedSale> => [
    `${name} Discounts`,
    (sale) => {
      // A part that the breakdown lacks is a bare 0, while a part that is there and comes to
      // nothing is written as an amount, "0.00" in a CSV file.
      const given = sale.discount_breakdown?.[part]
      return given === undefined ? 0 : write.amount(given)
    },
  ]
  return [
    ...identity(timeZone, write),
    ['Customer', customerLabel],
    ['Subtotal', (sale) => write.amount(sale.discount_breakdown?.subtotal)],
    count('Promotions', 'promotions'),
    count('Campaigns', 'campaigns'),
    count('Gift Cards', 'giftCards'),
    count('Automation', 'automation'),
    discount('Promotion', 'promotions_total'),
    discount('Campaign', 'campaigns_total'),
    discount('Gift Card', 'gift_cards_total'),
    discount('Automation', 'automation_total'),
    ['Total Discounts', (sale) => write.amount(sale.discount_breakdown?.total_discounts)],
    ['Final Total', (sale) => write.amount(sale.total)],
  ]
}
