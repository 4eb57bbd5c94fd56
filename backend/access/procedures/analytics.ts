/*
 * Keeps the analytics of a store with its `owner` audience.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_store_analytics: 'owner',
} satisfies Procedures
