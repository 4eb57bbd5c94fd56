/*
 * Draws the dashboard's charts by turning parts of the loaded report data into rows for the shared
 * Chart. A LoadState comes in from the page and goes through ChartCard, which calls a chart's
 * rowsOf only once there is data and passes loading and failure on. The orders and revenue charts
 * by day also go through a wrapper that holds the bar/line toggle. Charts by status, product,
 * category or stock put a colour and a `to` address into their rows, and the address is null when
 * there is no page the user may open.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartColumn, ChartLine } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatDayOfMonth, formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { capitalizeWords } from '@/foundation/text/words'
import type {
  DashboardCatalog,
  DashboardProducts,
  DashboardSales,
  DashboardWholesale,
} from '@/services/reports/dashboard-service'
import { categoriesQuery } from '@/services/taxonomy/category-service'
import { useChartLinks } from '@/shared/lists/use-chart-links'
import { shortName } from '@/shared/reports/short-name'
import { buttonStyles } from '@/ui/button'
import { Chart } from '@/ui/chart'
import type { ChartProps, ChartRow } from '@/ui/chart-types'
import { IconButton } from '@/ui/icon-button'
import type { LoadState } from './load-state'

const BLUE = '#3B82F6'
const GREEN = '#10B981'
const AMBER = '#F59E0B'
const RED = '#EF4444'
const GREY = '#9CA3AF'

/**
 * Handed out by row position and reused from the start: with eight colours, the ninth row (index
 * 8) is blue again.
 */
const DASHBOARD_CHART_COLORS = [BLUE, GREEN, AMBER, RED, '#8B5CF6', '#06B6D4', '#EC4899', '#84CC16']

/**
 * Keyed by the raw status from the report, so look it up before the status is capitalised for
 * display. A status with no entry here, such as `completed`, is drawn in grey.
 */
const ORDER_STATUS_CHART_COLORS: Record<string, string> = {
  paid: GREEN,
  pending: AMBER,
  processing: BLUE,
  cancelled: RED,
  refunded: '#8B5CF6',
  failed: RED,
  shipped: '#06B6D4',
  delivered: '#84CC16',
}

/**
 * Shared by the charts whose category is a date; a chart of amounts adds its own `value` formatter
 * beside these.
 */
const DAY_LABELS = {
  category: formatDayOfMonth,
  // The wrapper hands on the date alone, so further arguments from a caller can't land in
  // formatStoreDate's own parameters.
  heading: (date: string) => formatStoreDate(date),
}

/**
 * The colour comes after the spread and replaces one the row already had. The remainder keeps the
 * index inside the palette, so GREY only settles the type of the lookup.
 */
const inPalette = (rows: ChartRow[]) =>
  rows.map((row, index) => ({
    ...row,
    colour: DASHBOARD_CHART_COLORS[index % DASHBOARD_CHART_COLORS.length] ?? GREY,
  }))

function useMoney() {
  const { formatPrice } = useCurrency()
  return {
    format: (amount: number) => formatPrice(amount),
    // A tick of 500 needs no decimals, but 2.5 keeps two: rounded to a whole number, it could read
    // the same as its neighbour.
    amountTick: (amount: number) => formatPrice(amount, { decimals: Number.isInteger(amount) ? 0 : 2 }),
  }
}

interface CardProps<Data> {
  load: LoadState<Data>
  className?: string
}

/**
 * Data ties `load` to `rowsOf`, so a chart can only read fields of the report it was given. The
 * props set here follow the spread and win over those of the chart. A bar takes the place of the
 * given kind only for one row with several series: one day of new and returning customers becomes
 * bars, while one day of orders, a single series, keeps its kind.
 */
function ChartCard<Data>({
  load: { data, failure },
  rowsOf,
  ...chart
}: CardProps<Data> & Omit<ChartProps, 'rows'> & { rowsOf: (data: Data) => readonly ChartRow[] }) {
  // Stays empty while loading and after a failure, so the rowsOf callbacks need no check for
  // missing data.
  const rows = data ? rowsOf(data) : []
  // Two series of a single day compare better as bars than as two points.
  const kind = rows.length === 1 && chart.series.length > 1 ? 'bar' : chart.kind
  return <Chart {...chart} kind={kind} rows={rows} loading={!data} failure={failure} empty="No data yet" />
}

/** At the right of a chart's title: the page that lists what it counts, for those who may open it. */
function ListLink({ to, children }: { to: string; children: string }) {
  // `to` is passed whole, and may carry a query string, as `/inventory?stock=low` does.
  const { mayOpen } = usePermissions()
  if (!mayOpen(to)) return null
  return (
    <Link to={to} className={buttonStyles({ variant: 'ghost', size: 'sm' })}>
      {children}
    </Link>
  )
}

/**
 * Callers choose the series and wording; the date category, the rows and the toggle are fixed
 * here. `look` and `labels` are merged over the defaults, so a caller can add `wholeNumbers`
 * without losing the dots.
 */
function ByDayChart({
  initialKind,
  look,
  labels,
  ...chart
}: CardProps<DashboardSales> &
  Pick<ChartProps, 'title' | 'description' | 'emptyHint' | 'series' | 'format' | 'look' | 'labels'> & {
    initialKind: 'bar' | 'line'
  }) {
  // The prop only sets the first value. After that the user's choice holds across new data, until
  // the chart unmounts.
  const [kind, setKind] = useState(initialKind)
  // The state says `line`, but the chart is drawn as an area. The button shows the kind a click
  // leads to, not the present one.
  return (
    <ChartCard
      {...chart}
      kind={kind === 'bar' ? 'bar' : 'area'}
      height={300}
      category="date"
      rowsOf={({ days }) => days}
      smooth
      look={{ dots: true, ...look }}
      labels={{ ...DAY_LABELS, ...labels }}
      actions={
        <IconButton
          size="sm"
          label="Toggle bar/line"
          icon={kind === 'bar' ? <ChartLine /> : <ChartColumn />}
          onClick={() => setKind(kind === 'bar' ? 'line' : 'bar')}
        />
      }
    />
  )
}

export function OrdersByDayChart(props: CardProps<DashboardSales>) {
  return (
    <ByDayChart
      {...props}
      title="Sales Overview"
      description="Orders per day"
      emptyHint="Sales at the till and paid online orders appear here."
      initialKind="bar"
      series={[{ key: 'count', label: 'Orders' }]}
      look={{ wholeNumbers: true }}
    />
  )
}

export function RevenueByDayChart(props: CardProps<DashboardSales>) {
  // `format` writes amounts in full, while the value labels get the shorter form for whole
  // amounts.
  const { format, amountTick } = useMoney()
  return (
    <ByDayChart
      {...props}
      title="Revenue Trends"
      description="Revenue per day"
      emptyHint="Make a sale, or choose a longer range."
      initialKind="line"
      series={[{ key: 'revenue', label: 'Revenue', colour: GREEN }]}
      format={format}
      labels={{ value: amountTick }}
    />
  )
}

export function OrdersByStatusChart({
  days,
  ...props
}: CardProps<DashboardSales> & { days: { fromDate: string; toDate: string } }) {
  const { mayOpen } = usePermissions()
  // Takes the raw status, as the filter in the address needs it, not the capitalised label.
  // `shipped` gives `/orders?orderStatus=shipped&paymentStatus=paid` followed by the two dates, so
  // that the list covers the same days as the chart.
  const listOf = (orderStatus: string) => {
    // In-store sales have no other status.
    if (orderStatus === 'completed') return mayOpen('/sales/history') ? '/sales/history' : null
    const filters = new URLSearchParams({ orderStatus, paymentStatus: 'paid', ...days })
    return mayOpen('/orders') ? `/orders?${filters}` : null
  }
  // useChartLinks is a hook, though it is called among the props: it has to stay where every
  // render reaches it.
  return (
    <ChartCard
      {...props}
      links={useChartLinks()}
      title="Orders by Status"
      actions={<ListLink to="/orders">Orders</ListLink>}
      description="Distribution of orders in range"
      emptyHint="Paid orders appear here as they move along."
      kind="donut"
      height={200}
      category="status"
      colourKey="colour"
      series={[{ key: 'count', label: 'Orders' }]}
      look={{ total: true }}
      rowsOf={({ statuses }) =>
        statuses.map(({ status, count }) => ({
          status: capitalizeWords(status),
          count,
          colour: ORDER_STATUS_CHART_COLORS[status] ?? GREY,
          to: listOf(status),
        }))
      }
    />
  )
}

export function TopProductsByRevenueChart(props: CardProps<DashboardProducts>) {
  const { mayOpen } = usePermissions()
  // URLSearchParams escapes the name: `Tea & Milk` becomes `search=Tea+%26+Milk`, where a bare `&`
  // would end the search term early.
  const listOf = (name: string) =>
    mayOpen('/inventory') ? `/inventory?${new URLSearchParams({ search: name })}` : null
  const { format, amountTick } = useMoney()
  return (
    <ChartCard
      {...props}
      links={useChartLinks()}
      title="Top Products by Revenue"
      description="Paid orders in range"
      emptyHint="Your best sellers appear here."
      kind="horizontal-bar"
      category="name"
      colourKey="colour"
      series={[{ key: 'revenue', label: 'Revenue' }]}
      rowsOf={({ topByRevenue }) => inPalette(topByRevenue.map((one) => ({ ...one, to: listOf(one.name) })))}
      format={format}
      labels={{ value: amountTick, category: shortName }}
    />
  )
}

export function NewVsReturningCustomersChart(props: CardProps<DashboardSales>) {
  return (
    <ChartCard
      {...props}
      title="New vs Returning Customers"
      description="By order day, within range"
      emptyHint="Add a customer to a sale to see who comes back."
      kind="area"
      height={272}
      category="date"
      series={[
        { key: 'new', label: 'New', colour: BLUE },
        { key: 'returning', label: 'Returning', colour: GREEN },
      ]}
      rowsOf={({ customers }) => customers}
      smooth
      labels={DAY_LABELS}
      look={{ wholeNumbers: true, legendOnTop: true }}
    />
  )
}

export function RevenueByCategoryChart(props: CardProps<DashboardProducts>) {
  const { mayOpen } = usePermissions()
  const { data: categories = [] } = useQuery(categoriesQuery(useStoreId()))
  // The report's rows are matched by name, but the inventory filter wants an id. Until the
  // category list has arrived, or when no category bears the name, the row has no link.
  const listOf = (name: string) => {
    const category = categories.find((one) => one.name === name)
    return category && mayOpen('/inventory') ? `/inventory?category=${category.id}` : null
  }
  const { format, amountTick } = useMoney()
  // Inside rowsOf, `categories` means the report's rows and hides the category list of the same
  // name, which listOf still reads.
  return (
    <ChartCard
      {...props}
      links={useChartLinks()}
      title="Revenue by Category"
      description="Paid orders in range"
      emptyHint="Revenue appears once paid orders have categorised products."
      height={300}
      category="name"
      colourKey="colour"
      series={[{ key: 'revenue', label: 'Revenue' }]}
      rowsOf={({ categories }) => inPalette(categories.map((one) => ({ ...one, to: listOf(one.name) })))}
      format={format}
      labels={{ value: amountTick, category: shortName }}
      look={{ slantedNames: true }}
    />
  )
}

export function InventoryHealthChart(props: CardProps<DashboardCatalog>) {
  const { mayOpen } = usePermissions()
  const listOf = (stock: string) => (mayOpen('/inventory') ? `/inventory?stock=${stock}` : null)
  // Counts of 0 are dropped: 12 in stock, 0 low and 3 out give two slices. When all three are 0 no
  // row is left, and the chart counts as empty.
  return (
    <ChartCard
      {...props}
      links={useChartLinks()}
      title="Inventory Health"
      actions={<ListLink to="/inventory?stock=low">Low stock</ListLink>}
      description="Stock status across catalog"
      emptyHint="Add products to follow their stock."
      kind="donut"
      height={220}
      category="status"
      colourKey="colour"
      series={[{ key: 'count', label: 'Products' }]}
      look={{ total: true }}
      rowsOf={({ inStock, lowStock, outOfStock }) =>
        [
          { status: 'In stock', count: inStock, colour: GREEN, to: listOf('in') },
          { status: 'Low stock', count: lowStock, colour: AMBER, to: listOf('low') },
          { status: 'Out of stock', count: outOfStock, colour: RED, to: listOf('out') },
        ].filter(({ count }) => count > 0)
      }
    />
  )
}

export function RevenueVsExpensesChart(props: CardProps<DashboardSales>) {
  const { format, amountTick } = useMoney()
  return (
    <ChartCard
      {...props}
      title="Revenue vs Expenses"
      description="Daily, within range"
      emptyHint="Sales and recorded expenses are compared here."
      kind="line"
      category="date"
      series={[
        { key: 'revenue', label: 'Revenue', colour: GREEN },
        { key: 'expenses', label: 'Expenses', colour: RED },
      ]}
      rowsOf={({ finance }) => finance}
      format={format}
      smooth
      labels={{ value: amountTick, ...DAY_LABELS }}
      look={{ legendOnTop: true }}
    />
  )
}

export function WholesaleByDayChart(props: CardProps<DashboardWholesale>) {
  const { format, amountTick } = useMoney()
  return (
    <ChartCard
      {...props}
      title="Wholesale Overview"
      description="Value of purchase orders per day"
      emptyHint="Purchase orders of your buyers appear here."
      kind="bar"
      height={220}
      category="date"
      rowsOf={({ days }) => days}
      series={[{ key: 'value', label: 'Ordered', colour: BLUE }]}
      format={format}
      labels={{ ...DAY_LABELS, value: amountTick }}
    />
  )
}
