/*
 * Puts the infrastructure figures of the operator area on one page: limits, overall status,
 * incidents, services, latency and uptime. One status query feeds most panels through props, while
 * the limits and incidents panels load their own data. Both header buttons aim at
 * INFRASTRUCTURE_KEY: Refresh invalidates what is stored under it, and Check Now first runs a new
 * check. The result of that check appears as a notice above the panels.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Activity, RotateCw } from 'lucide-react'
import { useAuth } from '@/foundation/auth/use-auth'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { API_WORKER_LABELS } from '@/foundation/deployment/api-workers'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { OutageHistoryPanel, RawChecksTable } from './check-history'
import { StatusOverallBanner, StatusServicesList } from './current-status'
import { IncidentsPanel } from './incidents/incidents-panel'
import { LatencyTrendChart } from './latency-trend-chart'
import { RequestLimitsPanel } from './limits/request-limits-panel'
import { INFRASTRUCTURE_KEY, runStatusCheck, statusQuery } from './status-service'
import { UptimeStrip } from './uptime-strip'

/**
 * The body has three outcomes, tested in this order: a query error, a latest check, no check yet.
 * As the error comes first, a failed refetch replaces the panels even if older data is still
 * cached. The limits panel sits outside that choice and stays usable in all three.
 */
export default function InfrastructureHealthPage() {
  // The email travels down to the throttle controls, which send the confirmation code to it.
  // Without a user it is passed as null.
  const { user } = useAuth()
  const queryClient = useQueryClient()
  // isPending is true only while there is no result yet and drives the skeleton. isFetching also
  // covers refetches and drives the busy state of Refresh and of the retry button.
  const { data, error, isPending, isFetching } = useQuery(statusQuery)
  // The error toast is off because the page shows the failure itself, in a notice that stays.
  const check = useAppMutation({
    mutationFn: runStatusCheck,
    invalidates: [INFRASTRUCTURE_KEY],
    errorToast: false,
  })
  // Query keys match by prefix, so this also reaches the incidents and limits queries, whose keys
  // start with the same parts.
  const refresh = () => void queryClient.invalidateQueries({ queryKey: INFRASTRUCTURE_KEY })

  // Must stay below the hooks: React needs the same hooks to run on each render.
  if (isPending) return <PageSkeleton statCards={0} body="both" showHeaderAction />
  return (
    <>
      <PageHeader
        className="mb-5"
        title="Infrastructure Health"
        description={`API worker status across all ${Object.keys(API_WORKER_LABELS).length} public-facing services. Checked every 5 minutes — history retained for 90 days.`}
        actions={
          <>
            <Button icon={<RotateCw />} busy={isFetching} onClick={refresh}>
              Refresh
            </Button>
            <Button
              variant="primary"
              icon={<Activity />}
              busy={check.isPending}
              onClick={() => check.mutate()}
            >
              {check.isPending ? 'Checking…' : 'Check Now'}
            </Button>
          </>
        }
      />
      <div className="flex flex-col gap-6">
        {check.isSuccess && <Notice tone="success" title={`Recorded: ${check.data}`} />}
        {check.isError && (
          <Notice tone="danger" title={getEdgeErrorMessage(check.error, 'Status check failed')} />
        )}
        <RequestLimitsPanel actorEmail={user?.email ?? null} />
        {error ? (
          <Card>
            <FailedState
              title="The status could not be loaded"
              error={error}
              onRetry={refresh}
              retrying={isFetching}
            />
          </Card>
        ) : data.latest ? (
          <>
            <StatusOverallBanner check={data.latest} />
            <IncidentsPanel />
            <StatusServicesList workers={data.latest.results.workers ?? {}} />
            <LatencyTrendChart history={data.recent} />
            <UptimeStrip daily={data.daily} />
            <div className="grid items-start gap-6 xl:grid-cols-2">
              <OutageHistoryPanel history={data.failed} />
              <RawChecksTable history={data.recent} />
            </div>
          </>
        ) : (
          <Card>
            <EmptyState
              icon={<Activity />}
              title="No status data yet."
              description={'The monitor runs every 5 minutes, or click "Check Now".'}
            />
          </Card>
        )}
      </div>
    </>
  )
}
