/*
 * Lists the ad slots on offer and leads the user from a slot through booking to payment. One query
 * supplies slots, rates and campaigns to the cards and to the booking dialog. Two pieces of state
 * drive the flow: the slot being booked and the payment still to be made. The booking dialog
 * reports a pending payment, which replaces it with the payment dialog, and a completed payment
 * refetches the query.
 */
import { useQuery } from '@tanstack/react-query'
import { Megaphone } from 'lucide-react'
import { useState } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatAmount } from '@/foundation/money/format-amount'
import { useStoreId } from '@/foundation/store/use-store'
import {
  AD_PLACEMENT_LABELS,
  type AdRateCard,
  type AdSlot,
  activeRatesOf,
} from '@/services/placements/ad-vocabulary'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { placementsQuery } from './ads-service'
import { BookingDialog } from './booking-dialog'
import { pricingModelLabel } from './booking-rules'
import { type PendingPayment, PlacementPaymentDialog } from './placement-payment-dialog'
import { TabSection } from './tab-section'

/**
 * The card fetches no data of its own beyond the user's permissions: rates holds the active rates
 * for this slot and may be empty, and hasCampaign is the same for every card in the list.
 */
interface SlotCardProps {
  slot: AdSlot
  rates: AdRateCard[]
  hasCampaign: boolean
  onBook: () => void
}

function SlotCard({ slot, rates, hasCampaign, onBook }: SlotCardProps) {
  const canManage = usePermissions().hasPermission(PERMISSIONS.MANAGE_ADVERTISING)
  const isAuction = slot.contention_strategy === 'auction'
  // toSorted leaves the rates array passed in untouched. With no rates, lowest is undefined, which
  // gives a dash for the price and an obstacle to booking.
  const [lowest] = rates.toSorted((one, other) => one.unit_rate - other.unit_rate)
  // Later checks overwrite earlier ones, so the order sets the priority: the role first, then
  // missing rates, then a missing campaign. A user without the managing permission in a store
  // without campaigns reads about the role, since creating a campaign would not help. Any obstacle
  // disables the button and becomes the hover text of the span around it.
  let obstacle: string | undefined
  if (!hasCampaign) obstacle = 'Create a campaign first'
  if (!lowest) obstacle = 'No rates published for this placement yet'
  if (!canManage) obstacle = 'Your role does not allow booking'
  return (
    <li className="flex flex-col gap-3 rounded-xl border border-line bg-surface p-4 text-sm">
      <div className="flex items-start justify-between gap-3">
        <div className="min-w-0">
          <h3 className="font-semibold text-ink">{slot.name}</h3>
          <p className="text-ink-faint text-xs">{AD_PLACEMENT_LABELS[slot.channel]}</p>
        </div>
        <span title={isAuction ? 'Highest bid wins the spot' : 'First to book and pay holds the spot'}>
          <Badge tone={isAuction ? 'warning' : 'neutral'}>{isAuction ? 'Bid to win' : 'First come'}</Badge>
        </span>
      </div>
      {slot.description && <p className="text-ink-soft">{slot.description}</p>}
      <div className="flex flex-wrap gap-1.5">
        {slot.pricing_models.map((model) => (
          <Badge key={model}>{pricingModelLabel(model)}</Badge>
        ))}
      </div>
      <div className="mt-auto flex items-end justify-between gap-3 border-line-soft border-t pt-3">
        <div>
          <p className="text-ink-faint text-xs">From</p>
          <p className="font-semibold text-base text-ink tabular-nums">
            {lowest ? formatAmount(lowest.unit_rate, lowest.currency) : '—'}
          </p>
        </div>
        <span title={obstacle}>
          <Button disabled={Boolean(obstacle)} onClick={onBook}>
            Book
          </Button>
        </span>
      </div>
    </li>
  )
}

export function SponsoredPlacementsTab() {
  // Until data arrives, the length checks below compare undefined with 0 and fail, so neither the
  // hint to create a campaign nor the empty state appears during loading.
  const query = useQuery(placementsQuery(useStoreId()))
  // Holds the slot as it was when clicked. Its rates and the campaigns are read from the current
  // query data at each render, so they follow a refetch while the dialog is open.
  const [booking, setBooking] = useState<AdSlot | null>(null)
  // The pending payment, client secret included, lives just in this state. Once it is cleared or
  // the tab unmounts, this component has nothing from which to reopen the card form.
  const [payment, setPayment] = useState<PendingPayment | null>(null)
  return (
    <TabSection
      title="Sponsored placements"
      description="Pick a placement, choose your dates, and pay. The window is yours as soon as the payment clears."
    >
      <Notice tone="warning">
        The built-in storefront shows no ads, so shoppers won’t see yours. You pay when you book, and get back
        what nobody saw when the window ends: each day without a view, and what is left of a budget. Enter the
        rest as an expense: your books don’t record it.
      </Notice>
      {query.data?.campaigns.length === 0 && (
        <Notice>
          Create a campaign first (in the My campaigns tab) — it holds the products you want to promote. Then
          come back here to book a placement.
        </Notice>
      )}
      <QueryState
        query={query}
        errorTitle="Failed to load sponsored placements"
        isEmpty={query.data?.slots.length === 0}
        empty={
          <EmptyState
            icon={<Megaphone />}
            title="No placements available yet"
            description="The marketplace hasn’t opened any sponsored slots for sale yet."
          />
        }
      >
        {(offer) => (
          <ul className="grid gap-4 lg:grid-cols-2">
            {offer.slots.map((slot) => (
              <SlotCard
                key={slot.id}
                slot={slot}
                rates={activeRatesOf(slot, offer)}
                hasCampaign={offer.campaigns.length > 0}
                onBook={() => setBooking(slot)}
              />
            ))}
          </ul>
        )}
      </QueryState>
      {booking && query.data && (
        <BookingDialog
          slot={booking}
          rates={activeRatesOf(booking, query.data)}
          campaigns={query.data.campaigns}
          onClose={() => setBooking(null)}
          onBooked={(pending) => {
            // The booking slot is cleared before the payment is set, so the two dialogs are not
            // open on top of each other.
            setBooking(null)
            // This stays set after payment succeeds, since onPaid only refetches the offer.
            // Clearing it there would remove the dialog before the user had read the confirmation.
            setPayment(pending)
          }}
        />
      )}
      {payment && (
        <PlacementPaymentDialog
          {...payment}
          onClose={() => setPayment(null)}
          onPaid={() => void query.refetch()}
        />
      )}
    </TabSection>
  )
}
