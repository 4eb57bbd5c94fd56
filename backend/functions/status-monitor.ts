/*
 * Runs a status check at once for an operator with the `observability` permission and answers with
 * the overall result.
 */
import type { EdgeFunction } from '../server/edge-function.ts'
import { requireOperator } from '../server/operator/require-operator.ts'
import { checkStatus } from '../server/status/monitor.ts'

/** A check on demand. */
const statusMonitor: EdgeFunction = async (call) => {
  await requireOperator(call, 'observability')
  return { overall: await checkStatus(call.backend.database) }
}

export default statusMonitor
