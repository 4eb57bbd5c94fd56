/*
 * Refreshes the Business Health of the caller's store and turns the outcome into an answer. The
 * store is settled before the body is parsed. A store without sales is refused whatever the
 * trigger.
 */
import * as z from 'zod'
import { recordHealth } from '../server/analytics/record-health.ts'
import { type EdgeFunction, HttpError, parseBody, storeOfCaller } from '../server/edge-function.ts'

/**
 * A request that names no trigger counts as manual, so it is told when it comes too soon.
 */
const bodySchema = z.object({ trigger: z.enum(['manual', 'automatic']).default('manual') })

const refreshBusinessHealth: EdgeFunction = async (call) => {
  const storeId = await storeOfCaller(call, call.body.store_id, 'view_b2b', 'view_credit_scores')
  const { trigger } = parseBody(call, bodySchema)
  const outcome = await recordHealth(call.backend, storeId, trigger)
  if (outcome === 'no_sales')
    throw new HttpError(
      outcome,
      'Business Health is calculated once your store has made its first sale.',
      409,
    )
  // Not 429, which clients retry. An automatic request that finds a score has what it came for.
  if (outcome === 'too_soon' && trigger === 'manual')
    throw new HttpError(outcome, 'It is too soon to refresh again.', 409)
  return { success: true }
}

export default refreshBusinessHealth
