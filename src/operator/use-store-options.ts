import { queryOptions, useQuery } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { unwrap } from '@/foundation/backend/unwrap'

const storeOptionsQuery = queryOptions({
  queryKey: ['operator', 'store-options'],
  queryFn: async () => unwrap(await backendClient.rpc('operator_store_options').limit(DEFAULT_QUERY_CAP)),
  staleTime: Number.POSITIVE_INFINITY,
})

/** Every store by name, loaded once for all pickers and name look-ups. */
export function useStoreOptions() {
  const { data, isPending, error } = useQuery(storeOptionsQuery)
  const options = data ?? []
  return {
    options,
    /** For a picker that finds a store by its name or code. */
    choices: options.map(({ id, store_name, store_code }) => ({
      value: id,
      label: store_name,
      description: store_code,
      keywords: [store_code],
    })),
    isLoading: isPending,
    error: error && getErrorMessage(error, 'Failed to load stores'),
  }
}
