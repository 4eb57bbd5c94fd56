import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { findExtensions, runExtension } from './run-extension.ts'

const refusalSchema = z.object({
  approved: z.literal(false),
  reason: z.string().min(1).optional().catch(undefined),
})

const orderBlocked = (message: string) => new HttpError('order_blocked', message, 422)

/**
 * Throws, in words for the shopper, if one of the store's order checks blocks the order. Call it outside a transaction. The
 * checks run at once: a cart may hold other stores' goods too, whose shopper waits no longer than for the slowest.
 */
export async function checkOrder(backend: Backend, storeId: string, order: object): Promise<void> {
  const checks = await findExtensions(backend, storeId, `e.enabled and e.kind = 'order_validate'`)
  const results = await Promise.all(
    checks.map(async (check) => ({
      check,
      ...(await runExtension(backend, check, { type: 'order.validate', data: order })),
    })),
  )
  for (const { check, status, output } of results) {
    const refusal = refusalSchema.safeParse(output).data
    if (refusal) throw orderBlocked(refusal.reason?.slice(0, 300) ?? 'The store cannot accept this order.')
    // A recipe is skipped when its condition doesn't hold; code only when it never got to run.
    const hasPassed = status === 'ok' || (status === 'skipped' && check.tier === 'declarative')
    if (!hasPassed && check.fail_mode === 'closed') {
      throw orderBlocked('This order could not be checked just now. Please try again later.')
    }
  }
}
