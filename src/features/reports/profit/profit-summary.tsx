/*
 * Shows the headline profit figures in two blocks that draw on different data. BottomLine reads
 * the store's books, including running costs and net profit, while ProfitSummary reads the
 * analysis of sales and online orders alone. Their revenue and gross profit can therefore differ
 * for the same store, and the text in each block tells the reader what is counted. Both are purely
 * presentational: they take loaded data as props and format it in the store's currency.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { formatCount } from '@/foundation/text/plural'
import type { ProfitAnalysis, StoreProfitSummary } from '@/services/reports/profit-service'
import { RevaluedStock } from '@/shared/reports/revalued-stock'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { percentText } from '../figure-texts'
import { Figure } from '../report-parts'
import { BASIS } from './profit-report'

/**
 * The badge appears only below 70, so a cost confidence of 70 shows none. Shipping and card fees
 * share one line that appears when either is above zero, so one of them may read as zero there.
 * That line says "Plus" because these amounts come on top of the figure above it, whereas
 * marketing is "Including", a part of it. A net profit of exactly 0 counts as good and gets the
 * success colour.
 */
export function BottomLine({ books }: { books: StoreProfitSummary }) {
  const { formatPrice } = useCurrency()
  return (
    <Card
      title="Bottom line"
      description="Revenue less cost of goods, operating expenses, advertising and commission — taken from your books, so every expense you record is in it once it is paid."
      actions={
        books.cost_confidence < 70 && (
          <Badge tone="warning">{percentText(books.cost_confidence)} of products have a cost price</Badge>
        )
      }
    >
      <div className="mb-4 grid gap-4 last:mb-0 sm:grid-cols-2 lg:grid-cols-4">
        <Figure
          label="Revenue"
          value={formatPrice(books.revenue)}
          detail="All income in your books, after discounts and refunds"
        />
        <Figure
          label="Gross profit"
          value={formatPrice(books.gross_profit)}
          detail={`${percentText(books.gross_margin_pct)} margin after cost of goods`}
        />
        <Figure
          label="Running costs"
          value={formatPrice(books.operating_expenses)}
          detail={
            <>
              {books.marketing_spend > 0
                ? `Including ${formatPrice(books.marketing_spend)} on marketing`
                : 'Expenses, advertising and fees'}
              {(books.carrier_cost > 0 || books.processor_fees > 0) && (
                <span className="block">
                  {`Plus ${formatPrice(books.carrier_cost)} shipping and ${formatPrice(books.processor_fees)} card fees, not yet in your books`}
                </span>
              )}
            </>
          }
        />
        <Figure
          label="Net profit"
          value={formatPrice(books.net_profit)}
          valueClassName={`text-2xl leading-7 ${books.net_profit >= 0 ? 'text-success-ink' : 'text-danger-ink'}`}
          detail={`${percentText(books.net_margin_pct)} of revenue`}
        />
      </div>
      <RevaluedStock loss={books.stock_adjustments} />
    </Card>
  )
}

/**
 * Starts with BASIS, the same sentence that the exported reports carry, so screen and file
 * describe the figures alike; a change to it shows up in both. The gross profit follows the same
 * colour rule as the net profit above, with 0 on the success side. The refunded amount and the
 * return rate come from the returns part of the analysis, the rest from its summary.
 */
export function ProfitSummary({ analysis: { summary, returns } }: { analysis: ProfitAnalysis }) {
  const { formatPrice } = useCurrency()
  return (
    <section className="flex flex-col gap-3">
      <p className="text-ink-soft text-sm">
        {`${BASIS} The bottom line also has wholesale, receivables and other income. A wholesale order counts once it is invoiced, and what it costs only once it ships.`}
      </p>
      <StatGrid>
        <StatCard
          label="Total Revenue"
          value={formatPrice(summary.total_revenue)}
          detail={`Sales and online orders alone • ${formatCount(summary.total_units_sold, 'unit')} sold • Return rate: ${percentText(returns.return_rate_percentage)}`}
        />
        <StatCard label="Total COGS" value={formatPrice(summary.total_cogs)} detail="Cost of goods sold" />
        <StatCard
          label="Gross Profit"
          value={
            <span className={summary.total_profit >= 0 ? 'text-success-ink' : 'text-danger-ink'}>
              {formatPrice(summary.total_profit)}
            </span>
          }
          detail={`Before running costs • ${formatPrice(returns.total_refund_amount)} refunded for returns`}
        />
        <StatCard
          label="Gross Margin"
          value={percentText(summary.overall_profit_margin)}
          detail="Overall margin"
        />
      </StatGrid>
    </section>
  )
}
