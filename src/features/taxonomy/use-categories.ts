import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type Category, getAllCategories } from '@/services/taxonomy/category-service'
import { toldOnFailure } from './failures'

/** The store's categories as the table has them, and their changes one by one. */
export function useCategories(storeId: string | null) {
  const queryClient = useQueryClient()
  const queryKey = [storeId, 'categories', 'all']
  const query = useQuery({
    queryKey,
    queryFn: () =>
      toldOnFailure(getAllCategories(storeId ?? ''), 'Failed to load categories. Please try again.'),
    enabled: storeId !== null,
    staleTime: 0,
    retry: false,
  })
  /** Puts what the backend answered in its place. */
  const replace = async (changed: Pick<Category, 'id'> & Partial<Category>) => {
    await queryClient.cancelQueries({ queryKey })
    queryClient.setQueryData<Category[]>(queryKey, (categories) =>
      categories?.map((one) => (one.id === changed.id ? { ...one, ...changed } : one)),
    )
    // Other screens that hold them read them again when they are next opened.
    await queryClient.invalidateQueries({ queryKey: [storeId, 'categories'], refetchType: 'none' })
  }
  const reload = () => queryClient.invalidateQueries({ queryKey: [storeId, 'categories'] })
  return { ...query, categories: query.data ?? [], replace, reload }
}
