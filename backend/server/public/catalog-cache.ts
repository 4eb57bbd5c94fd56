import { setImmediate } from 'node:timers/promises'
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { asCaller } from '../database/database.ts'
import { jsonRows } from '../database/json-rows.ts'
import { HttpError } from '../edge-function.ts'
import { httpErrorOf } from '../http-error-of.ts'
import { asText, readJsonBody } from '../json.ts'
import { holdInMemory } from '../limits/held-memory.ts'
import { logFailure } from '../log.ts'
import { personOf, requireMember } from './member.ts'

/** The second one has no costs, for callers who may not see them. */
type ProductView = 'inventory_view' | 'seen.inventory_view'

/** Much code takes a product's first row, so its default variant leads. The others follow as they were entered. */
const productsOf = (
  view: ProductView,
) => `select i.* from ${view} i join product_variants v on v.id = i.variant_id
  where i.store_id = $1 and v.store_id = $1
  order by i.name, i.product_id, i.is_default desc nulls last, v.created_at, i.variant_name, i.variant_id`

/** What each resource other than the products reads, for the store $1. */
const RESOURCES: Record<string, string> = {
  categories: `select * from categories where store_id = $1 order by name`,
  subcategories: `select * from subcategories where store_id = $1 and deleted_at is null order by name, id`,
  products_online: `select * from online_inventory_view where store_id = $1
    order by name, product_id, is_default desc nulls last, variant_name, variant_id`,
  specifications: `select * from specification_templates where store_id = $1 and deleted_at is null order by name`,
  currencies: `select * from store_currencies where store_id = $1 order by is_default desc nulls last, currency_code`,
  default_currency: `select * from store_currencies where store_id = $1 and is_default`,
}

/** One turn takes about 200 ms, by row or by column. */
const ROWS_A_TURN = 4000
const VALUES_A_TURN = 500_000
/** In characters; that of a hundred thousand ordinary products has fewer. */
const LONGEST_CATALOGUE = 250_000_000
const productsByVariant = (
  view: ProductView,
) => `select i.* from unnest($1::text::uuid[]) with ordinality turn (id, place)
  join ${view} i on i.variant_id = turn.id and i.store_id = $2 order by turn.place`

function readAll<Found extends object>(backend: Backend, sql: string, values: unknown[]): Promise<Found[]> {
  return backend.database.transaction(async (inside) => {
    // Right after an import the database still takes the store for empty, and would compare every product with every
    // variant: half a minute for ten thousand.
    await inside.query('set local enable_nestloop = off')
    return inside.query<Found>(sql, values)
  })
}

/** The rows as JSON, with commas between them. */
async function listOf(backend: Backend, select: string, values: unknown[]): Promise<string> {
  const [rows] = await readAll<{ json: string | null }>(
    backend,
    `select json_agg(r)::text as json from ${jsonRows(select)}`,
    values,
  )
  return rows?.json?.slice(1, -1) ?? ''
}

/** A list of JSON values, cut to its first where all of them are the same plain value. */
function withoutRepeats(list: string, length: number): string {
  const [, first] = /^\[(null|true|false|[\d.]+|"[^"\\]*")/.exec(list) ?? []
  // Comparing lengths first spares most lists the comparison of their text.
  if (!first || list.length !== length * (first.length + 2)) return list
  return list === `[${`${first}, `.repeat(length - 1)}${first}]` ? `[${first}]` : list
}

/**
 * Products by column, in a fraction of the bytes: `{length, columns}`. A column is the list of its values, a list of the
 * one value that all rows have, or the name of an earlier column that it equals.
 */
const columnsOf =
  (names: string[], longNames: string[]) =>
  async (backend: Backend, select: string, values: unknown[]): Promise<string> => {
    const listOfColumn = (name: string) =>
      longNames.includes(name)
        ? `json_agg(case when pg_column_size("${name}") > 100 then app.counted(to_json("${name}")) else to_json("${name}") end)`
        : `json_agg("${name}")`
    const lists = names.map((name) => `${listOfColumn(name)}::text as "${name}"`)
    const [row] = await readAll<Record<string, string>>(
      backend,
      `select count(*)::text as length, ${lists.join()} from (${select}) r having count(*) > 0`,
      values,
    )
    if (!row) return ''
    const { length, ...listTexts } = row
    const columns = Object.entries(listTexts).map(([name, list], at, all) => {
      const twin = all.slice(0, at).find(([, other]) => other === list)
      return `"${name}":${twin ? `"${twin[0]}"` : withoutRepeats(list, Number(length))}`
    })
    return `{"length":${length},"columns":{${columns.join()}}}`
  }

/** Its text, or the time that it takes: a slow server ends what a new store asks for at once. */
const isTooLong = (error: unknown) => ['54000', '57014'].includes(Object(error).code)

/** Products with long descriptions are read a few at a time, and all products on a slow server. */
const productsInTurns: typeof readInTurns = (backend, storeId, view, write, rowsATurn) =>
  readInTurns(backend, storeId, view, write, rowsATurn).catch((error: unknown) => {
    if (!isTooLong(error)) throw error
    return readInTurns(backend, storeId, view, write, Math.ceil(rowsATurn / 16))
  })

/** The embedded database does one thing at a time, and scans and sales are not to wait for a large catalogue. */
async function readInTurns(
  backend: Backend,
  storeId: unknown,
  view: ProductView,
  write: typeof listOf,
  rowsATurn: number,
): Promise<string> {
  const [variants] = await backend.database.query<{ count: number }>(
    `select count(*)::int from product_variants where store_id = $1 and deleted_at is null`,
    [storeId],
  )
  if (variants && variants.count <= rowsATurn) return write(backend, productsOf(view), [storeId])
  const turns = await readAll<{ ids: string }>(
    backend,
    `select array_agg(variant_id)::text as ids from (select variant_id, row_number() over () - 1 as place from (${productsOf('inventory_view')}) r) numbered
     group by place / ${rowsATurn} order by place / ${rowsATurn}`,
    [storeId],
  )
  const lists: string[] = []
  let length = 0
  for (const { ids } of turns) {
    await setImmediate()
    const list = await write(backend, productsByVariant(view), [ids, storeId])
    length += list.length
    if (length > LONGEST_CATALOGUE)
      throw new HttpError('too_large', 'The catalogue is too long to load. Shorten its longest descriptions.')
    lists.push(list)
  }
  return lists.filter(Boolean).join()
}

/** The products in batches by column, with all columns or those that are wanted. */
async function productBatches(
  backend: Backend,
  storeId: unknown,
  view: ProductView,
  requestedNames: unknown,
): Promise<string> {
  const resources = await backend.database.query<{ name: string; isLong: boolean }>(
    `select attname as name, atttypid = any ('{text,text[],json,jsonb}'::regtype[]) and app.longest(attname, atttypid) > 1000 as "isLong" from pg_attribute where attrelid = 'inventory_view'::regclass and attnum > 0 order by attnum`,
  )
  const columns = resources.filter(
    ({ name }) => !Array.isArray(requestedNames) || requestedNames.includes(name),
  )
  const names = columns.map(({ name }) => name)
  const longNames = columns.flatMap(({ name, isLong }) => (isLong ? name : []))
  if (!names.length) throw new HttpError('unknown_columns', 'Products have none of these columns.')
  return productsInTurns(
    backend,
    storeId,
    view,
    columnsOf(names, longNames),
    Math.floor(VALUES_A_TURN / names.length),
  )
}

/**
 * A store's catalogue in one answer. It is read from the tables each time, so a refresh has nothing to do; callers
 * read a refused answer's text as the message.
 */
export function catalogCacheRoutes(backend: Backend): Hono {
  const app = new Hono()
  app.post('/', async (c) => {
    const { storeId, resource, mode, scope, layout, columns } = await readJsonBody(c.req.raw)
    if (scope === 'deployment' || c.req.query('scope') === 'deployment') {
      await personOf(backend, c.req.raw)
      return c.json({})
    }
    const caller = await requireMember(backend, c.req.raw, storeId)
    const select = Object.hasOwn(RESOURCES, asText(resource)) ? RESOURCES[asText(resource)] : undefined
    if (!select && resource !== 'products')
      throw new HttpError('unknown_resource', `The catalogue has no resource "${asText(resource)}".`)
    if (mode === 'refresh') return c.json({})
    // Megabytes of text are encoded much faster here than inside a response.
    const json = (text: string) => {
      holdInMemory(text.length)
      return c.body(Buffer.from(text), 200, { 'content-type': 'application/json' })
    }
    if (select) return json(`{"data":[${await listOf(backend, select, [storeId])}]}`)
    const [costs] = await asCaller(backend.database, caller, null, (inside) =>
      inside.query<{ seen: boolean }>(`select app.may_do($1, 'see_costs') as seen`, [storeId]),
    )
    const view = costs?.seen ? 'inventory_view' : 'seen.inventory_view'
    if (layout === 'columns')
      return json(`{"batches":[${await productBatches(backend, storeId, view, columns)}]}`)
    return json(`{"data":[${await productsInTurns(backend, storeId, view, listOf, ROWS_A_TURN)}]}`)
  })
  app.onError((error, c) => {
    const refusal = httpErrorOf(error)
    if (refusal) return new Response(refusal.message, { status: refusal.status })
    logFailure('catalogue', error)
    return c.text('The catalogue could not be loaded. Please try again.', 500)
  })
  return app
}
