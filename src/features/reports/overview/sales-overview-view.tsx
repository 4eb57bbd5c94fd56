/*
 * Lays out the sales overview page from one finished report: headline figures, channels, trend and
 * payment methods, marketing, top products and customers, and stock. `SalesOverviewView` takes the
 * report apart and hands each panel just its own slice, so the panels neither load data nor depend
 * on one another. They only format what they get, and the lists keep the order in which the report
 * delivers them. The headline cards read the same objects as the panels below, which keeps the two
 * in step.
 */
import { Banknote, Megaphone, Package, ReceiptText } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import type { ReportChannel } from '@/services/reports/report-periods'
import type {
  ComprehensiveReport,
  InventorySnapshot,
  PaymentMethodRow,
  TopCustomerRow,
  TopProductRow,
} from '@/services/reports/reports-service'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { growthText, methodName, PRODUCT_FIGURES, percentText } from '../figure-texts'
import { Figure, FigureRow, FigureRows } from '../report-parts'
import { MarketingPanels } from './marketing-panels'
import { SalesByChannelPanel } from './sales-by-channel-panel'
import { SalesTrendChart } from './sales-trend-chart'

/**
 * `report` must be loaded already, as there is no loading or error state here. `channel` filters
 * nothing: it only decides whether the channel comparison appears, which makes sense just for
 * `both`, since a report on one channel has nothing to compare.
 */
export function SalesOverviewView({
  report,
  channel,
}: {
  report: ComprehensiveReport
  channel: ReportChannel
}) {
  const { formatPrice } = useCurrency()
  // Stock and marketing are read both by the headline cards and by the panels further down.
  // Marketing figures cover all time, so their headline card says so next to cards that follow the
  // period.
  const { salesOverview: sales, inventorySnapshot: inventory, marketingPerformance: marketing } = report
  // The revenue card's tone and the sign in `growthText` both switch at zero, so no growth counts
  // as good: 0 gives a green `+0.0% from last period`, and -3.2 a red `-3.2% from last period`.
  // Change one threshold and the other must follow. The top lists are cut to five rows here, not
  // in their panels, which show whatever they are given.
  return (
    <div className="flex flex-col gap-3">
      <StatGrid>
        <StatCard
          label="Total Revenue"
          icon={<Banknote />}
          value={formatPrice(sales.totalRevenue)}
          detail={growthText(sales.revenueGrowth)}
          tone={sales.revenueGrowth >= 0 ? 'success' : 'danger'}
        />
        <StatCard
          label="Transactions"
          icon={<ReceiptText />}
          value={sales.totalTransactions.toLocaleString()}
          detail={`${formatPrice(sales.averageOrderValue)} avg order`}
        />
        <StatCard
          label="Active Products"
          icon={<Package />}
          value={inventory.totalProducts.toLocaleString()}
          detail={`${inventory.lowStockItems} low stock`}
          tone="warning"
        />
        <StatCard
          label="Marketing Impact"
          icon={<Megaphone />}
          value={formatCount(marketing.overall.marketingTransactions, 'use')}
          detail={`${formatPrice(marketing.overall.totalMarketingDiscount)} discounts, all time`}
        />
      </StatGrid>
      {channel === 'both' && <SalesByChannelPanel breakdown={sales.channelBreakdown} />}
      <div className="grid gap-3 lg:grid-cols-[2fr_1fr]">
        <SalesTrendChart title="Performance Trends" data={report.dailyTrends} />
        <PaymentMethods methods={report.paymentMethods} />
      </div>
      <MarketingPanels marketing={marketing} />
      <div className="grid gap-3 lg:grid-cols-2">
        <TopProducts products={report.topProducts.slice(0, 5)} />
        <TopCustomers customers={report.topCustomers.slice(0, 5)} />
      </div>
      <InventoryOverview inventory={inventory} />
    </div>
  )
}

/**
 * Rows are keyed by the raw method, so the report must hold each method once. The label can't
 * serve as the key, because different methods may share one; `methodName` singles out `mpesa_c2b`
 * so that it can be told from the other M-Pesa row. The empty state stands above an empty row
 * list, not in place of the card, so the grid beside the chart keeps its shape.
 */
function PaymentMethods({ methods }: { methods: PaymentMethodRow[] }) {
  const { formatPrice } = useCurrency()
  return (
    <Card title="Payment Methods" description="What sales brought in, before refunds.">
      {methods.length === 0 && <EmptyState title="No payments in this period" className="py-6" />}
      <FigureRows>
        {methods.map(({ method, revenue, percentage, count }) => (
          <FigureRow
            key={method}
            name={methodName(method)}
            value={formatPrice(revenue)}
            valueDetail={`${percentText(percentage)} • ${formatCount(count, 'transaction')}`}
          />
        ))}
      </FigureRows>
    </Card>
  )
}

/**
 * The rank is the position in the list, so products must arrive best first; nothing is sorted
 * here. The description carries `PRODUCT_FIGURES` because these amounts are counted on another
 * basis than the Total Revenue card and won't add up to it. Only a margin above zero is coloured;
 * zero and losses stay in the plain text colour.
 */
function TopProducts({ products }: { products: TopProductRow[] }) {
  const { formatPrice } = useCurrency()
  return (
    <Card title="Top Products" description={`What they earned, ${PRODUCT_FIGURES}.`}>
      {products.length === 0 && <EmptyState title="No product sales data available" />}
      <FigureRows>
        {products.map((product, index) => (
          <FigureRow
            key={product.id}
            rank={index + 1}
            name={product.name}
            detail={`${formatCount(product.totalQuantity, 'unit')} • ${product.category}`}
            value={formatPrice(product.totalRevenue)}
            valueDetail={
              <>
                <span className={product.margin > 0 ? 'text-success-ink' : ''}>
                  {percentText(product.margin)} margin
                </span>
                <span className="max-sm:block sm:ml-2">Stock: {product.stockLevel}</span>
              </>
            }
          />
        ))}
      </FigureRows>
    </Card>
  )
}

/**
 * Ranks by position like the product list, so the order has to come from the report. Customers are
 * keyed by id, since two of them may have the same name.
 */
function TopCustomers({ customers }: { customers: TopCustomerRow[] }) {
  const { formatPrice } = useCurrency()
  // The last purchase is a moment in time, and its calendar day depends on the zone. With the
  // store's zone, a sale late in the evening keeps the store's date even when the reader sits
  // elsewhere.
  const timeZone = useStoreTimezone()
  return (
    <Card title="Top Customers">
      {customers.length === 0 && <EmptyState title="No customer data available" />}
      <FigureRows>
        {customers.map((customer, index) => (
          <FigureRow
            key={customer.id}
            rank={index + 1}
            name={customer.name}
            detail={`${formatCount(customer.transactionCount, 'purchase')} • ${formatPrice(customer.averageOrderValue)} avg`}
            value={formatPrice(customer.totalSpent)}
            valueDetail={`Last: ${formatStoreDate(customer.lastPurchase, timeZone)}`}
          />
        ))}
      </FigureRows>
    </Card>
  )
}

/**
 * `totalProducts` is the same number that the headline card calls Active Products. The categories
 * are keyed by name, so a name may occur only once, and their whole block goes, with its heading
 * and rule, when there are none. The list isn't cut here: on wide screens five fit in a row and
 * further ones wrap.
 */
function InventoryOverview({ inventory }: { inventory: InventorySnapshot }) {
  const { formatPrice } = useCurrency()
  return (
    <Card title="Inventory Overview">
      <div className="grid grid-cols-2 gap-4 lg:grid-cols-4">
        <Figure label="Total Products" value={inventory.totalProducts.toLocaleString()} />
        <Figure
          label="Low Stock"
          value={inventory.lowStockItems.toLocaleString()}
          valueClassName="text-warning-ink"
        />
        <Figure
          label="Out of Stock"
          value={inventory.outOfStockItems.toLocaleString()}
          valueClassName="text-danger-ink"
        />
        <Figure
          label="Value at Selling Prices"
          value={formatPrice(inventory.totalValue)}
          valueClassName="text-success-ink max-sm:text-base"
        />
      </div>
      {inventory.topCategories.length > 0 && (
        <div className="mt-4 border-line-soft border-t pt-4">
          <h3 className="mb-2 font-medium text-ink text-sm">Top Categories</h3>
          <div className="grid grid-cols-2 gap-4 lg:grid-cols-5">
            {inventory.topCategories.map(({ name, productCount, totalValue }) => (
              <Figure
                key={name}
                label={name}
                value={formatPrice(totalValue)}
                valueClassName="text-sm"
                detail={formatCount(productCount, 'product')}
              />
            ))}
          </div>
        </div>
      )}
    </Card>
  )
}
