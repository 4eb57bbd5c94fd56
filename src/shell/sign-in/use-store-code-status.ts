import { useQuery } from '@tanstack/react-query'
import { isStoreCodeAvailable } from '@/foundation/store/store-code-service'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { isStoreCode } from './registration'

export type StoreCodeStatus = 'idle' | 'checking' | 'available' | 'unavailable'

/** Whether a store code is still free, asked once the typing rests. A failure leaves it to the backend. */
export function useStoreCodeStatus(code: string): StoreCodeStatus {
  const settledCode = useDebouncedValue(code, 400)
  const valid = isStoreCode(code)
  const { data, isFetching } = useQuery({
    queryKey: ['store-code', settledCode],
    queryFn: () => isStoreCodeAvailable(settledCode),
    enabled: valid && settledCode === code,
    staleTime: 0,
    gcTime: 0,
    retry: false,
  })
  if (!valid) return 'idle'
  if (settledCode !== code || isFetching) return 'checking'
  if (data === undefined) return 'idle'
  return data ? 'available' : 'unavailable'
}
