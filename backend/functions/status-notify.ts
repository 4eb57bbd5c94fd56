import * as z from 'zod'
import { type EdgeFunction, HttpError, parseBody } from '../server/edge-function.ts'
import { requireOperator } from '../server/operator/require-operator.ts'

const Body = z.object({ incident_id: z.guid(), event: z.enum(['posted', 'updated', 'resolved']) })

/** Returns how many subscribers were mailed about an incident: none, as this backend keeps no subscribers. */
const statusNotify: EdgeFunction = async (call) => {
  await requireOperator(call, 'observability')
  const { incident_id } = parseBody(call, Body)
  const incidents = await call.backend.database.query('select from status_incidents where id = $1', [
    incident_id,
  ])
  if (!incidents.length) throw new HttpError('not_found', 'There is no such incident.', 404)
  return { emailed: 0 }
}

export default statusNotify
