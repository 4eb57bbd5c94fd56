import { hashKey } from '@tanstack/react-query'
import { useRef } from 'react'
import { isUnanswered } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError, getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { loadPaystack } from '@/services/payments/load-paystack'
import { marketplaceCartService } from '../cart/cart-service'
import type { CartSummary } from '../cart/cart-summary'
import type {
  CheckoutQuote,
  ConfirmedCheckout,
  MultiStoreOrderRequest,
  MultiStoreOrderResult,
} from '../orders/checkout-types'
import { marketplaceOrderService } from '../orders/marketplace-order-service'
import { checkoutKey, forgetCheckoutKey } from './checkout-key'
import { PAID_TWICE_TEXT, paymentMetadata, paymentSuccessText } from './checkout-rules'
import { forgetAnswers } from './kept-answers'

export interface MarketplacePaymentRequest {
  cart: CartSummary
  order: MultiStoreOrderRequest
  /** What the page showed. No other amount is put before the shopper to pay. */
  quote: CheckoutQuote
  userId: string | null
  mpesaPhone: string
}

interface PaymentAttempt extends MarketplacePaymentRequest {
  /** The last attempt may have taken the money. */
  isInDoubt: boolean
  /** The last attempt was answered that some of it has been paid for already. */
  isTold: boolean
}

/** Resolves when the window closes: true if the processor reported success, which only the backend can confirm. */
async function openPaystackPopup(placedOrders: MultiStoreOrderResult, metadata: Record<string, string>) {
  const paystack = await loadPaystack()
  return new Promise<boolean>((resolve) => {
    paystack
      .setup({
        key: placedOrders.public_key,
        ref: placedOrders.reference,
        email: placedOrders.email,
        amount: placedOrders.amount_minor,
        currency: placedOrders.currency,
        channels: ['card', 'bank', 'mobile_money'],
        metadata,
        callback: () => resolve(true),
        onClose: () => resolve(false),
      })
      .openIframe()
  })
}

/** The account's cart has changed on another device since this page was shown, perhaps because it was paid for there. */
class ChangedCart extends Error {}

/** The window reported success but the backend has not confirmed it, so the money may have been taken. */
class UnconfirmedPayment extends Error {}

const NOT_CHECKED = 'We could not check your payment just now.'
const hasCode = (error: unknown, code: string) => error instanceof EdgeFunctionError && error.code === code
const isPaidAlready = (error: unknown) => hasCode(error, 'already_paid')
/** The payment has arrived, but the backend doesn't know its order any more. */
const isOrderLost = (error: unknown) => hasCode(error, 'order_lost')
/** The payment came too late for its orders, say because another device has replaced them, and is sent back. */
const isReturned = (error: unknown) => hasCode(error, 'payment_returned')

const ASK_AGAIN_MS = 2000
const LONGEST_OUTAGE_MS = 60_000

/** The server or its database is away, takes no changes or is busy. */
const isOutage = (error: unknown) => isUnanswered(error) || hasCode(error, 'busy')

/** Whoever has paid isn't asked to pay again because the server restarts: this waits for it, and then confirms. */
async function confirmPaid(key: string, reference: string): Promise<ConfirmedCheckout> {
  const end = performance.now() + LONGEST_OUTAGE_MS
  for (;;) {
    try {
      return await marketplaceOrderService.confirmMarketplacePayment(key, reference)
    } catch (error) {
      // Nothing is in doubt then.
      if (isOrderLost(error) || isReturned(error)) throw error
      if (!isOutage(error)) throw new UnconfirmedPayment(getEdgeErrorMessage(error, NOT_CHECKED))
      if (performance.now() > end) throw new UnconfirmedPayment(NOT_CHECKED)
      await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS))
    }
  }
}

const quantitiesIn = ({ items }: CartSummary) =>
  hashKey([Object.fromEntries(items.map(({ variant_id, quantity }) => [variant_id, quantity]))])

/** Null when the shopper closed the window without paying. */
async function placeAndPay(request: PaymentAttempt): Promise<ConfirmedCheckout | null> {
  // Before anything is placed: orders that can't be paid would only hold stock.
  await loadPaystack()
  // After a payment in doubt the processor is asked first, whatever became of the cart.
  if (request.userId && !request.isInDoubt) {
    const accountCart = await marketplaceCartService.getCart()
    if (quantitiesIn(accountCart) !== quantitiesIn(request.cart))
      throw new ChangedCart('Your bag has changed since this page was opened.')
  }
  const key = checkoutKey()
  const placedOrder = await marketplaceOrderService.createMultiStoreOrder(key, request.order, request.isTold)
  if (placedOrder.is_paid) return placedOrder
  if (placedOrder.amount_minor !== Math.round(request.quote.total * 100)) {
    throw new Error('The total has changed. Please review it and pay again.')
  }
  const isReported = await openPaystackPopup(placedOrder, paymentMetadata(placedOrder, request))
  if (!isReported) return null
  return confirmPaid(key, placedOrder.reference)
}

export type MarketplacePayment = ReturnType<typeof useMarketplacePayment>

/** Places a cart's orders and takes one payment for them. The callbacks run once the backend has the money. */
export function useMarketplacePayment(
  takeBought: (bought: CartSummary) => Promise<unknown>,
  onConfirmed: (checkout: ConfirmedCheckout) => unknown,
) {
  const describe = (error: Error) => getEdgeErrorMessage(error, 'Failed to place order. Please try again.')
  const payment = useAppMutation({
    mutationFn: async (attempt: PaymentAttempt) => {
      const checkout = await placeAndPay(attempt)
      // Before the bag is read again, which would say that less of it is left than was bought.
      if (checkout) await takeBought(attempt.cart)
      return checkout
    },
    invalidates: [['shopper']],
    onSuccess: (checkout) => {
      if (!checkout) return
      forgetCheckoutKey()
      forgetAnswers()
      return onConfirmed(checkout)
    },
    successToast: (checkout) =>
      checkout
        ? {
            title: paymentSuccessText(checkout.orders),
            description: `You will receive email confirmations shortly.${checkout.is_paid_twice ? ` ${PAID_TWICE_TEXT}` : ''}`,
            variant: 'success',
          }
        : false,
    // The page shows what is in the bag now, or leaves if that is nothing.
    errorToast: (error, { userId }) => {
      const elsewhere = userId ? ' What you ordered on another device is in your account.' : ''
      if (error instanceof ChangedCart)
        return { title: error.message, description: `Please review it.${elsewhere}`, variant: 'destructive' }
      return (
        isReturned(error) && {
          title: 'Nothing was bought with this payment',
          description: `${describe(error)}${elsewhere}`,
          variant: 'destructive',
        }
      )
    },
    onError: (error) => {
      // The shopper has been told, so whatever they pay for next is a new purchase.
      if (isPaidAlready(error)) forgetCheckoutKey()
    },
  })
  // A second press may come before the button is drawn as busy, and would open a second payment window.
  const isRunning = useRef(false)
  const isUnconfirmed = payment.error instanceof UnconfirmedPayment
  const isLost = isOrderLost(payment.error)
  return {
    /** What the shopper is paying for, or may have paid for. */
    cart: payment.isPending || isUnconfirmed || isLost ? payment.variables?.cart : undefined,
    processPayment: (request: MarketplacePaymentRequest, { onError }: { onError: () => void }) => {
      if (isRunning.current) return
      isRunning.current = true
      payment.mutate(
        { ...request, isInDoubt: isUnconfirmed, isTold: isPaidAlready(payment.error) },
        {
          onError,
          onSettled: () => {
            isRunning.current = false
          },
        },
      )
    },
    isProcessing: payment.isPending,
    /** Whether it was this order that was last to be paid. */
    wasFor: (order: MultiStoreOrderRequest) => hashKey([payment.variables?.order]) === hashKey([order]),
    isUnconfirmed,
    /** Paying again would be a second payment for the same goods. */
    isOrderLost: isLost,
    wasClosed: payment.data === null,
    error: payment.error && describe(payment.error),
  }
}
