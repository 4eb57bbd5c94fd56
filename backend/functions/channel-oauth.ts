/*
 * Hands a call to the Shopify ingestion actions if `isForIngestion` picks it, and otherwise to the
 * general connection of sales channels.
 */
import { connectSalesChannel } from '../server/channels/connect.ts'
import type { EdgeFunction } from '../server/edge-function.ts'
import { isForIngestion, shopifyIngestionActions } from '../server/shopify/connect.ts'

const channelOAuth: EdgeFunction = (call) =>
  isForIngestion(call) ? shopifyIngestionActions(call) : connectSalesChannel(call)

export default channelOAuth
