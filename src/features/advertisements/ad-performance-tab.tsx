/*
 * Shows how the store's bookings are doing, as four summary tiles above a list with one row for
 * each booking. Both are fed by one query: performanceTotals reduces its data for the tiles, and
 * the column definitions turn each booking into cells. The small cell functions hold the rules for
 * absent slots, stats and budgets, and some of them also serve as the list's primary and trailing
 * parts.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartColumn, RefreshCw } from 'lucide-react'
import { formatAmount } from '@/foundation/money/format-amount'
import { useStoreId } from '@/foundation/store/use-store'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { formatWindow } from '@/services/placements/ad-vocabulary'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { adPerformanceQuery, type MeasuredBooking } from './ads-service'
import { bookingRunState, performanceTotals, unspentText } from './booking-rules'
import { TabSection } from './tab-section'

/**
 * A status that isn't listed here is still shown, as humanized snake case.
 */
const AD_BOOKING_STATUS_LABELS: Record<string, string> = {
  active: 'Live',
  pending_payment: 'Awaiting payment',
  bid_placed: 'Bid placed',
  paused: 'Paused',
  ended: 'Ended',
  cancelled: 'Cancelled',
  rejected: 'Rejected',
  outbid: 'Outbid',
}

/**
 * Statuses left out, such as paused and ended, look up as undefined, which leaves the tone to
 * StatusBadge.
 */
const AD_BOOKING_STATUS_TONES: Record<string, Tone> = {
  active: 'success',
  pending_payment: 'warning',
  cancelled: 'danger',
  rejected: 'danger',
  outbid: 'danger',
}

/**
 * The keys must match what bookingRunState returns, since its result indexes this object directly.
 */
const RUN_STATES = {
  running: <p className="text-success-ink text-xs">Running now</p>,
  upcoming: <p className="text-brand-700 text-xs">Upcoming</p>,
  ended: <p className="text-ink-faint text-xs">Window ended</p>,
}

/**
 * A booking that comes without its slot is named by the first eight characters of the slot id.
 */
const placementOf = (booking: MeasuredBooking) => booking.slot?.name ?? booking.slot_id.slice(0, 8)

const statusOf = ({ status }: MeasuredBooking) => (
  <StatusBadge tone={AD_BOOKING_STATUS_TONES[status]}>
    {AD_BOOKING_STATUS_LABELS[status] ?? humanizeSnakeCase(status)}
  </StatusBadge>
)

/**
 * The run state comes from the clock alone and knows nothing of the status. A cancelled booking
 * for next week therefore shows just its dates, while one whose window has passed shows "Window
 * ended" whatever its status.
 */
function windowOf(booking: MeasuredBooking) {
  const state = bookingRunState(booking)
  return (
    <>
      <p>{formatWindow(booking.starts_at, booking.ends_at)}</p>
      {/* One that was cancelled or closed early neither runs nor will. */}
      {(booking.status === 'active' || state === 'ended') && RUN_STATES[state]}
    </>
  )
}

/**
 * A booking with a budget shows what is spent against it, such as 12 of 50. One without a budget
 * shows the amount paid for it.
 */
function spendOf(booking: MeasuredBooking) {
  const { budget, spent, amount_paid, currency } = booking
  const money = (amount: number) => formatAmount(amount, currency)
  // With neither a budget nor a payment there is no sum to show, so the unspent line is left out
  // too.
  if (budget === null && amount_paid === null) return '—'
  return (
    <>
      <p>{budget === null ? money(amount_paid ?? 0) : `${money(spent ?? 0)} / ${money(budget)}`}</p>
      <p className="text-ink-faint text-xs">{unspentText(booking)}</p>
    </>
  )
}

const COLUMNS: DataListColumn<MeasuredBooking>[] = [
  {
    key: 'placement',
    header: 'Placement',
    mobile: 'hidden',
    cell: (booking) => (
      <>
        <p className="font-medium text-ink">{placementOf(booking)}</p>
        <p className="text-ink-faint text-xs">{booking.pricing_model.toUpperCase()}</p>
      </>
    ),
  },
  { key: 'window', header: 'Window', cell: windowOf },
  {
    key: 'views',
    header: 'Views',
    numeric: true,
    // The dash stands for a booking without stats; a booking that ran unseen has stats and shows
    // 0.
    cell: ({ stats }) => stats?.impressions.toLocaleString() ?? '—',
  },
  {
    key: 'clicks',
    header: 'Clicks',
    numeric: true,
    cell: ({ stats }) => stats?.clicks.toLocaleString() ?? '—',
  },
  {
    key: 'ctr',
    header: 'CTR',
    numeric: true,
    // The rate is printed as it comes, without multiplying by 100, so it has to arrive as a
    // percentage: 2.5 shows as 2.50%.
    cell: ({ stats }) => (stats ? `${stats.ctr.toFixed(2)}%` : '—'),
  },
  { key: 'spend', header: 'Spend / budget', numeric: true, cell: spendOf },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
]

export function AdPerformanceTab({ onBook }: { onBook: () => void }) {
  // During a refetch isPending stays false once data has loaded, so the tiles keep their figures
  // and just the Refresh button looks busy.
  const query = useQuery(adPerformanceQuery(useStoreId()))
  // Stays undefined until the query has data, and the tiles then fall back to a dash.
  const totals = query.data && performanceTotals(query.data)
  // The keys serve as tile labels and React keys, and their order here is the order on screen.
  const tiles = {
    Views: totals?.views.toLocaleString(),
    Clicks: totals?.clicks.toLocaleString(),
    'Click rate': totals && `${totals.clickRate.toFixed(2)}%`,
    Spent: totals?.spent,
  }
  return (
    <TabSection
      title="Performance"
      description="How your sponsored placements are doing."
      action={
        <Button icon={<RefreshCw />} busy={query.isFetching} onClick={() => void query.refetch()}>
          Refresh
        </Button>
      }
    >
      <StatGrid>
        {Object.entries(tiles).map(([label, value]) => (
          <StatCard key={label} label={label} value={value ?? '—'} loading={query.isPending} />
        ))}
      </StatGrid>
      <QueryState
        query={query}
        errorTitle="Failed to load performance"
        empty={
          <EmptyState
            icon={<ChartColumn />}
            title="No bookings yet"
            description="Book a sponsored placement to start seeing performance here."
            action={<Button onClick={onBook}>Browse placements</Button>}
          />
        }
      >
        {(bookings) => (
          <ResponsiveDataList
            label="Bookings"
            items={bookings}
            columns={COLUMNS}
            rowKey={(booking) => booking.id}
            primary={placementOf}
            secondary={(booking) => booking.pricing_model.toUpperCase()}
            trailing={statusOf}
          />
        )}
      </QueryState>
    </TabSection>
  )
}
