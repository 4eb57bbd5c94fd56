/*
 * Lays out what returns cost the store: a row of five figures, then the main reasons and the most
 * returned products. All of it comes from the return analysis passed in, except the share of
 * revenue, which needs the revenue as a second prop. The two lists are optional and disappear when
 * they have no entries.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { formatCount } from '@/foundation/text/plural'
import { capitalizeWords } from '@/foundation/text/words'
import type { ReturnAnalysis } from '@/services/reports/profit-service'
import { percentOf } from '@/services/reports/reports-service'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { percentText } from '../figure-texts'
import { FigureRow, FigureRows } from '../report-parts'

/** A reason is a code such as "wrong_size", or somebody's own words. */
const reasonText = (reason: string) => (/^[a-z_]+$/.test(reason) ? capitalizeWords(reason) : reason)

/**
 * Return Rate and Return Impact measure different things: the first is a share of items sold, the
 * second the refunded money as a share of revenue. Refunds of 50 on a revenue of 1,000 are an
 * impact of 5%, whatever the number of items. The revenue should cover the same dates and channel
 * as the returns, or that share means nothing.
 */
export function ReturnsAnalysis({ returns, revenue }: { returns: ReturnAnalysis; revenue: number }) {
  const { formatPrice } = useCurrency()
  // Gives refunded money one look in the figures and in the product list.
  const refunded = (amount: number) => <span className="text-danger-ink">{formatPrice(amount)}</span>
  // Each list shows its first eight entries and does no sorting, so the order must come with the
  // data. A reason doubles as its row's key and must be unique, while a product's key joins SKU
  // and name, which keeps rows apart that share only one of them. When both cards are missing, the
  // grid has no children and empty:hidden removes it along with its gap.
  return (
    <section className="my-3 flex flex-col gap-3">
      <h2 className="font-semibold text-base text-ink">Returns & Refunds Analysis</h2>
      <StatGrid className="lg:grid-cols-5">
        <StatCard
          label="Total Returns"
          value={returns.total_returns.toLocaleString()}
          detail={`${formatCount(returns.total_returned_items, 'item')} returned`}
        />
        <StatCard
          label="Total Refunded"
          value={refunded(returns.total_refund_amount)}
          detail="For returns, without refunded orders"
        />
        <StatCard
          label="Return Rate"
          value={<span className="text-warning-ink">{percentText(returns.return_rate_percentage)}</span>}
          detail="Of items sold"
        />
        <StatCard
          label="Avg Return Value"
          value={formatPrice(returns.average_return_value)}
          detail="Per return"
        />
        <StatCard
          label="Return Impact"
          value={percentText(percentOf(returns.total_refund_amount, revenue))}
          detail="% of revenue"
        />
      </StatGrid>
      <div className="grid gap-3 empty:hidden lg:grid-cols-2">
        {returns.return_reasons.length > 0 && (
          <Card title="Top Return Reasons" description="Most common reasons for returns">
            <FigureRows>
              {returns.return_reasons.slice(0, 8).map(({ reason, count, percentage }) => (
                <FigureRow
                  key={reason}
                  name={reasonText(reason)}
                  detail={formatCount(count, 'return')}
                  value={<Badge>{percentage}%</Badge>}
                />
              ))}
            </FigureRows>
          </Card>
        )}
        {returns.top_returned_products.length > 0 && (
          <Card title="Most Returned Products" description="Products with highest return quantities">
            <FigureRows>
              {returns.top_returned_products.slice(0, 8).map((product) => (
                <FigureRow
                  key={`${product.sku} ${product.product_name}`}
                  name={product.product_name}
                  detail={`SKU: ${product.sku} • ${formatCount(product.return_count, 'return')}`}
                  value={refunded(product.total_refunded_amount)}
                  valueDetail={formatCount(product.total_returned_quantity, 'unit')}
                />
              ))}
            </FigureRows>
          </Card>
        )}
      </div>
    </section>
  )
}
