/*
 * Shows the returns of the store as a searchable, filtered and paged list. The list state holds
 * filters and page, the paged query turns them into a request for `returnsQuery`, and the rows go
 * to ReturnsList. While returns automation is off, a notice above the list says so, yet earlier
 * returns remain readable. A store without returns gets an invitation to record the first one, in
 * place of the search tools.
 */
import { Undo2 } from 'lucide-react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { type ListFilter, ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { buttonStyles } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { PaginationFooter } from '@/ui/pagination-footer'
import { RETURN_STATUSES, RETURN_TYPES } from './return-badges'
import { ReturnsList } from './returns-list'
import { type ReturnFilters, returnsQuery } from './returns-service'

const PAGE_SIZE = 10

/**
 * Used for the channel filter. The values are compared with the `channel` column as they are.
 */
const CHANNELS = [
  { value: 'online', label: 'Online' },
  { value: 'pos', label: 'In-store' },
]

/**
 * Each name is a field of ReturnFilters. The first option of each filter has the value "all",
 * which is also the starting value of the list state and the one for which listReturns adds no
 * condition.
 */
const FILTERS: ListFilter<ReturnFilters>[] = [
  {
    name: 'channel',
    label: 'Filter by channel',
    options: [{ value: 'all', label: 'All channels' }, ...CHANNELS],
  },
  {
    name: 'status',
    label: 'Filter by status',
    options: [{ value: 'all', label: 'All status' }, ...RETURN_STATUSES],
  },
  { name: 'type', label: 'Filter by type', options: [{ value: 'all', label: 'All types' }, ...RETURN_TYPES] },
]

interface ReturnsTabProps {
  /**
   * Affects the notice, the wording of the empty list and the offer to record a return, and does
   * not hide the list.
   */
  returnsEnabled: boolean
  /**
   * Passed on to the rows; the page answers it by putting the id into the address.
   */
  onViewDetails: (id: string) => void
}

export function ReturnsTab({ returnsEnabled, onViewDetails }: ReturnsTabProps) {
  const storeId = useStoreId()
  // Links to the settings and to the form for a new return appear only for those who may open
  // them. A link shown regardless would lead some staff to a page that is closed to them.
  const { mayOpen } = usePermissions()
  // The starting values have to be the ones that mean "no filter". Otherwise the list would begin
  // with returns left out.
  const list = useListState<ReturnFilters>({
    filters: { search: '', channel: 'all', status: 'all', type: 'all' },
    pageSize: PAGE_SIZE,
  })
  // Builds the query anew from the request of the current page and filters. The request is part of
  // the query key, so pages are cached separately.
  const query = usePagedQuery(list, (request) => returnsQuery(storeId, request))

  // True only for an empty result without filters. If a search finds nothing, the toolbar has to
  // stay, or the user could not clear it. While the first page loads, `total` is undefined and the
  // toolbar is shown.
  const isNew = query.data?.total === 0 && !list.isFiltered

  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-3">
      {!returnsEnabled && (
        <Notice
          tone="warning"
          title="Returns automation is off"
          action={
            mayOpen('/settings') && (
              <Link to="/settings/general#returns" className={buttonStyles({ size: 'sm' })}>
                Go to Settings
              </Link>
            )
          }
        >
          Returns are being handled outside the system (e.g. items damaged in transit or a wrong item). Turn
          on automation to restock inventory and post refund/store-credit accounting.
        </Notice>
      )}
      {!isNew && (
        <ListToolbar
          list={list}
          label="Search returns"
          placeholder="Search by return, sale or order number, customer or reason..."
          isWide
          filters={FILTERS}
        />
      )}
      <QueryState query={query} errorTitle="Failed to load returns data. Please try again.">
        {({ rows, total }) => {
          // The positions of the first and last row shown, counted within all matches, for the
          // line above the list.
          const { first, last } = list.rangeOf(total)
          return (
            <>
              {total === 0 ? (
                <ListEmptyState
                  list={list}
                  label="returns"
                  icon={<Undo2 />}
                  title="No returns found"
                  description={
                    returnsEnabled
                      ? 'When a customer brings something back, record it here.'
                      : 'To record here what customers bring back, an owner or administrator has to turn returns automation on first.'
                  }
                  action={
                    returnsEnabled &&
                    mayOpen('/returns/new') && (
                      <Link to="/returns/new" className={buttonStyles({ variant: 'primary' })}>
                        Record a return
                      </Link>
                    )
                  }
                />
              ) : (
                <>
                  <div className="flex justify-between gap-4 text-ink-faint text-xs">
                    <p>{`Showing ${first}-${last} of ${total} returns`}</p>
                    <p className="max-md:hidden">In-store returns are recorded here</p>
                  </div>
                  <ReturnsList returns={rows} onViewDetails={onViewDetails} />
                  <PaginationFooter label="returns" {...list.pagination(total)} />
                </>
              )}
            </>
          )
        }}
      </QueryState>
    </div>
  )
}
