/*
 * Leaves provisioning to `owner`, but repair to the `till` and defaults to signed-in callers.
 */
import type { Procedures } from '../audiences.ts'

export default {
  provision_default_collections: 'owner',
  provision_store_categories: 'owner',
  provision_store_defaults: 'owner',
  repair_store_provisioning: 'till',
  store_defaults: 'signedIn',
} satisfies Procedures
