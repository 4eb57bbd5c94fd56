/*
 * Shows a loaded report as four headline figures, a list of products, a list of payment methods
 * and, when stock runs low, a warning. Everything but the currency format comes from the `report`
 * prop, and the component keeps no state of its own, so passing another report replaces all that
 * is shown. Amounts go through `formatPrice` and percentages through `percentText`, which keeps
 * the figures and both lists in one notation.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import type { ComprehensiveReport } from '@/services/reports/reports-service'
import { Notice } from '@/ui/notice'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { methodName, PRODUCT_FIGURES, percentText } from '../figure-texts'
import { TOP_COUNT } from './daily-report'

/**
 * The caller lays out its children in a flex column with a gap, and the summary returns a
 * fragment, so this heading is an item of that column. The negative bottom margin takes back part
 * of the gap to hold the heading close to its list.
 */
function ListHeading({ title, description }: { title: string; description: string }) {
  return (
    <div className="-mb-1 mt-2 text-sm">
      <h3 className="font-semibold">{title}</h3>
      <p className="text-ink-soft">{description}</p>
    </div>
  )
}

/**
 * The products are cut to `TOP_COUNT` here, since the report may hold more; a shorter or empty
 * list passes through `slice` unchanged. Payment methods are shown in full.
 */
export function DailyReportSummary({ report }: { report: ComprehensiveReport }) {
  const { formatPrice } = useCurrency()
  const { salesOverview: sales, inventorySnapshot } = report
  // Zero counts as growth: 0 gives the success tone and "↑", while -20 gives the danger tone and
  // "↓". The arrow carries the sign, so the detail formats the absolute value; otherwise a fall
  // would show a minus as well.
  const isUp = sales.revenueGrowth >= 0
  return (
    <>
      <StatGrid>
        <StatCard
          label="Total Revenue"
          value={formatPrice(sales.totalRevenue)}
          tone={isUp ? 'success' : 'danger'}
          detail={`${isUp ? '↑' : '↓'} ${percentText(Math.abs(sales.revenueGrowth))}`}
        />
        <StatCard
          label="Transactions"
          value={sales.totalTransactions.toLocaleString()}
          detail="Total count"
        />
        <StatCard
          label="Avg Order Value"
          value={formatPrice(sales.averageOrderValue)}
          detail="Per transaction"
        />
        <StatCard label="Items Sold" value={sales.totalItems.toLocaleString()} detail="Total units" />
      </StatGrid>
      <ListHeading
        title="Top Selling Products"
        description={`Best performing products during this period, by what they earned ${PRODUCT_FIGURES}. Total revenue is before returns, with tax.`}
      />
      <ResponsiveDataList
        label="Top Selling Products"
        items={report.topProducts.slice(0, TOP_COUNT)}
        rowKey={(row) => row.id}
        primary={(row) => row.name}
        secondary={(row) => row.sku}
        trailing={(row) => formatPrice(row.totalRevenue)}
        columns={[
          {
            key: 'name',
            header: 'Product Name',
            mobile: 'hidden',
            className: 'font-medium text-ink',
            // Columns hidden on mobile are the ones whose values `primary`, `secondary` and
            // `trailing` already give: name, SKU and revenue. A new column that repeats one of
            // these needs the same mark.
            cell: (row) => row.name,
          },
          { key: 'category', header: 'Category', cell: (row) => row.category },
          { key: 'sku', header: 'SKU', mobile: 'hidden', cell: (row) => row.sku },
          { key: 'quantity', header: 'Quantity', numeric: true, cell: (row) => row.totalQuantity },
          {
            key: 'revenue',
            header: 'Revenue',
            numeric: true,
            mobile: 'hidden',
            // Same figure as `trailing` above, so a change to one belongs in both.
            cell: (row) => formatPrice(row.totalRevenue),
          },
          {
            key: 'margin',
            header: 'Margin',
            numeric: true,
            // A margin above zero gets the success colour; at zero or below the class is undefined
            // and the text keeps the colour it inherits.
            cell: ({ margin }) => (
              <span className={margin > 0 ? 'text-success-ink' : undefined}>{percentText(margin)}</span>
            ),
          },
          { key: 'stock', header: 'Stock', numeric: true, cell: (row) => row.stockLevel },
        ]}
      />
      <ListHeading title="Payment Method Breakdown" description="Transaction distribution by payment type" />
      <ResponsiveDataList
        label="Payment Method Breakdown"
        items={report.paymentMethods}
        rowKey={(row) => row.method}
        primary={(row) => methodName(row.method)}
        trailing={(row) => formatPrice(row.revenue)}
        columns={[
          {
            key: 'method',
            header: 'Payment Method',
            mobile: 'hidden',
            className: 'font-medium text-ink',
            // The stored key, such as `mpesa_c2b`, identifies the row, while readers see the name
            // that `methodName` gives it.
            cell: (row) => methodName(row.method),
          },
          { key: 'count', header: 'Transactions', numeric: true, cell: (row) => row.count },
          {
            key: 'revenue',
            header: 'Revenue',
            numeric: true,
            mobile: 'hidden',
            cell: (row) => formatPrice(row.revenue),
          },
          { key: 'share', header: 'Percentage', numeric: true, cell: (row) => percentText(row.percentage) },
        ]}
      />
      {inventorySnapshot.lowStockItems > 0 && (
        <Notice tone="warning" title="Inventory Alert">
          {inventorySnapshot.lowStockItems} items are running low on stock
        </Notice>
      )}
    </>
  )
}
