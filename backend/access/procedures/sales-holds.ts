/*
 * Lets the `till` both place and release holds during a checkout.
 */
import type { Procedures } from '../audiences.ts'

export default {
  hold_checkout_offers: 'till',
  release_checkout_holds: 'till',
} satisfies Procedures
