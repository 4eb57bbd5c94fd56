/*
 * Shows how sales are spread over the staff, as four summary cards, a ranking and a bar chart. The
 * totals are summed from the people passed in, and the shares are derived from those totals. The
 * order of the input carries meaning: the first person is taken as the top performer, and nothing
 * is sorted here.
 */
import { Award, Receipt, Users, Wallet } from 'lucide-react'
import { useCurrency } from '@/foundation/money/use-currency'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { StatCard, StatGrid } from '@/ui/stat-card'
import type { UserSalesStats } from './sales-history-service'

/**
 * Ranks, the highlighted row and the scale of the distribution bars rest on the order of
 * userStatsData. In another order, the badge would go to the wrong person and bars could exceed
 * 100%.
 */
export interface UserAnalyticsTabProps {
  /** Those who sold most first. */
  userStatsData: readonly UserSalesStats[]
  /**
   * While true, an empty list shows the cards in their loading state instead of the message that
   * there is no data.
   */
  isLoading: boolean
}

/**
 * Gives a percentage: 30 of 120 is 25. A whole of 0 gives 0, as the division would otherwise yield
 * NaN and an invalid width.
 */
const share = (part: number, whole: number) => (whole === 0 ? 0 : (part / whole) * 100)

/**
 * Hidden from screen readers, since the same percentage stands as text next to it.
 */
function Bar({ percent }: { percent: number }) {
  return (
    <div aria-hidden="true" className="h-1.5 overflow-hidden rounded-full bg-ink/8">
      <div className="h-full rounded-full bg-brand-600" style={{ width: `${percent}%` }} />
    </div>
  )
}

/** Who sold how much. */
export function UserAnalyticsTab({ userStatsData: people, isLoading }: UserAnalyticsTabProps) {
  const { formatPrice } = useCurrency()
  const transactions = people.reduce((sum, person) => sum + person.transactions, 0)
  const revenue = people.reduce((sum, person) => sum + person.totalSales, 0)
  // Undefined for an empty list. The details of the cards and both charts are guarded by it, which
  // also keeps the average per user from dividing by 0 people.
  const [top] = people
  // Waits for loading to end, so that the empty state doesn't flash up before the data arrives.
  if (!isLoading && !top) {
    return (
      <EmptyState
        icon={<Users />}
        title="No User Data Available"
        description="Start processing sales with your team to see user performance analytics here."
      />
    )
  }
  // People without a user id are told apart by their name.
  const key = (person: UserSalesStats) => person.userId || person.name
  const label = (person: UserSalesStats) => `${person.name} (${person.role})`
  // The averages in the cards are taken over the whole list: 40 transactions by 3 people read "Avg
  // 13.3 per user". The leaderboard below measures each person against the team's totals, once by
  // revenue and once by number of transactions, so the two percentages of a row can differ.
  return (
    <div className="flex flex-col gap-4">
      <StatGrid>
        <StatCard
          loading={isLoading}
          icon={<Users />}
          label="Total Users"
          value={people.length}
          detail="Active cashiers"
        />
        <StatCard
          loading={isLoading}
          icon={<Receipt />}
          label="Total Transactions"
          value={transactions.toLocaleString()}
          detail={top && `Avg ${(transactions / people.length).toFixed(1)} per user`}
        />
        <StatCard
          loading={isLoading}
          icon={<Wallet />}
          label="Total Revenue"
          value={formatPrice(revenue)}
          detail={top && `Avg ${formatPrice(revenue / transactions)} per transaction`}
        />
        <StatCard
          loading={isLoading}
          icon={<Award />}
          label="Top Performer"
          value={top?.name}
          detail={top && `${formatPrice(top.totalSales)} in sales`}
          tone="brand"
          className="border-brand-100 bg-info-surface"
        />
      </StatGrid>
      {top && (
        <div className="grid items-start gap-4 xl:grid-cols-2">
          <Card title="User Performance Leaderboard" flush>
            <ol className="border-line-soft border-t">
              {people.map((person, at) => (
                <li
                  key={key(person)}
                  className={cn(
                    'flex flex-col gap-2 border-line-soft border-b px-5 py-3.5 text-sm last:rounded-b-xl last:border-b-0',
                    at === 0 && 'bg-info-surface',
                  )}
                >
                  <div className="flex items-start gap-3">
                    <span
                      className={cn(
                        'grid size-6 shrink-0 place-items-center rounded-full font-medium text-xs tabular-nums',
                        at === 0 ? 'bg-brand-600 text-white' : 'bg-ink/6 text-ink-soft',
                      )}
                    >
                      {at + 1}
                    </span>
                    <p className="flex min-w-0 flex-1 items-center gap-1.5 font-medium text-ink">
                      <span className="truncate">{label(person)}</span>
                      {at === 0 && <Award aria-hidden="true" className="size-4 shrink-0 text-brand-600" />}
                    </p>
                    <div className="text-right tabular-nums">
                      <p className="font-medium text-ink">{formatPrice(person.totalSales)}</p>
                      <p className="text-ink-faint text-xs">{`${person.transactions} transactions`}</p>
                    </div>
                  </div>
                  <div className="flex justify-between text-ink-faint text-xs tabular-nums">
                    <span>Performance</span>
                    <span>{`${share(person.totalSales, revenue).toFixed(1)}% of total`}</span>
                  </div>
                  <Bar percent={share(person.totalSales, revenue)} />
                  <div className="flex justify-between gap-3 text-ink-faint text-xs tabular-nums">
                    <span>{`Avg Transaction: ${formatPrice(person.avgTransaction)}`}</span>
                    <span>{`${share(person.transactions, transactions).toFixed(1)}% of transactions`}</span>
                  </div>
                </li>
              ))}
            </ol>
          </Card>
          <Card title="Sales Distribution">
            <ul className="flex flex-col gap-4 text-sm">
              {people.map((person) => {
                // Measured against the top seller, not against the revenue, so the first bar fills
                // the row. With sales of 200 and 50 the widths are 100% and 25%, while the
                // leaderboard gives these people 80.0% and 20.0% of the total.
                const width = share(person.totalSales, top.totalSales)
                // Shown exactly once: inside the bar if that is wider than 15%, otherwise beside
                // it, where a short bar leaves room. The two conditions below must stay opposites,
                // or the amount would appear twice or not at all.
                const amount = formatPrice(person.totalSales)
                return (
                  <li key={key(person)}>
                    <div className="mb-1 flex justify-between gap-3">
                      <span className="truncate text-ink">{label(person)}</span>
                      <span className="shrink-0 text-ink-faint text-xs tabular-nums">
                        {`${person.transactions} transactions`}
                      </span>
                    </div>
                    <div className="flex h-6 items-center rounded-md bg-ink/6 text-xs tabular-nums">
                      <div
                        className="flex h-full min-w-fit items-center justify-end whitespace-nowrap rounded-md bg-brand-600 text-white"
                        style={{ width: `${width}%` }}
                      >
                        {width > 15 && <span className="px-2">{amount}</span>}
                      </div>
                      {width <= 15 && <span className="px-2 text-ink-soft">{amount}</span>}
                    </div>
                  </li>
                )
              })}
            </ul>
          </Card>
        </div>
      )}
    </div>
  )
}
