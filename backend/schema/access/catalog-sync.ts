/*
 * Lists the ingestion and inventory sync tables without settings of their own.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  merchant_ingestion_sources: {},
  merchant_ingestion_logs: {},
  inventory_sync_log: {},
} satisfies TableAccess
