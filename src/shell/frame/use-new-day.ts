import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreToday } from '@/services/reports/use-store-today'

/** Reads the open page's data again once a new day has begun in the store: it would go on showing yesterday as "Today". */
export function useNewDay(): void {
  const queryClient = useQueryClient()
  const today = useStoreToday()
  const { storeId } = useCurrentStore()
  const shown = useRef({ storeId, today })
  useEffect(() => {
    const before = shown.current
    shown.current = { storeId, today }
    // Another store, which may have another date, has just been read.
    if (storeId && storeId === before.storeId && today !== before.today)
      void queryClient.refetchQueries({ type: 'active', stale: true })
  }, [storeId, today, queryClient])
}
