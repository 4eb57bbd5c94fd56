/*
 * Shows a store's collections as a searchable, filtered and paged list, and opens the dialogs that
 * change them. One query loads the whole list; searching, filtering and paging then happen in the
 * browser on that array. Row buttons put the clicked collection into a piece of state, and the
 * matching dialog is mounted while that state is set. Deleting goes through a confirmation and
 * then a mutation. Without the permission to change collections, the row actions, the deleted
 * records and the button for a first collection are left out.
 */
import { useQuery } from '@tanstack/react-query'
import { Layers, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import type { DataListColumn } from '@/ui/data-list-types'
import { IconButton } from '@/ui/icon-button'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { CollectionDialog } from './collection-dialog'
import { CollectionMembersDialog } from './collection-members-dialog'
import {
  COLLECTION_KEYS,
  collectionsQuery,
  deleteProductCollection,
  type ProductCollection,
} from './collections-service'

/**
 * `all` is also the starting value in `useListState`, and the row filter below compares against
 * `all` and `on`. Renaming a value here means changing it there too.
 */
const HOMEPAGE_FILTERS = [
  { value: 'all', label: 'All collections' },
  { value: 'on', label: 'On homepage' },
  { value: 'hidden', label: 'Hidden' },
]

/**
 * Shared by the Homepage column and the `trailing` slot of the list, so both show the same badge.
 */
const homepageBadge = ({ show_on_homepage: isShown }: ProductCollection) => (
  <StatusBadge tone={isShown ? 'success' : 'neutral'}>{isShown ? 'On homepage' : 'Hidden'}</StatusBadge>
)

/**
 * Name and Homepage are hidden on mobile because the list gets the same content through `primary`,
 * `secondary` and `trailing`.
 */
const COLUMNS: DataListColumn<ProductCollection>[] = [
  {
    key: 'name',
    header: 'Name',
    mobile: 'hidden',
    cell: ({ name, description }) => (
      <>
        <p className="font-medium text-ink">{name}</p>
        {description && <p className="max-w-64 truncate text-ink-faint text-xs">{description}</p>}
      </>
    ),
  },
  {
    key: 'type',
    header: 'Type',
    mobile: 'meta',
    // Underscores become spaces, so `best_sellers` reads "best sellers". `||` gives the dash for
    // an empty string as well as for null.
    cell: (row) => row.collection_type?.replaceAll('_', ' ') || '—',
  },
  {
    key: 'source',
    header: 'Source',
    tablet: 'hidden',
    mobile: 'meta',
    // A collection without rules counts as manual, as does any rule type other than `auto` and
    // `manual_override`.
    cell: ({ rules }) =>
      rules?.type === 'auto' ? (
        <Badge tone="brand">Auto</Badge>
      ) : (
        <Badge>{rules?.type === 'manual_override' ? 'Manual override' : 'Manual'}</Badge>
      ),
  },
  { key: 'homepage', header: 'Homepage', mobile: 'hidden', cell: homepageBadge },
  { key: 'products', header: 'Products', mobile: 'meta', numeric: true, cell: (row) => row.member_count },
]

/** Named, ordered groups of products, for storefronts that show them as sections. */
export function ProductCollections() {
  const query = useQuery(collectionsQuery(useStoreId()))
  const list = useListState({ filters: { search: '', homepage: 'all' }, pageSize: 12 })
  // Holds the row as it was when clicked, and null means closed. The dialog unmounts on closing,
  // so the next opening builds its form afresh from the newly clicked row.
  const [editedCollection, setEditedCollection] = useState<ProductCollection | null>(null)
  const [isCreating, setIsCreating] = useState(false)
  // The collection whose products are being managed, kept apart from the edited one because it
  // opens a different dialog.
  const [filledCollection, setFilledCollection] = useState<ProductCollection | null>(null)
  const { confirmDelete, dialog } = useConfirmDialog()
  const mayChange = usePermissions().mayDo('change_product_collections')
  // The mutation's input is the whole row, which is why the delete button compares
  // `pendingInput?.id` with its own row's id.
  const remove = useStoreMutation({
    mutationFn: deleteProductCollection,
    invalidates: COLLECTION_KEYS,
    successToast: 'Collection deleted',
    errorToast: 'Delete failed',
  })
  // Nothing is deleted unless the confirmation resolves to a truthy value. The row is captured by
  // the click, so a refetch while the question is open doesn't change which collection is meant.
  const askToDelete = async (collection: ProductCollection) => {
    const effect = 'Your storefront stops showing it. Its products stay.'
    if (await confirmDelete(`"${collection.name}"`, { noun: 'collection', effect })) remove.mutate(collection)
  }

  const { search, homepage } = list.filters
  const term = search.trim().toLowerCase()
  // A row has to pass both tests. For `hidden`, `homepage === 'on'` is false, so rows with
  // `show_on_homepage` false remain; for `on`, those with true do. The search looks in the name,
  // type and description and skips missing ones. An empty term is contained in any string, so it
  // filters nothing out.
  const matches = (query.data ?? []).filter(
    (row) =>
      (homepage === 'all' || row.show_on_homepage === (homepage === 'on')) &&
      [row.name, row.collection_type, row.description].some((text) => text?.toLowerCase().includes(term)),
  )
  // The range, the page and the footer are all worked out from the filtered matches, not the full
  // list, so their numbers agree.
  const { first, last } = list.rangeOf(matches.length)
  // True once the list has loaded and is empty. While loading, `data` is undefined and this is
  // false, so the toolbar is there from the start and goes away just for a store without
  // collections. A search without matches leaves it in place, so the user can clear the search.
  const isNew = query.data?.length === 0

  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-3">
      <p className="text-ink-soft text-sm">
        The built-in storefront shows up to six of the collections that are on the homepage. They are at the
        top of your store's page there, each with its banner and first 12 products.
      </p>
      {!isNew && (
        <ListToolbar
          list={list}
          label="Search collections"
          placeholder="Search collections by name or type…"
          filters={[{ name: 'homepage', label: 'Homepage', options: HOMEPAGE_FILTERS }]}
        />
      )}
      <QueryState
        query={query}
        loading={<ListRowsSkeleton rows={6} />}
        errorTitle="Failed to load collections"
        isEmpty={matches.length === 0}
        empty={
          <ListEmptyState
            list={list}
            label="collections"
            icon={<Layers />}
            title="No collections"
            description="Group products into sections of your store, such as new arrivals or best sellers."
            action={
              mayChange && (
                <Button variant="primary" icon={<Plus />} onClick={() => setIsCreating(true)}>
                  Create your first collection
                </Button>
              )
            }
          />
        }
      >
        {() => (
          <>
            <p className="text-ink-soft text-sm tabular-nums">
              {`Showing ${first}–${last} of ${formatCount(matches.length, 'collection')}`}
            </p>
            <ResponsiveDataList
              label="Collections"
              items={list.pageOf(matches)}
              columns={COLUMNS}
              rowKey={(row) => row.id}
              primary={(row) => row.name}
              secondary={(row) => row.description}
              trailing={homepageBadge}
              actions={
                mayChange
                  ? (row) => (
                      <>
                        <Button size="sm" onClick={() => setFilledCollection(row)}>
                          Manage products
                        </Button>
                        <IconButton
                          size="sm"
                          label="Edit collection"
                          icon={<Pencil />}
                          onClick={() => setEditedCollection(row)}
                        />
                        <IconButton
                          size="sm"
                          label="Delete collection"
                          icon={<Trash2 />}
                          busy={remove.pendingInput?.id === row.id}
                          onClick={() => askToDelete(row)}
                        />
                      </>
                    )
                  : undefined
              }
            />
            <PaginationFooter label="collections" {...list.pagination(matches.length)} />
          </>
        )}
      </QueryState>
      {mayChange && (
        <DeletedRecords table="product_collections" label="collections" invalidates={COLLECTION_KEYS} />
      )}
      {isCreating && <CollectionDialog onClose={() => setIsCreating(false)} />}
      {editedCollection && (
        <CollectionDialog collection={editedCollection} onClose={() => setEditedCollection(null)} />
      )}
      {filledCollection && (
        <CollectionMembersDialog collection={filledCollection} onClose={() => setFilledCollection(null)} />
      )}
      {dialog}
    </div>
  )
}
