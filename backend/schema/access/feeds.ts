/*
 * Lists the ingestion logs and sources without settings of their own.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  merchant_ingestion_logs: {},
  merchant_ingestion_sources: {},
} satisfies TableAccess
