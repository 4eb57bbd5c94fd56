import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { isForIngestion, shopifyIngestionActions } from '../server/shopify/connect.ts'

const channelOAuth: EdgeFunction = async (call) => {
  if (isForIngestion(call)) return shopifyIngestionActions(call)
  throw new HttpError('invalid_request', 'target is missing or invalid.')
}

export default channelOAuth
