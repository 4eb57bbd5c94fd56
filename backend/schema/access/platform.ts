import type { TableAccess } from '../../testing/table-access.ts'

export default {
  deployment_config: { strangers: 'anywhere', cashier: ['select'] },
  merchant_notification_prefs: { cashier: ['select'] },
  roles: { cashier: ['select'] },
  store_currencies: { strangers: 'anywhere', cashier: ['select'] },
  store_settings: { cashier: ['select'] },
  stores: {
    cashier: ['select'],
    readableSecrets: ['feed_token', 'hmac_secret_seen', 'hmac_secret_vault_id'],
    own: ['select', 'update'],
  },
  system_error_logs: { hiddenFromOwner: true },
  transactional_notification_logs: { cashier: ['select'] },
  user_stores: { own: ['select'] },
  users: { cashier: ['select'], own: ['select', 'update'] },
} satisfies TableAccess
