/*
 * Forwards a fixed set of operator requests to an outside service and returns its answer
 * unchanged. The operator's right comes first, then the body, then the settings, so nothing is
 * sent before all three hold. Unlocking a user is the one action that is also written to the audit
 * log.
 */
import * as z from 'zod'
import { type EdgeFunction, HttpError, parseBody } from '../server/edge-function.ts'
import { requireOperator } from '../server/operator/require-operator.ts'
import { callProvider } from '../server/providers/call-provider.ts'

const paging = { limit: z.int().min(1).max(100).default(50), offset: z.int().min(0).default(0) }

/**
 * This is the list of what may be passed on. Zod drops fields that a schema does not name, so
 * extra input never reaches the provider, and an `operator_id` in the body cannot replace the real
 * one.
 */
const Body = z.discriminatedUnion('action', [
  z.object({ action: z.enum(['overview', 'quarro_automations', 'quarro_storefront_health']) }),
  z.object({ action: z.enum(['list_workspaces', 'quarro_agencies']), ...paging }),
  z.object({
    action: z.literal('quarro_users'),
    ...paging,
    search: z.string().max(200).default(''),
    days: z.int().min(1).max(365).default(30),
  }),
  z.object({
    action: z.literal('quarro_user_unlock'),
    user_id: z.string().min(1).max(200),
    reason: z.string().trim().min(1).max(2000),
  }),
])

/** Passes an operator's request on to the storefront generator, under the platform's key. */
const quarroAdmin: EdgeFunction = async (call) => {
  const operator = await requireOperator(call, 'quarro_admin')
  const body = parseBody(call, Body)
  const { backend } = call
  const { providerUrls, quarroKey } = backend.settings
  if (!providerUrls.quarro || !quarroKey) {
    const message = 'Quarro is unavailable on this deployment: set QUARRO_URL and QUARRO_KEY.'
    throw new HttpError('not_configured', message, 503)
  }
  const answer = await callProvider<{ error?: unknown } | null>(backend, 'quarro', '/admin', {
    bearer: quarroKey,
    json: { ...body, operator_id: operator },
  })
  // Comes after the call because only an unlock that happened may be recorded. A thrown error
  // never gets here, and an answer that carries an `error` is skipped.
  if (body.action === 'quarro_user_unlock' && !answer?.error) {
    await call.asCaller((inside) =>
      inside.query(`select app.audit_operator('UNLOCK_QUARRO_USER', 'quarro_users', $1, $2::text::jsonb)`, [
        body.user_id,
        JSON.stringify({ reason: body.reason }),
      ]),
    )
  }
  return answer
}

export default quarroAdmin
