import { type EdgeFunction, withActions } from '../server/edge-function.ts'
import { reads, writes } from '../server/extensions/manage.ts'
import { connectorActions } from '../server/integrations/connector-actions.ts'

const dispatch = connectorActions({ reads, writes })

/** Its callers name the store as `storeId`. */
const manageExtensions: EdgeFunction = (call) =>
  dispatch({ ...call, body: { ...call.body, store_id: call.body.storeId } })

export default withActions(Object.keys({ ...reads, ...writes }), manageExtensions)
