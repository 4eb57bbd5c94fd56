/*
 * Draws the marketing part of the sales overview: a summary card with three totals and a breakdown
 * by kind, then a card each for promotions and gift cards. The figures arrive ready-made in the
 * `marketing` prop and are only picked, labelled and formatted here. Promotions and gift cards are
 * read twice from the same objects, for their breakdown row and for their own card, so the two
 * places agree; campaigns have just the breakdown row.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import type { MarketingPerformance } from '@/services/reports/reports-service'
import { Card } from '@/ui/card'
import { percentText } from '../figure-texts'
import { Figure, FigureRow, FigureRows } from '../report-parts'

/**
 * Heads each of the three cards, because these figures don't follow the period chosen for the rest
 * of the report. The gift card description adds a clause of its own to it.
 */
const ALL_TIME = 'All time, in every channel'

export function MarketingPanels({ marketing }: { marketing: MarketingPerformance }) {
  const { formatPrice } = useCurrency()
  const { overall, promotions, campaigns, giftCards } = marketing
  // Brings the three kinds to one shape, so that one row template serves them all. Gift cards
  // count their uses under another name, hence the explicit `uses`; the spread supplies
  // `totalDiscount` and `discountPercentage`. The percentage is shown without decimals, so 41.7
  // reads as 42%.
  const kinds = [
    { name: 'Promotions', uses: promotions.transactionCount, ...promotions },
    { name: 'Campaigns', uses: campaigns.transactionCount, ...campaigns },
    { name: 'Gift Cards', uses: giftCards.usageInTransactions, ...giftCards },
  ]
  // Takes the bare amount, so the promotion and gift card rows share one colour for money given
  // away.
  const discount = (amount: number) => <span className="text-danger-ink">{formatPrice(amount)}</span>
  return (
    <>
      <Card title="Marketing Performance Summary" description={ALL_TIME}>
        <div className="grid gap-4 sm:grid-cols-3">
          <Figure
            label="Transactions with Marketing"
            value={overall.marketingTransactions.toLocaleString()}
            detail="all time"
          />
          <Figure
            label="Total Marketing Discounts"
            value={formatPrice(overall.totalMarketingDiscount)}
            detail="across all types"
          />
          <Figure
            label="Avg Discount per Transaction"
            value={formatPrice(overall.avgDiscountPerTransaction)}
            detail="per marketing transaction"
          />
        </div>
        <h3 className="mt-4 mb-2 border-line-soft border-t pt-4 font-medium text-ink text-sm">
          Breakdown by Marketing Type:
        </h3>
        <FigureRows>
          {kinds.map(({ name, uses, totalDiscount, discountPercentage }) => (
            <FigureRow
              key={name}
              name={`${name} (${uses} txns)`}
              value={`${formatPrice(totalDiscount)} (${percentText(discountPercentage, 0)})`}
            />
          ))}
        </FigureRows>
      </Card>
      <div className="grid gap-3 lg:grid-cols-2">
        <Card title="Promotions" description={ALL_TIME}>
          <FigureRows>
            <FigureRow name="Active" value={promotions.totalActive} />
            <FigureRow name="Used In" value={`${promotions.transactionCount} txns`} />
            <FigureRow name="Discounts" value={discount(promotions.totalDiscount)} />
          </FigureRows>
          <p className="mt-3 text-ink-soft text-xs">Top: {promotions.topPerformer}</p>
        </Card>
        <Card title="Gift Cards" description={`${ALL_TIME}, less what returns put back`}>
          <FigureRows>
            <FigureRow name="Issued" value={giftCards.totalIssued} />
            <FigureRow name="Used In" value={`${giftCards.usageInTransactions} txns`} />
            <FigureRow name="Discounts" value={discount(giftCards.totalDiscount)} />
            <FigureRow name="Redemption Rate" value={percentText(giftCards.redemptionRate)} />
          </FigureRows>
          <p className="mt-3 text-ink-soft text-xs">
            {formatPrice(giftCards.totalRedeemed)} of {formatPrice(giftCards.totalValue)}
          </p>
        </Card>
      </div>
    </>
  )
}
