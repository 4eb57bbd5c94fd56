/*
 * Lets a merchant book one ad slot: choose a campaign, pricing, dates and context, see the cost
 * and availability, and submit. Watched form values feed quoteBooking for the price and a
 * debounced query for availability. A successful booking is handed to the parent through onBooked
 * with what the payment step needs. If the window fills up in the meantime, the refusal is written
 * into the availability query's cache, so the same status line and notices show it.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import * as z from 'zod'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { type AdRateCard, type AdSlot, formatWindow } from '@/services/placements/ad-vocabulary'
import { AdActionError } from '@/services/placements/ads-client'
import { listActiveCategories } from '@/services/taxonomy/platform-categories'
import {
  ControlField,
  DateField,
  NumberField,
  RadioField,
  SearchableSelectField,
  SelectField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { choicesOf } from '@/shared/placements/choices'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { type AdCampaign, adPerformanceQuery, availabilityQuery, bookAdSlot } from './ads-service'
import {
  AD_PRICING_MODEL_EXPLANATIONS,
  daysBetween,
  describeAvailability,
  isoDateInDays,
  type PlacementBookingForm,
  pricingModelLabel,
  quoteBooking,
} from './booking-rules'
import type { PendingPayment } from './placement-payment-dialog'
import { useCancelBooking } from './use-cancel-booking'

/**
 * How long the form must rest before a check is sent, so that typing a search term doesn't cause a
 * request per keystroke.
 */
const CHECK_DELAY_MS = 350
const AMOUNT = { min: 0, digits: 2, step: 0.01, placeholder: '0.00' }

/**
 * Budget and bid may be null here because whether they are needed depends on the slot and pricing
 * model. That rule lives in quoteBooking's isComplete, which disables the submit button.
 */
const schema = z.object({
  campaign_id: z.string(),
  tier: z.string(),
  pricing_model: z.string(),
  starts_at: z.string(),
  ends_at: z.string(),
  context_value: z.string().trim(),
  budget: z.number().nullable(),
  bid_amount: z.number().nullable(),
})

/**
 * Gives null for other errors, and also when the window is taken but no later free one came with
 * the error. Callers treat both as an ordinary failure.
 */
const freeWindowOf = (error: Error) =>
  error instanceof AdActionError && error.code === 'slot_unavailable' ? error.next_free_window : null

/** Checks the window once the merchant pauses in editing it. */
function useAvailability(slot: AdSlot, { starts_at, ends_at, context_value }: PlacementBookingForm) {
  // Watched values haven't been through the schema, so the context is trimmed here. Blank becomes
  // null, meaning no particular context.
  const request = { slot_id: slot.id, context: context_value.trim() || null, starts_at, ends_at }
  // The request is a new object on every render, so it is compared as text; comparing objects
  // would never find them equal.
  const requestText = JSON.stringify(request)
  // The two texts match once the debounced copy has caught up, which means there was no edit for
  // 350 ms.
  const hasRested = useDebouncedValue(requestText, CHECK_DELAY_MS) === requestText
  // Blank or reversed dates give 0 days, and such a window isn't sent.
  const hasDays = daysBetween(starts_at, ends_at) > 0
  const options = availabilityQuery(useStoreId(), request)
  const { data, isFetching } = useQuery({ ...options, enabled: hasRested && hasDays })
  // The wait before the request counts as checking too. The key changes with the first keystroke,
  // so there is usually no answer by then and the status would otherwise ask for a window already
  // picked. The key is returned so that a refused booking can update the same entry.
  return { answer: data, queryKey: options.queryKey, isChecking: isFetching || (hasDays && !hasRested) }
}

/** The merchant's own unpaid booking in a full window, left behind when its card form was closed with the page. */
function useUnpaidBooking(slot: AdSlot, { starts_at, ends_at }: PlacementBookingForm, isFull: boolean) {
  // Hooks must run on every render, so the condition goes into enabled, and bookings are requested
  // just when the window is full.
  const { data = [] } = useQuery({ ...adPerformanceQuery(useStoreId()), enabled: isFull })
  // A disabled query can still return cached data, so isFull is tested again. Windows overlap when
  // each starts before the other ends, and ISO days compare correctly as text. A booking from the
  // 10th to the 17th doesn't clash with one starting on the 17th, because 17 > 17 is false.
  return isFull
    ? data.find(
        (one) =>
          one.status === 'pending_payment' &&
          one.slot_id === slot.id &&
          one.starts_at.slice(0, 10) < ends_at &&
          one.ends_at.slice(0, 10) > starts_at,
      )
    : undefined
}

interface BookingDialogProps {
  slot: AdSlot
  rates: AdRateCard[]
  campaigns: AdCampaign[]
  onBooked: (payment: PendingPayment) => void
  onClose: () => void
}

export function BookingDialog({ slot, rates, campaigns, onBooked, onClose }: BookingDialogProps) {
  const queryClient = useQueryClient()
  // The form opens on a window of 7 days, from tomorrow to the eighth day from now. Without
  // campaigns the id is empty, which keeps the booking incomplete and the submit button disabled.
  const form = useZodForm({
    schema,
    defaultValues: {
      campaign_id: campaigns[0]?.id ?? '',
      pricing_model: slot.pricing_models[0] ?? 'cpd',
      tier: rates[0]?.tier ?? 'default',
      starts_at: isoDateInDays(1),
      ends_at: isoDateInDays(8),
      context_value: '',
      budget: null,
      bid_amount: null,
    },
    onSubmit: (values) => submit(values),
  })
  // Watching the whole form renders again on each edit, which keeps the price, the availability
  // and the visible fields in step with it.
  const values = form.watch()
  // Categories are loaded just for slots that are placed by category, since no other slot shows
  // that field.
  const categories = useQuery({
    queryKey: ['platform-categories'],
    queryFn: listActiveCategories,
    enabled: slot.context_scope === 'category',
  })
  // The rate can belong to another tier than the form's, when the chosen pricing model lacks that
  // tier. The tier select and the submitted booking therefore use the rate's tier, to match the
  // price shown.
  const { rate, days, isAuction, isPerDay, tiers, cost, isComplete } = quoteBooking(slot, rates, values)
  const { answer, queryKey, isChecking } = useAvailability(slot, values)
  // Testing for false keeps a missing answer apart from a full window, so no suggestion appears
  // before the check is done.
  const nextWindow = answer?.available === false && answer.next_free_window
  const unpaidBooking = useUnpaidBooking(slot, values, answer?.available === false)
  const cancellation = useCancelBooking()

  const book = useStoreMutation({
    mutationFn: bookAdSlot,
    // The special text promises a suggestion below, so it is used just when the error carries a
    // free window.
    errorToast: (error) =>
      freeWindowOf(error)
        ? { title: 'That window just filled up', description: 'We suggested the next free window below.' }
        : 'Could not book this placement',
    // Covers a window that was taken between the check and the booking. Other failures leave the
    // availability answer as it was.
    onError: (error) => {
      const next_free_window = freeWindowOf(error)
      if (!next_free_window) return
      const full = { available: false, remaining: 0, contention_strategy: 'first_come', next_free_window }
      // The order of the spreads matters: zeros fill in when there is no cached answer, the last
      // answer replaces them, and the refusal wins. An answer with capacity 3 and remaining 1
      // becomes unavailable with remaining 0, still with capacity 3. This shows the next free
      // window and, outside auctions, disables submitting.
      queryClient.setQueryData(queryKey, (last) => ({ capacity: 0, used: 0, ...last, ...full }))
    },
  })

  async function submit(bookingForm: PlacementBookingForm): Promise<void> {
    // The fields after the spread replace the form's own. A day such as 2026-03-01 parses as UTC
    // midnight and is sent as 2026-03-01T00:00:00.000Z. A bid or budget left over from another
    // choice is sent as undefined when it doesn't apply. If the booking fails, the await throws
    // and onBooked isn't reached.
    const { client_secret, amount, booking } = await book.mutateAsync({
      ...bookingForm,
      slot_id: slot.id,
      tier: rate?.tier ?? bookingForm.tier,
      context_value: bookingForm.context_value || null,
      starts_at: new Date(bookingForm.starts_at).toISOString(),
      ends_at: new Date(bookingForm.ends_at).toISOString(),
      bid_amount: isAuction ? Number(bookingForm.bid_amount) : undefined,
      budget: isPerDay ? undefined : Number(bookingForm.budget),
    })
    const summary = [slot.name, pricingModelLabel(bookingForm.pricing_model), formatCount(days, 'day')].join(
      ' · ',
    )
    // The payment step gets the amount and currency from the server's answer, not from the quote
    // shown in the form.
    onBooked({
      bookingId: booking.id,
      clientSecret: client_secret,
      amount,
      currency: booking.currency,
      summary,
    })
  }

  // Later lines win: a running check hides the missing dates message, which hides the last answer.
  let availability = describeAvailability(answer, isAuction)
  if (days === 0) availability = 'Pick a start and end date.'
  if (isChecking) availability = 'Checking availability…'

  // A full window blocks submitting except in auctions, where a bid can still be placed. A missing
  // answer doesn't block, so the server may still refuse and onError then handles it. The
  // merchant's own unpaid booking takes the place of the next window notice.
  return (
    <FormDialog
      form={form}
      title={`Book ${slot.name}`}
      description={
        isAuction
          ? 'This is a bid-to-win spot — the highest bids run when the window starts.'
          : 'This is a first-come spot — whoever books and pays first holds the window.'
      }
      submitLabel={isAuction ? 'Place bid' : 'Book & pay'}
      pendingLabel="Booking…"
      submitDisabled={!isComplete || (answer?.available === false && !isAuction)}
      onClose={onClose}
    >
      <SelectField
        form={form}
        name="campaign_id"
        label="Campaign"
        options={
          campaigns.length > 0
            ? campaigns.map(({ id, name }) => ({ value: id, label: name }))
            : [{ value: '', label: 'No campaigns — create one first' }]
        }
      />
      <RadioField
        form={form}
        name="pricing_model"
        label="How you’re billed"
        options={slot.pricing_models.map((value) => ({
          value,
          label: pricingModelLabel(value),
          hint: AD_PRICING_MODEL_EXPLANATIONS[value],
        }))}
      />
      {tiers.length > 1 && (
        <ControlField
          form={form}
          name="tier"
          label="Tier"
          hint="Higher tiers get more prominent positioning."
        >
          {(control) => <Select {...control} value={rate?.tier ?? ''} options={choicesOf(tiers)} />}
        </ControlField>
      )}
      {slot.context_scope === 'category' && (
        <SearchableSelectField
          form={form}
          name="context_value"
          label="Category"
          placeholder="Every category"
          searchPlaceholder="Search categories…"
          hint="Where this placement appears."
          loading={categories.isLoading}
          options={(categories.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
        />
      )}
      {slot.context_scope === 'search_term' && (
        <TextField
          form={form}
          name="context_value"
          label="Search term"
          placeholder="e.g. running shoes"
          hint="Where this placement appears — leave blank for every search."
        />
      )}
      <div className="grid grid-cols-2 gap-3">
        <DateField form={form} name="starts_at" label="Starts" min={isoDateInDays()} />
        <DateField form={form} name="ends_at" label="Ends" min={values.starts_at || isoDateInDays(1)} />
      </div>
      <p role="status" className={answer?.available ? 'text-sm text-success-ink' : 'text-ink-soft text-sm'}>
        {availability}
      </p>
      {unpaidBooking && (
        <Notice tone="warning" title="You hold this window yourself, with a booking that isn’t paid">
          <Button
            size="sm"
            className="my-2"
            busy={cancellation.isPending}
            onClick={() => cancellation.mutate(unpaidBooking.id)}
          >
            Cancel it and book again
          </Button>
        </Notice>
      )}
      {nextWindow && !unpaidBooking && (
        <Notice
          tone="warning"
          title={`Next free window: ${formatWindow(nextWindow.starts_at, nextWindow.ends_at)}`}
        >
          <Button
            size="sm"
            className="my-2"
            onClick={() => {
              // Date fields hold plain days, so the time is cut off. Changing them alters the
              // request, and availability is checked again for the new window.
              form.setValue('starts_at', nextWindow.starts_at.slice(0, 10))
              form.setValue('ends_at', nextWindow.ends_at.slice(0, 10))
            }}
          >
            Pre-book this window instead
          </Button>
          <p>Or browse the other placements — a similar spot may be free now.</p>
        </Notice>
      )}
      {isAuction && (
        <NumberField
          form={form}
          name="bid_amount"
          required
          label="Your bid"
          aside={pricingModelLabel(values.pricing_model)}
          hint="The highest bids run when the window opens. You only pay if you win."
          {...AMOUNT}
        />
      )}
      {!isPerDay && (
        <NumberField
          form={form}
          name="budget"
          required
          label="Budget"
          hint={`You pay this ${isAuction ? 'if your bid wins' : 'up front'}; it’s spent as shoppers ${values.pricing_model === 'cpm' ? 'see' : 'click'} your ad. Unspent budget isn’t charged twice.`}
          {...AMOUNT}
        />
      )}
      <p className="flex items-center justify-between gap-4 rounded-lg bg-canvas p-3 text-sm tabular-nums">
        <span className="text-ink-soft">{cost[0]}</span>
        <span className="font-semibold text-ink">{cost[1]}</span>
      </p>
    </FormDialog>
  )
}
