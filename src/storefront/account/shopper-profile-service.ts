/*
 * Reads and changes a shopper's profile, addresses and wishlist in the backend, and offers the
 * profile and address reads as query options. Table calls select rows by the ids they are given,
 * while the profile creation and wishlist calls pass no user id. Responses go through `unwrap`
 * before they reach the caller. Methods call each other by the object's name, not `this`, so they
 * also work when passed on as plain functions.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type MarketplaceCustomer = Row<'marketplace_customers'>
export type MarketplaceCustomerAddress = Row<'marketplace_customer_addresses'>
/**
 * Ids, owner and timestamps are left out, so a caller can't set them as part of an address.
 */
type AddressFields = Omit<
  RowChanges<'marketplace_customer_addresses'>,
  'id' | 'store_id' | 'customer_id' | 'created_at' | 'updated_at'
>

const WISHLIST_TIMEOUT_MS = 10_000

/** A user has one profile, address book and wishlist for all stores. The backend takes the user from the session. */
export const shopperProfileService = {
  async getOrCreateCustomerProfile(): Promise<MarketplaceCustomer> {
    return unwrap(await backendClient.rpc('get_or_create_shopper_profile'), 'Error creating customer:')
  },

  // `maybeSingle` gives null if no row matches, where `single` would report an error.
  async getCustomerProfile(customerId: string): Promise<MarketplaceCustomer | null> {
    return unwrap(
      await backendClient.from('marketplace_customers').select().eq('id', customerId).maybeSingle(),
    )
  },

  async updateCustomerProfile(
    customerId: string,
    changes: Partial<Pick<MarketplaceCustomer, 'full_name' | 'phone' | 'avatar_url'>>,
  ): Promise<MarketplaceCustomer> {
    // `single` makes an id that matches no row an error, so an update that changed nothing doesn't
    // pass as done.
    return unwrap(
      await backendClient
        .from('marketplace_customers')
        .update(changes)
        .eq('id', customerId)
        .select()
        .single(),
    )
  },

  /** The default address first, then the newest. */
  async getCustomerAddresses(customerId: string): Promise<MarketplaceCustomerAddress[]> {
    // False sorts before true, so the descending order brings the default to the top.
    const response = await backendClient
      .from('marketplace_customer_addresses')
      .select()
      .eq('customer_id', customerId)
      .order('is_default', { ascending: false })
      .order('created_at', { ascending: false })
    return unwrap(response, 'Error fetching addresses:')
  },

  // Loads the whole address book and picks from it. The result is null if no address is marked as
  // default, even when there are others.
  async getDefaultAddress(customerId: string): Promise<MarketplaceCustomerAddress | null> {
    const addresses = await shopperProfileService.getCustomerAddresses(customerId)
    return addresses.find((address) => address.is_default) ?? null
  },

  /** Sent again with the same `id`, it changes the address that the first call made. */
  async addAddress({ id, ...address }: AddressFields & { id: string }): Promise<MarketplaceCustomerAddress> {
    // The caller makes the `id` and must keep it for a retry, as a fresh one would no longer point
    // to the first call's address.
    return unwrap(await backendClient.rpc('save_shopper_address', { p_address: address, p_new_id: id }))
  },

  // Uses the same backend function as addAddress, but `p_address_id` names an existing address.
  async updateAddress(addressId: string, changes: AddressFields): Promise<MarketplaceCustomerAddress> {
    return unwrap(
      await backendClient.rpc('save_shopper_address', { p_address_id: addressId, p_address: changes }),
    )
  },

  async deleteAddress(addressId: string): Promise<void> {
    unwrap(await backendClient.from('marketplace_customer_addresses').delete().eq('id', addressId))
  },

  async getWishlist() {
    // The signal aborts the request after ten seconds, so a stalled connection can't keep the
    // wishlist loading without end.
    return unwrap(
      await backendClient.rpc('get_shopper_wishlist').abortSignal(AbortSignal.timeout(WISHLIST_TIMEOUT_MS)),
      'Error fetching wishlist:',
    )
  },

  async addToWishlist(productId: string, variantId?: string): Promise<void> {
    unwrap(await backendClient.rpc('add_to_wishlist', { p_product_id: productId, p_variant_id: variantId }))
  },

  // `productId` must be set: an undefined value drops out of the JSON, which leaves the same call
  // that clearWishlist makes.
  async removeFromWishlist(productId: string): Promise<void> {
    unwrap(await backendClient.rpc('remove_from_wishlist', { p_product_id: productId }))
  },

  async clearWishlist(): Promise<void> {
    unwrap(await backendClient.rpc('remove_from_wishlist', {}))
  },

  // Loads the full wishlist for each check, and matches the product whatever its variant.
  async isInWishlist(productId: string): Promise<boolean> {
    return (await shopperProfileService.getWishlist()).some((entry) => entry.product_id === productId)
  },
}

export type WishlistEntry = Awaited<ReturnType<typeof shopperProfileService.getWishlist>>[number]

/**
 * The user id serves only as part of the cache key, which keeps the profiles of two users on one
 * device apart.
 */
export const shopperProfileQuery = (userId: string) =>
  queryOptions({
    queryKey: ['shopper', userId, 'profile'],
    queryFn: shopperProfileService.getOrCreateCustomerProfile,
  })

/** Always refetched on mount: an order may have saved the first address. */
export const shopperAddressesQuery = (customerId: string) =>
  queryOptions({
    queryKey: ['shopper', customerId, 'addresses'],
    queryFn: () => shopperProfileService.getCustomerAddresses(customerId),
    staleTime: 0,
  })
