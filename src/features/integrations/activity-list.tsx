import type { UseQueryResult } from '@tanstack/react-query'
import { CircleCheck, CircleMinus, RotateCw, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { CompactPagination } from '@/shared/lists/compact-pagination'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { type ActivityEntry, activityDetail, formatActivityAge } from './activity-text'

const PAGE_SIZE = 10

/** How a connector describes an entry: its name, how it was sent, and an icon for its channel. */
type Describe<Entry> = (entry: Entry) => { label: string; sent: string; icon?: ReactNode }

function StatusIcon({ status }: { status: string }) {
  if (status === 'sent') return <CircleCheck aria-hidden="true" className="text-success-ink" />
  if (status === 'failed') return <TriangleAlert aria-hidden="true" className="text-danger" />
  return <CircleMinus aria-hidden="true" />
}

function Pages<Entry extends ActivityEntry>({
  entries,
  describe,
}: {
  entries: Entry[]
  describe: Describe<Entry>
}) {
  const list = useListState({ filters: {}, pageSize: PAGE_SIZE })
  if (list.page > list.rangeOf(entries.length).pages) list.setPage(1)
  return (
    <>
      <ul className="divide-y divide-line-soft">
        {list.pageOf([...entries.entries()]).map(([position, entry]) => {
          const { label, sent, icon } = describe(entry)
          return (
            <li
              key={position}
              className="flex gap-3 px-5 py-2.5 text-ink-faint text-sm [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0"
            >
              <StatusIcon status={entry.status} />
              {icon}
              <div className="min-w-0 flex-1">
                <p className="font-medium text-ink">{label}</p>
                <p className="break-words text-ink-soft text-xs">{activityDetail(entry, sent)}</p>
              </div>
              <time dateTime={entry.updated_at} className="text-xs tabular-nums">
                {formatActivityAge(entry.updated_at)}
              </time>
            </li>
          )
        })}
      </ul>
      <CompactPagination
        label="activity"
        buttonSize="md"
        className="border-line-soft border-t px-5 py-2"
        {...list.pagination(entries.length)}
      />
    </>
  )
}

interface ActivityListProps<Entry> {
  title: string
  description: string
  query: UseQueryResult<Entry[]>
  empty: ReactNode
  describe: Describe<Entry>
}

/** What a connector has sent lately, ten entries to a page. */
export function ActivityList<Entry extends ActivityEntry>({
  query,
  empty,
  describe,
  ...heading
}: ActivityListProps<Entry>) {
  return (
    <Card
      flush
      {...heading}
      actions={
        <Button size="sm" icon={<RotateCw />} busy={query.isFetching} onClick={() => query.refetch()}>
          Refresh
        </Button>
      }
    >
      <QueryState query={query} loading={<ListRowsSkeleton />} empty={empty}>
        {(entries) => <Pages entries={entries} describe={describe} />}
      </QueryState>
    </Card>
  )
}
