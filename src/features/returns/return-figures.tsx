/*
 * Draws the summary cards for returns and for store credit. Both sets go through `Figures`, which
 * takes a query and a list of cards and draws the same grid while loading and once the data is
 * there. Each card works out its own value from the one shared result.
 */
import { useQuery } from '@tanstack/react-query'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState, type QueryStateProps } from '@/shared/lists/query-state'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { returnStatsQuery } from './returns-service'
import { storeCreditSummaryQuery } from './store-credits-service'

interface FiguresProps<Data> {
  /**
   * Borrowed from `QueryState`, so that `Data` ties the query's result to what the cards'
   * functions receive.
   */
  query: QueryStateProps<Data>['query']
  /**
   * The label is also the React key, so it must be unique within a grid. `value` isn't called
   * before there is data.
   */
  cards: [label: string, detail: string, value: (data: Data) => string | number][]
}

function Figures<Data>({ query, cards }: FiguresProps<Data>) {
  // Called without data it is the loading state, and `QueryState` calls it with the data later, so
  // the cards keep their places.
  const grid = (data?: Data) => (
    <StatGrid>
      {cards.map(([label, detail, value]) => (
        <StatCard key={label} label={label} detail={detail} value={data && value(data)} loading={!data} />
      ))}
    </StatGrid>
  )
  return (
    <QueryState isExtra query={query} loading={grid()} errorTitle="Could not load the totals">
      {grid}
    </QueryState>
  )
}

/**
 * A count of 0 isn't mistaken for loading, as that depends on `data` and not on the card's value.
 */
export function ReturnFigures() {
  const { formatPrice } = useCurrency()
  return (
    <Figures
      query={useQuery(returnStatsQuery(useStoreId()))}
      cards={[
        ['Total Returns', 'Last 30 days', (stats) => stats.totalReturns],
        ['Return Amount', 'All time', (stats) => formatPrice(stats.totalAmount)],
        ['Pending Returns', 'Awaiting approval', (stats) => stats.pendingReturns],
        ['Processed Returns', 'All time', (stats) => stats.processedReturns],
      ]}
    />
  )
}

/**
 * The first three are sums of money and get formatted; `customersOwed` is a number of people and
 * stays plain.
 */
export function CreditFigures() {
  const { formatPrice } = useCurrency()
  return (
    <Figures
      query={useQuery(storeCreditSummaryQuery(useStoreId()))}
      cards={[
        ['Outstanding (owed)', 'Liability you owe customers', (sums) => formatPrice(sums.outstanding)],
        ['Total issued', 'All time', (sums) => formatPrice(sums.issued)],
        ['Redeemed', 'Put on gift cards', (sums) => formatPrice(sums.redeemed)],
        ['Customers owed', 'With an active balance', (sums) => sums.customersOwed],
      ]}
    />
  )
}
