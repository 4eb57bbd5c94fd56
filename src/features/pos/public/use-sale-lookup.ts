import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { getPublicSale } from '@/services/sales-service'
import { explainLookupFailure, SLOW_LOOKUP } from './lookup-failures'

const PATIENCE_MS = 10_000

/** Looks the sale up that the address names, or another that the visitor asks for. */
export function useSaleLookup(linkedId: string | undefined) {
  const [search, setSearch] = useState({ linkedId, id: linkedId })
  if (search.linkedId !== linkedId) setSearch({ linkedId, id: linkedId })
  const { id } = search

  const { data, error, errorUpdatedAt, isFetching, refetch } = useQuery({
    queryKey: ['public-sale', id],
    queryFn: () => getPublicSale(id ?? ''),
    enabled: Boolean(id),
    staleTime: 0,
    retry: false,
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  })

  const [isSlow, setIsSlow] = useState(false)
  useEffect(() => {
    if (!isFetching) return
    const timer = setTimeout(() => setIsSlow(true), PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [isFetching])

  const [dismissed, setDismissed] = useState(0)
  const failure = error && dismissed !== errorUpdatedAt ? explainLookupFailure(error) : null

  function clearFailure() {
    setIsSlow(false)
    setDismissed(errorUpdatedAt)
  }

  return {
    sale: data,
    failure: failure ?? (isSlow ? SLOW_LOOKUP : null),
    /** The visitor waits; after a while the page says that it takes long instead. */
    isLoading: isFetching && !isSlow,
    clearFailure,
    lookUp(asked: string | undefined) {
      clearFailure()
      if (asked === id) void refetch()
      else setSearch({ linkedId, id: asked })
    },
  }
}
