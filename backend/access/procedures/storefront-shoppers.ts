/*
 * Opens carts and wishlists to signed-in callers, while returns, reviews, addresses and
 * `set_cart_quantity` need a `customer`. Current offers are for `anyone`, so they show before a
 * sign-in.
 */
import type { Procedures } from '../audiences.ts'

export default {
  add_to_cart: 'signedIn',
  add_to_wishlist: 'signedIn',
  clear_shopper_cart: 'signedIn',
  get_current_offers: 'anyone',
  get_or_create_shopper_profile: 'signedIn',
  get_shopper_cart: 'signedIn',
  get_shopper_wishlist: 'signedIn',
  remove_from_wishlist: 'signedIn',
  request_order_return: 'customer',
  save_shopper_address: 'customer',
  set_cart_quantity: 'customer',
  submit_order_review: 'customer',
  take_from_shopper_cart: 'signedIn',
} satisfies Procedures
