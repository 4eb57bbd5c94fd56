/*
 * Turns a loaded report into CSV text or a PDF file that holds the sections the caller chose. Each
 * builder prepares all sections in a record keyed by section id; `inFileOrder` then picks and
 * orders the chosen ones, and a sectioned writer sets them under a heading that both files share.
 * Totals go into the CSV as bare numbers for further calculation, while the PDF shows amounts
 * through the store's `formatPrice`.
 */
import { toCsv } from '@/foundation/files/csv'
import { formatStoreDate } from '@/foundation/locale/dates'
import type { ComprehensiveReport } from '@/services/reports/reports-service'
import { periodEnds, quotedLine as quoted, type ReportContext } from '@/shared/reports/report-files'
import { methodName, PRODUCT_FIGURES, percentText } from '../figure-texts'
import { headingLines, toSectionedCsv } from './sectioned-csv'
import type { PdfSection } from './sectioned-pdf'

/**
 * Follows the report's own fields, so a field added there stops both section records from
 * compiling until they cover it. `FILE_ORDER` is a plain array without that check: an id missing
 * from it is left out of both files without an error.
 */
export type ReportSectionId = Exclude<keyof ComprehensiveReport, 'dateRange'>

/** The order in both files, whatever the order of ticking. */
const FILE_ORDER: ReportSectionId[] = [
  'salesOverview',
  'topProducts',
  'topCustomers',
  'paymentMethods',
  'marketingPerformance',
  'inventorySnapshot',
  'dailyTrends',
]

/**
 * Filters the fixed order by the choice and not the reverse, so ticking payment methods before
 * products still puts products first, and an id chosen twice appears once. Each id maps to a list,
 * which lets the inventory give two sections under one choice.
 */
const inFileOrder = <Section>(sections: Record<ReportSectionId, Section[]>, chosen: ReportSectionId[]) =>
  FILE_ORDER.filter((id) => chosen.includes(id)).flatMap((id) => sections[id])

/**
 * The period comes from the report's own date range, so the heading names what was loaded, in the
 * store's time zone.
 */
const headingOf = ({ dateRange }: ComprehensiveReport, timeZone: string) =>
  headingLines('Business Report', periodEnds(dateRange, timeZone).join(' - '), timeZone)

/**
 * Lets the row helpers below serve both files: the CSV passes `String` and the PDF passes
 * `formatPrice`, so 1234.5 stays "1234.5" in the one and becomes a price in the other.
 */
type Money = (amount: number) => string

/**
 * Counts stay numbers and amounts go through `money`. The label of the last row is a parameter
 * because the two files word it differently.
 */
const marketingRows = (
  { marketingPerformance }: ComprehensiveReport,
  money: Money,
  redemptionLabel: string,
) => {
  const { promotions, campaigns, giftCards } = marketingPerformance
  return [
    ['Promotions Active', promotions.totalActive],
    ['Promotion Revenue', money(promotions.totalRevenue)],
    ['Promotion Uses', promotions.transactionCount],
    ['Campaigns Active', campaigns.totalActive],
    ['Campaign Revenue', money(campaigns.totalRevenue)],
    ['Gift Cards Issued', giftCards.totalIssued],
    ['Gift Card Value', money(giftCards.totalValue)],
    [redemptionLabel, percentText(giftCards.redemptionRate, 2)],
  ]
}

/**
 * Shared by both files, so a row added here appears in each. The three counts are passed on as
 * they are; the value alone is formatted.
 */
const inventoryRows = ({ inventorySnapshot: inventory }: ComprehensiveReport, money: Money) => [
  ['Total Products', inventory.totalProducts],
  ['Low Stock Items', inventory.lowStockItems],
  ['Out of Stock Items', inventory.outOfStockItems],
  ['Inventory Value at Selling Prices', money(inventory.totalValue)],
]

/**
 * Returns text and leaves making a file to the caller. A chosen list without rows still gives its
 * title and column line, so the layout does not depend on the data.
 */
export function buildBusinessReportCsv(
  report: ComprehensiveReport,
  chosen: ReportSectionId[],
  { timeZone }: ReportContext,
): string {
  const { salesOverview: sales } = report
  const { topCategories } = report.inventorySnapshot
  // `join()` without an argument puts commas between the cells and escapes nothing, so free text
  // has to go through `quoted` first: a category Leaves with 3 products worth 240 becomes
  // `"Leaves",3,240`.
  const categories = [
    'Top Categories',
    'Category,Product Count,Value at Selling Prices',
    ...topCategories.map((row) => [quoted(row.name), row.productCount, row.totalValue].join()),
  ]
  // Each id holds a list of sections, and each section is a list of lines: title, column names,
  // then rows. In the customer rows `quoted(row.name, row.email)` fills two cells at once, so four
  // elements match five columns. Totals are written unrounded, averages with two decimals, and
  // percentages likewise, so 62.5 reads 62.50%. The top categories are added when there are some;
  // otherwise their title is left out too.
  const sections: Record<ReportSectionId, string[][]> = {
    salesOverview: [
      [
        'Sales Overview',
        'Metric,Value',
        `Total Revenue,${sales.totalRevenue}`,
        `Total Transactions,${sales.totalTransactions}`,
        `Average Order Value,${sales.averageOrderValue.toFixed(2)}`,
        `Revenue Growth,${percentText(sales.revenueGrowth, 2)}`,
      ],
    ],
    topProducts: [
      [
        `Top Products (${PRODUCT_FIGURES})`,
        'Product Name,Revenue,Quantity,Category',
        ...report.topProducts.map((row) =>
          [quoted(row.name), row.totalRevenue, row.totalQuantity, quoted(row.category)].join(),
        ),
      ],
    ],
    topCustomers: [
      [
        'Top Customers',
        'Customer Name,Email,Total Spent,Transaction Count,Average Order Value',
        ...report.topCustomers.map((row) =>
          [
            quoted(row.name, row.email),
            row.totalSpent,
            row.transactionCount,
            row.averageOrderValue.toFixed(2),
          ].join(),
        ),
      ],
    ],
    paymentMethods: [
      [
        'Payment Methods',
        'Method,Count,Revenue,Percentage',
        ...report.paymentMethods.map((row) =>
          toCsv([[row.method, row.count, row.revenue, percentText(row.percentage, 2)]]),
        ),
      ],
    ],
    marketingPerformance: [
      [
        'Marketing Performance',
        'Metric,Value (all time)',
        toCsv(marketingRows(report, String, 'Gift Card Redemption Rate')),
      ],
    ],
    inventorySnapshot: [
      ['Inventory Snapshot', 'Metric,Value', toCsv(inventoryRows(report, String))],
      ...(topCategories.length > 0 ? [categories] : []),
    ],
    dailyTrends: [
      [
        'Daily Trends',
        'Date,Revenue,Transactions,Average Order Value',
        ...report.dailyTrends.map((day) =>
          [day.date, day.revenue, day.transactions, day.avgOrderValue.toFixed(2)].join(),
        ),
      ],
    ],
  }
  // The heading stands outside the choice, so it is written even when no section is chosen.
  return toSectionedCsv([headingOf(report, timeZone), ...inFileOrder(sections, chosen)])
}

/**
 * Takes the same report and choice as the CSV builder but returns a finished file, asynchronously
 * because the PDF writer is loaded on demand.
 */
export async function buildBusinessReportPdf(
  report: ComprehensiveReport,
  chosen: ReportSectionId[],
  { timeZone, formatPrice: money }: ReportContext,
): Promise<File> {
  const { salesOverview: sales } = report
  // Each section describes one table. The cells of a row must follow the order of `columns`;
  // `widths`, where given, has one entry per column, and `numeric` lists column positions counted
  // from zero, so [1, 2] under top products means revenue and quantity. Moving a column means
  // changing all of these together. Empty lists are passed on as they are, because the writer
  // drops a section without rows; the top categories therefore need no check of their own here.
  const sections: Record<ReportSectionId, PdfSection[]> = {
    salesOverview: [
      {
        heading: 'Sales Overview',
        size: 10,
        columns: ['Metric', 'Value'],
        rows: [
          ['Total Revenue', money(sales.totalRevenue)],
          ['Total Transactions', sales.totalTransactions],
          ['Average Order Value', money(sales.averageOrderValue)],
          ['Revenue Growth', percentText(sales.revenueGrowth, 2)],
        ],
      },
    ],
    topProducts: [
      {
        heading: `Top Products (${PRODUCT_FIGURES})`,
        breakLine: 250,
        size: 9,
        columns: ['Product Name', 'Revenue', 'Quantity', 'Category'],
        widths: [60, 35, 25, 40],
        numeric: [1, 2],
        rows: report.topProducts.map((row) => [
          row.name,
          money(row.totalRevenue),
          row.totalQuantity,
          row.category,
        ]),
      },
    ],
    topCustomers: [
      {
        heading: 'Top Customers',
        breakLine: 200,
        size: 8,
        columns: ['Customer Name', 'Email', 'Total Spent', 'Transactions', 'Avg Order'],
        widths: [40, 50, 30, 25, 25],
        numeric: [2, 3, 4],
        rows: report.topCustomers.map((row) => [
          row.name,
          row.email,
          money(row.totalSpent),
          row.transactionCount,
          money(row.averageOrderValue),
        ]),
      },
    ],
    paymentMethods: [
      {
        heading: 'Payment Methods',
        breakLine: 220,
        size: 10,
        columns: ['Payment Method', 'Count', 'Revenue', 'Percentage'],
        numeric: [1, 2, 3],
        rows: report.paymentMethods.map(({ method, count, revenue, percentage }) => [
          methodName(method),
          count,
          money(revenue),
          percentText(percentage, 2),
        ]),
      },
    ],
    marketingPerformance: [
      {
        heading: 'Marketing Performance',
        breakLine: 200,
        size: 10,
        columns: ['Marketing Metric', 'Value (all time)'],
        rows: marketingRows(report, money, 'Gift Card Redemption'),
      },
    ],
    inventorySnapshot: [
      {
        heading: 'Inventory Snapshot',
        breakLine: 220,
        size: 10,
        columns: ['Inventory Metric', 'Value'],
        rows: inventoryRows(report, money),
      },
      {
        heading: 'Top Categories',
        isMinor: true,
        breakLine: 220,
        size: 9,
        columns: ['Category', 'Products', 'Value at Selling Prices'],
        numeric: [1, 2],
        rows: report.inventorySnapshot.topCategories.map((row) => [
          row.name,
          row.productCount,
          money(row.totalValue),
        ]),
      },
    ],
    dailyTrends: [
      {
        heading: 'Daily Trends',
        breakLine: 220,
        size: 9,
        columns: ['Date', 'Revenue', 'Transactions', 'Avg Order'],
        numeric: [1, 2, 3],
        rows: report.dailyTrends.map((day) => [
          formatStoreDate(day.date),
          money(day.revenue),
          day.transactions,
          money(day.avgOrderValue),
        ]),
      },
    ],
  }
  // Imported at this point so that the PDF code is not loaded by those who export CSV alone. A
  // failed import rejects the promise, and the caller has to handle it.
  const { buildSectionedPdf } = await import('./sectioned-pdf')
  return buildSectionedPdf('business-report', headingOf(report, timeZone), inFileOrder(sections, chosen))
}
