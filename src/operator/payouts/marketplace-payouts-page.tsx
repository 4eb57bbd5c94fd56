/*
 * Lists merchant payouts a page at a time and lets the operator act on them. The toolbar writes
 * status and search into the shared list state, the paged query reads that state, and the rows go
 * into a responsive list. Running a cycle goes through a confirmation and then a mutation that
 * refreshes the payout queries. A row or its button puts that payout into local state, and the
 * matching dialog stays mounted until closing sets the state back to null.
 */
import { Plus, Wallet } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatAmount } from '@/foundation/money/format-amount'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { plural } from '@/foundation/text/plural'
import { firstStep } from '@/shared/lists/first-step'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { PayoutStatusBadge } from '@/shared/marketplace/payout-status-badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { PagedRows } from '../filters/paged-rows'
import { AdjustmentDialog } from './adjustment-dialog'
import { MarkFailedDialog } from './mark-failed-dialog'
import { MarkPaidDialog } from './mark-paid-dialog'
import { OrderSplitsDialog } from './order-splits-dialog'
import { isTransferableAlone, netOf, otherOf, periodOf } from './payout-text'
import { type MarketplacePayout, PAYOUT_KEYS, payoutsQuery, runPayoutCycle } from './payouts-service'
import { RefundsToSend } from './refunds-to-send'

/**
 * Doubles as the toolbar's options and as the set of status values accepted from the URL. The
 * empty value stands for no filter: the service turns it into null before the call.
 */
const STATUSES = [
  { value: '', label: 'All statuses' },
  { value: 'due', label: 'To transfer' },
  { value: 'pending', label: 'Pending' },
  { value: 'paid', label: 'Paid' },
  { value: 'failed', label: 'Failed' },
  { value: 'settled', label: 'Settled' },
] as const

const PAYOUT_PAGE_SIZE = 50

const merchantOf = (payout: MarketplacePayout) => payout.merchant_name

/**
 * Built per render because the period depends on the store's time zone. Merchant, period and
 * status are hidden on mobile here and handed to the list again as its primary, secondary and
 * trailing parts.
 */
const columnsIn = (zone: string): DataListColumn<MarketplacePayout>[] => [
  {
    key: 'merchant',
    header: 'Merchant',
    mobile: 'hidden',
    wraps: true,
    className: 'text-ink',
    cell: merchantOf,
  },
  { key: 'period', header: 'Period', mobile: 'hidden', wraps: true, cell: (row) => periodOf(row, zone) },
  {
    key: 'gross',
    header: 'Gross',
    numeric: true,
    tablet: 'hidden',
    cell: (row) => formatAmount(row.gross_sales, row.currency),
  },
  {
    key: 'commission',
    header: 'Commission',
    numeric: true,
    tablet: 'hidden',
    mobile: 'hidden',
    cell: (row) => formatAmount(row.commission_deducted, row.currency),
  },
  {
    key: 'other',
    header: 'Other',
    numeric: true,
    tablet: 'hidden',
    mobile: 'hidden',
    // What is left between gross, commission and net: with gross 1000, commission 100 and net 850
    // this shows 850 - 1000 + 100 = -50.
    cell: (row) => formatAmount(otherOf(row), row.currency),
  },
  {
    key: 'net',
    header: 'Net',
    numeric: true,
    className: 'font-medium text-ink',
    cell: (row) => formatAmount(row.net_payout, row.currency),
  },
  {
    key: 'status',
    header: 'Status',
    mobile: 'hidden',
    cell: (row) => <PayoutStatusBadge status={row.status} />,
  },
]

export default function MarketplacePayoutsPage() {
  const zone = useStoreTimezone()
  const [parameters] = useSearchParams()
  // Lets a link such as ?status=due open the page already filtered. Taking the value from STATUSES
  // instead of the raw parameter keeps the literal type, and an unknown or absent status becomes
  // undefined, which falls back to the unfiltered list below.
  const linkedStatus = STATUSES.find(({ value }) => value === parameters.get('status'))?.value
  const list = useListState<{ status: (typeof STATUSES)[number]['value']; search: string }>({
    filters: { status: linkedStatus ?? '', search: '' },
    pageSize: PAYOUT_PAGE_SIZE,
  })
  const query = usePagedQuery(list, payoutsQuery)
  const [isAdjusting, setAdjusting] = useState(false)
  // This and the two states below hold the chosen row itself, with null for closed. Their dialogs
  // are mounted only while a row is set, so each opening starts with fresh state.
  const [marking, setMarking] = useState<MarketplacePayout | null>(null)
  const [bouncedPayout, setBouncedPayout] = useState<MarketplacePayout | null>(null)
  const [openedPayout, setOpenedPayout] = useState<MarketplacePayout | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  // PAYOUT_KEYS is a prefix of the list and adjustment query keys, so one finished cycle covers
  // every page and filter of this list.
  const cycle = useAppMutation({
    mutationFn: runPayoutCycle,
    invalidates: PAYOUT_KEYS,
    // The net is computed from the returned rows because they can differ in currency: netOf keeps
    // one total for each, so dollars and shillings are not summed into one figure.
    successToast: ({ count, rows }) => ({
      title: 'Payout cycle complete',
      description: `${count} ${plural(count, 'payout')} reconciled — net ${netOf(rows)}.`,
      variant: 'success',
    }),
    errorToast: 'Cycle failed',
  })

  // Nothing is sent until the dialog is confirmed. The order given in the message matters, since a
  // cycle can fold open payouts into later ones.
  async function askToRun() {
    const message =
      'This reconciles sales since the last cycle into merchant payouts. Mark the transfers that you have already made as paid first: what a merchant owes may come off them.'
    if (await confirm({ title: 'Run a payout cycle now?', message, confirmLabel: 'Run cycle' }))
      cycle.mutate()
  }

  // One element used both in the header and in the empty state, so both places share the same
  // pending state and confirmation.
  const runCycle = (
    <Button variant="primary" busy={cycle.isPending} onClick={askToRun}>
      {cycle.isPending ? 'Running…' : 'Run cycle now'}
    </Button>
  )
  // The row action follows the status. A paid payout can only be marked failed; due, pending and
  // failed ones can be marked paid. A settled one gets the button only if it went into a later
  // payout with a positive net: 120 can still be recorded as transferred, while -30 or 0 shows no
  // button.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Payouts"
        description="Merchant disbursement cycles"
        actions={
          <>
            <Button icon={<Plus />} onClick={() => setAdjusting(true)}>
              Adjustment
            </Button>
            {runCycle}
          </>
        }
      />
      <RefundsToSend />
      <ListToolbar
        list={list}
        label="Search payouts"
        placeholder="Search by merchant, currency, or status"
        filters={[{ name: 'status', label: 'Status', options: STATUSES }]}
      />
      <PagedRows
        query={query}
        list={list}
        label="payouts"
        empty={
          list.isFiltered ? (
            <EmptyState
              icon={<Wallet />}
              title="No matching payouts"
              description="No payouts match your search."
            />
          ) : (
            <EmptyState
              icon={<Wallet />}
              title="No payouts yet"
              description="Run a payout cycle to reconcile merchant sales."
              action={firstStep(runCycle, 'Run your first cycle')}
            />
          )
        }
      >
        {(rows) => (
          <ResponsiveDataList
            label="Payouts"
            items={rows}
            columns={columnsIn(zone)}
            rowKey={(row) => row.id}
            primary={merchantOf}
            secondary={(row) => periodOf(row, zone)}
            trailing={(row) => <PayoutStatusBadge status={row.status} />}
            actionsHeader="Actions"
            actions={(row) =>
              row.status === 'paid' ? (
                <Button size="sm" onClick={() => setBouncedPayout(row)}>
                  Mark failed
                </Button>
              ) : (
                (row.status !== 'settled' || isTransferableAlone(row)) && (
                  <Button size="sm" onClick={() => setMarking(row)}>
                    Mark paid
                  </Button>
                )
              )
            }
            onRowClick={setOpenedPayout}
          />
        )}
      </PagedRows>
      <AdjustmentDialog open={isAdjusting} onClose={() => setAdjusting(false)} />
      {marking && <MarkPaidDialog payout={marking} onClose={() => setMarking(null)} />}
      {bouncedPayout && <MarkFailedDialog payout={bouncedPayout} onClose={() => setBouncedPayout(null)} />}
      {openedPayout && <OrderSplitsDialog payout={openedPayout} onClose={() => setOpenedPayout(null)} />}
      {dialog}
    </div>
  )
}
