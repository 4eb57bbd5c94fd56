/*
 * Gives `owner` both the reading and the setting of collection members.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_store_collections_with_members: 'owner',
  set_collection_members: 'owner',
} satisfies Procedures
