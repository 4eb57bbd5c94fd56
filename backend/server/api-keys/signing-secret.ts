import { randomBytes } from 'node:crypto'
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { readSecret, storeSecret } from '../vault.ts'

/**
 * Intercepts the REST endpoint. The two procedures authorise the caller and say which secret is meant; reading
 * or writing it takes the vault's key, which the database doesn't have.
 */
export function signingSecretRoutes(backend: Backend): Hono {
  const app = new Hono()
  const finish = (procedure: string, secretFor: (answer: string) => Promise<string | null>) =>
    app.post(`/rpc/${procedure}`, async (c, next) => {
      await next()
      const answer: unknown = c.res.status === 200 ? await c.res.clone().json() : null
      if (typeof answer === 'string') c.res = Response.json(await secretFor(answer))
    })

  finish('reveal_unseen_hmac_secret', (reference) => readSecret(backend, reference))
  finish('regenerate_store_hmac_secret', async (name) => {
    const secret = randomBytes(32).toString('hex')
    await storeSecret(backend, name, secret)
    return secret
  })
  return app
}
