/*
 * Turns a daily report into a CSV file made of blocks, each a list of lines that begins with its
 * heading. Lines are joined by hand with commas, so names and other free text go through
 * quotedLine or toCsv, while numbers are written as they are. The blocks do not depend on the
 * report's type, which shows only in the title and the file name.
 */
import { toCsv } from '@/foundation/files/csv'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { roundToCents } from '@/foundation/money/money'
import { serverNow } from '@/foundation/runtime/server-clock'
import { csvFile, quotedLine } from '@/shared/reports/report-files'
import { toSectionedCsv } from '../export/sectioned-csv'
import { percentText } from '../figure-texts'
import {
  type DailyReport,
  MARKETING_HEADING,
  PRODUCTS_HEADING,
  periodOf,
  TOP_COUNT,
  titleOf,
  UNCOUNTED_OFFERS,
} from './daily-report'

/**
 * The order must match the header of the breakdown by type below. join() without an argument puts
 * a comma between the cells.
 */
const offerLine = (name: string, offer: typeof UNCOUNTED_OFFERS) =>
  [
    name,
    offer.totalActive,
    offer.transactionCount,
    offer.totalDiscount,
    offer.totalRevenue,
    percentText(offer.discountPercentage),
    quotedLine(offer.topPerformer),
  ].join()

/** Both types of report hold the same blocks. Amounts are raw numbers. */
export function buildDailyReportCsv(daily: DailyReport): File {
  // The short names are used throughout the blocks below; the figures come ready from the report
  // and are only formatted here.
  const {
    salesOverview: sales,
    topProducts,
    paymentMethods,
    topCustomers,
    inventorySnapshot: stock,
  } = daily.report
  const { overall, promotions, campaigns, giftCards } = daily.report.marketingPerformance
  // quotedLine fills the first two columns, name and email, from one call. The block is built
  // apart because it is left out entirely when there are no customers, instead of leaving a lone
  // header.
  const customers = [
    'TOP CUSTOMERS',
    'Customer Name,Email,Total Spent,Transactions',
    ...topCustomers
      .slice(0, TOP_COUNT)
      .map((row) => [quotedLine(row.name, row.email), row.totalSpent, row.transactionCount].join()),
  ]
  // Revenue and discounts stay unformatted so that a spreadsheet can calculate with them. Averages
  // are the exception, as a division can leave a long tail: 100 over 3 orders is written as 33.33.
  // The gift card line is spelled out because its figures have other names: cards issued stand in
  // the active column, revenue is a fixed 0, and the last cell holds the redemption rate instead
  // of a top performer.
  const text = toSectionedCsv([
    [
      titleOf(daily),
      // A comma in the name would otherwise begin a cell, which could hold a formula.
      toCsv([[`Store: ${daily.storeName || 'Unknown'}`]]),
      `Period: ${periodOf(daily)}`,
      `Generated: ${formatStoreDateTime(serverNow(), daily.timeZone)}`,
    ],
    [
      'SALES OVERVIEW',
      'Metric,Value',
      `Total Revenue,${sales.totalRevenue}`,
      `Total Transactions,${sales.totalTransactions}`,
      `Average Order Value,${roundToCents(sales.averageOrderValue)}`,
      `Total Items Sold,${sales.totalItems}`,
      `Revenue Growth,${sales.revenueGrowth}%`,
    ],
    [
      PRODUCTS_HEADING,
      'Product Name,Category,SKU,Quantity Sold,Revenue,Margin %,Current Stock',
      ...topProducts
        .slice(0, TOP_COUNT)
        .map((row) =>
          [
            quotedLine(row.name, row.category, row.sku),
            row.totalQuantity,
            row.totalRevenue,
            row.margin.toFixed(1),
            row.stockLevel,
          ].join(),
        ),
    ],
    [
      'PAYMENT METHOD BREAKDOWN',
      'Payment Method,Transactions,Revenue,Percentage',
      ...paymentMethods.map((row) =>
        [quotedLine(row.method), row.count, row.revenue, percentText(row.percentage)].join(),
      ),
    ],
    ...(topCustomers.length > 0 ? [customers] : []),
    [
      'INVENTORY SNAPSHOT',
      `Total Products,${stock.totalProducts}`,
      `Low Stock Items,${stock.lowStockItems}`,
      `Out of Stock Items,${stock.outOfStockItems}`,
      `Inventory Value at Selling Prices,${stock.totalValue}`,
    ],
    [
      MARKETING_HEADING,
      `Transactions with Marketing,${overall.marketingTransactions}`,
      `Total Marketing Discounts,${overall.totalMarketingDiscount}`,
      `Avg Discount per Transaction,${overall.avgDiscountPerTransaction.toFixed(2)}`,
    ],
    [
      'MARKETING BREAKDOWN BY TYPE (ALL TIME)',
      'Type,Active/Issued,Transaction Count,Total Discounts,Revenue Generated,Discount %,Top Performer',
      offerLine('Promotions', promotions),
      offerLine('Campaigns', campaigns),
      [
        'Gift Cards',
        giftCards.totalIssued,
        giftCards.usageInTransactions,
        giftCards.totalDiscount,
        0,
        percentText(giftCards.discountPercentage),
        `${percentText(giftCards.redemptionRate)} redemption`,
      ].join(),
      offerLine('Automation Rules', UNCOUNTED_OFFERS),
    ],
  ])
  return csvFile(`daily-report-${daily.type}`, text)
}
