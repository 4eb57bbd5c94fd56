/*
 * Lists expenses in pages of 15, either those of the chosen range or the deleted ones, with a
 * search. The range and the deleted flag come from the shared scope and are copied into the list
 * state, which adds the search and feeds the paged query. If that query finds nothing without a
 * search, a second one over all dates tells a store with no expenses from a range that has none.
 * The answer decides which toolbar and which empty text appear.
 */
import { useQuery } from '@tanstack/react-query'
import { Coins, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { expensePageQuery, expenseSumsQuery } from '@/services/expenses/expense-service'
import { DeletedEmptyState, DeletedFilterSelect } from '@/shared/deleted/recently-deleted'
import { WhileDeleted } from '@/shared/deleted/while-deleted'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { Toolbar } from '@/ui/toolbar'
import { ExpenseList } from './expense-list'
import { PeriodDialog } from './period-dialog'
import { RangeSelect } from './range-select'
import { useExpenseScope } from './use-expense-scope'

const PAGE_SIZE = 15
/**
 * Spans every date with a four-digit year, so dates ahead are covered as well as old ones.
 */
const EVER = { from: '0001-01-01', to: '9999-12-31', deleted: false }

export function ExpensesTab({ onAdd }: { onAdd: () => void }) {
  const storeId = useStoreId()
  const mayChange = usePermissions().mayDo('change_expenses')
  const { scope, setView } = useExpenseScope()
  // The scope only seeds the filters here; the comparison below keeps them in step later. That
  // comparison must stay, because it turns false once the filters match: setting state on each
  // render without it would never come to rest.
  const list = useListState({ filters: { search: '', ...scope }, pageSize: PAGE_SIZE })
  const { search, from, to, deleted } = list.filters
  // The URL leads; passing it on as a filter goes back to the first page.
  if (from !== scope.from || to !== scope.to || deleted !== scope.deleted) list.setFilters(scope)
  const query = usePagedQuery(list, (request) => expensePageQuery(storeId, request))
  const [isChoosingDates, setIsChoosingDates] = useState(false)

  // The list shows one range: whether there are expenses at all matters only while it is empty.
  const isBare = query.data?.total === 0 && !search.trim() && !deleted
  // Spares the query over all dates unless the list is bare: an answer of 0 rows, no search and
  // not the deleted view.
  const ever = useQuery({ ...expenseSumsQuery(storeId, EVER), enabled: isBare })
  // Stays false until the second query has answered, because a missing length is not 0. With a
  // total of 0, an empty `trend` means a new store, while a single entry in it means that a longer
  // range would show something.
  const isNew = isBare && ever.data?.trend.length === 0
  // Built once for the two toolbars below, of which only one is rendered at a time.
  const viewFilter = (
    <DeletedFilterSelect
      value={deleted ? 'deleted' : 'active'}
      onChange={setView}
      disabled={query.isPending}
    />
  )

  // Counts as 0 while nothing has loaded, which also keeps the "Showing" line away until then.
  const total = query.data?.total ?? 0
  const { first, last } = list.rangeOf(total)
  // The deleted view leaves out the range controls and the line of dates, and has its own empty
  // state as long as nothing is searched. For the other empty states a search text comes first: it
  // changes the advice and removes the add button, which also needs the permission.
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-3">
      {isNew ? (
        mayChange && (
          <WhileDeleted table="expenses">
            <Toolbar end={viewFilter} />
          </WhileDeleted>
        )
      ) : (
        <Toolbar filtered={deleted}>
          <SearchField
            label="Search expenses"
            placeholder="Search expenses..."
            value={search}
            onValueChange={(search) => list.setFilters({ search })}
          />
          {mayChange && viewFilter}
          {!deleted && (
            <>
              <RangeSelect />
              <Button icon={<SlidersHorizontal />} onClick={() => setIsChoosingDates(true)}>
                More Filters
              </Button>
            </>
          )}
        </Toolbar>
      )}
      {total > 0 && (
        <p className="flex flex-wrap justify-between gap-x-4 text-ink-soft text-sm tabular-nums">
          <span>{`Showing ${first}-${last} of ${total} expenses`}</span>
          {!deleted && <span>{`${formatStoreDate(from)} – ${formatStoreDate(to)}`}</span>}
        </p>
      )}
      <QueryState
        query={query}
        errorTitle={
          deleted
            ? 'Failed to load deleted expenses. Please try again.'
            : 'Failed to load expenses for the selected date range.'
        }
        empty={
          deleted && !search.trim() ? (
            <DeletedEmptyState noun="expenses" />
          ) : (
            <EmptyState
              icon={<Coins />}
              title={isNew ? 'No expenses yet' : 'No expenses found'}
              description={
                search.trim()
                  ? `Try another search${deleted ? '' : ', or a longer range'}.`
                  : isNew
                    ? 'Rent, wages, supplies: what you record here counts in your profit and your books.'
                    : 'Add an expense, or choose a longer range.'
              }
              action={!search.trim() && mayChange && <Button onClick={onAdd}>Add an expense</Button>}
            />
          )
        }
      >
        {({ rows }) => (
          <div>
            <ExpenseList expenses={rows} />
            <PaginationFooter label="expenses" {...list.pagination(total)} />
          </div>
        )}
      </QueryState>
      {isChoosingDates && <PeriodDialog onClose={() => setIsChoosingDates(false)} />}
    </div>
  )
}
