/*
 * Draws one page of sales with its pagination, dimmed while the rows still belong to the previous
 * filter. The rows and their total count come from two queries of the same history, passed in by
 * the caller. Columns, card texts and row actions go through to the data list unchanged, which
 * lets each view bring its own.
 */
import { ReceiptText } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ListState } from '@/shared/lists/use-list-state'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import type { HistoryFilter } from './history-filter'
import { Outdated } from './outdated'
import type { ListedSale } from './sales-history-service'
import type { useSalesHistory } from './use-sales-history'

export interface SaleListProps {
  history: ReturnType<typeof useSalesHistory>
  /**
   * A function that takes the total count and returns the footer's props.
   */
  pagination: ListState<HistoryFilter>['pagination']
  columns: readonly DataListColumn<ListedSale>[]
  primary: (sale: ListedSale) => ReactNode
  secondary: (sale: ListedSale) => ReactNode
  trailing: (sale: ListedSale) => ReactNode
  actions: (sale: ListedSale) => ReactNode
  onRowClick?: (sale: ListedSale) => void
  /**
   * Only the title of the empty state; the advice below it is the same in each view.
   */
  emptyText: string
}

/** One page of the history, with its pagination. */
export function SaleList({ history, pagination, emptyText, ...list }: SaleListProps) {
  // Until they load, the rows are an empty list and the count is 0. The loading flag tells the
  // data list that this emptiness is not yet a result.
  const { sales, count } = history
  return (
    <Outdated when={sales.isPlaceholderData}>
      {sales.isLoading && (
        <p role="status" className="sr-only">
          Loading transactions...
        </p>
      )}
      <ResponsiveDataList
        {...list}
        label="Transactions"
        className="[&_:is(td,th):not(:first-child,:last-child)]:px-2"
        items={sales.data ?? []}
        rowKey={(sale) => sale.id}
        loading={sales.isLoading}
        actionsHeader="Actions"
        empty={
          <EmptyState
            icon={<ReceiptText />}
            title={emptyText}
            description="Try a longer period or fewer filters."
          />
        }
      />
      <PaginationFooter label="transactions" {...pagination(count.data ?? 0)} />
    </Outdated>
  )
}
