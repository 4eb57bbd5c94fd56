/*
 * Shows what a store earned on the marketplace in the current period and, if there is one, its
 * latest payout. A single query feeds the whole page: its answer is split into the currency, the
 * latest payout, the next payout date and the remaining period figures, kept as `month`. The
 * period's amounts use the top-level currency, while the payout's amounts and its statement use
 * the payout's own.
 */
import { useQuery } from '@tanstack/react-query'
import { formatStoreDate } from '@/foundation/locale/dates'
import { DAY_MS } from '@/foundation/locale/durations'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { PayoutStatement } from '@/shared/marketplace/payout-statement'
import { PayoutStatusBadge } from '@/shared/marketplace/payout-status-badge'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { SectionHeading } from '../section-heading'
import { SectionSkeleton } from '../section-skeleton'
import { earningsQuery } from './earnings-service'

/**
 * Puts the currency code first and keeps exactly two decimals, with separators from the browser's
 * locale: 1234.5 in USD reads `USD 1,234.50` in American English.
 */
const money = (amount: number, currency: string) =>
  `${currency} ${amount.toLocaleString(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`

/**
 * Midnight UTC on 1 March is still February in New York. A week later it is 8 March in UTC and 7
 * March there, so both name March.
 */
const WEEK_MS = 7 * DAY_MS

/** A week after its start, the month is the same in every time zone. */
const monthOf = (start: string) =>
  new Date(Date.parse(start) + WEEK_MS).toLocaleDateString(undefined, { month: 'long', year: 'numeric' })

export function MarketplaceEarningsTab() {
  const zone = useStoreTimezone()
  // Payout dates follow the store's time zone, not that of the browser.
  const day = (at: string) => formatStoreDate(at, zone)
  // The sign of `balance` picks the sentence under the next payout: -20 becomes a debt of 20.00,
  // negated so that no minus shows, while zero or more is due to the store. Adjustments are
  // mentioned only if they are not zero. The reason and reference rows are spread in from an empty
  // list when the payout has none.
  return (
    <QueryState
      query={useQuery(earningsQuery(useStoreId()))}
      loading={<SectionSkeleton cards={2} />}
      errorTitle="Failed to load earnings"
    >
      {({ currency, latest_payout: latest, next_payout_date: next, ...month }) => (
        <div className="flex flex-col gap-4">
          <SectionHeading
            title="Marketplace Earnings"
            description={`Your sales and payouts for ${monthOf(month.period_start)}.`}
          />
          <StatGrid>
            <StatCard label="GMV this period" value={money(month.gmv, currency)} />
            <StatCard label="Commission paid" value={money(month.commission_paid, currency)} />
            <StatCard
              label="Net payout"
              value={<span className="text-success-ink">{money(month.net_payout, currency)}</span>}
              detail={
                month.adjustments !== 0 &&
                `With penalties and corrections of ${money(month.adjustments, currency)}`
              }
            />
            <StatCard
              label="Next payout"
              value={next ? day(next) : '—'}
              detail={
                month.balance < 0
                  ? `You owe the marketplace ${money(-month.balance, currency)}, which comes off it`
                  : `${money(month.balance, currency)} is due to you`
              }
            />
          </StatGrid>
          {latest && (
            <Card title="Most recent payout">
              <DetailList
                items={[
                  { label: 'Period:', value: `${day(latest.period_start)} → ${day(latest.period_end)}` },
                  { label: 'Amount:', value: money(latest.net_payout, latest.currency) },
                  { label: 'Status:', value: <PayoutStatusBadge status={latest.status} /> },
                  ...(latest.failure_reason ? [{ label: 'Reason:', value: latest.failure_reason }] : []),
                  ...(latest.payout_reference
                    ? [{ label: 'Reference:', value: latest.payout_reference }]
                    : []),
                ]}
              />
              {latest.lines.length > 0 && (
                <div className="mt-4">
                  <PayoutStatement payout={latest} money={(amount) => money(amount, latest.currency)} />
                </div>
              )}
            </Card>
          )}
        </div>
      )}
    </QueryState>
  )
}
