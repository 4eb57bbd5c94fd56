/*
 * Serves the tax endpoints for tills. Each one reads the body, checks that the caller is a member
 * of the store named in it, and only then acts for that store. Quotes are answered directly, while
 * a return that fails to be recorded is handed to a job.
 */
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import { readJsonBody } from '../json.ts'
import { requireMember } from '../public/member.ts'
import { isUuid } from '../uuid.ts'
import { recordReturnJob } from './avalara.jobs.ts'
import { quoteSchema, quoteTax } from './quote-tax.ts'
import { recordReturn } from './record-tax.ts'

/** /v1/tax: a cart's automatic tax, and its reversal for a return. */
export function taxRoutes(backend: Backend): Hono {
  const app = new Hono()

  app.post('/resolve', async (c) => {
    const body = await readJsonBody(c.req.raw)
    // Quoting needs the right to create sales; the refund route below asks for membership alone.
    await requireMember(backend, c.req.raw, body.store_id, 'create_sales')
    return c.json(await quoteTax(backend, String(body.store_id), parseBody({ body }, quoteSchema)))
  })

  app.post('/refund', async (c) => {
    const body = await readJsonBody(c.req.raw)
    await requireMember(backend, c.req.raw, body.store_id)
    const storeId = String(body.store_id)
    // Takes the code with or without its prefix; `recordReturn` puts `return:` in front again.
    const returnId = String(body.doc_code).replace(/^return:/, '')
    if (!isUuid(returnId)) throw new HttpError('invalid_request', 'doc_code is missing or invalid.')
    try {
      return c.json(await recordReturn(backend, storeId, returnId))
    } catch (error) {
      // The customer has been refunded already, and nobody will ask again.
      await recordReturnJob.enqueue(backend.database, { returnId }, { storeId, key: returnId })
      // The caller still gets the error, although the job will go on trying. Repeating is
      // harmless, since the return keeps the same document code.
      throw error
    }
  })
  return app
}
