import type { EdgeCall } from '../edge-function.ts'
import type { Verdict } from '../wholesale/escrow.ts'

/** Answers nothing for a dispute that isn't over an order. */
export async function resolveOrderDispute(call: EdgeCall, { dispute_id, remedy, amount }: Verdict) {
  const resolvedDisputes = await call.asCaller((inside) =>
    inside.query(
      `select marketplace_dispute_resolve(id, $2, $3) from marketplace_disputes
       where id = $1 and sourcing_escrow_id is null`,
      [dispute_id, remedy, amount ?? null],
    ),
  )
  return resolvedDisputes.length ? { status: 'resolved' } : null
}
