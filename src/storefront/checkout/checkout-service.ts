/*
 * Supplies the checkout with two queries: the price of an order, and the contact that a signed-in
 * shopper's form starts from. The contact is put together from the session, the customer profile
 * and that profile's default address. Both are plain query options, so components that ask with
 * the same key share one cache entry.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { shopperProfileService } from '../account/shopper-profile-service'
import type { CheckoutContact, QuoteRequest } from '../orders/checkout-types'
import { marketplaceOrderService } from '../orders/marketplace-order-service'
import { pendingCheckoutKey } from './checkout-key'
import { chooseName } from './checkout-rules'

export const checkoutQuoteQuery = (request: QuoteRequest) =>
  queryOptions({
    queryKey: ['shopper', 'checkout-quote', request],
    // The key is read at each fetch and is not part of the query key, so a change of it alone
    // doesn't price the order again.
    queryFn: () => marketplaceOrderService.quoteCheckout(request, pendingCheckoutKey()),
    staleTime: 0,
  })

/** What is known of a signed-in shopper, to start the contact form from. */
async function getKnownContact(): Promise<{ signedInAs: string; contact: CheckoutContact }> {
  const user = (await backendClient.auth.getSession()).data.session?.user
  const profile = await shopperProfileService.getOrCreateCustomerProfile()
  // Needs the profile's id, so these calls can't run side by side.
  const address = await shopperProfileService.getDefaultAddress(profile.id)
  const email = profile.email || user?.email || ''
  return {
    signedInAs: profile.full_name || email,
    contact: {
      fullName: chooseName(email, [profile.full_name, user?.user_metadata.full_name, address?.full_name]),
      email,
      phone: profile.phone || address?.phone || '',
      address: [address?.address_line1, address?.address_line2].filter(Boolean).join(', '),
      city: address?.city ?? '',
      postalCode: address?.postal_code ?? '',
      country: 'Kenya',
    },
  }
}

/**
 * Off for a guest, who has no account to read. With no time in the cache, the contact is dropped
 * once nothing on the page uses it.
 */
export const knownContactQuery = (userId: string | null) =>
  queryOptions({
    queryKey: ['shopper', userId, 'checkout-contact'],
    queryFn: getKnownContact,
    enabled: userId !== null,
    gcTime: 0,
  })
