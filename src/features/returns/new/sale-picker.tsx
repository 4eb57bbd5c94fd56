/*
 * Lets staff find a sale and pick it for a return. The parent holds the search text; trimmed,
 * without its "#" and debounced, it becomes the term of the sales query. Selecting a row doesn't
 * choose the sale yet: its returnable items are loaded first, and `onChoose` gets both only if
 * something is left to return. Otherwise a toast says why, and the list stays for another choice.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { saleNumber } from '@/services/sales/sale-number'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { toastError } from '@/ui/toast'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import {
  listReturnableSaleItems,
  type ReturnableSaleItem,
  type SaleToReturn,
  salesToReturnQuery,
} from '../new-return-service'

interface SalePickerProps {
  /**
   * Kept as typed, so the field still shows the "#" and spaces that are stripped for the query.
   */
  search: string
  onSearch: (text: string) => void
  /**
   * Called once the items have loaded, and never with an empty list.
   */
  onChoose: (sale: SaleToReturn, items: ReturnableSaleItem[]) => void
}

/**
 * Only a missing name reads "Walk-in"; an empty string would be shown as it is.
 */
const customerOf = (sale: SaleToReturn) => sale.customer_name ?? 'Walk-in'

export function SalePicker({ search, onSearch, onChoose }: SalePickerProps) {
  const { formatPrice } = useCurrency()
  // Sale dates are formatted with the store's time zone, so a sale near midnight doesn't change
  // its day with the device.
  const timeZone = useStoreTimezone()
  // Ids are shown, and so typed, with a leading "#".
  const term = useDebouncedValue(search.trim().replace(/^#/, ''))
  // The rows of the previous term stay up until those of the new one arrive, so the list doesn't
  // fall back to the skeleton at each search. A row selected meanwhile still works, as it passes
  // its own sale.
  const query = useQuery({ ...salesToReturnQuery(useStoreId(), term), placeholderData: keepPreviousData })
  // `pendingInput` is the sale being loaded, which puts the busy state on its row only. The
  // buttons of all rows are disabled meanwhile, so a second sale can't be selected before the
  // first has answered.
  const loadItems = useStoreMutation({
    // Items are fetched for the selected sale alone, not for each row of the list.
    mutationFn: (storeId, sale: SaleToReturn) => listReturnableSaleItems(storeId, sale.id),
    // An empty list is a successful answer and needs its own message; `errorToast` is for a
    // request that failed.
    onSuccess: (items, sale) =>
      items.length > 0
        ? onChoose(sale, items)
        : toastError(
            'Nothing left to return',
            'The goods of this sale have come back already, perhaps by a return without a receipt, or wait in a return that isn’t processed yet: look under Returns, and finish that one. If the customer still has theirs and nothing waits, choose another sale of the same goods.',
          ),
    errorToast: { title: 'Could not load items', description: 'Please try again.' },
  })

  // The search field stands outside `QueryState`, so staff can go on typing while the list loads,
  // is empty or has failed.
  return (
    <>
      <SearchField
        label="Search sales"
        placeholder="Search by sale, customer, amount or product..."
        className="sm:w-96 sm:max-w-none"
        value={search}
        onValueChange={onSearch}
      />
      <QueryState
        query={query}
        loading={<ListRowsSkeleton rows={6} />}
        errorTitle="Could not load sales"
        empty={
          <EmptyState
            title="No sales found."
            description="Online orders are not listed here: their customers ask for a return on the page of their order, and it then waits under Returns. For goods that an earlier program sold, count them in, and pay the money back by a journal entry: debit Returns & Refunds, and Sales Tax Payable with the tax in it, and credit Cash or Bank."
          />
        }
      >
        {({ rows, total }) => (
          <>
            <ResponsiveDataList
              label="Sales"
              items={rows}
              rowKey={(sale) => sale.id}
              primary={(sale) => saleNumber(sale.id)}
              secondary={customerOf}
              trailing={(sale) => formatPrice(sale.total)}
              columns={[
                {
                  key: 'sale',
                  header: 'Sale',
                  mobile: 'hidden',
                  className: 'font-mono text-ink',
                  // Hidden on mobile, where `primary` shows the number already. The customer and
                  // the total have `secondary` and `trailing` in the same way, so of the columns
                  // only the date stays.
                  cell: (sale) => saleNumber(sale.id),
                },
                { key: 'customer', header: 'Customer', mobile: 'hidden', cell: customerOf },
                { key: 'date', header: 'Date', cell: (sale) => formatStoreDate(sale.created_at, timeZone) },
                {
                  key: 'total',
                  header: 'Total',
                  mobile: 'hidden',
                  numeric: true,
                  cell: (sale) => formatPrice(sale.total),
                },
              ]}
              actions={(sale) => (
                <Button
                  size="sm"
                  busy={loadItems.pendingInput?.id === sale.id}
                  disabled={loadItems.isPending}
                  onClick={() => loadItems.mutate(sale)}
                >
                  Select
                </Button>
              )}
            />
            <p className="text-ink-faint text-xs">{`Showing ${rows.length} of ${total} sales`}</p>
          </>
        )}
      </QueryState>
    </>
  )
}
