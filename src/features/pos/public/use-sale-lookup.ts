import { skipToken, useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { getPublicSale } from '@/services/sales/sales-service'
import { explainLookupFailure, SLOW_LOOKUP } from './lookup-failures'

const TIMEOUT_MS = 10_000

/** Looks up the sale in the URL, or another that the visitor enters. */
export function useSaleLookup(linkedId: string | undefined) {
  // Each attempt is a request of its own, so that a retry doesn't wait for one that hangs.
  const [search, setSearch] = useState({ linkedId, id: linkedId, attempt: 0 })
  const { id, attempt } = search
  const lookUp = (saleId: string | undefined) => setSearch({ linkedId, id: saleId, attempt: attempt + 1 })
  if (search.linkedId !== linkedId) lookUp(linkedId)

  const { data, error, isFetching } = useQuery({
    queryKey: ['public-sale', id, attempt],
    queryFn: id ? () => getPublicSale(id) : skipToken,
    gcTime: 0,
    retry: false,
    refetchOnReconnect: false,
  })

  const [slowAttempt, setSlowAttempt] = useState<number>()
  useEffect(() => {
    if (!isFetching) return
    const timer = setTimeout(() => setSlowAttempt(attempt), TIMEOUT_MS)
    return () => clearTimeout(timer)
  }, [isFetching, attempt])
  const isSlow = slowAttempt === attempt

  const failure = error ? explainLookupFailure(error) : isSlow ? SLOW_LOOKUP : null
  const [dismissedFailure, setDismissedFailure] = useState<{ attempt: number; failure: string | null }>()

  return {
    sale: data,
    failure: dismissedFailure?.attempt === attempt && dismissedFailure.failure === failure ? null : failure,
    /** The visitor waits; after a while the page says that it takes long instead. */
    isLoading: isFetching && !isSlow,
    clearFailure: () => setDismissedFailure({ attempt, failure }),
    lookUp,
  }
}
