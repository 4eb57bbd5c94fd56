/*
 * Shows a store's gift card figures and the effect of its automation rules, read-only. One query
 * supplies everything, and QueryState decides whether the placeholders, the error or the figures
 * appear. The rules are split off from the other figures, and their totals are added up here on
 * each render, while the card totals arrive ready-made.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { Card } from '@/ui/card'
import { Progress } from '@/ui/progress'
import { Skeleton } from '@/ui/skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { giftCardAnalyticsQuery } from './gift-card-queries'

/**
 * One line with a label and a figure. The label may wrap, even within a long word, because it can
 * hold a rule's name; the figure stays in one piece, with digits of equal width so that amounts
 * line up.
 */
function Figure({ label, children }: { label: ReactNode; children: ReactNode }) {
  return (
    <p className="flex justify-between gap-4 py-1.5 text-sm">
      <span className="wrap-anywhere min-w-0 text-ink-soft">{label}</span>
      <span className="whitespace-nowrap font-medium text-ink tabular-nums">{children}</span>
    </p>
  )
}

export function GiftCardAnalyticsView() {
  const { formatPrice } = useCurrency()
  const query = useQuery(giftCardAnalyticsQuery(useStoreId()))
  // Four placeholders stand in for the four cards at the top, in the same grid, so the layout
  // moves little when the data arrives.
  return (
    <QueryState
      query={query}
      errorTitle="Unable to load gift card analytics."
      loading={
        <StatGrid>
          {[1, 2, 3, 4].map((key) => (
            <Skeleton key={key} className="h-24" />
          ))}
        </StatGrid>
      }
    >
      {({ rules, ...figures }) => {
        // The rate arrives as a percentage and isn't multiplied: 42 reads "42.0%", and a fraction
        // such as 0.42 would read "0.4%". The progress bar gets the same number unrounded.
        const rate = `${figures.redemptionRate.toFixed(1)}%`
        // Inactive rules are dropped before the cut, so they take up none of the three places.
        // Nothing is sorted here: the first three active ones in the order of the data are shown.
        const active = rules.filter((rule) => rule.isActive).slice(0, 3)
        // The automation totals run over all rules, not just those listed, so the lines needn't
        // add up to them: an active rule that gave 10 and an inactive one that gave 20 make a
        // total of 30 above a single line of 10. Each sum starts from 0, so a store without rules
        // shows zero, and the heading for active rules is left out when there are none.
        return (
          <div className="flex flex-col gap-4">
            <h2 className="font-semibold text-base text-ink">Gift Card & Automation Analytics</h2>
            <StatGrid>
              <StatCard
                label="Total Value Issued"
                value={formatPrice(figures.totalValue)}
                detail={`${formatCount(figures.totalIssued, 'card')} issued`}
              />
              <StatCard
                label="Total Redeemed"
                value={formatPrice(figures.totalRedeemed)}
                detail={`${rate} redemption rate`}
              />
              <StatCard
                label="Remaining Balance"
                value={formatPrice(figures.totalRemaining)}
                detail="Available for redemption"
              />
              <StatCard label="Expiring Soon" value={figures.expiringCount} detail="Within 30 days" />
            </StatGrid>
            <div className="grid gap-3 lg:grid-cols-2">
              <Card title="Gift Card Performance">
                <Figure label="Average Redemption Amount">
                  {formatPrice(figures.averageRedemptionAmount, { decimals: 0 })}
                </Figure>
                <Figure label="Most Popular Denomination">
                  {formatPrice(figures.mostPopularDenomination)}
                </Figure>
                <Figure label="Redemption Rate">{rate}</Figure>
                <Progress className="mt-3" label="Gift card utilization" value={figures.redemptionRate} />
              </Card>
              <Card title="Automation Impact">
                <Figure label="Total Triggers">
                  {rules.reduce((sum, rule) => sum + rule.totalTriggers, 0)}
                </Figure>
                <Figure label="Rewards Given">
                  {formatPrice(rules.reduce((sum, rule) => sum + rule.totalRewardValue, 0))}
                </Figure>
                {active.length > 0 && (
                  <h3 className="mt-3 font-medium text-ink text-sm">Active Rules Performance</h3>
                )}
                {active.map((rule) => (
                  <Figure
                    key={rule.id}
                    label={`${rule.name} · ${formatCount(rule.totalTriggers, 'trigger')}`}
                  >
                    {formatPrice(rule.totalRewardValue)}
                  </Figure>
                ))}
              </Card>
            </div>
          </div>
        )
      }}
    </QueryState>
  )
}
