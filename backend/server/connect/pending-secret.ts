import { Hono } from 'hono'
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { sha256 } from '../sha256.ts'
import { encryptSecret, readSecret } from '../vault.ts'

const issuedSchema = z.object({ client_id: z.string(), client_secret: z.string() })

/** Keeps a new secret in the vault until its developer has seen it, unless it has been rotated meanwhile. */
export async function keepPendingSecret(backend: Backend, issuedSecret: unknown): Promise<void> {
  const { client_id, client_secret } = issuedSchema.parse(issuedSecret)
  // As in `app.pending_secret_name`.
  const name = `connect_client_secret_${client_id}`
  await backend.database.query(
    'select app.keep_secret($1, $2) from mv_connect_clients where client_id = $3 and client_secret_hash = $4',
    [name, encryptSecret(backend, name, client_secret), client_id, sha256(client_secret)],
  )
}

/** Intercepts the REST endpoint: the procedures authorise the caller, but only the server has the vault's key. */
export function pendingSecretRoutes(backend: Backend): Hono {
  const app = new Hono()
  app.post('/rpc/dev_application_approve', async (c, next) => {
    await next()
    if (c.res.status === 200) await keepPendingSecret(backend, await c.res.clone().json())
  })
  app.post('/rpc/get_my_connect_pending_secret', async (c, next) => {
    await next()
    const reference: unknown = c.res.status === 200 ? await c.res.clone().json() : null
    if (typeof reference === 'string') c.res = Response.json(await readSecret(backend, reference))
  })
  return app
}
