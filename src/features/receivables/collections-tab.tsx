import { HandCoins } from 'lucide-react'
import { useStoreId } from '@/foundation/store/use-store'
import { type CollectionFilters, collectionsQuery } from '@/services/receivables/receivables-service'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { CollectionList } from './collection-list'
import { COLLECTION_STATUSES } from './collection-status-badge'
import { useCollectionActions } from './use-collection-actions'

const STATUS_OPTIONS = [{ value: 'all', label: 'All Status' }, ...COLLECTION_STATUSES]

export function CollectionsTab() {
  const storeId = useStoreId()
  const list = useListState<CollectionFilters>({ filters: { search: '', status: 'all' }, pageSize: 10 })
  const query = usePagedQuery(list, (request) => collectionsQuery(storeId, request))
  const actions = useCollectionActions()

  const total = query.data?.total ?? 0
  const { first, last } = list.rangeOf(total)
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      <Toolbar
        end={
          total > 0 && (
            <p className="text-ink-faint text-sm">{`Showing ${first}-${last} of ${total} collections`}</p>
          )
        }
      >
        <SearchField
          label="Search collections"
          placeholder="Search collections..."
          value={list.filters.search}
          onValueChange={(search) => list.setFilters({ search })}
        />
        <Select
          aria-label="Status"
          className="sm:w-auto"
          options={STATUS_OPTIONS}
          value={list.filters.status}
          onValueChange={(status) => list.setFilters({ status })}
        />
      </Toolbar>
      <QueryState
        query={query}
        errorTitle="Failed to load data. Please try again."
        empty={
          <EmptyState
            icon={<HandCoins />}
            title="No collections found."
            description={
              list.isFiltered ? 'Try another search or status.' : 'Add your first collection to get started.'
            }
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
