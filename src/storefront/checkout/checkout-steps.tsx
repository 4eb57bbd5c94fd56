/*
 * Runs the checkout page: it shows one step at a time, from fulfillment through shipping and
 * payment to the review, beside a summary of the order. The answers of all steps live here, and
 * each render builds the request from them, has it priced and derives from the quote which buttons
 * work and which notices show. Two quotes are asked for: one without a time, which tells how far
 * ahead the stores can be booked, and one for the request as it stands, which is what gets paid.
 * The answers on fulfillment and contact are also kept in the browser session, so that they
 * survive a reload or signing in.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { ArrowLeft, Store, Truck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Link } from 'react-router'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { RadioGroup } from '@/ui/radio-group'
import type { CartSummary } from '../cart/cart-summary'
import { formatKes } from '../frame/format-kes'
import { PAGE_TITLE, PAGE_WIDTH } from '../frame/shop-styles'
import { useShopperLocation } from '../location/use-shopper-location'
import type { CheckoutContact } from '../orders/checkout-types'
import {
  completeContact,
  contactAt,
  type DeliveryPlace,
  destination,
  knownContactAt,
  locationOf,
  NO_CONTACT,
  typedContact,
} from './checkout-rules'
import { checkoutQuoteQuery, knownContactQuery } from './checkout-service'
import { ContactStep } from './contact-step'
import { DeliveryLocation } from './delivery-location'
import { keepAnswers, recallAnswers } from './kept-answers'
import { OrderReview } from './order-review'
import { OrderSummary } from './order-summary'
import { type PaymentChoice, PaymentStep } from './payment-step'
import { PickupPlaces } from './pickup-places'
import { RefusalNotice } from './refusal-notice'
import { StepPanel } from './step-panel'
import { CHECKOUT_STEPS, useCheckoutStep } from './use-checkout-step'
import type { MarketplacePayment } from './use-marketplace-payment'

/**
 * The constant assertion keeps the values as the literals 'delivery' and 'pickup', instead of
 * widening them to any string.
 */
const METHODS = [
  { value: 'delivery', label: 'Delivery', hint: 'Get it delivered to you', icon: <Truck /> },
  { value: 'pickup', label: 'Pickup', hint: 'Collect from store', icon: <Store /> },
] as const

/** The city or position that the shopper set in the header. */
const placeOf = ({ location, cityName }: ReturnType<typeof useShopperLocation>): DeliveryPlace | null =>
  location && {
    ...location,
    source: cityName ? 'city' : 'gps',
    name: cityName ?? 'your current location',
    city: cityName ?? '',
  }

interface CheckoutStepsProps {
  cart: CartSummary
  /**
   * Null for a guest. It decides whose kept answers are read and whether the account is asked for
   * a contact.
   */
  userId: string | null
  /**
   * Owned by the parent. The review step reads its state to tell a failed, closed or unconfirmed
   * payment apart, and whether it was for the order as it is now.
   */
  payment: MarketplacePayment
}

/** On a phone, what is chosen below the notices can bring them up, and the button to go on is disabled then. */
const reveal = (notices: HTMLElement | null) => notices?.scrollIntoView({ block: 'nearest' })

/**
 * Each answer is held as little as possible: a place, contact or phone that the shopper hasn't
 * given stays unset in state and is derived on each render. What arrives late, such as the stored
 * contact, can therefore still fill it in.
 */
export function CheckoutSteps({ cart, userId, payment }: CheckoutStepsProps) {
  const { step, goTo, goBack, closeLaterSteps } = useCheckoutStep()
  // Read once, on the first render. Later writes to the kept answers don't flow back into this
  // object, which only gives the starting values below.
  const [answers] = useState(() => recallAnswers(userId))
  // Undefined for a guest and while it loads. The code below then falls back to an empty contact.
  const { data: storedContact } = useQuery(knownContactQuery(userId))
  const [method, setMethod] = useState(answers.method ?? 'delivery')
  const browsedFrom = useShopperLocation()
  // Kept apart from the place in the header, so that the delivery place follows the header until
  // the shopper chooses one here. Only a place chosen here is kept with the answers.
  const [chosenPlace, setChosenPlace] = useState(answers.place)
  const browsedPlace = placeOf(browsedFrom)
  const [time, setTime] = useState(answers.time ?? '')
  const timeField = useRef<HTMLInputElement>(null)
  // Unset until the contact step hands over what was typed or a new place changes the contact.
  // Until then the contact is worked out from the kept answers and the account.
  const [currentContact, setContact] = useState<CheckoutContact>()
  // An empty phone means that it follows the contact's. With 0712 345 678 as the contact's phone,
  // payment uses that number, and a correction in the contact step carries over. Another number
  // given for the payment stays as typed.
  const [choice, setChoice] = useState<PaymentChoice>({ method: 'mpesa', mpesaPhone: '' })
  const knownContact = knownContactAt(chosenPlace, browsedPlace, storedContact?.contact ?? NO_CONTACT)
  // What was handed over in this visit wins as a whole. Otherwise the kept answers come first and
  // the known contact completes them.
  const contact = currentContact ?? completeContact(answers.contact ?? NO_CONTACT, knownContact)
  // Worked out anew each time, so that the fee follows the address whichever way a step is left.
  const place = destination(chosenPlace ?? browsedPlace, contact)
  // Most pay from the phone that they have just given.
  const mpesaPhone = choice.mpesaPhone || contact.phone
  const isDelivery = method === 'delivery'
  // True at the start for a guest only, so that the first run of the effect writes nothing for
  // them. A signed-in shopper's first run does write, which puts answers given as a guest under
  // their account.
  const isUntouched = useRef(!userId)
  // The contact is missing here because the contact step and the choice of a place write it
  // themselves. Each write merges into what is kept, so neither wipes out the other's part.
  useEffect(() => {
    // Where a session has just ended, its answers stay for whom they belong to.
    if (!isUntouched.current) keepAnswers(userId, { method, place: chosenPlace, time })
    // From the second run on, something has changed, and a guest's answers are kept too.
    isUntouched.current = false
  }, [userId, method, chosenPlace, time])

  // The order without its time. Items are cut down to variant and quantity because the whole
  // object becomes the query key: any other change in the cart would price it again for nothing. A
  // delivery without a place is still priced, with a null location.
  const unplanned = {
    items: cart.items.map(({ variant_id, quantity }) => ({ variant_id, quantity })),
    fulfillment_method: method,
    delivery_location: isDelivery && place ? locationOf(place) : null,
  }
  // The time's field stays while a new location is priced: the shopper may be typing in it.
  const { data: unplannedQuote } = useQuery({
    ...checkoutQuoteQuery(unplanned),
    placeholderData: keepPreviousData,
  })
  // Empty until the first quote arrives, so the time field and the pickup stores don't show before
  // then.
  const stores = unplannedQuote?.stores ?? []
  const pickupStores = stores.filter((store) => store.takes_pickup)
  // The whole order gets one time, so the store with the shortest reach sets the limit: 7 and 3
  // days give 3, and one store with 0 gives 0, which hides the field. The check on the length
  // matters, since the minimum of an empty list is Infinity.
  const daysAhead = stores.length && Math.min(...stores.map((store) => store.days_ahead))
  // A time is sent only if all stores can be booked ahead, so one recalled from earlier is left
  // out when the field is hidden. Without a time this is the very same object as above, and both
  // queries share one request.
  const request = daysAhead && time ? { ...unplanned, scheduled_for: time } : unplanned
  // What the payment is started with. The review also compares it with the order that an earlier
  // payment was for, to decide whether that payment's error still applies.
  const order = { ...request, contact, payment_method: choice.method }
  // Unlike the query above, this one keeps no previous data. While a changed request is priced for
  // the first time the quote is undefined, which disables the buttons, so nobody pays a price that
  // belongs to an earlier request.
  const pricing = useQuery(checkoutQuoteQuery(request))
  const quote = pricing.data
  // Also empty while there is no quote, so an empty list alone doesn't mean that the stores accept
  // the order.
  const refusing = quote?.stores.filter((store) => store.refusal) ?? []
  // Leaves out whether the shop can take payments: a shopper can still go through the steps then,
  // and only the button that pays is disabled.
  const canOrder = quote !== undefined && refusing.length === 0
  // Compares with false on purpose, since the value is undefined while the quote loads and the
  // notices would flash up at each new price.
  const isHeldUp = pricing.isError || refusing.length > 0 || quote?.can_pay === false
  // The method counts for the whole order, so a switch to pickup is offered only if every store in
  // it takes pickup, not just the one that refuses delivery.
  const canPickUp = isDelivery && quote?.stores.every((store) => store.takes_pickup)

  /** A number that is also the contact's follows its corrections. */
  const keepChoice = ({ method, mpesaPhone }: PaymentChoice) =>
    setChoice({ method, mpesaPhone: mpesaPhone === contact.phone ? '' : mpesaPhone })

  // Takes a new place over and lets the contact follow it. The place compared with is still the
  // one before this choice, because setting state doesn't change the values of the current render.
  function choosePlace(chosen: DeliveryPlace) {
    setChosenPlace(chosen)
    const fitting = contactAt(chosen, place, contact)
    // Compared by identity: the same object back means that there is nothing to store.
    if (fitting !== contact) {
      setContact(fitting)
      // Written here because the effect above doesn't cover the contact, and the contact step,
      // which also writes it, isn't on the page at this point.
      keepAnswers(userId, { contact: typedContact(fitting, knownContact) })
    }
    closeLaterSteps()
  }

  return (
    <div className={cn(PAGE_WIDTH, 'max-w-6xl py-6 sm:py-10')}>
      <Link
        to="/cart"
        className="focus-ring tap inline-flex items-center gap-1.5 rounded text-ink-soft text-sm hover:text-ink"
      >
        <ArrowLeft aria-hidden="true" className="size-4" /> Back to Cart
      </Link>
      <h1 className={cn(PAGE_TITLE, 'mt-2')}>Checkout</h1>
      <div
        role="progressbar"
        aria-label="Checkout steps"
        aria-valuemin={1}
        aria-valuemax={CHECKOUT_STEPS.length}
        aria-valuenow={CHECKOUT_STEPS.indexOf(step) + 1}
        className="mt-5 mb-8 flex gap-2"
      >
        {CHECKOUT_STEPS.map((one, index) => (
          <span
            key={one}
            className={cn(
              'h-1 flex-1 rounded-full transition-colors',
              index <= CHECKOUT_STEPS.indexOf(step) ? 'bg-brand-600' : 'bg-line',
            )}
          />
        ))}
      </div>
      <div className="grid grid-cols-1 items-start gap-8 lg:grid-cols-[minmax(0,1fr)_26rem] lg:gap-14">
        <div className="flex flex-col gap-5">
          {isHeldUp && (
            <div ref={reveal} className="flex scroll-mt-36 flex-col gap-5">
              {quote?.can_pay === false && (
                <Notice tone="warning" title="Payments are not set up yet">
                  This shop can't take orders until they are. Your cart is kept.
                </Notice>
              )}
              {pricing.isError && (
                <Notice
                  tone="danger"
                  title="Your order could not be priced"
                  action={
                    <Button size="sm" onClick={() => pricing.refetch()}>
                      Try again
                    </Button>
                  }
                >
                  {getEdgeErrorMessage(pricing.error, 'Please try again.')}
                </Notice>
              )}
              {refusing.map((store) => (
                <RefusalNotice
                  key={store.store_id}
                  store={store}
                  cart={cart}
                  onChoosePickup={
                    canPickUp && store.refused === 'method'
                      ? () => {
                          // The notice can show at any step, so the shopper is also taken back to
                          // the first one, where the pickup stores are listed.
                          setMethod('pickup')
                          goTo('fulfillment')
                        }
                      : undefined
                  }
                />
              ))}
            </div>
          )}
          {step === 'fulfillment' && (
            <StepPanel
              number={1}
              title="Fulfillment Method"
              forward={
                <Button
                  variant="primary"
                  size="lg"
                  disabled={!canOrder || (isDelivery && !place)}
                  // A date without its time has no value, and would be ordered for now.
                  onClick={() => timeField.current?.reportValidity() !== false && goTo('shipping')}
                >
                  Continue to Shipping
                </Button>
              }
            >
              <RadioGroup
                aria-label="Fulfillment Method"
                look="cards"
                options={METHODS}
                value={method}
                onValueChange={(chosen) => {
                  // The method decides which contact fields are required, so a contact accepted
                  // for pickup may lack the address that a delivery needs.
                  setMethod(chosen)
                  closeLaterSteps()
                }}
              />
              {isDelivery ? (
                <DeliveryLocation place={place} onChange={choosePlace} isCalculating={pricing.isLoading} />
              ) : (
                pickupStores.length > 0 && (
                  <Notice title="Store Pickup">
                    <PickupPlaces stores={pickupStores} />
                  </Notice>
                )
              )}
              {daysAhead > 0 && (
                <Field
                  label={isDelivery ? 'Delivery time (optional)' : 'Pickup time (optional)'}
                  hint={`Up to ${formatCount(daysAhead, 'day')} ahead. Leave it empty for as soon as possible.`}
                >
                  <Input ref={timeField} type="datetime-local" value={time} onValueChange={setTime} />
                </Field>
              )}
              {isDelivery && !place && (
                <p className="text-ink-soft text-sm">
                  To continue, choose a place that the search finds, a city or your location.
                </p>
              )}
            </StepPanel>
          )}
          {step === 'shipping' && (
            <ContactStep
              contact={isDelivery ? { ...contact, city: contact.city || place?.city || '' } : contact}
              knownContact={knownContact}
              isDelivery={isDelivery}
              userId={userId}
              signedInAs={storedContact?.signedInAs}
              onLeave={setContact}
              onBack={goBack}
              onContinue={(typed) => {
                // The contact is stored before moving on, as the payment step takes its phone
                // number from it.
                setContact(typed)
                goTo('payment')
              }}
            />
          )}
          {step === 'payment' && (
            <PaymentStep
              choice={{ ...choice, mpesaPhone }}
              onLeave={keepChoice}
              onBack={goBack}
              onContinue={(chosen) => {
                // Goes through the same function as leaving the step does, so a number equal to
                // the contact's is stored as empty and keeps following it.
                keepChoice(chosen)
                goTo('review')
              }}
            />
          )}
          {step === 'review' && (
            <StepPanel
              number={4}
              title="Review Order"
              onBack={goBack}
              isBusy={payment.isProcessing}
              forward={
                <Button
                  variant="primary"
                  size="lg"
                  // It takes the place of the button that leads to the review.
                  data-deliberate
                  busy={payment.isProcessing}
                  disabled={!canOrder || !quote.can_pay || payment.isOrderLost}
                  onClick={() =>
                    quote &&
                    payment.processPayment(
                      { cart, order, quote, userId, mpesaPhone },
                      { onError: () => void pricing.refetch() },
                    )
                  }
                >
                  {payment.isProcessing ? 'Processing...' : `Pay ${quote ? formatKes(quote.total) : ''}`}
                </Button>
              }
            >
              <OrderReview
                order={order}
                place={isDelivery ? place : null}
                stores={quote?.stores ?? []}
                mpesaPhone={mpesaPhone}
              />
              {payment.error && !payment.isUnconfirmed && payment.wasFor(order) && (
                <Notice tone="danger" title="Order Failed">
                  {payment.error}
                </Notice>
              )}
              {/* There before its notices, so that screen readers hear them. */}
              <div role="status" className="contents">
                {payment.isUnconfirmed && (
                  <Notice tone="warning" title="Payment not confirmed">
                    <p>{payment.error}</p>
                    <p>When you pay again, we first check whether this payment went through.</p>
                  </Notice>
                )}
                {payment.error && !payment.isUnconfirmed && !payment.wasFor(order) && (
                  <Notice tone="warning" title="Your order has changed">
                    Please review it before you pay.
                  </Notice>
                )}
                {payment.wasClosed && payment.wasFor(order) && (
                  <Notice title="Payment not completed">
                    Your cart is as you left it. Pay when you are ready.
                  </Notice>
                )}
              </div>
            </StepPanel>
          )}
        </div>
        <OrderSummary groups={cart.grouped_by_store} quote={quote} method={method} />
      </div>
    </div>
  )
}
