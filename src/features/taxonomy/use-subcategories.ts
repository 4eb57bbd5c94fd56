/*
 * Reads a store's categories and subcategories as one cached unit and offers two ways to bring it
 * up to date after a change. `patch` edits the cached list in place, and `reload` fetches both
 * lists again. A second query reads the deleted subcategories under the same key prefix, so an
 * invalidation of the prefix reaches it too. Failed reads raise a toast and stay failed for the
 * query.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { listDeletedRows } from '@/services/soft-deletion'
import { getCategories } from '@/services/taxonomy/category-service'
import { type FiledSubcategory, getAllSubcategories } from '@/services/taxonomy/subcategory-service'
import { toldOnFailure } from './failures'
import { inOrder } from './subcategory-rows'

/**
 * Both lists load in parallel and fail together, so the cache does not hold one without the other.
 */
async function loadTaxonomy(storeId: string) {
  const [categories, subcategories] = await Promise.all([
    getCategories(storeId),
    getAllSubcategories(storeId),
  ])
  return { categories, subcategories: inOrder(subcategories) }
}

/**
 * Derived from the loader, so that what `patch` writes keeps the shape of what the query reads.
 */
type Taxonomy = Awaited<ReturnType<typeof loadTaxonomy>>

/** The store's categories and its whole tree of subcategories. */
export function useSubcategories(storeId: string | null) {
  const queryClient = useQueryClient()
  const queryKey = [storeId, 'subcategories', 'taxonomy']
  const query = useQuery({
    queryKey,
    // The toast is raised inside the query function, so with retries on, each failed attempt would
    // raise another one.
    queryFn: () =>
      toldOnFailure(loadTaxonomy(storeId ?? ''), 'Failed to load subcategories. Please try again.'),
    enabled: storeId !== null,
    staleTime: 0,
    retry: false,
  })
  /** Changes the list here, as the backend has changed it. */
  const patch = async (change: (subcategories: FiledSubcategory[]) => FiledSubcategory[]) => {
    // A fetch still under way could otherwise land after the write and put the old list back.
    await queryClient.cancelQueries({ queryKey })
    // With nothing cached yet the updater returns undefined, and the cache is left as it is. The
    // order is worked out again because a change may rename, move or add a row.
    queryClient.setQueryData<Taxonomy>(
      queryKey,
      (taxonomy) => taxonomy && { ...taxonomy, subcategories: inOrder(change(taxonomy.subcategories)) },
    )
    // Other screens that hold them read them again when they are next opened.
    await queryClient.invalidateQueries({ queryKey: [storeId, 'subcategories'], refetchType: 'none' })
  }
  const { refetch } = query
  const reload = async () => {
    // By default `refetch` resolves even when the read fails. Throwing lets a caller that awaits
    // `reload` stop before it reports success.
    await refetch({ throwOnError: true })
  }
  return {
    ...query,
    categories: query.data?.categories ?? [],
    subcategories: query.data?.subcategories ?? [],
    patch,
    reload,
  }
}

export function useDeletedSubcategories(storeId: string | null) {
  return useQuery({
    queryKey: [storeId, 'subcategories', 'deleted'],
    queryFn: () =>
      toldOnFailure(
        listDeletedRows<'subcategories', FiledSubcategory>(
          'subcategories',
          storeId ?? '',
          '*, categories(id, name)',
        ),
        'Failed to load deleted subcategories.',
      ),
    enabled: storeId !== null,
    staleTime: 0,
    retry: false,
  })
}
