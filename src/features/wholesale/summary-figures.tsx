/*
 * Loads the current store's wholesale totals and shows them as stat cards. QueryState handles
 * loading and failure, and the caller's `cards` function turns the loaded summary into card props,
 * so each page decides which figures appear.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { type getWholesaleSummary, wholesaleSummaryQuery } from '@/services/wholesale/orders-service'
import { QueryState } from '@/shared/lists/query-state'
import { Figures } from '@/shared/wholesale/page-frame'
import { StatCard, type StatCardProps } from '@/ui/stat-card'

/**
 * Derived from the service's return type, so a changed field there shows up as a type error in the
 * callers' `cards`.
 */
type Summary = Awaited<ReturnType<typeof getWholesaleSummary>>

/** Stat cards over the sums that the backend makes of all the store's records. */
export function SummaryFigures({
  cards,
}: {
  cards: (summary: Summary) => (StatCardProps & { label: string })[]
}) {
  const query = useQuery(wholesaleSummaryQuery(useStoreId()))
  return (
    <QueryState
      isExtra
      query={query}
      loading={<StatCard label="Totals" value="" loading />}
      errorTitle="Failed to load totals"
    >
      {(summary) => <Figures cards={cards(summary)} />}
    </QueryState>
  )
}
