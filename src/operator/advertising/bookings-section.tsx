/*
 * Lists ad bookings with a search, a slot filter and a status filter. The two filters go into the
 * query and are applied by the backend, while the search narrows the loaded rows in the browser.
 * From there the matches are cut into pages of 15 and shown through the shared cell helpers, which
 * serve both the table columns and the compact mobile layout. The slots passed in only fill the
 * slot filter.
 */
import { useQuery } from '@tanstack/react-query'
import { formatAmount } from '@/foundation/money/format-amount'
import { formatCount } from '@/foundation/text/plural'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { type AdBooking, type AdSlot, formatWindow } from '@/services/placements/ad-vocabulary'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { choicesOf } from '@/shared/placements/choices'
import { ShortId } from '@/shared/placements/short-id'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { StatusBadge, type Tone } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Toolbar } from '@/ui/toolbar'
import { ListSection } from '../list-section'
import { adBookingsQuery } from './advertising-service'

const STATUSES = [
  { value: '', label: 'All statuses' },
  ...choicesOf(['pending_payment', 'active', 'completed', 'cancelled']),
]
/**
 * A status without an entry, such as completed, gets an undefined tone and so whatever StatusBadge
 * uses by default.
 */
const TONES: Record<string, Tone> = { active: 'success', pending_payment: 'warning', cancelled: 'danger' }

/**
 * Without a joined merchant name the cell shows the store id in short form, so the row can still
 * be identified. slotOf does the same for the slot.
 */
const merchantOf = (booking: AdBooking) =>
  booking.merchant?.store_name ?? <ShortId id={booking.merchant_store_id} />
const slotOf = (booking: AdBooking) => booking.slot?.name ?? <ShortId id={booking.slot_id} />
const statusOf = ({ status }: AdBooking) => (
  <StatusBadge tone={TONES[status]}>{humanizeSnakeCase(status)}</StatusBadge>
)

/**
 * A booking with a paid amount shows that amount, even when it is 0, because the test is against
 * null. Otherwise it is shown as spent against budget: a budget of 50 with spent still null reads
 * as 0 / 50 in the booking's currency. With neither amount there is a dash.
 */
function amountOf({ amount_paid, budget, spent, currency }: AdBooking): string {
  const money = (amount: number) => formatAmount(amount, currency)
  if (amount_paid !== null) return money(amount_paid)
  return budget === null ? '—' : `${money(spent ?? 0)} / ${money(budget)}`
}

/**
 * The columns hidden on mobile are those the list receives again as primary, secondary and
 * trailing; without the hiding they would appear twice there. The array sits outside the component
 * because it depends on no props or state.
 */
const COLUMNS: DataListColumn<AdBooking>[] = [
  {
    key: 'merchant',
    header: 'Merchant',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: merchantOf,
  },
  { key: 'slot', header: 'Slot', mobile: 'hidden', cell: slotOf },
  { key: 'window', header: 'Window', cell: (booking) => formatWindow(booking.starts_at, booking.ends_at) },
  {
    key: 'pricing',
    header: 'Pricing',
    cell: ({ pricing_model, unit_rate, currency }) =>
      `${pricing_model.toUpperCase()} · ${formatAmount(unit_rate, currency)}`,
  },
  { key: 'amount', header: 'Amount', mobile: 'hidden', numeric: true, cell: amountOf },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
]

export function BookingsSection({ slots }: { slots: AdSlot[] }) {
  const list = useListState({ filters: { search: '', slotId: '', status: '' }, pageSize: 15 })
  const { search, slotId, status } = list.filters
  // A change of slot or status changes the query key and loads another list. Typing in the search
  // does not, as it is left out of the call.
  const query = useQuery(adBookingsQuery(slotId, status))
  // Runs before QueryState decides what to show, so data may still be undefined and counts as an
  // empty list. The count line sets these matches against all loaded bookings, while the
  // pagination is based on the matches alone.
  const matches = (query.data ?? []).filter((booking) =>
    matchesSearch([booking.merchant?.store_name, booking.slot?.name, booking.status], search),
  )
  // Used in two places: by QueryState when the backend returns no bookings, and by the list when
  // the search leaves none of the loaded ones. isFiltered picks the wording, so an untouched list
  // does not suggest clearing filters.
  const empty = list.isFiltered ? (
    <EmptyState title="No bookings match your filters" description="Try clearing the search or filters." />
  ) : (
    <EmptyState title="No bookings yet" description="Paid sponsored placements will appear here." />
  )
  return (
    <ListSection title="Bookings">
      <div ref={list.topRef} className="flex flex-col gap-3">
        <Toolbar>
          <SearchField
            label="Search bookings"
            placeholder="Search merchant, slot, or status…"
            value={search}
            onValueChange={(text) => list.setFilters({ search: text })}
          />
          <ChoiceSelect
            label="Slot"
            options={[
              { value: '', label: 'All slots' },
              ...slots.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            value={slotId}
            onValueChange={(id) => list.setFilters({ slotId: id })}
          />
          <ChoiceSelect
            label="Status"
            options={STATUSES}
            value={status}
            onValueChange={(value) => list.setFilters({ status: value })}
          />
        </Toolbar>
        <QueryState query={query} errorTitle="Failed to load bookings" empty={empty}>
          {(bookings) => (
            <>
              <p className="text-ink-soft text-sm">{`Showing ${matches.length} of ${formatCount(bookings.length, 'booking')}`}</p>
              <ResponsiveDataList
                label="Bookings"
                items={list.pageOf(matches)}
                columns={COLUMNS}
                rowKey={(booking) => booking.id}
                primary={merchantOf}
                secondary={slotOf}
                trailing={(booking) => (
                  <span className="flex flex-col items-end gap-1">
                    {amountOf(booking)}
                    {statusOf(booking)}
                  </span>
                )}
                empty={empty}
              />
              <PaginationFooter label="bookings" {...list.pagination(matches.length)} />
            </>
          )}
        </QueryState>
      </div>
    </ListSection>
  )
}
