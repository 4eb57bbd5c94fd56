/*
 * Maps the store and user tables to cashier and own rights, and names three stores columns under
 * readableSecrets; user_stores has own rights alone.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  roles: { cashier: ['select'] },
  store_settings: { cashier: ['select'] },
  stores: {
    cashier: ['select'],
    readableSecrets: ['feed_token', 'hmac_secret_seen', 'hmac_secret_vault_id'],
    own: ['select', 'update'],
  },
  user_stores: { own: ['select'] },
  users: { cashier: ['select'], own: ['select', 'update'] },
} satisfies TableAccess
