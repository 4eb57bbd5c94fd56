/*
 * Lists the store's invoices with their status, amounts and due dates, and narrows them in the
 * browser by status and search text. The filter state comes from the shared list hook,
 * `matchingInvoices` is derived from it on each render, and the row actions and their dialogs come
 * from `useInvoiceActions`. The summary figures get their sums separately, so they don't follow
 * the filters. Columns change with the screen width, and a value whose column is dropped moves
 * into a neighbouring cell.
 */
import { useQuery } from '@tanstack/react-query'
import { ReceiptText } from 'lucide-react'
import { Link } from 'react-router'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { balanceOf, isOpenInvoice } from '@/services/wholesale/invoice-rules'
import { type B2BInvoice, invoicesQuery } from '@/services/wholesale/orders-service'
import { useLinkedFilters } from '@/shared/lists/use-linked-filters'
import { B2bStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { InvoiceNumber } from '@/shared/wholesale/invoice-number'
import { heightFor, PageFrame } from '@/shared/wholesale/page-frame'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { ON_TABLETS } from '@/ui/on-tablets'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useMediaQuery } from '@/ui/use-media-query'
import { ListFilters, useListFilters } from '../list-filters'
import { SummaryFigures } from '../summary-figures'
import { useInvoiceActions } from './use-invoice-actions'

/**
 * Serves both the status menu and the linked filters, so the two offer the same values. "all" and
 * "open" aren't compared with an invoice's status like the rest: the filter below treats them
 * specially, and a further value of that kind needs a case there too.
 */
const STATUSES = [
  { value: 'all', label: 'All statuses' },
  { value: 'open', label: 'Outstanding' },
  { value: 'issued', label: 'Issued' },
  { value: 'partially_paid', label: 'Partially paid' },
  { value: 'overdue', label: 'Overdue' },
  { value: 'paid', label: 'Paid' },
  { value: 'void', label: 'Void' },
]

export default function B2BInvoicesPage() {
  const query = useQuery(invoicesQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  const zone = useStoreTimezone()
  // Used for its filters only. The table gets every match and is limited by `maxHeight`, not split
  // into pages, so the page size has no effect here.
  const list = useListFilters()
  // From 768px the paid amount moves under the balance; below that it has an entry of its own.
  // Both places read this one flag, so the amount isn't shown twice.
  const isTable = useMediaQuery('(min-width: 768px)')
  useLinkedFilters(list, { status: STATUSES })
  // `actionsOf` builds the buttons of a row, while `dialogs` is rendered once, outside the table.
  // A dialog therefore doesn't depend on its row still matching the filter.
  const { actionsOf, dialogs } = useInvoiceActions()
  const { search, status } = list.filters
  // "open" asks `isOpenInvoice`. Otherwise the chosen value must be "all" or the row's own status:
  // for a paid invoice the list is ["all", "paid"], so "all" and "paid" let it through and "void"
  // doesn't. The search must match as well, and it also covers the order number and the buyer.
  // Without data the result is empty.
  const matchingInvoices = (query.data ?? []).filter(
    (row) =>
      (status === 'open' ? isOpenInvoice(row) : ['all', row.status].includes(status)) &&
      matchesSearch([row.invoice_number, row.order?.po_number, row.buyer_name], search),
  )
  // Two kinds of empty are kept apart. With no invoices at all, the reader gets the empty state
  // that leads to purchase orders; with invoices but no match, the filters stay on screen so that
  // the search can be changed.
  return (
    <PageFrame
      query={query}
      statCards={4}
      isMissing={list.isFiltered && matchingInvoices.length === 0}
      title="Invoices"
      description="Terms invoices and payments received."
      errorTitle="Failed to load invoices"
    >
      {(invoices) => (
        <>
          {/* Whoever prints one buyer's invoices may send them the list, which must not tell what others owe. */}
          <div className={cn(list.isFiltered && 'print:hidden')}>
            <SummaryFigures
              cards={(sums) => [
                { label: 'Invoices', value: sums.invoices, detail: 'All invoices' },
                { label: 'Total Invoiced', value: formatPrice(sums.invoiced), detail: 'Void ones included' },
                { label: 'Outstanding', value: formatPrice(sums.outstanding), detail: 'Awaiting payment' },
                { label: 'Overdue', value: sums.overdue, detail: 'Past due date', tone: 'danger' },
              ]}
            />
          </div>
          {invoices.length === 0 ? (
            <EmptyState
              icon={<ReceiptText />}
              title="No invoices yet"
              description="Terms invoices appear here once a purchase order is confirmed."
              action={
                <Link to="/b2b/purchase-orders" className={buttonStyles({ variant: 'primary' })}>
                  Open purchase orders
                </Link>
              }
            />
          ) : (
            <>
              <ListFilters
                list={list}
                placeholder="Search by invoice #, PO # or buyer..."
                statuses={STATUSES}
                count={`Showing ${matchingInvoices.length} of ${invoices.length} invoices`}
              />
              <ResponsiveDataList
                label="Invoices"
                items={matchingInvoices}
                maxHeight={heightFor(matchingInvoices)}
                rowKey={(row) => row.id}
                primary={numberAndOrder}
                secondary={(row) => row.buyer_name}
                trailing={(row) => <B2bStatusBadge status={row.status} />}
                columns={[
                  {
                    key: 'number',
                    header: 'Invoice #',
                    mobile: 'hidden',
                    className: 'whitespace-nowrap font-medium text-ink',
                    cell: numberAndOrder,
                  },
                  {
                    key: 'buyer',
                    header: 'Buyer',
                    wraps: true,
                    mobile: 'hidden',
                    // The buyer's name may be missing, and a dash then keeps the cell from looking
                    // like a loading gap.
                    cell: (row) => row.buyer_name ?? '—',
                  },
                  {
                    key: 'status',
                    header: 'Status',
                    mobile: 'hidden',
                    // The Due column is hidden on tablets, so the due date is repeated here under
                    // the tablet class. Whoever changes one of the two has to keep the other in
                    // step.
                    cell: (row) => (
                      <>
                        <B2bStatusBadge status={row.status} />
                        <p className={cn(ON_TABLETS, 'text-xs')}>{`due ${formatStoreDate(row.due_date)}`}</p>
                      </>
                    ),
                  },
                  {
                    key: 'amount',
                    header: 'Amount',
                    numeric: true,
                    tablet: 'hidden',
                    // Hidden on tablets, which leaves the balance and the paid amount to tell the
                    // story there.
                    cell: (row) => formatPrice(row.amount),
                  },
                  ...(isTable
                    ? []
                    : [
                        {
                          key: 'paid',
                          header: 'Paid',
                          // Exists only below 768px. On wider screens the Balance cell shows this
                          // sum as a small second line.
                          cell: (row: B2BInvoice) => formatPrice(row.amount_paid),
                        },
                      ]),
                  {
                    key: 'balance',
                    header: 'Balance',
                    numeric: true,
                    // Stacks up to three facts. With 200 already paid, a wide screen adds a "paid"
                    // line for 200 under the balance; with 0 paid it adds none. The buyer's own
                    // report of a payment shows at any width, and it only adds a note: the balance
                    // above it doesn't take it into account here.
                    cell: (row) => (
                      <>
                        <p className="text-ink">{formatPrice(balanceOf(row))}</p>
                        {isTable && row.amount_paid > 0 && (
                          <p className="text-ink-faint text-xs">{`${formatPrice(row.amount_paid)} paid`}</p>
                        )}
                        {row.payment_claimed_at && (
                          <p className="text-warning-ink text-xs">Buyer reports paid</p>
                        )}
                      </>
                    ),
                  },
                  {
                    key: 'due',
                    header: 'Due',
                    tablet: 'hidden',
                    className: 'whitespace-nowrap text-ink-soft',
                    // Formatted without the store's time zone, unlike Created, and the tablet line
                    // in the Status cell does the same. Both must stay alike, or one invoice could
                    // show two due dates.
                    cell: (row) => formatStoreDate(row.due_date),
                  },
                  {
                    key: 'created',
                    header: 'Created',
                    mobile: 'hidden',
                    tablet: 'hidden',
                    // A creation time falls on different days in different time zones, so the
                    // store's zone decides which date is shown.
                    cell: (row) => formatStoreDate(row.created_at, zone),
                  },
                ]}
                actionsHeader="Actions"
                actions={actionsOf}
                empty={<EmptyState title="No invoices match your search." />}
              />
            </>
          )}
          {dialogs}
        </>
      )}
    </PageFrame>
  )
}

/**
 * Shared by the mobile heading and the first column, so both show the same pair. An invoice
 * without an order passes null for the order number. The page above can use this constant although
 * it is declared later, since the component runs only after the whole module has loaded.
 */
const numberAndOrder = ({ invoice_number, order }: B2BInvoice) => (
  <InvoiceNumber invoice_number={invoice_number} po_number={order?.po_number ?? null} />
)
