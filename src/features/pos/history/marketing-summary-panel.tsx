/*
 * Turns one marketing summary into three stat cards and a breakdown by kind of discount. It
 * fetches nothing: the caller passes the summary once it has loaded, and until then zeros take its
 * place so that the same markup can be drawn. The shares and the average are worked out here from
 * the summary's totals, with a zero total giving 0 instead of a failed division.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { Card } from '@/ui/card'
import { StatCard } from '@/ui/stat-card'
import type { MarketingSummary } from './sales-history-service'

/**
 * Its zero totals send the share and the average below to their zero branch while nothing has
 * loaded.
 */
const NOTHING: MarketingSummary = {
  totalTransactions: 0,
  totalTransactionsCount: 0,
  totalMarketingDiscount: 0,
  promotionDiscount: 0,
  campaignDiscount: 0,
  giftCardDiscount: 0,
  automationDiscount: 0,
}

/**
 * A whole of zero would give NaN, so it yields 0. With one digit, 3 of 8 becomes "37.5%". Shares
 * are rounded one by one, so those of the breakdown need not add up to 100%.
 */
const percent = (part: number, whole: number, digits: number) =>
  `${(whole === 0 ? 0 : (part / whole) * 100).toFixed(digits)}%`

export function MarketingSummaryPanel({ summary: loadedSummary }: { summary?: MarketingSummary }) {
  const { formatPrice } = useCurrency()
  // The cards' loading flag tests loadedSummary, since this one is always set.
  const summary = loadedSummary ?? NOTHING
  const { totalTransactions, totalTransactionsCount, totalMarketingDiscount } = summary
  const kinds = [
    ['Promotions', summary.promotionDiscount],
    ['Campaigns', summary.campaignDiscount],
    ['Gift Cards', summary.giftCardDiscount],
    ['Automation Rules', summary.automationDiscount],
  ] as const
  return (
    <section aria-labelledby="marketing-summary" className="flex flex-col gap-3">
      <h2 id="marketing-summary" className="font-semibold text-ink text-sm">
        Marketing Performance Summary
      </h2>
      <div className="grid gap-3 sm:grid-cols-3">
        <StatCard
          loading={!loadedSummary}
          label="Transactions with Marketing"
          value={`${totalTransactions.toLocaleString()} (${percent(totalTransactions, totalTransactionsCount, 1)})`}
          detail={`of ${totalTransactionsCount.toLocaleString()} total`}
        />
        <StatCard
          loading={!loadedSummary}
          label="Total Marketing Discounts"
          value={formatPrice(totalMarketingDiscount)}
          detail="across all types"
        />
        <StatCard
          loading={!loadedSummary}
          label="Avg Discount per Transaction"
          value={formatPrice(totalTransactions ? totalMarketingDiscount / totalTransactions : 0, {
            decimals: 0,
          })}
          detail="per marketing transaction"
        />
      </div>
      <Card title="Breakdown by Marketing Type:">
        <dl className="grid gap-x-8 gap-y-1.5 text-sm sm:grid-cols-2">
          {kinds.map(([kind, amount]) => (
            <div key={kind} className="flex justify-between gap-4">
              <dt className="text-ink-soft">{kind}</dt>
              <dd className="text-ink tabular-nums">
                {`${formatPrice(amount)} `}
                <span className="text-ink-faint">{`(${percent(amount, totalMarketingDiscount, 0)})`}</span>
              </dd>
            </div>
          ))}
        </dl>
      </Card>
    </section>
  )
}
