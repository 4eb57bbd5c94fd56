import { useState } from 'react'
import { type FiledSubcategory, restoreSubcategory } from '@/services/taxonomy/subcategory-service'
import { DeletedEmptyState, RestoreButton } from '@/shared/deleted/recently-deleted'
import { FailedState } from '@/ui/failed-state'
import { pageRows } from '@/ui/pagination'
import { PaginationFooter } from '@/ui/pagination-footer'
import { toast } from '@/ui/toast'
import { tellFailure } from './failures'
import { mentions } from './mentions'
import { RowsSkeleton } from './rows-skeleton'
import type { SubcategoryFilter } from './subcategory-rows'
import { useDeletedSubcategories, type useSubcategories } from './use-subcategories'

export interface DeletedSubcategoriesProps {
  storeId: string | null
  taxonomy: ReturnType<typeof useSubcategories>
  filter: Omit<SubcategoryFilter, 'status'>
  page: number
  pageSize: number
  onPageChange: (page: number) => void
}

/** What was deleted and can still be brought back. */
export function DeletedSubcategories({
  storeId,
  taxonomy,
  filter,
  page,
  pageSize,
  onPageChange,
}: DeletedSubcategoriesProps) {
  const deleted = useDeletedSubcategories(storeId)
  const [restoringId, setRestoringId] = useState<string | null>(null)
  const rows = (deleted.data ?? []).filter(
    (one) =>
      (!filter.categoryId || one.category_id === filter.categoryId) &&
      mentions([one.name, one.description], filter.search),
  )

  const restore = async ({ id, name }: FiledSubcategory) => {
    if (!storeId || restoringId) return
    setRestoringId(id)
    try {
      await restoreSubcategory(id, storeId)
      await Promise.all([taxonomy.reload(), deleted.refetch({ throwOnError: true })])
      toast({ title: 'Restored', description: `Subcategory "${name}" is back.` })
    } catch (error) {
      const isNameTaken = error instanceof Error && /taken/.test(String(error.cause))
      tellFailure(
        isNameTaken
          ? `The category has another subcategory named "${name}" by now. Rename that one first.`
          : 'Failed to restore subcategory. Please try again.',
      )
    }
    setRestoringId(null)
  }

  if (deleted.isLoading) return <RowsSkeleton label="Loading deleted subcategories" />
  if (deleted.isError && !deleted.data) {
    return (
      <FailedState
        title="Failed to load deleted subcategories."
        onRetry={() => void deleted.refetch()}
        retrying={deleted.isFetching}
      />
    )
  }
  if (rows.length === 0) return <DeletedEmptyState noun="subcategories" />
  return (
    <>
      <ul
        aria-label="Deleted subcategories"
        className="divide-y divide-line-soft rounded-xl border border-line bg-surface"
      >
        {pageRows(rows, page, pageSize).map((one) => (
          <li key={one.id} className="flex flex-wrap items-center gap-x-4 gap-y-2 px-4 py-3">
            <div className="min-w-0 flex-1 basis-52">
              <p className="truncate font-medium text-ink">{one.name}</p>
              <p className="truncate text-ink-soft">
                {[one.categories?.name, one.description].filter(Boolean).join(' — ')}
              </p>
            </div>
            <RestoreButton
              deletedAt={one.deleted_at}
              busy={restoringId === one.id}
              onRestore={() => restore(one)}
            />
          </li>
        ))}
      </ul>
      <PaginationFooter
        label="subcategories"
        currentPage={page}
        totalItems={rows.length}
        itemsPerPage={pageSize}
        onPageChange={onPageChange}
      />
    </>
  )
}
