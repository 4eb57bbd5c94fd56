/*
 * Turns one query into a row of stat cards, with placeholders of the same layout while it loads.
 */
import { QueryState, type QueryStateProps } from '@/shared/lists/query-state'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { OperatorStatCard, type OperatorStatCardProps } from '../operator-stat-card'
import { formatFigure } from './format-figure'

interface CounterRowProps<Data> {
  query: QueryStateProps<Data>['query']
  /**
   * Titles must differ within a row, because they are the React keys. Numeric values get digit
   * grouping; any other value is shown as it is.
   */
  counters: (data: Data) => OperatorStatCardProps[]
  /**
   * Also the number of loading placeholders, so it should match how many counters are returned, or
   * the row changes length once loaded.
   */
  size?: 4 | 5
}

/** The counters above a list. */
export function CounterRow<Data>({ query, counters, size = 4 }: CounterRowProps<Data>) {
  const columns = size === 5 ? 'lg:grid-cols-3 xl:grid-cols-5' : undefined
  return (
    <QueryState
      query={query}
      isExtra
      errorTitle="The totals could not be loaded"
      loading={
        <StatGrid className={columns}>
          {[...Array(size).keys()].map((place) => (
            <StatCard key={place} label="Loading…" value="" loading />
          ))}
        </StatGrid>
      }
    >
      {(data) => (
        <StatGrid className={columns}>
          {counters(data).map(({ value, ...counter }) => (
            <OperatorStatCard
              key={counter.title}
              {...counter}
              value={typeof value === 'number' ? formatFigure(value) : value}
            />
          ))}
        </StatGrid>
      )}
    </QueryState>
  )
}
