/*
 * Lists the soft-deleted subcategories of the store and brings single ones back. The filters and
 * the page come from the list state of the surrounding tab, so the category and search set there
 * carry over. The deleted rows are loaded once, then filtered and paged in the browser. Restoring
 * a row marks the subcategory queries as stale, so that the lists built on them can catch up.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { type FiledSubcategory, restoreSubcategory } from '@/services/taxonomy/subcategory-service'
import { DeletedEmptyState, RestoreButton } from '@/shared/deleted/recently-deleted'
import { QueryState } from '@/shared/lists/query-state'
import type { ListState } from '@/shared/lists/use-list-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { mentions } from './mentions'
import { RowsSkeleton } from './rows-skeleton'
import type { SubcategoryFilter } from './subcategory-rows'
import { deletedSubcategoriesQuery } from './taxonomy-service'

/** Soft-deleted subcategories that can still be restored. */
export function DeletedSubcategories({ list }: { list: ListState<SubcategoryFilter> }) {
  const query = useQuery(deletedSubcategoriesQuery(useStoreId()))
  const { categoryId, search } = list.filters
  // An empty categoryId lets every category through. The status filter in the same list state is
  // not applied here.
  const rows = (query.data ?? []).filter(
    (one) => (!categoryId || one.category_id === categoryId) && mentions([one.name, one.description], search),
  )

  // One mutation serves all rows: its pending input tells which button is busy, and a click on
  // another row does nothing until the running restore is over.
  const restore = useStoreMutation({
    mutationFn: (storeId, { id }: FiledSubcategory) => restoreSubcategory(id, storeId),
    invalidates: [['subcategories']],
    successToast: (_, { name }) => ({ title: 'Restored', description: `Subcategory "${name}" is back.` }),
    // A name conflict is recognised by the word "taken" in the error's cause. It gets its own text
    // because trying again would fail the same way until the other subcategory is renamed.
    errorToast: (error, { name }) => ({
      title: 'Error',
      description: /taken/.test(String(error.cause))
        ? `The category has another subcategory named "${name}" by now. Rename that one first.`
        : 'Failed to restore subcategory. Please try again.',
    }),
  })

  // Emptiness is judged after filtering, while the empty state learns from the unfiltered rows
  // whether filters are to blame. The footer likewise gets the filtered total, not the length of
  // the current page.
  return (
    <QueryState
      query={query}
      loading={<RowsSkeleton label="Loading deleted subcategories" />}
      errorTitle="Failed to load deleted subcategories."
      errorDescription=""
      isEmpty={rows.length === 0}
      empty={<DeletedEmptyState noun="subcategories" isFiltered={!!query.data?.length} />}
    >
      {() => (
        <>
          <ul
            aria-label="Deleted subcategories"
            className="divide-y divide-line-soft rounded-xl border border-line bg-surface"
          >
            {list.pageOf(rows).map((one) => (
              <li key={one.id} className="flex flex-wrap items-center gap-x-4 gap-y-2 px-4 py-3">
                <div className="min-w-0 flex-1 basis-52">
                  <p className="truncate font-medium text-ink">{one.name}</p>
                  <p className="truncate text-ink-soft">
                    {[one.categories?.name, one.description].filter(Boolean).join(' — ')}
                  </p>
                </div>
                <RestoreButton
                  deletedAt={one.deleted_at}
                  busy={restore.pendingInput?.id === one.id}
                  onRestore={() => !restore.isPending && restore.mutate(one)}
                />
              </li>
            ))}
          </ul>
          <PaginationFooter label="subcategories" {...list.pagination(rows.length)} />
        </>
      )}
    </QueryState>
  )
}
