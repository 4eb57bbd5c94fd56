/*
 * Lists a store's soft-deleted products and lets the keeper bring them back one at a time. The
 * rows are read in one query, narrowed by the `search` prop in the browser and then cut into
 * pages. Before the list there are three other outcomes: a skeleton while loading, a retry when
 * there is no data, and an empty state. A restore goes through one shared mutation, and
 * `onRestored` tells the parent about it.
 */
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { Product } from '@/services/products/product-records'
import { restoreProduct } from '@/services/products/product-service'
import { listDeletedRows } from '@/services/soft-deletion'
import { DeletedEmptyState, RestoreButton } from '@/shared/deleted/recently-deleted'
import { useListState } from '@/shared/lists/use-list-state'
import { ProductPicture } from '@/shared/products/product-picture'
import { FailedState } from '@/ui/failed-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { INVENTORY_PAGE_SIZE } from './catalogue'
import { reasonOf } from './failure-reason'

/**
 * These fields have to agree with the column string in `readDeleted`; the compiler can't compare
 * the two, so a new field belongs in both.
 */
type DeletedProduct = Pick<Product, 'id' | 'store_id' | 'name' | 'brand' | 'image' | 'deleted_at'>

const readDeleted = (storeId: string) =>
  listDeletedRows<'products', DeletedProduct>(
    'products',
    storeId,
    'id, store_id, name, brand, image, deleted_at',
  )

/** Soft-deleted products that can be restored. */
export function DeletedProducts({ search, onRestored }: { search: string; onRestored: () => void }) {
  // With a `staleTime` of 0, cached rows count as stale at once, so a product deleted a moment ago
  // isn't missed on opening the list.
  const { data, isLoading, isFetching, refetch } = useStoreQuery(['products', 'deleted'], readDeleted, {
    staleTime: 0,
  })
  const list = useListState({ filters: {}, pageSize: INVENTORY_PAGE_SIZE })
  // `onRestored` also runs when the restore is reported as unanswered, not just on success.
  const restore = useAppMutation({
    mutationFn: ({ id, store_id }: DeletedProduct) => restoreProduct(id, store_id),
    onSuccess: onRestored,
    onUnanswered: onRestored,
    successToast: (_, { name }) => ({
      title: 'Restored',
      description: `"${name}" is back.`,
      variant: 'success',
    }),
    errorToast: (error) => ({ title: 'Failed to restore product', description: reasonOf(error) }),
  })

  if (isLoading) return <ListRowsSkeleton />
  // What counts is the missing data, not an error: rows that were already read stay on screen if a
  // later refetch fails.
  if (!data) {
    return (
      <FailedState
        title="Failed to load deleted products."
        onRetry={() => void refetch()}
        retrying={isFetching}
      />
    )
  }
  const products = data.filter(({ name }) => matchesSearch([name], search))
  // Rows in `data` but none in `products` means that the search excluded them all, which the empty
  // state words differently from nothing being deleted.
  if (products.length === 0) return <DeletedEmptyState noun="products" isFiltered={data.length > 0} />
  // While one restore is pending its own row is busy, and clicks on the other rows do nothing. The
  // footer counts the products left by the search.
  return (
    <>
      <ul
        aria-label="Deleted products"
        className="divide-y divide-line-soft rounded-xl border border-line bg-surface text-sm"
      >
        {list.pageOf(products).map((product) => (
          <li key={product.id} className="flex flex-wrap items-center gap-3 px-4 py-2.5">
            <ProductPicture url={product.image} />
            <span className="min-w-0 flex-1 basis-40">
              <span className="block truncate font-medium text-ink">{product.name}</span>
              <span className="block truncate text-ink-faint text-xs">{product.brand}</span>
            </span>
            <RestoreButton
              deletedAt={product.deleted_at}
              busy={restore.pendingInput?.id === product.id}
              onRestore={() => !restore.isPending && restore.mutate(product)}
            />
          </li>
        ))}
      </ul>
      <PaginationFooter label="products" {...list.pagination(products.length)} />
    </>
  )
}
