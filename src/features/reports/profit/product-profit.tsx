/*
 * Shows which products make or lose money: a monthly trend and a bar chart, then paged lists of
 * the best, the low-margin and all listed products. The lists share a few small cell builders, so
 * a product, its profit and its margin look alike in each of them. Every block reads its own array
 * of the analysis, in the order given. Colours follow fixed margin and profit limits, except in
 * the low-margin list, which forces the danger colour.
 */
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import type { ProductProfitRow, ProfitAnalysis } from '@/services/reports/profit-service'
import { useChartLinks } from '@/shared/lists/use-chart-links'
import { PaginatedList } from '@/shared/reports/paginated-list'
import { shortName } from '@/shared/reports/short-name'
import { Badge, type Tone } from '@/ui/badge'
import { Chart } from '@/ui/chart'
import { percentText } from '../figure-texts'

/** With the year, since thirteen months hold one name twice. */
const monthFormat = new Intl.DateTimeFormat(undefined, { month: 'short', year: 'numeric', timeZone: 'UTC' })

/**
 * Long names are cut to the column, so the `title` holds the full one for hovering.
 */
const productCell = ({ product_name, variant_name, sku }: ProductProfitRow) => (
  <>
    <p title={product_name} className="truncate">
      {product_name}
    </p>
    <p className="truncate text-ink-faint text-xs">{`${variant_name} • ${sku}`}</p>
  </>
)

/**
 * Margins are percentages, not fractions, and both limits are exclusive: 30.1 is a success, 30 a
 * warning, 15 already a danger.
 */
const toneOf = (margin: number): Tone => (margin > 30 ? 'success' : margin > 15 ? 'warning' : 'danger')

/**
 * The default tone is worked out from the row's own margin. Pass a tone only where the list itself
 * is the verdict.
 */
const marginBadge = ({ profit_margin }: ProductProfitRow, tone = toneOf(profit_margin)) => (
  <Badge tone={tone}>{percentText(profit_margin)}</Badge>
)

export function ProductProfit({ analysis }: { analysis: ProfitAnalysis }) {
  const { formatPrice } = useCurrency()
  const links = useChartLinks()
  const { mayOpen } = usePermissions()
  // The target of a bar in the product chart: the stock list searched for that SKU. Without the
  // right to open it the answer is null, so no address is built for a page the user can't enter.
  // `URLSearchParams` escapes the SKU, as in `A&B 1`, which becomes `search=A%26B+1`; unescaped,
  // the `&` would cut the search short.
  const listOf = (sku: string) =>
    mayOpen('/inventory') ? `/inventory?${new URLSearchParams({ search: sku })}` : null
  const { monthly, topPerforming, lowMargin, complete } = analysis
  // A profit of exactly zero counts as not good. The low-margin list passes false, so even a small
  // gain is shown in the danger colour there.
  const profitCell = ({ total_profit }: ProductProfitRow, isGood = total_profit > 0) => (
    <span className={isGood ? 'text-success-ink' : 'text-danger-ink'}>{formatPrice(total_profit)}</span>
  )
  // Months are formatted in UTC because a date-only string is read as midnight UTC; in a zone west
  // of it, the first of March would otherwise be labelled February. The bar chart is keyed by SKU
  // and takes its visible names from `shortName`. Its eight bars match the first page of the list
  // below. The complete list mentions a limit only when more products were analysed than it holds,
  // such as 50 of 1,240.
  return (
    <>
      <div className="grid items-start gap-3 empty:hidden lg:grid-cols-2">
        {monthly.length > 0 && (
          <Chart
            title="Monthly Profit Trends"
            description="Revenue, COGS, and profit over time"
            kind="line"
            height={272}
            category="month"
            rows={monthly.map((row) => ({ ...row, month: monthFormat.format(new Date(row.first_day)) }))}
            series={[
              { key: 'revenue', label: 'Revenue', colour: '#8884d8' },
              { key: 'cogs', label: 'COGS', colour: '#82ca9d' },
              { key: 'profit', label: 'Profit', colour: '#ffc658' },
            ]}
            format={formatPrice}
            smooth
            look={{ dashedGrid: true }}
          />
        )}
        {topPerforming.length > 0 && (
          <Chart
            title="Top Performing Products"
            description="Products with highest profit contribution"
            height={300}
            category="sku"
            labels={{ category: shortName }}
            rows={topPerforming.slice(0, 8).map((one) => ({ ...one, to: listOf(one.sku) }))}
            links={links}
            series={[{ key: 'total_profit', label: 'Profit', colour: '#8884d8' }]}
            format={formatPrice}
            look={{ dashedGrid: true, slantedNames: true }}
          />
        )}
      </div>
      <div className="grid items-start gap-3 lg:grid-cols-2">
        <PaginatedList
          title="Top Performing Products"
          items={topPerforming}
          pageSize={8}
          columns={['Product', 'Profit', 'Margin', 'Units']}
          renderItem={(row) => [productCell(row), profitCell(row), marginBadge(row), row.units_sold]}
        />
        <PaginatedList
          title="Low Margin Products"
          items={lowMargin}
          pageSize={8}
          columns={['Product', 'Margin', 'Profit', 'Units']}
          renderItem={(row) => [
            productCell(row),
            marginBadge(row, 'danger'),
            profitCell(row, false),
            row.units_sold,
          ]}
        />
      </div>
      {complete.length > 0 && (
        <PaginatedList
          title="Complete Profit Analysis"
          description={
            analysis.summary.products_analyzed > complete.length &&
            `The ${complete.length} most profitable of ${analysis.summary.products_analyzed.toLocaleString()}`
          }
          items={complete}
          columns={['Product', 'Revenue', 'COGS', 'Profit', 'Margin', 'Units Sold', 'Avg Price', 'Avg Cost']}
          renderItem={(row) => [
            productCell(row),
            formatPrice(row.total_revenue),
            formatPrice(row.total_cogs),
            profitCell(row),
            marginBadge(row),
            row.units_sold,
            formatPrice(row.average_selling_price),
            formatPrice(row.average_cost_price),
          ]}
        />
      )}
    </>
  )
}
