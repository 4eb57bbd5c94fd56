/*
 * Shows the generator's headline totals and the time they were read. One query supplies the page;
 * QuarroPage decides whether the skeleton, the failure card or the figures appear, and calls the
 * render function only with loaded data. The refresh button resets the query under the same key
 * that the query was built with, so both must keep coming from overviewQuery.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { RotateCw } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Button } from '@/ui/button'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { QuarroPage } from './quarro-page'
import { overviewQuery } from './quarro-service'

export default function QuarroOverviewPage() {
  // The override must follow the spread: it replaces the keepPreviousData that the shared options
  // carry, so no earlier result can stand in while this query is pending.
  const query = useQuery({ ...overviewQuery, placeholderData: undefined })
  const queryClient = useQueryClient()
  // A reset, not a refetch: the skeleton replaces the old figures until the new ones arrive.
  const refresh = () => void queryClient.resetQueries({ queryKey: overviewQuery.queryKey })
  const zone = useStoreTimezone()
  return (
    <QuarroPage
      title="Quarro"
      description="The storefront generator, and what has been built on it."
      actions={
        <Button icon={<RotateCw />} onClick={refresh}>
          Refresh
        </Button>
      }
      query={query}
      skeleton={{ statCards: 4, body: 'none' }}
    >
      {(overview) => (
        <>
          <StatGrid>
            <StatCard label="Workspaces" value={overview.workspaces.toLocaleString()} />
            <StatCard label="Users" value={overview.users.toLocaleString()} />
            <StatCard label="Storefronts" value={overview.storefronts.toLocaleString()} />
            <StatCard
              label="Built in the last 30 days"
              value={overview.storefrontsLast30Days.toLocaleString()}
            />
          </StatGrid>
          <p className="text-ink-soft text-xs">
            Read from Quarro at {formatStoreDateTime(overview.generatedAt, zone)}.
          </p>
        </>
      )}
    </QuarroPage>
  )
}
