/*
 * Delivers a batch of a notice for someone who may broadcast for its agency, and returns the
 * counts of sent, failed and pending. Repeated calls move the delivery along.
 */
import { z } from 'zod'
import { type EdgeFunction, HttpError, parseBody, requireUserId } from '../server/edge-function.ts'
import { deliverNoticeBatch } from '../server/operator/notice-delivery.ts'

/** Sends one batch of a confirmed notice and reports how far the delivery is. The notice's job sends the rest. */
const sendBroadcast: EdgeFunction = async (call) => {
  requireUserId(call)
  const { broadcast_id } = parseBody(call, z.object({ broadcast_id: z.guid() }))
  const [notice] = await call.backend.database.query<{ agency_id: string | null; status: string }>(
    'select agency_id, status from broadcasts where id = $1',
    [broadcast_id],
  )
  // Asked even when the notice was not found, with null as the agency.
  const [caller] = await call.asCaller((inside) =>
    inside.query<{ may: boolean }>('select app.may_broadcast($1) as may', [notice?.agency_id ?? null]),
  )
  // An unknown id and a missing right get the same answer, so the reply does not tell whether a
  // notice exists.
  if (!notice || !caller?.may) throw new HttpError('forbidden', 'You may not send this message.', 403)
  if (notice.status === 'draft')
    throw new HttpError('not_confirmed', 'This message has not been confirmed.', 409)
  const { sent, failed, pending } = await deliverNoticeBatch(call.backend, broadcast_id)
  return { sent, failed, pending }
}

export default sendBroadcast
