import { useQuery } from '@tanstack/react-query'
import {
  Activity,
  ChevronLeft,
  ChevronRight,
  CircleCheck,
  CircleMinus,
  RotateCw,
  TriangleAlert,
} from 'lucide-react'
import { useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { pageCount, pageRange, pageRows } from '@/ui/pagination'
import {
  activityDetail,
  formatActivityAge,
  KLAVIYO_EVENT_LABELS,
  type KlaviyoActivityEntry,
} from './activity-text'
import { activityQuery } from './klaviyo-service'

const KLAVIYO_ACTIVITY_PAGE_SIZE = 10

function StatusIcon({ status }: { status: string }) {
  if (status === 'sent') return <CircleCheck aria-hidden="true" className="text-success-ink" />
  if (status === 'failed') return <TriangleAlert aria-hidden="true" className="text-danger" />
  return <CircleMinus aria-hidden="true" className="text-ink-faint" />
}

function ActivityPages({ entries }: { entries: KlaviyoActivityEntry[] }) {
  const [page, setPage] = useState(1)
  const pages = pageCount(entries.length, KLAVIYO_ACTIVITY_PAGE_SIZE)
  if (page > pages) setPage(1)
  const { first, last } = pageRange(page, entries.length, KLAVIYO_ACTIVITY_PAGE_SIZE)
  return (
    <>
      <ul>
        {pageRows(entries, page, KLAVIYO_ACTIVITY_PAGE_SIZE).map((entry) => (
          <li
            key={entry.event_type + entry.record_id}
            className="flex gap-3 border-line-soft border-t px-5 py-2.5 text-sm [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0"
          >
            <StatusIcon status={entry.status} />
            <div className="min-w-0 flex-1">
              <p className="font-medium text-ink">
                {KLAVIYO_EVENT_LABELS[entry.event_type] ?? entry.event_type}
              </p>
              <p className="break-words text-ink-soft text-xs">{activityDetail(entry)}</p>
            </div>
            <time dateTime={entry.updated_at} className="text-ink-faint text-xs tabular-nums">
              {formatActivityAge(entry.updated_at)}
            </time>
          </li>
        ))}
      </ul>
      {pages > 1 && (
        <div className="flex items-center gap-2 border-line-soft border-t px-5 py-2 text-ink-soft text-sm tabular-nums">
          <p className="flex-1">{`Showing ${first}–${last} of ${entries.length}`}</p>
          <IconButton
            label="Previous page"
            icon={<ChevronLeft />}
            disabled={page === 1}
            onClick={() => setPage(page - 1)}
          />
          {`${page} / ${pages}`}
          <IconButton
            label="Next page"
            icon={<ChevronRight />}
            disabled={page === pages}
            onClick={() => setPage(page + 1)}
          />
        </div>
      )}
    </>
  )
}

export function KlaviyoSyncActivity({ storeId, connected }: { storeId: string; connected: boolean }) {
  const platform = usePlatformDisplayName()
  const activity = useQuery({ ...activityQuery(storeId), enabled: connected })
  if (!connected) {
    return (
      <Card flush>
        <EmptyState
          icon={<Activity />}
          title="No activity yet"
          description="Connect Klaviyo in the Marketing section to start syncing — activity will appear here."
        />
      </Card>
    )
  }
  return (
    <Card
      flush
      title="Klaviyo sync activity"
      description={`What ${platform} has sent to your Klaviyo account.`}
      actions={
        <Button size="sm" icon={<RotateCw />} busy={activity.isFetching} onClick={() => activity.refetch()}>
          Refresh
        </Button>
      }
    >
      <QueryState
        query={activity}
        loading={<ListRowsSkeleton />}
        empty={
          <EmptyState title="No sync activity yet. New customers, orders, in-store sales, and abandoned carts will appear here as they sync." />
        }
      >
        {(entries) => <ActivityPages entries={entries} />}
      </QueryState>
    </Card>
  )
}
