import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { useStoreToday } from '@/services/reports/use-store-today'

/** Reads the open page's data again once a new day has begun in the store: it would go on showing yesterday as "Today". */
export function useNewDay(): void {
  const queryClient = useQueryClient()
  const today = useStoreToday()
  const shownDay = useRef(today)
  useEffect(() => {
    if (shownDay.current === today) return
    shownDay.current = today
    void queryClient.refetchQueries({ type: 'active', stale: true })
  }, [today, queryClient])
}
