/*
 * Brings together the advertising figures, the ad slots with their rates, the best earning slots
 * and the bookings. One query delivers slots, rate cards and the revenue summary, and the parts of
 * the page are derived from it on each render. Bookings load through a query of their own inside
 * BookingsSection. Creating and editing a slot share one dialog, driven by the editing state.
 */
import { useQuery } from '@tanstack/react-query'
import { Banknote, Clock, Gauge, Megaphone, Plus } from 'lucide-react'
import { useState } from 'react'
import { formatAmount } from '@/foundation/money/format-amount'
import { type AdSlot, activeRatesOf } from '@/services/placements/ad-vocabulary'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { Progress } from '@/ui/progress'
import { StatGrid } from '@/ui/stat-card'
import { OperatorStatCard } from '../operator-stat-card'
import { fillRate, newAdSlotDraft, topSlots } from './advertising-rules'
import { type AdRevenueSummary, type AdSlotDraft, advertisingQuery } from './advertising-service'
import { BookingsSection } from './bookings-section'
import { SlotDialog } from './slot-dialog'
import { SlotRow } from './slot-row'

/**
 * A missing summary, as after a failed load, shows dashes instead of zeros, so that unknown
 * figures do not read as real ones.
 */
function Counters({ slots, summary }: { slots: AdSlot[]; summary?: AdRevenueSummary }) {
  // Null has two causes, no summary or no active capacity, and both end up as a dash. With
  // capacity but no running bookings the result is 0 and shows as 0%.
  const shareFilled = summary ? fillRate(slots, summary.bookings.active) : null
  // Amounts in other currencies are listed in the hint and not added to the main figure, since
  // they cannot be summed without a rate.
  const others = (summary?.other_currencies ?? []).map(
    ({ amount, currency }) => `+ ${formatAmount(amount, currency)}`,
  )
  return (
    <StatGrid>
      <OperatorStatCard
        title="Ad revenue"
        value={summary ? formatAmount(summary.ad_revenue, summary.currency) : '—'}
        hint={[...others, 'Collected from paid bookings'].join(' · ')}
        icon={Banknote}
        tone="success"
      />
      <OperatorStatCard
        title="Active bookings"
        value={summary?.bookings.active.toLocaleString() ?? '—'}
        hint="Currently running"
        icon={Megaphone}
      />
      <OperatorStatCard
        title="Pending bookings"
        value={summary?.bookings.pending.toLocaleString() ?? '—'}
        hint="Awaiting payment / start"
        icon={Clock}
        tone="warning"
      />
      <OperatorStatCard
        title="Fill rate"
        value={shareFilled === null ? '—' : `${shareFilled}%`}
        hint="Active bookings vs. active capacity"
        icon={Gauge}
      />
    </StatGrid>
  )
}

export default function OperatorAdvertisementsPage() {
  const query = useQuery(advertisingQuery)
  // Null means the dialog is closed. Otherwise it holds a fresh draft without an id or the stored
  // slot that was clicked; both fit AdSlotDraft because its id is optional.
  const [editing, setEditing] = useState<AdSlotDraft | null>(null)
  // Has to stay below the hooks, which must run in the same order on every render.
  if (query.isPending) return <PageSkeleton statCards={4} body="both" />
  // After a failed load there is no data, yet the page still renders: the slots fall back to an
  // empty list and QueryState receives the query with its error. The header and the bookings stay
  // usable.
  const slots = query.data?.slots ?? []
  // An empty result hides the whole card. A slot can appear more than once, with one row per
  // currency, which is why the bars are keyed by slot id and currency together.
  const top = topSlots(query.data?.summary.bookings.by_slot ?? [])
  // Kept in a constant because the header shows it and firstStep takes it for the empty state.
  // Each click builds a new draft, so no values carry over from an earlier one.
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => setEditing(newAdSlotDraft())}>
      New slot
    </Button>
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Advertisements"
        description="Sponsored placements, rate cards, and bookings across the marketplace"
        actions={add}
      />
      <Notice tone="warning">
        The built-in storefront shows no ads. Merchants pay when they book, and are refunded when the window
        ends, since nobody saw anything.
      </Notice>
      <Counters slots={slots} summary={query.data?.summary} />
      <Card title="Ad slots" flush>
        <QueryState
          query={query}
          errorTitle="Failed to load advertising data"
          isEmpty={slots.length === 0}
          empty={
            <EmptyState
              icon={<Megaphone />}
              title="No ad slots yet"
              description="Create a slot to start selling sponsored placements."
              action={firstStep(add, 'Create your first slot')}
            />
          }
        >
          {(offer) => (
            <ul className="divide-y divide-line-soft">
              {slots.map((slot) => (
                <SlotRow
                  key={slot.id}
                  slot={slot}
                  rates={activeRatesOf(slot, offer)}
                  onEdit={() => setEditing(slot)}
                />
              ))}
            </ul>
          )}
        </QueryState>
      </Card>
      {top.length > 0 && (
        <Card title="Top slots by revenue">
          <div className="flex flex-col gap-3">
            {top.map(({ slot_id, name, currency, revenue, width }) => (
              <Progress
                key={slot_id + currency}
                label={name}
                value={width}
                detail={formatAmount(revenue, currency)}
              />
            ))}
          </div>
        </Card>
      )}
      <BookingsSection slots={slots} />
      {editing && <SlotDialog slot={editing} onClose={() => setEditing(null)} />}
    </div>
  )
}
