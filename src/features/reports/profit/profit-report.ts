/*
 * Turns one loaded profit analysis into a downloadable report, either as CSV text or as a PDF
 * file. Both builders take the same heading lines and the same helpers for the period, item names,
 * profit per unit and most returned product, so the two formats agree on these. They differ in the
 * figures: the CSV writes raw numbers that a spreadsheet can calculate with, while the PDF writes
 * formatted money and percentages. Nothing is fetched here, and the caller supplies the time zone
 * and price format through the report context.
 */
import { formatStoreDate } from '@/foundation/locale/dates'
import { itemNameOf } from '@/services/online-orders/item-name'
import type { ProductProfitRow, ProfitAnalysis, ProfitDateRange } from '@/services/reports/profit-service'
import { quotedLine as quoted, type ReportContext } from '@/shared/reports/report-files'
import { headingLines, toSectionedCsv } from '../export/sectioned-csv'
import { percentText } from '../figure-texts'

/**
 * Either end of the range may be missing. Two dates give "start - end", a start alone gives "From
 * ...", an end alone gives "Until ...", and neither gives "All Time".
 */
function periodOf({ startDate, endDate }: ProfitDateRange): string {
  if (startDate && endDate) return `${formatStoreDate(startDate)} - ${formatStoreDate(endDate)}`
  if (startDate) return `From ${formatStoreDate(startDate)}`
  return endDate ? `Until ${formatStoreDate(endDate)}` : 'All Time'
}

/**
 * Exported because the summary on screen opens with the same sentence. Its commas are the reason
 * the CSV builder quotes it.
 */
export const BASIS =
  "What sales and online orders earned: without tax, after discounts and returns, at today's cost prices."

/** Names the dates that the figures were loaded for, not those in the fields. */
const headingOf = ({ range }: ProfitAnalysis, timeZone: string) =>
  [...headingLines('Profit Analysis Report', periodOf(range), timeZone), BASIS] as const

/**
 * With no units sold the result is 0, since the division would give NaN or Infinity. A profit of
 * 150 on 40 units gives 3.75.
 */
const profitPerUnit = ({ summary }: ProfitAnalysis) =>
  summary.total_units_sold ? summary.total_profit / summary.total_units_sold : 0

/**
 * Takes the first entry without comparing quantities, so it relies on the list arriving with the
 * most returned product first. An empty list gives "N/A".
 */
const mostReturned = ({ returns }: ProfitAnalysis) => returns.top_returned_products[0]?.product_name ?? 'N/A'

/**
 * An empty product name is replaced as well as a missing one, because the fallback uses || and not
 * ??.
 */
const nameOf = ({ product_name, variant_name }: ProductProfitRow) =>
  itemNameOf(product_name || 'Unknown Product', variant_name)

/**
 * Each inner array becomes one section: the heading lines first, then the tables in reading order.
 * Unlike the PDF, it lists every low margin product it is given.
 */
export function buildProfitAnalysisCsv(analysis: ProfitAnalysis, { timeZone }: ReportContext): string {
  const { summary, topPerforming, lowMargin, returns } = analysis
  // Relies on headingLines giving exactly three lines, with BASIS as the fourth. Another line
  // there would shift these names.
  const [title, period, generated, basis] = headingOf(analysis, timeZone)
  const perUnit = profitPerUnit(analysis)
  // Returns a list holding one section or none, so spreading it drops a table without rows,
  // heading included. Only the two product tables can vanish, as the other two have fixed rows.
  // Cells are joined with bare commas, so text that may contain a comma, such as a product name,
  // must be quoted by the caller.
  const table = (heading: string, columns: string, rows: (string | number)[][]) =>
    rows.length > 0 ? [[heading, columns, ...rows.map((row) => row.join())]] : []
  return toSectionedCsv([
    [title, period, generated, quoted(basis)],
    ...table('Performance Summary', 'Metric,Value', [
      ['Total Revenue', summary.total_revenue],
      ['Total Cost', summary.total_cogs],
      ['Gross Profit', summary.total_profit],
      ['Profit Margin', `${summary.overall_profit_margin}%`],
      ['Units Sold', summary.total_units_sold],
      ['Average Profit per Unit', perUnit ? perUnit.toFixed(2) : 0],
    ]),
    ...table(
      'Top Performing Products',
      'Product Name,Revenue,Cost,Profit,Profit Margin %,Units Sold',
      topPerforming.map((row) => [
        quoted(nameOf(row)),
        row.total_revenue,
        row.total_cogs,
        row.total_profit,
        row.profit_margin,
        row.units_sold,
      ]),
    ),
    ...table(
      'Low Margin Products',
      'Product Name,Selling Price,Cost Price,Profit Margin %',
      lowMargin.map((row) => [
        quoted(nameOf(row)),
        row.average_selling_price,
        row.average_cost_price,
        row.profit_margin,
      ]),
    ),
    ...table('Return Analysis', 'Metric,Value', [
      ['Total Returns', returns.total_returns],
      ['Return Value', returns.total_refund_amount],
      ['Return Rate', `${returns.return_rate_percentage}%`],
      ['Most Returned Product', quoted(mostReturned(analysis))],
    ]),
  ])
}

/**
 * Column numbers in "numeric" count from 0, so they start at 1 to leave out the product name. Only
 * the first ten low margin products are printed. The most returned product needs no quoting here,
 * because cells are passed as separate values.
 */
export async function buildProfitAnalysisPdf(
  analysis: ProfitAnalysis,
  { timeZone, formatPrice: money }: ReportContext,
): Promise<File> {
  const { summary, topPerforming, lowMargin, returns } = analysis
  // Loaded on demand, so the PDF code is fetched only when somebody asks for a PDF.
  const { buildSectionedPdf } = await import('../export/sectioned-pdf')
  return buildSectionedPdf('profit-analysis', headingOf(analysis, timeZone), [
    {
      heading: 'Performance Summary',
      size: 10,
      columns: ['Metric', 'Value'],
      rows: [
        ['Total Revenue', money(summary.total_revenue)],
        ['Total Cost', money(summary.total_cogs)],
        ['Gross Profit', money(summary.total_profit)],
        ['Profit Margin', percentText(summary.overall_profit_margin)],
        ['Units Sold', summary.total_units_sold],
        ['Average Profit per Unit', money(profitPerUnit(analysis))],
      ],
    },
    {
      heading: 'Top Performing Products',
      breakLine: 230,
      size: 8,
      columns: ['Product', 'Revenue', 'Cost', 'Profit', 'Margin %', 'Units'],
      widths: [50, 25, 25, 25, 20, 15],
      numeric: [1, 2, 3, 4, 5],
      rows: topPerforming.map((row) => [
        nameOf(row),
        money(row.total_revenue),
        money(row.total_cogs),
        money(row.total_profit),
        percentText(row.profit_margin),
        row.units_sold,
      ]),
    },
    {
      heading: 'Low Margin Products',
      breakLine: 180,
      size: 9,
      headerFill: [220, 38, 127],
      columns: ['Product', 'Selling Price', 'Cost Price', 'Margin %'],
      numeric: [1, 2, 3],
      rows: lowMargin
        .slice(0, 10)
        .map((row) => [
          nameOf(row),
          money(row.average_selling_price),
          money(row.average_cost_price),
          percentText(row.profit_margin),
        ]),
    },
    {
      heading: 'Return Analysis',
      breakLine: 220,
      size: 10,
      headerFill: [239, 68, 68],
      columns: ['Return Metric', 'Value'],
      rows: [
        ['Total Returns', returns.total_returns],
        ['Return Value', money(returns.total_refund_amount)],
        ['Return Rate', percentText(returns.return_rate_percentage)],
        ['Most Returned Product', mostReturned(analysis)],
      ],
    },
  ])
}
