/*
 * Reserves seeing and renewing a store's HMAC secret for `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  has_unseen_hmac_secret: 'owner',
  regenerate_store_hmac_secret: 'owner',
  reveal_unseen_hmac_secret: 'owner',
} satisfies Procedures
