/*
 * Leaves the saving of the store's settings to the `owner` audience.
 */
import type { Procedures } from '../audiences.ts'

export default {
  upsert_store_settings: 'owner',
} satisfies Procedures
