/*
 * Shows currency regions at the `till`; changes to currencies need `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  ensure_store_currency: 'owner',
  get_currency_regions: 'till',
  set_currency_regions: 'owner',
  set_fallback_currency: 'owner',
} satisfies Procedures
