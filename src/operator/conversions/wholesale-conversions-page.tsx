/*
 * Lists wholesale conversion requests by status and opens one of them for review. The status tab
 * decides what is fetched, while the search and the paging work in the browser on the rows already
 * loaded. Rows pass through in that order: fetched, filtered by merchant or agency name, then cut
 * to the current page. Clicking a row or its eye button stores the entry in local state, which
 * mounts the dialog until it is closed.
 */
import { useQuery } from '@tanstack/react-query'
import { Eye, Repeat } from 'lucide-react'
import { useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { matchesSearch } from '@/ui/matches-search'
import { PageHeader } from '@/ui/page-header'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ReviewStatusBadge } from '../review-status-badge'
import { ConversionDialog } from './conversion-dialog'
import { agencyOf, revenueOf, vendorTypeOf } from './conversion-labels'
import { type ConversionQueueEntry, conversionQueueQuery } from './conversions-service'

/**
 * Each value is used both as the tab's identity and as the status passed to the queue query, so a
 * new tab needs a value that the query understands.
 */
const TABS = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
  { value: 'all', label: 'All' },
]

/**
 * These two renderers serve the table columns and also the `primary` and `trailing` slots of the
 * list, which keeps both layouts showing the same content.
 */
const nameOf = (entry: ConversionQueueEntry) => entry.store_name
const statusOf = (entry: ConversionQueueEntry) => <ReviewStatusBadge status={entry.status} />

/**
 * The columns hidden on mobile are the ones whose content the list also receives as `primary`,
 * `secondary` and `trailing`. Hiding another column there without giving it such a slot would drop
 * its data from small screens.
 */
const COLUMNS: DataListColumn<ConversionQueueEntry>[] = [
  {
    key: 'merchant',
    header: 'Merchant',
    mobile: 'hidden',
    wraps: true,
    className: 'font-medium text-ink',
    cell: nameOf,
  },
  { key: 'agency', header: 'Agency', mobile: 'hidden', cell: agencyOf },
  { key: 'type', header: 'Type', cell: vendorTypeOf },
  {
    key: 'history',
    header: 'Trading history',
    tablet: 'hidden',
    // Puts order count, revenue and store age in one cell, so the facts weighed in a decision can
    // be compared row by row.
    cell: (entry) =>
      `${formatCount(entry.paid_orders, 'order')} · ${revenueOf(entry)} · ${formatCount(entry.store_age_days, 'day')} old`,
  },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
]

export default function WholesaleConversionsPage() {
  // The page opens on pending requests. Search and status share one filter state, but only
  // `status` reaches the query, so typing in the search box triggers no new fetch.
  const list = useListState({ filters: { search: '', status: 'pending' }, pageSize: 12 })
  const { search, status } = list.filters
  const query = useQuery(conversionQueueQuery(status))
  // Holds the entry itself instead of its id. The dialog therefore keeps its data when a refetch
  // or a filter change removes the row from the list.
  const [open, setOpen] = useState<ConversionQueueEntry>()
  // Data is undefined until the first load finishes, and the empty array stands in for it so that
  // filtering and counting still work.
  const matchingRows = (query.data ?? []).filter((entry) =>
    matchesSearch([entry.store_name, entry.agency_name], search),
  )
  // Paging comes after filtering so that the counts agree. With 30 matches and 12 rows to a page,
  // the first page reads "Showing 12 of 30" and the third shows the last 6.
  const shownRows = list.pageOf(matchingRows)
  // The toolbar is hidden only when the loaded status has no requests at all. The empty state
  // depends on the filtered rows instead, so a search without matches shows it while the search
  // box stays in reach to be changed. During loading the length is undefined, which also keeps the
  // toolbar visible.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Wholesale conversions"
        description="Agencies request wholesale for a merchant they manage. Review the store's trading history, then convert or decline."
      />
      <Tabs
        label="Status"
        items={TABS}
        value={status}
        onValueChange={(status) => list.setFilters({ status })}
      >
        <TabPanel value={status} className="flex flex-col gap-3">
          {query.data?.length !== 0 && (
            <ListToolbar
              end={
                matchingRows.length > 0 && (
                  <p className="text-ink-soft text-sm tabular-nums">{`Showing ${shownRows.length} of ${matchingRows.length}`}</p>
                )
              }
              list={list}
              label="Search merchant or agency"
            />
          )}
          <QueryState
            query={query}
            errorTitle="Failed to load requests"
            isEmpty={matchingRows.length === 0}
            empty={
              <EmptyState
                icon={<Repeat />}
                title={status === 'all' ? 'No requests' : `No ${status} requests`}
                description="Requests from agencies appear here for review."
              />
            }
          >
            {() => (
              <div ref={list.topRef} className="scroll-mt-20">
                <ResponsiveDataList
                  label="Wholesale requests"
                  items={shownRows}
                  columns={COLUMNS}
                  rowKey={(entry) => entry.request_id}
                  primary={nameOf}
                  secondary={(entry) => entry.agency_name}
                  trailing={statusOf}
                  onRowClick={setOpen}
                  actionsHeader="Actions"
                  actions={(entry) => (
                    <IconButton label="Review" icon={<Eye />} onClick={() => setOpen(entry)} />
                  )}
                />
                <PaginationFooter {...list.pagination(matchingRows.length)} label="requests" />
              </div>
            )}
          </QueryState>
        </TabPanel>
      </Tabs>
      {open && <ConversionDialog entry={open} onClose={() => setOpen(undefined)} />}
    </div>
  )
}
