/*
 * Shows the store's collections as a searchable, paged list that can be narrowed by status.
 * `useListState` holds the search, status and page; the query is built from that state, and the
 * toolbar, empty state and footer work on the same `list` object. Row actions and their dialogs
 * come from `useCollectionActions`.
 */
import { HandCoins } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { type CollectionFilters, collectionsQuery } from '@/services/receivables/receivables-service'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { firstStep } from '@/shared/lists/first-step'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useLinkedFilters } from '@/shared/lists/use-linked-filters'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { PaginationFooter } from '@/ui/pagination-footer'
import { CollectionList } from './collection-list'
import { COLLECTION_STATUSES } from './collection-status-badge'
import { useCollectionActions } from './use-collection-actions'

/**
 * The added 'all' entry is the value that the status filter starts with in `CollectionsTab`, so
 * the two must stay equal.
 */
const STATUS_OPTIONS = [{ value: 'all', label: 'All Status' }, ...COLLECTION_STATUSES]

export function CollectionsTab({ addButton }: { addButton: ReactNode }) {
  const storeId = useStoreId()
  const list = useListState<CollectionFilters>({ filters: { search: '', status: 'all' }, pageSize: 10 })
  useLinkedFilters(list, { status: STATUS_OPTIONS })
  const query = usePagedQuery(list, (request) => collectionsQuery(storeId, request))
  const actions = useCollectionActions()

  // Counts as 0 until data arrives, which hides the "Showing" text in the meantime.
  const total = query.data?.total ?? 0
  const { first, last } = list.rangeOf(total)
  // Compares the loaded total, not `total`, which is also 0 during loading: the toolbar would
  // otherwise be missing until the first answer. A filter that matches nothing doesn't count as
  // new either, so the toolbar stays and the filter can be changed back.
  const isNew = query.data?.total === 0 && !list.isFiltered
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      {!isNew && (
        <ListToolbar
          list={list}
          label="Search collections"
          filters={[{ name: 'status', label: 'Status', options: STATUS_OPTIONS }]}
          end={
            total > 0 && (
              <p className="text-ink-faint text-sm">{`Showing ${first}-${last} of ${total} collections`}</p>
            )
          }
        />
      )}
      <QueryState
        query={query}
        errorTitle="Failed to load data. Please try again."
        empty={
          <ListEmptyState
            list={list}
            label="collections"
            icon={<HandCoins />}
            title="No collections found."
            description="A collection is what a customer owes you for goods or work. A deposit for work is one of its own: lower the price on the later invoice until its total is what is still owed. For goods, leave the prices: “Record Payment” says how to enter a part."
            action={firstStep(addButton, 'Add your first collection')}
          />
        }
      >
        {({ rows }) => (
          <>
            <CollectionList collections={rows} actions={actions} />
            <PaginationFooter label="collections" {...list.pagination(total)} />
          </>
        )}
      </QueryState>
      {actions.mayChange && (
        <DeletedRecords table="collections" label="collections" invalidates={[['collections']]} />
      )}
      {actions.dialogs}
    </div>
  )
}
