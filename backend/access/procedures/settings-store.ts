/*
 * Keeps store settings with `owner`; the `till` and `client` get one read each.
 */
import type { Procedures } from '../audiences.ts'

export default {
  b2b_my_conversion_request: 'client',
  b2b_request_conversion: 'owner',
  resolve_storefront_builder: 'till',
  save_store_details: 'owner',
  set_returns_enabled: 'owner',
} satisfies Procedures
