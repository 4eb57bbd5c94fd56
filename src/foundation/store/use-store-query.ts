import { type QueryKey, skipToken, type UseQueryOptions, useQuery } from '@tanstack/react-query'
import { useCurrentStore } from '@/foundation/store/use-store'

/** A read of the open store through the query cache; the store's id leads the key. It waits while no store is open. */
export function useStoreQuery<Data>(
  key: QueryKey,
  read: (storeId: string) => Promise<Data>,
  options: Omit<UseQueryOptions<Data>, 'queryKey' | 'queryFn'> = {},
) {
  const { storeId } = useCurrentStore()
  return useQuery({
    ...options,
    queryKey: [storeId, ...key],
    queryFn: storeId ? () => read(storeId) : skipToken,
  })
}
