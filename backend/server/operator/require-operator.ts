import { type EdgeCall, HttpError, requireUserId } from '../edge-function.ts'

/** Returns the caller's id if they are an operator past the second factor who holds the capability. */
export async function requireOperator(call: EdgeCall, capability?: string): Promise<string> {
  const id = requireUserId(call)
  const [caller] = await call.asCaller((inside) =>
    inside.query<{ may: boolean }>('select app.is_operator($1) as may', [capability ?? null]),
  )
  if (caller?.may) return id
  const message = capability
    ? `This requires the ${capability} capability.`
    : 'This area is limited to operators.'
  throw new HttpError('not_allowed', message, 403)
}
