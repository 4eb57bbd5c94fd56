/*
 * Shows how loaded the database connections are, the controls for the write limit, and the stores
 * that come closest to it. The throttle config gates the section: its children mount once it has
 * loaded, and only then do the saturation and store queries start. Each child runs its own query,
 * so a slow one doesn't hold back the others. The refresh button invalidates LIMITS_KEY, which
 * covers all three.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Gauge, RotateCw } from 'lucide-react'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { ListSection } from '../../list-section'
import {
  LIMITS_KEY,
  saturationQuery,
  type ThrottleMetric,
  throttleConfigQuery,
  throttleMetricsQuery,
} from './limits-service'
import { ThrottleControls } from './throttle-controls'

/**
 * Renders nothing while loading or if no data could be loaded, so the controls below don't depend
 * on these figures.
 */
function SaturationCards() {
  const { data } = useQuery(saturationQuery)
  if (!data) return null
  // A missing percentage counts as 0 and gets no colour. The higher threshold has to be tested
  // first: 85 is danger and 65 is warning, but with the order turned round 85 would stop at
  // warning.
  const percentHeld = data.pct_held ?? 0
  return (
    <StatGrid>
      <StatCard
        label="Connections held"
        value={
          <span
            className={percentHeld >= 80 ? 'text-danger-ink' : percentHeld >= 60 ? 'text-warning-ink' : ''}
          >
            {data.connections_held}/{data.max_connections}
          </span>
        }
        detail={`${percentHeld}% of the pool`}
      />
      <StatCard label="Actually running" value={data.connections_active} detail="The rest are idle" />
      <StatCard
        label="Stuck in a transaction"
        value={
          <span className={data.idle_in_transaction > 0 ? 'text-warning-ink' : ''}>
            {data.idle_in_transaction}
          </span>
        }
        detail={data.longest_txn_seconds > 0 ? `longest ${data.longest_txn_seconds}s` : 'none open'}
      />
      <StatCard
        label="Queued work"
        value={data.queue_depth?.toLocaleString() ?? '—'}
        detail="Waiting to be processed"
      />
    </StatGrid>
  )
}

// Without the mark, a store's reads would pass for a second row of writes.
const storeOf = (row: ThrottleMetric) =>
  row.verb_class === 'read' ? `${row.store_name} (reads)` : row.store_name

/**
 * Tone by share of the limit: 69 is success, 70 to 99 is warning, 100 and above is danger. A
 * missing share is shown as 0% in the success tone. The list uses this both as its trailing
 * element and as a column cell.
 */
function shareOf({ pct_of_limit }: ThrottleMetric) {
  const percent = pct_of_limit ?? 0
  return <Badge tone={percent >= 100 ? 'danger' : percent >= 70 ? 'warning' : 'success'}>{percent}%</Badge>
}

/**
 * A store can have one row for each verb class, so the row key joins the store id and the class.
 * The id alone would give two rows the same key. The columns marked hidden on mobile repeat what
 * primary, secondary and trailing already carry, so a new column needs a decision on where its
 * value goes on a small screen.
 */
function BusiestStores() {
  const query = useQuery(throttleMetricsQuery)
  return (
    <ListSection
      title="Busiest stores, last 24 hours"
      description="Peak writes in any single minute, against the current limit. A store well under the limit is unaffected whether limits are enforced or not."
    >
      <QueryState query={query}>
        {(rows) => (
          <ResponsiveDataList
            label="Busiest stores"
            items={rows}
            rowKey={(row) => `${row.store_id} ${row.verb_class}`}
            primary={storeOf}
            secondary={(row) =>
              `${row.peak_per_min.toLocaleString()} peak / min of ${row.limit_per_min.toLocaleString()}`
            }
            trailing={shareOf}
            columns={[
              { key: 'store', header: 'Store', mobile: 'hidden', className: 'text-ink', cell: storeOf },
              {
                key: 'peak',
                header: 'Peak / min',
                mobile: 'hidden',
                numeric: true,
                // Formatted by the locale of the browser, as in the secondary line, so both
                // layouts show the same text.
                cell: (row) => row.peak_per_min.toLocaleString(),
              },
              {
                key: 'limit',
                header: 'Limit',
                mobile: 'hidden',
                numeric: true,
                cell: (row) => row.limit_per_min.toLocaleString(),
              },
              { key: 'share', header: 'Of limit', mobile: 'hidden', numeric: true, cell: shareOf },
              {
                key: 'over',
                header: 'Over limit',
                numeric: true,
                mobile: 'meta',
                // The count is shown as minutes: 3 becomes "3 min", and 0 becomes a dash.
                cell: (row) => (row.exceeded_count > 0 ? `${row.exceeded_count} min` : '—'),
              },
            ]}
            empty={
              <EmptyState
                title="No activity recorded yet"
                description="Counts appear here as stores make requests."
              />
            }
          />
        )}
      </QueryState>
    </ListSection>
  )
}

/**
 * A null actorEmail still shows the controls; it only matters when a confirmation code has to be
 * sent.
 */
export function RequestLimitsPanel({ actorEmail }: { actorEmail: string | null }) {
  const queryClient = useQueryClient()
  // The busy state of the refresh button follows this query alone, so it can end while the cards
  // or the store list are still loading.
  const query = useQuery(throttleConfigQuery)
  return (
    <QueryState query={query} errorTitle="Throttle settings are unavailable.">
      {(config) => (
        <section aria-label="Request Limits" className="flex flex-col gap-4">
          <header className="flex items-start justify-between gap-4">
            <div>
              <h2 className="flex items-center gap-2 font-semibold text-sm">
                <Gauge aria-hidden="true" className="size-4 text-ink-faint" />
                Request Limits
              </h2>
              <p className="mt-0.5 text-ink-soft text-sm">
                Caps how many writes a single store can make per minute, so one runaway integration cannot
                slow the platform for everyone else.
              </p>
            </div>
            <Button
              size="sm"
              icon={<RotateCw />}
              busy={query.isFetching}
              onClick={() => void queryClient.invalidateQueries({ queryKey: LIMITS_KEY })}
            >
              Refresh
            </Button>
          </header>
          <SaturationCards />
          <ThrottleControls config={config} actorEmail={actorEmail} />
          <BusiestStores />
        </section>
      )}
    </QueryState>
  )
}
