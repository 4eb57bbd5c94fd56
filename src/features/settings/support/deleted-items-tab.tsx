/*
 * Lists what was recently deleted in the store and lets a person restore the items marked as
 * restorable. The query brings the items, the list state cuts them into pages, and the restore
 * mutation takes a whole item and refreshes the data afterwards. Rows are told apart by audit_id
 * throughout, for the React key and for the busy button alike.
 */
import { useQuery } from '@tanstack/react-query'
import { RotateCcw, Trash2 } from 'lucide-react'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { SUPPORT_PAGE_SIZE } from '@/shared/support-requests'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { type DeletedItem, deletedItemsQuery, restoreDeletedItem } from './support-service'

/**
 * Uses || and not ??, so an empty label is replaced as well as a missing one.
 */
const labelOf = (item: DeletedItem) => item.label || 'Untitled'
/**
 * Turns a stored type in snake case into words a person can read.
 */
const kindOf = (item: DeletedItem) => humanizeSnakeCase(item.entity_type)

export function DeletedItemsTab() {
  const timeZone = useStoreTimezone()
  const query = useQuery(deletedItemsQuery(useStoreId()))
  // The paging happens here and not in the query: the footer is given the length of the full list,
  // and pageOf picks the rows of the current page from it.
  const list = useListState({ filters: {}, pageSize: SUPPORT_PAGE_SIZE })
  // The invalidated key is empty on purpose. In TanStack Query a key matches each longer one that
  // begins with it, so an empty one reaches more than this list.
  const restore = useStoreMutation({
    mutationFn: restoreDeletedItem,
    // The record may belong in any of the store's lists.
    invalidates: [[]],
    successToast: 'Restored. Check that it looks right before using it again.',
    errorToast: (error) => ({ title: getEdgeErrorMessage(error, 'Could not restore that one.') }),
  })
  // Item and type are hidden on mobile because the list gets the same two functions as its primary
  // and secondary text there; showing the columns too would print them twice.
  const columns: DataListColumn<DeletedItem>[] = [
    { key: 'item', header: 'Item', mobile: 'hidden', className: 'font-medium text-ink', cell: labelOf },
    { key: 'type', header: 'Type', mobile: 'hidden', cell: kindOf },
    {
      key: 'deleted',
      header: 'Deleted',
      mobile: 'meta',
      // Shown in the store's time zone, so that people in different places read the same time for
      // one deletion.
      cell: (item) => formatStoreDateTime(item.deleted_at, timeZone),
    },
  ]
  // Comparing with the pending input makes only the pressed row busy; the mutation's own pending
  // flag would set every button spinning. Items that are not restorable get a text in place of the
  // button.
  const action = (item: DeletedItem) =>
    item.restorable ? (
      <Button
        size="sm"
        icon={<RotateCcw />}
        busy={restore.pendingInput?.audit_id === item.audit_id}
        onClick={() => restore.mutate(item)}
      >
        Restore
      </Button>
    ) : (
      <span className="text-ink-faint text-xs">Needs a person</span>
    )

  // topRef marks the top of the list for the list state. QueryState calls the inner function with
  // loaded items, so the code in it need not deal with loading, failure or an empty list.
  return (
    <div ref={list.topRef} className="flex flex-col gap-4">
      <Notice>
        Anything removed in the last 90 days. Most of it can be restored here — a restored item comes back
        complete, and anything that grants access is left for a person to handle.
      </Notice>
      <QueryState
        query={query}
        errorTitle="Could not load recently deleted items."
        empty={<EmptyState icon={<Trash2 />} title="Nothing has been deleted recently." />}
      >
        {(items) => (
          <>
            <ResponsiveDataList
              label="Recently deleted"
              items={list.pageOf(items)}
              columns={columns}
              rowKey={(item) => item.audit_id}
              primary={labelOf}
              secondary={kindOf}
              actions={action}
            />
            <PaginationFooter label="items" {...list.pagination(items.length)} />
          </>
        )}
      </QueryState>
    </div>
  )
}
