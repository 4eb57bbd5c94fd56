/*
 * Lists sales with their accounting status, above them the counts per status and, when some have
 * failed, a notice offering a bulk retry. Data is narrowed in two stages: the status filter goes
 * into the query, while search and paging work in the browser on the items that came back. The
 * counts arrive in the same result as the items and feed both the cards and the notice. Retries
 * run in their own components, so this tab only reads and exports.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { CircleAlert, CircleCheck, Clock, RefreshCw } from 'lucide-react'
import { saveFile } from '@/foundation/files/save-file'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type {
  AccountingStatus,
  PostingQueueCounts,
  PostingQueueItem,
} from '@/services/accounting/posting-status'
import { saleNumber } from '@/services/sales/sale-number'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { StatusBadge, type Tone } from '@/ui/badge'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { toast } from '@/ui/toast'
import { LOAD_FAILURES, queueQuery } from '../accounting-queries'
import { ExportCsvButton } from '../book-parts'
import { FailedPostingsNotice, RetryButton } from './queue-actions'
import { queueCsv } from './queue-csv'

/**
 * Supplies the filter options and the badge tones. The labels appear in the filter only; the badge
 * prints the stored value, so a "Synced" sale reads "complete" there.
 */
const STATUSES: { value: AccountingStatus; label: string; tone: Tone }[] = [
  { value: 'failed', label: 'Failed', tone: 'danger' },
  { value: 'pending', label: 'Pending', tone: 'warning' },
  { value: 'processing', label: 'Processing', tone: 'brand' },
  { value: 'complete', label: 'Synced', tone: 'success' },
]

/**
 * Gives undefined for null and for a value outside the table, such as the filter's "all".
 */
const findStatus = (status: string | null) => STATUSES.find(({ value }) => value === status)
/**
 * Used by the column, the mobile list and the search, so a sale can be found by the number it is
 * shown under.
 */
const numberOf = ({ id }: PostingQueueItem) => saleNumber(id)

function AccountingStatusBadge({ item }: { item: PostingQueueItem }) {
  return <StatusBadge tone={findStatus(item.accounting_status)?.tone}>{item.accounting_status}</StatusBadge>
}

/**
 * A missing or zero count shows a dash. Otherwise 2 reads "2/10" in the warning colour, and from 3
 * on the count turns bold in the danger colour.
 */
function retries({ accounting_retry_count: count }: PostingQueueItem) {
  if (!count) return '-'
  return <span className={count < 3 ? 'text-warning-ink' : 'font-bold text-danger-ink'}>{count}/10</span>
}

/**
 * Completed and processing sales get plain text. The rest, whether failed, pending or without a
 * status, get the retry button.
 */
function action({ id, accounting_status: status }: PostingQueueItem) {
  if (status === 'complete') return <span className="text-success-ink">✓ Synced</span>
  if (status === 'processing') return <span className="text-ink-soft">Processing...</span>
  return <RetryButton id={id} />
}

export function PostingQueueTab() {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  // Search text and status share one filter object, so isFiltered and the toolbar deal with both.
  const list = useListState({ filters: { search: '', status: 'all' }, pageSize: 15 })
  const { search, status } = list.filters
  // "all" isn't in STATUSES, so it reaches the query as undefined, meaning no status. Keeping the
  // previous data leaves the old rows in place while another status loads, instead of falling back
  // to the skeleton.
  const queue = useQuery({
    ...queueQuery(useStoreId(), findStatus(status)?.value),
    placeholderData: keepPreviousData,
  })

  const columns: DataListColumn<PostingQueueItem>[] = [
    { key: 'date', header: 'Date', cell: (item) => formatStoreDateTime(item.created_at, timeZone) },
    {
      key: 'id',
      header: 'Sale',
      mobile: 'hidden',
      className: 'font-mono text-ink-soft text-xs',
      cell: numberOf,
    },
    {
      key: 'amount',
      header: 'Amount',
      mobile: 'hidden',
      numeric: true,
      className: 'text-ink',
      cell: (item) => formatPrice(item.total),
    },
    {
      key: 'method',
      header: 'Payment Method',
      // A sale without a payment method is looked up as an empty string, since the method may be
      // null.
      cell: (item) => paymentMethodLabel(item.payment_method ?? ''),
    },
    {
      key: 'status',
      header: 'Status',
      mobile: 'hidden',
      cell: (item) => <AccountingStatusBadge item={item} />,
    },
    { key: 'retries', header: 'Retries', mobile: 'hidden', cell: retries },
    {
      key: 'error',
      header: 'Error',
      mobile: 'hidden',
      className: 'max-w-40 text-ink-soft',
      // The column is narrow, so the title attribute offers the whole message on hover. Without an
      // error there is no title and the cell shows a dash.
      cell: ({ last_accounting_error: error }) => <span title={error ?? undefined}>{error ?? '-'}</span>,
    },
  ]

  // Works on the items handed in. The toolbar passes those fetched under the chosen status, before
  // search and paging.
  function exportItems(items: PostingQueueItem[]) {
    saveFile(queueCsv(items, timeZone))
    toast({ title: 'Export downloaded', variant: 'success' })
  }

  // Uses the same cards as the loaded view, without counts, so the layout stays similar when the
  // data arrives.
  const skeleton = (
    <>
      <QueueCounts />
      <ListRowsSkeleton />
    </>
  )

  return (
    <QueryState query={queue} loading={skeleton} errorTitle={LOAD_FAILURES.queue}>
      {({ counts, items }) => {
        // The total is searched both as a plain number and as a formatted price, so either way of
        // typing an amount can match. Paging below runs on this result, which keeps the page count
        // in line with the search.
        const foundItems = items.filter((item) =>
          matchesSearch(
            [
              item.id,
              numberOf(item),
              String(item.total),
              formatPrice(item.total),
              item.payment_method,
              item.last_accounting_error,
            ],
            search,
          ),
        )
        // The toolbar goes away only when there are no items and no filter is set. If a filter is
        // what emptied the list, it stays so that the filter can be changed back. The empty state
        // picks its title by the same distinction.
        return (
          <>
            {counts.failed > 0 && <FailedPostingsNotice failed={counts.failed} />}
            <QueueCounts counts={counts} />
            {(items.length > 0 || list.isFiltered) && (
              <ListToolbar
                end={<ExportCsvButton onClick={() => exportItems(items)} />}
                list={list}
                label="Search transactions"
                placeholder="Search by reference or amount..."
                filters={[
                  {
                    name: 'status',
                    label: 'Status',
                    options: [{ value: 'all', label: 'All statuses' }, ...STATUSES],
                  },
                ]}
              />
            )}
            <ResponsiveDataList
              label="Transactions"
              items={list.pageOf(foundItems)}
              columns={columns}
              rowKey={(item) => item.id}
              primary={(item) => formatPrice(item.total)}
              secondary={numberOf}
              trailing={(item) => <AccountingStatusBadge item={item} />}
              actionsHeader="Actions"
              actions={action}
              empty={
                <ListEmptyState
                  list={list}
                  label="transactions"
                  title={list.isFiltered ? 'No transactions found' : 'No transactions yet'}
                  description="Each sale appears here with whether it has reached the books."
                />
              }
            />
            <PaginationFooter {...list.pagination(foundItems.length)} label="transactions" />
          </>
        )
      }}
    </QueryState>
  )
}

/**
 * Without counts every card shows as loading. The test is on the object and not on the numbers, so
 * a loaded count of 0 appears as 0.
 */
function QueueCounts({ counts }: { counts?: PostingQueueCounts }) {
  // The icon turns only while at least one sale is processing, and only for users who haven't
  // asked for reduced motion.
  const spinning = counts?.processing ? 'motion-safe:animate-spin' : undefined
  return (
    <StatGrid>
      <StatCard
        loading={!counts}
        label="Failed"
        value={counts?.failed}
        detail="Needs attention"
        tone={counts?.failed ? 'danger' : 'neutral'}
        icon={<CircleAlert />}
      />
      <StatCard
        loading={!counts}
        label="Pending"
        value={counts?.pending}
        detail="Auto-processing"
        icon={<Clock />}
      />
      <StatCard
        loading={!counts}
        label="Processing"
        value={counts?.processing}
        detail="In progress"
        icon={<RefreshCw className={spinning} />}
      />
      <StatCard
        loading={!counts}
        label="Complete (24h)"
        value={counts?.complete24h}
        detail="All synced"
        icon={<CircleCheck />}
      />
    </StatGrid>
  )
}
