import { formatStoreDateTime } from '@/foundation/locale/dates'
import { type ExportColumn, money } from './export-files'
import { countMarketing, customerLabel, type MarketingCounts, sellerOf } from './sale-figures'
import type { ListedSale, UserSalesStats } from './sales-history-service'

type Columns<T> = readonly ExportColumn<T>[]

const identity = (timeZone: string): Columns<ListedSale> => [
  ['Transaction ID', (sale) => sale.id],
  ['Date', (sale) => formatStoreDateTime(sale.created_at, timeZone)],
]

export const transactionColumns = (timeZone: string): Columns<ListedSale> => [
  ...identity(timeZone),
  ['Customer', customerLabel],
  ['Total', (sale) => money(sale.total)],
  ['Change', (sale) => money(sale.change)],
  ['Payment Method', (sale) => sale.payment_method || '-'],
  ['Payment Provider', (sale) => sale.payment_provider || '-'],
  ['Processed By', sellerOf],
  ['User Role', (sale) => sale.user_store_role || '-'],
  ['Payment Reference', (sale) => sale.payments.map(({ reference }) => reference).join(', ') || '-'],
]

export const byUserColumns = (timeZone: string): Columns<ListedSale> => [
  ...identity(timeZone),
  ['Processed By', sellerOf],
  ['Role', (sale) => sale.user_store_role || '-'],
  ['Total', (sale) => money(sale.total)],
]

export const USER_ANALYTICS_COLUMNS: Columns<UserSalesStats> = [
  ['User Name', (person) => person.name],
  ['Role', (person) => person.role],
  ['Transactions', (person) => person.transactions],
  ['Total Sales', (person) => money(person.totalSales)],
  ['Average Transaction', (person) => money(person.avgTransaction)],
]

type Breakdown = NonNullable<ListedSale['discount_breakdown']>

/** In the workbook, whose sheet says what is counted, the counts have shorter names. */
export function marketingColumns(
  timeZone: string,
  countSuffix: ' Count' | '' = ' Count',
): Columns<ListedSale> {
  const count = (name: string, kind: keyof MarketingCounts): ExportColumn<ListedSale> => [
    name + countSuffix,
    (sale) => countMarketing(sale)[kind],
  ]
  const discount = (name: string, part: keyof Breakdown): ExportColumn<ListedSale> => [
    `${name} Discounts`,
    (sale) => {
      const amount = sale.discount_breakdown?.[part]
      return amount === undefined ? '0' : money(amount)
    },
  ]
  return [
    ...identity(timeZone),
    ['Customer', customerLabel],
    ['Subtotal', (sale) => money(sale.discount_breakdown?.subtotal)],
    count('Promotions', 'promotions'),
    count('Campaigns', 'campaigns'),
    count('Gift Cards', 'giftCards'),
    count('Automation', 'automation'),
    discount('Promotion', 'promotions_total'),
    discount('Campaign', 'campaigns_total'),
    discount('Gift Card', 'gift_cards_total'),
    discount('Automation', 'automation_total'),
    ['Total Discounts', (sale) => money(sale.discount_breakdown?.total_discounts)],
    ['Final Total', (sale) => money(sale.total)],
  ]
}
