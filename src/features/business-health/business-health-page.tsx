import { useQuery } from '@tanstack/react-query'
import { HeartPulse, RotateCw } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { BusinessHealthScoreCard } from './business-health-score-card'
import { HealthDimensionsCard } from './health-dimensions-card'
import { HealthInsightsCard } from './health-insights-card'
import { resolveBaselineStatus } from './health-levels'
import { type CreditScoreCalculation, creditScoresQuery, refreshBusinessHealth } from './health-service'
import { ScoreTrendsCard } from './score-trends-card'

function HealthProfile({
  score,
  history,
}: {
  score: CreditScoreCalculation
  history: CreditScoreCalculation[]
}) {
  const confidence = resolveBaselineStatus(score)
  return (
    <>
      {confidence.key === 'establishing' && (
        <Notice tone="warning" title="Building your profile">
          {confidence.note}
        </Notice>
      )}
      <div className="grid gap-4 lg:grid-cols-2">
        <BusinessHealthScoreCard score={score} previousScore={history[1]?.score_value} />
        <HealthInsightsCard tips={score.component_details?.tips} />
        <HealthDimensionsCard dimensions={score.component_details?.dimensions} />
        <ScoreTrendsCard history={history} />
      </div>
      <Card title="About this score">
        <ul className="flex list-disc flex-col gap-1.5 pl-4 text-ink-soft text-sm">
          <li>
            Business Health is a 300–850 indicator computed from your commercial performance, operational
            trust, customer demand, and stability. It refreshes automatically and can be refreshed manually at
            most once per hour.
          </li>
          <li>
            It is an internal indicator of your store's health, not a credit rating from a licensed bureau or
            a guarantee of creditworthiness. You may share this report as supporting documentation when
            applying for business financing.
          </li>
          <li>Your data stays private to you and authorized users within your organization.</li>
        </ul>
      </Card>
    </>
  )
}

export default function BusinessHealthPage() {
  const { storeName } = useCurrentStore()
  const timeZone = useStoreTimezone()
  const query = useQuery(creditScoresQuery(useStoreId()))
  const refresh = useStoreMutation({
    mutationFn: (storeId) => refreshBusinessHealth(storeId, 'manual'),
    invalidates: [['business-health']],
    errorToast: false,
  })
  if (query.isPending || refresh.isPending) return <PageSkeleton statCards={0} body="charts" />

  const score = query.data?.[0]
  const status = score
    ? `Updated ${formatStoreDateTime(score.calculated_at, timeZone)}`
    : 'Not calculated yet'
  return (
    <div className="flex flex-col gap-5">
      <PageHeader
        title="Business Health"
        description={[storeName, query.data && status].filter(Boolean).join(' · ')}
        actions={
          <Button icon={<RotateCw />} onClick={() => refresh.mutate()}>
            Refresh
          </Button>
        }
      />
      {refresh.error ? (
        <Notice tone="danger" title="Couldn't refresh Business Health">
          {refresh.error.message}
        </Notice>
      ) : (
        <QueryState query={query} errorTitle="Failed to fetch credit score">
          {(history) =>
            score ? (
              <HealthProfile score={score} history={history} />
            ) : (
              <Card>
                <EmptyState
                  icon={<HeartPulse />}
                  title="No Business Health score yet"
                  description="Your Business Health profile is built from your sales, operations, customers and standing. It appears automatically once your store makes its first sale."
                  action={
                    <Button variant="primary" onClick={() => refresh.mutate()}>
                      Calculate now
                    </Button>
                  }
                />
              </Card>
            )
          }
        </QueryState>
      )}
    </div>
  )
}
