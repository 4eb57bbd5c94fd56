import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { Refusal } from '../edge-function.ts'
import { bodyOf } from '../json.ts'
import { logFailure } from '../log.ts'
import { personOf, requireMember } from './member.ts'

/** What each resource reads, for the store $1. Much code takes a product's first row, so its default variant leads. */
const RESOURCES: Record<string, string> = {
  categories: `select * from categories where store_id = $1 order by name`,
  subcategories: `select * from subcategories where store_id = $1 and deleted_at is null order by name, id`,
  products: `select * from inventory_view where store_id = $1
    order by name, product_id, is_default desc nulls last, variant_name, variant_id`,
  products_online: `select * from online_inventory_view where store_id = $1
    order by name, product_id, is_default desc nulls last, variant_name, variant_id`,
  specifications: `select * from specification_templates where store_id = $1 and deleted_at is null order by name`,
  currencies: `select * from store_currencies where store_id = $1 order by is_default desc nulls last, currency_code`,
  default_currency: `select * from store_currencies where store_id = $1 and is_default`,
}

/**
 * A store's catalogue in one answer. It is read from the tables each time, so a refresh has nothing to do; callers
 * read a refused answer's text as the message.
 */
export function catalogCacheRoutes(backend: Backend): Hono {
  const app = new Hono()
  app.post('/', async (c) => {
    const { storeId, resource, mode, scope } = await bodyOf(c.req.raw)
    if (scope === 'deployment' || c.req.query('scope') === 'deployment') {
      await personOf(backend, c.req.raw)
      return c.json({})
    }
    await requireMember(backend, c.req.raw, storeId)
    const read = Object.hasOwn(RESOURCES, String(resource)) ? RESOURCES[String(resource)] : undefined
    if (!read) throw new Refusal('unknown_resource', `The catalogue has no resource "${resource}".`)
    if (mode === 'refresh') return c.json({})
    const [rows] = await backend.database.transaction(async (inside) => {
      // Right after an import the database still takes the store for empty, and would hold every product against every
      // variant: half a minute for ten thousand.
      await inside.query('set local enable_nestloop = off')
      return inside.query<{ json: string }>(
        `select coalesce(json_agg(r), '[]')::text as json from (${read}) r`,
        [storeId],
      )
    })
    return c.body(`{"data":${rows?.json ?? '[]'}}`, 200, { 'content-type': 'application/json' })
  })
  app.onError((error, c) => {
    if (error instanceof Refusal) return new Response(error.message, { status: error.status })
    logFailure('catalogue', error)
    return c.text('The catalogue could not be loaded. Please try again.', 500)
  })
  return app
}
