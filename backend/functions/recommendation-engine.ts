/*
 * Answers product recommendations for a store on which the caller holds `manage_discovery`. The
 * right is checked before the body is parsed.
 */
import * as z from 'zod'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { recommend } from '../server/shopping/recommendations.ts'

const limit = z.int().min(1).max(50).default(10)
/**
 * The type decides which id is required: none for `trending`, a customer for `personalized` and a
 * product for the rest.
 */
const bodySchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('trending'), limit }),
  z.object({ type: z.literal('personalized'), customerId: z.guid(), limit }),
  z.object({ type: z.enum(['similar', 'next', 'also-bought', 'bundle']), productId: z.guid(), limit }),
])

const recommendationEngine: EdgeFunction = async (call) => {
  const storeId = await storeOfCaller(call, call.body.storeId, 'manage_discovery')
  return recommend(call.backend, storeId, parseBody(call, bodySchema))
}

export default recommendationEngine
