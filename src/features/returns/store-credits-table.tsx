/*
 * Lists a store's credits with search, filters and paging, and lets staff move a remaining balance
 * onto a gift card. List state supplies the filters and page, the paged query turns them into a
 * request, and the rows feed one list component that serves both narrow and wide screens. Moving a
 * credit asks for confirmation, then runs a mutation whose toast shows the card's code. The credit
 * and gift card data are both named for refreshing, since the move concerns both.
 */
import { Gift, Wallet } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { StatusBadge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import {
  type CreditFilters,
  putCreditOnGiftCard,
  type StoreCreditView,
  storeCreditsQuery,
} from './store-credits-service'

/**
 * The values go to the service unchanged. There 'all' means no status condition, and the others
 * must match the stored status exactly.
 */
const STATUSES = [
  { value: 'all', label: 'All status' },
  { value: 'active', label: 'Active' },
  { value: 'depleted', label: 'Depleted' },
]

/**
 * The service has no case for 'recent'; it gets the newest-first order that applies by default.
 */
const ORDERS = [
  { value: 'recent', label: 'Most recent' },
  { value: 'balance', label: 'Highest balance' },
]

/**
 * A source without an entry is shown by its raw value, so a new kind still appears in the table
 * before it has a label here.
 */
const SOURCES: Record<string, string> = {
  return_offer: 'Return (offer)',
  return_exchange: 'Return (exchange)',
  manual: 'Manual',
  adjustment: 'Adjustment',
}

/**
 * Covers states the status filter does not list, such as expired and void. A depleted credit has
 * no entry, so its badge is given no tone.
 */
const TONES: Record<string, Tone> = { active: 'success', expired: 'warning', void: 'danger' }

/**
 * Used for the row title, the customer column and the confirmation, so a credit without a name
 * reads "Customer" in all three.
 */
const nameOf = (credit: StoreCreditView) => credit.customer_name ?? 'Customer'
/**
 * Takes the whole credit so that it can serve directly as a column's cell function. A null status
 * is looked up as '', which has no entry.
 */
const statusOf = ({ status }: StoreCreditView) => (
  <StatusBadge tone={TONES[status ?? '']}>{status}</StatusBadge>
)

/**
 * Puts a main value over a fainter one. Either may be null, which leaves that line empty.
 */
const twoLines = (first: string | null, second: string | null) => (
  <>
    <p className="text-ink">{first}</p>
    <p className="text-ink-faint text-xs">{second}</p>
  </>
)

/**
 * Joins the list state, the query and the gift card action. The confirmation dialog is rendered
 * once for the table, and the row buttons share it.
 */
export function StoreCreditsTable() {
  const storeId = useStoreId()
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  // These starting filters must agree with what the service treats as neutral: an empty search,
  // 'all' and 'recent'.
  const list = useListState<CreditFilters>({
    filters: { search: '', status: 'all', order: 'recent' },
    pageSize: 12,
  })
  const query = usePagedQuery(list, (request) => storeCreditsQuery(storeId, request))
  // True only when the store has no credits at all. A search with 0 results is filtered, so the
  // toolbar stays and the search can be changed. While the first page loads, the total is
  // undefined rather than 0, and the toolbar shows then too.
  const isNew = query.data?.total === 0 && !list.isFiltered
  const { confirm, dialog } = useConfirmDialog()
  // The mutation receives the whole credit, and its `pendingInput` marks which row's button is
  // busy.
  const moveToCard = useStoreMutation({
    mutationFn: putCreditOnGiftCard,
    invalidates: [['store-credits'], ['gift-cards']],
    // `code` is what the service returned. The toast gives it straight away because staff have to
    // enter it at the till.
    successToast: (code) => ({
      title: `Enter gift card ${code} at the till`,
      description: 'It stays listed here, beside the credit.',
      variant: 'success',
    }),
    errorToast: 'Could not make the gift card',
  })

  // Names the balance rather than the amount first issued, since the balance is what is left to
  // spend.
  async function askToMove(credit: StoreCreditView) {
    const isAgreed = await confirm({
      title: `Put ${formatPrice(credit.balance)} on a gift card?`,
      message: `The till takes gift cards, so ${nameOf(credit)} can then spend it.`,
      confirmLabel: 'Make the gift card',
    })
    // Declining the question ends here with nothing sent.
    if (isAgreed) moveToCard.mutate(credit)
  }

  // The gift card button needs an active credit with a balance above zero: an active credit at 0
  // gets none, and neither does an expired one holding 15. Customer, balance and status are hidden
  // as columns on mobile because the primary, secondary and trailing slots already show them
  // there.
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-3">
      {!isNew && (
        <ListToolbar
          list={list}
          label="Search store credit"
          placeholder="Search by customer or return..."
          filters={[
            { name: 'status', label: 'Filter by status', options: STATUSES },
            { name: 'order', label: 'Sort', options: ORDERS },
          ]}
        />
      )}
      <QueryState
        query={query}
        loading={<ListRowsSkeleton rows={6} />}
        errorTitle="Could not load store credit"
        empty={
          <ListEmptyState
            list={list}
            label="store credit"
            icon={<Wallet />}
            title={list.isFiltered ? 'No store credit found' : 'No store credit yet'}
            description="Store credit issued from returns will appear here."
          />
        }
      >
        {({ rows, total }) => (
          <>
            <ResponsiveDataList
              label="Store credit"
              items={rows}
              rowKey={(credit) => credit.id}
              primary={nameOf}
              secondary={(credit) => credit.customer_email}
              trailing={(credit) => (
                <div className="flex flex-col items-end gap-1">
                  {formatPrice(credit.balance)}
                  {statusOf(credit)}
                </div>
              )}
              actions={(credit) =>
                credit.status === 'active' &&
                credit.balance > 0 && (
                  <Button
                    size="sm"
                    icon={<Gift />}
                    busy={moveToCard.pendingInput?.id === credit.id}
                    onClick={() => askToMove(credit)}
                  >
                    Put on gift card
                  </Button>
                )
              }
              columns={[
                {
                  key: 'customer',
                  header: 'Customer',
                  mobile: 'hidden',
                  cell: (credit) => twoLines(nameOf(credit), credit.customer_email),
                },
                {
                  key: 'source',
                  header: 'Source',
                  // 'return_offer' reads "Return (offer)" above the return number. A null source
                  // is looked up as '' and ends as null, leaving the first line empty.
                  cell: ({ source_type, return_number }) =>
                    twoLines(SOURCES[source_type ?? ''] ?? source_type, return_number),
                },
                {
                  key: 'issued',
                  header: 'Issued',
                  numeric: true,
                  // The amount the credit started with; the balance column shows what remains of
                  // it.
                  cell: (credit) => formatPrice(credit.amount),
                },
                {
                  key: 'balance',
                  header: 'Balance',
                  numeric: true,
                  mobile: 'hidden',
                  className: 'font-medium text-ink',
                  cell: (credit) => formatPrice(credit.balance),
                },
                { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
                { key: 'card', header: 'Gift card', cell: (credit) => credit.gift_card_code ?? '—' },
                {
                  key: 'date',
                  header: 'Date',
                  tablet: 'hidden',
                  // Formatted in the store's time zone, so the day shown does not depend on where
                  // the viewer is.
                  cell: (credit) => formatStoreDate(credit.created_at, timeZone),
                },
              ]}
            />
            <PaginationFooter label="credits" {...list.pagination(total)} />
          </>
        )}
      </QueryState>
      {dialog}
    </div>
  )
}
