/*
 * Draws a daily report as a PDF, section by section down the page. The drawing functions share the
 * position pdf.y: each draws from where the last one stopped and leaves a gap for the next, so
 * they must be awaited one after another and their order is the order on paper. Sales are part of
 * both types of report, while the summary, customers, stock and marketing belong to the
 * comprehensive one. Sections hand their data to drawTable, which scales the columns to the page
 * and shades alternate rows.
 */
import type { RGB } from '@cantoo/pdf-lib'
import { percentOf } from '@/services/reports/reports-service'
import { INK, ink, MARGIN, ReportPdf, WIDTH } from '@/shared/reports/report-pdf'
import { methodName, percentText, shareText } from '../figure-texts'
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
 * The width between the side margins, which tables and the marketing box fill.
 */
const ROOM = WIDTH - 2 * MARGIN
/**
 * Keyed by the report's channel for the note passed to ReportPdf.start; the first two also name
 * the rows of the sales by channel.
 */
const CHANNELS = { pos: 'In-store (POS)', online: 'Online orders', both: 'All sales (POS + Online)' }
const BLUE = ink(59, 130, 246)
const SLATE_SHADE = ink(248, 250, 252)
const PURPLE_SHADE = ink(250, 245, 255)

/**
 * Describes one table for drawTable. The colour serves both the heading above the table and the
 * fill of its head row, so the two match.
 */
interface SectionTable {
  color: RGB
  shade: RGB
  /** Of the body, in points; the head is one larger. */
  size: number
  /** Above and below a cell's text, in millimetres. */
  spacing: number
  /**
   * Sets the number of columns when no widths are given, so each row needs as many cells as there
   * are heads.
   */
  head: string[]
  /** Relative to each other; equal without them. */
  widths?: number[]
  /** The indexes of the columns of text; the others hold figures. */
  texts?: number[]
  rows: (string | number)[][]
}

/**
 * Asks for space before drawing, so that a heading does not end up at the foot of a page with its
 * content on the next. The position stays on the heading's line; the caller moves it down.
 */
async function drawHeading(pdf: ReportPdf, heading: string, color: RGB, reserve = 40) {
  pdf.need(reserve)
  await pdf.text(heading, MARGIN, pdf.y, { size: 14, bold: true, color })
}

async function drawTable(pdf: ReportPdf, table: SectionTable) {
  // `head` has to be taken before `widths`, whose default is computed from it. Without `texts`
  // just the first column is text.
  const { color, shade, size, spacing, head, rows, texts = [0], widths = head.map(() => 1) } = table
  // Stretches the relative widths to fill the room exactly. The products table adds up to 185, so
  // its first column of 50 gets 50/185 of the room, about 27 percent.
  const scale = ROOM / widths.reduce((sum, width) => sum + width, 0)
  // The spacing is shared between top and bottom, so 6 gives a padding of 3 on each side. Shading
  // starts with the first body row and skips every second one.
  await pdf.table({
    size,
    padding: spacing / 2,
    grid: 0.1,
    columns: widths.map((width, index) => ({ width: width * scale, numeric: !texts.includes(index) })),
    head: { cells: head, fill: color, size: size + 1 },
    rows: rows.map((row, index) => ({ cells: row.map(String), fill: index % 2 === 0 ? shade : undefined })),
  })
  // Leaves the gap before the next section here, so that callers need not add one after a table.
  pdf.y += 15
}

/**
 * The usual form of a section. Marketing calls the two steps itself, because it puts a box between
 * heading and table.
 */
async function drawSection(pdf: ReportPdf, heading: string, table: SectionTable) {
  await drawHeading(pdf, heading, table.color)
  pdf.y += 12
  await drawTable(pdf, table)
}

async function drawSummary(pdf: ReportPdf, { report: { salesOverview: sales }, formatPrice }: DailyReport) {
  // The direction is told by the word, so the sign is dropped: a growth of -12.5 is shown as 12.5
  // with "decrease". Zero reads as an increase.
  const change = `${percentText(Math.abs(sales.revenueGrowth))} ${sales.revenueGrowth >= 0 ? 'increase' : 'decrease'}`
  await drawHeading(pdf, 'EXECUTIVE SUMMARY', BLUE)
  pdf.y += 10
  await pdf.paragraph(
    `During this period, your store generated ${formatPrice(sales.totalRevenue)} in revenue from ` +
      `${sales.totalTransactions} transactions, representing a ${change} compared to the previous period ` +
      `(${formatPrice(sales.previousPeriodRevenue)}). The average transaction value was ` +
      `${formatPrice(sales.averageOrderValue)} with ${sales.totalItems} items sold.`,
    { size: 10, leading: 5 },
  )
  pdf.y += 15
}

/**
 * The tables are drawn for both types of report, apart from the one by channel, which needs a
 * report that covers both channels.
 */
async function drawSales(pdf: ReportPdf, { report, channel, formatPrice }: DailyReport) {
  const sales = report.salesOverview
  await drawSection(pdf, 'SALES OVERVIEW', {
    color: INK.green,
    shade: SLATE_SHADE,
    size: 10,
    spacing: 6,
    head: ['Metric', 'Value'],
    rows: [
      ['Total Revenue', formatPrice(sales.totalRevenue)],
      ['Total Transactions', sales.totalTransactions],
      ['Average Order Value', formatPrice(sales.averageOrderValue)],
      ['Total Items Sold', sales.totalItems],
      ['Revenue Growth', `${percentText(sales.revenueGrowth)} vs Previous Period`],
    ],
  })
  if (channel === 'both')
    await drawSection(pdf, 'SALES BY CHANNEL', {
      color: ink(37, 99, 235),
      shade: SLATE_SHADE,
      size: 10,
      spacing: 6,
      head: ['Channel', 'Revenue', 'Transactions', 'Share'],
      rows: (['pos', 'online'] as const).map((key) => {
        // The share is taken of the total revenue, so 300 out of 1,200 is a quarter.
        const { revenue, transactions } = sales.channelBreakdown[key]
        return [
          CHANNELS[key],
          formatPrice(revenue),
          transactions,
          shareText(percentOf(revenue, sales.totalRevenue)),
        ]
      }),
    })
  // A SKU may consist of digits alone but is still listed among the text columns, as it is a label
  // and not a figure.
  await drawSection(pdf, PRODUCTS_HEADING, {
    color: BLUE,
    shade: ink(239, 246, 255),
    size: 8,
    spacing: 4,
    head: ['Product', 'Category', 'SKU', 'Qty', 'Revenue', 'Margin', 'Stock'],
    widths: [50, 30, 25, 15, 30, 20, 15],
    texts: [0, 1, 2],
    rows: report.topProducts
      .slice(0, TOP_COUNT)
      .map((row) => [
        row.name,
        row.category,
        row.sku,
        row.totalQuantity,
        formatPrice(row.totalRevenue),
        percentText(row.margin),
        row.stockLevel,
      ]),
  })
  await drawSection(pdf, 'PAYMENT METHOD BREAKDOWN', {
    color: ink(249, 115, 22),
    shade: ink(255, 251, 235),
    size: 9,
    spacing: 5,
    head: ['Payment Method', 'Transactions', 'Revenue', 'Percentage'],
    rows: report.paymentMethods.map((row) => [
      methodName(row.method),
      row.count,
      formatPrice(row.revenue),
      percentText(row.percentage),
    ]),
  })
}

async function drawCustomersAndStock(pdf: ReportPdf, { report, formatPrice }: DailyReport) {
  const { topCustomers, inventorySnapshot: stock } = report
  // Without customers the heading is left out along with the table, as in the CSV. The columns
  // differ from the CSV, though: here the transactions come before the amount spent.
  if (topCustomers.length > 0)
    await drawSection(pdf, 'TOP CUSTOMERS', {
      color: ink(168, 85, 247),
      shade: PURPLE_SHADE,
      size: 9,
      spacing: 5,
      head: ['Customer Name', 'Email', 'Transactions', 'Total Spent'],
      widths: [45, 65, 28, 32],
      texts: [0, 1],
      rows: topCustomers
        .slice(0, TOP_COUNT)
        .map((row) => [row.name, row.email, row.transactionCount, formatPrice(row.totalSpent)]),
    })
  await drawSection(pdf, 'INVENTORY SNAPSHOT', {
    color: ink(16, 185, 129),
    shade: ink(240, 253, 250),
    size: 10,
    spacing: 6,
    head: ['Metric', 'Value'],
    rows: [
      ['Total Products', stock.totalProducts],
      ['Low Stock Items', stock.lowStockItems],
      ['Out of Stock Items', stock.outOfStockItems],
      ['Inventory Value at Selling Prices', formatPrice(stock.totalValue)],
    ],
  })
}

async function drawMarketing(pdf: ReportPdf, { report, formatPrice }: DailyReport) {
  const { overall, promotions, campaigns, giftCards } = report.marketingPerformance
  const color = ink(147, 51, 234)
  // Reserves twice the default, since the box follows the heading and the table should begin on
  // the same page.
  await drawHeading(pdf, MARKETING_HEADING, color, 80)
  pdf.y += 6
  // The box is drawn before its text, which would otherwise be covered by the fill. It is 25 high,
  // and the three lines stand 6, 12 and 18 below its top.
  pdf.box(MARGIN, pdf.y, ROOM, 25, { fill: ink(243, 232, 255) })
  for (const line of [
    `Marketing Transactions: ${overall.marketingTransactions}`,
    `Total Marketing Discounts: ${formatPrice(overall.totalMarketingDiscount)}`,
    `Avg Discount per Transaction: ${formatPrice(overall.avgDiscountPerTransaction)}`,
  ]) {
    pdf.y += 6
    await pdf.text(line, MARGIN + 5, pdf.y, { size: 10 })
  }
  // Counted from the last line of text, not from the edge of the box: 18 + 15 is 33 below the top,
  // which leaves 8 between the box and the table.
  pdf.y += 15
  // Takes any record shaped like UNCOUNTED_OFFERS, so the gift cards must first be brought into
  // that shape. The order follows the head of the table below.
  const row = (name: string, offer: typeof UNCOUNTED_OFFERS) => [
    name,
    offer.totalActive,
    offer.transactionCount,
    formatPrice(offer.totalDiscount),
    formatPrice(offer.totalRevenue),
    percentText(offer.discountPercentage),
    offer.topPerformer,
  ]
  // Column 6 is text because it holds a top performer or a note. For gift cards the spread
  // supplies the discount figures, and the fields after it fill in what they lack: cards issued as
  // active, their use as transactions, no revenue, and the redemption rate as the note.
  await drawTable(pdf, {
    color,
    shade: PURPLE_SHADE,
    size: 8,
    spacing: 3,
    head: ['Type', 'Active', 'Txns', 'Discounts', 'Revenue', '%', 'Top/Note'],
    widths: [30, 20, 20, 30, 30, 20, 35],
    texts: [0, 6],
    rows: [
      row('Promotions', promotions),
      row('Campaigns', campaigns),
      row('Automation', UNCOUNTED_OFFERS),
      row('Gift Cards', {
        ...giftCards,
        totalActive: giftCards.totalIssued,
        transactionCount: giftCards.usageInTransactions,
        totalRevenue: 0,
        topPerformer: `${percentText(giftCards.redemptionRate)} redeemed`,
      }),
    ],
  })
}

/**
 * ReportPdf.start comes first because it creates the document that the drawing functions write to.
 * The extra 20 separates what start has drawn from the first section, which is the summary in a
 * comprehensive report and the sales otherwise.
 */
export async function buildDailyReportPdf(daily: DailyReport, logoUrl?: string | null): Promise<File> {
  const isComprehensive = daily.type === 'comprehensive'
  const context = { ...daily, note: `Channel: ${CHANNELS[daily.channel]}` }
  const pdf = await ReportPdf.start(context, titleOf(daily), periodOf(daily), { logoUrl })
  pdf.y += 20
  if (isComprehensive) await drawSummary(pdf, daily)
  await drawSales(pdf, daily)
  if (isComprehensive) {
    await drawCustomersAndStock(pdf, daily)
    await drawMarketing(pdf, daily)
  }
  return pdf.toFile(`daily-report-${daily.type}`)
}
