/*
 * Decides what the checkout address shows: the confirmation, the steps, a loading or failed state,
 * or a redirect. The order of the checks matters: a confirmed checkout comes first, as the bag may
 * be empty by then, and a cart being paid for comes before loading and errors.
 */
import { useState } from 'react'
import { Navigate, useNavigate } from 'react-router'
import { FailedState } from '@/ui/failed-state'
import { useShopper } from '../account/use-shopper'
import { useCart } from '../cart/use-cart'
import { PageLoading } from '../frame/page-loading'
import { useShopTitle } from '../frame/use-shop-title'
import type { ConfirmedCheckout } from '../orders/checkout-types'
import { CheckoutSteps } from './checkout-steps'
import { OrderConfirmation } from './order-confirmation'
import { useMarketplacePayment } from './use-marketplace-payment'

export default function ShopCheckoutPage() {
  const { cart, isLoading, error, takeBought, refreshCart } = useCart()
  const { userId } = useShopper()
  const navigate = useNavigate()
  // A session may end amid the checkout; the bag is still in the account.
  const [wasSignedIn, setWasSignedIn] = useState(false)
  // Setting state while rendering makes React render again at once; the condition ends that, as
  // wasSignedIn is true by then.
  if (userId && !wasSignedIn) setWasSignedIn(true)
  const [confirmedCheckout, setConfirmedCheckout] = useState<ConfirmedCheckout>()
  useShopTitle(confirmedCheckout ? 'Order Confirmed' : 'Checkout')

  const finish = async (checkout: ConfirmedCheckout) => {
    setConfirmedCheckout(checkout)
    window.scrollTo(0, 0)
    // Guests stay here and see the confirmation. For the others, replace keeps Back from returning
    // to the finished checkout.
    if (userId) await navigate('/account?tab=orders', { replace: true })
  }

  const payment = useMarketplacePayment(takeBought, finish)
  // While it is paid for, it leaves the cart, as does what a seller takes off sale.
  const shownCart = cart?.items.length && !payment.isProcessing ? cart : payment.cart

  if (confirmedCheckout)
    return <OrderConfirmation checkout={confirmedCheckout} isSignedIn={userId !== null} />
  // The key remounts the steps with fresh state when the shopper signs in, signs out or changes
  // account.
  if (shownCart) return <CheckoutSteps key={userId} cart={shownCart} userId={userId} payment={payment} />
  if (isLoading) return <PageLoading label="Loading Checkout" />
  if (!cart && error) return <FailedState title={error} onRetry={refreshCart} className="py-24" />
  // Reached with nothing to order. If the session has ended, signing in leads back here.
  return <Navigate to={wasSignedIn && !userId ? '/login?redirect=/checkout' : '/cart'} replace />
}
