import { formatStoreDateTime } from '@/foundation/locale/dates'
import { type ExportColumn, money, type WriteAmount } from './export-files'
import { countMarketing, customerLabel, type MarketingCounts, sellerOf } from './sale-figures'
import type { ListedSale, UserSalesStats } from './sales-history-service'

type Columns<T> = readonly ExportColumn<T>[]

const identity = (timeZone: string): Columns<ListedSale> => [
  ['Transaction ID', (sale) => sale.id],
  ['Date', (sale) => formatStoreDateTime(sale.created_at, timeZone)],
]

export const transactionColumns = (timeZone: string, amount: WriteAmount = money): Columns<ListedSale> => [
  ...identity(timeZone),
  ['Customer', customerLabel],
  ['Total', (sale) => amount(sale.total)],
  ['Change', (sale) => amount(sale.change)],
  ['Payment Method', (sale) => sale.payment_method || '-'],
  ['Payment Provider', (sale) => sale.payment_provider || '-'],
  ['Processed By', sellerOf],
  ['User Role', (sale) => sale.user_store_role || '-'],
  ['Payment Reference', (sale) => sale.payments.map(({ reference }) => reference).join(', ') || '-'],
]

export const byUserColumns = (timeZone: string, amount: WriteAmount = money): Columns<ListedSale> => [
  ...identity(timeZone),
  ['Processed By', sellerOf],
  ['Role', (sale) => sale.user_store_role || '-'],
  ['Total', (sale) => amount(sale.total)],
]

export const userAnalyticsColumns = (amount: WriteAmount = money): Columns<UserSalesStats> => [
  ['User Name', (person) => person.name],
  ['Role', (person) => person.role],
  ['Transactions', (person) => person.transactions],
  ['Total Sales', (person) => amount(person.totalSales)],
  ['Average Transaction', (person) => amount(person.avgTransaction)],
]

type Breakdown = NonNullable<ListedSale['discount_breakdown']>

/** In the workbook, whose sheet says what is counted, the counts have shorter names. */
export function marketingColumns(
  timeZone: string,
  countSuffix: ' Count' | '' = ' Count',
  amount: WriteAmount = money,
): Columns<ListedSale> {
  const count = (name: string, kind: keyof MarketingCounts): ExportColumn<ListedSale> => [
    name + countSuffix,
    (sale) => countMarketing(sale)[kind],
  ]
  const discount = (name: string, part: keyof Breakdown): ExportColumn<ListedSale> => [
    `${name} Discounts`,
    (sale) => {
      const given = sale.discount_breakdown?.[part]
      return given === undefined ? 0 : amount(given)
    },
  ]
  return [
    ...identity(timeZone),
    ['Customer', customerLabel],
    ['Subtotal', (sale) => amount(sale.discount_breakdown?.subtotal)],
    count('Promotions', 'promotions'),
    count('Campaigns', 'campaigns'),
    count('Gift Cards', 'giftCards'),
    count('Automation', 'automation'),
    discount('Promotion', 'promotions_total'),
    discount('Campaign', 'campaigns_total'),
    discount('Gift Card', 'gift_cards_total'),
    discount('Automation', 'automation_total'),
    ['Total Discounts', (sale) => amount(sale.discount_breakdown?.total_discounts)],
    ['Final Total', (sale) => amount(sale.total)],
  ]
}
