/*
 * Serves a store's public product feed as JSON or XML, and takes in products that a store's own
 * system pushes. A feed request is checked in full before its first byte, then streamed batch by
 * batch from the database. A push is checked by key, size and signature before its JSON is parsed,
 * and ends in a dry check or in a logged import, depending on the environment of the key.
 */
import { Readable } from 'node:stream'
import { type Context, Hono } from 'hono'
import { MOST_PUSHED_PRODUCTS } from '../../../src/services/connect/protocol.ts'
import { verifyApiKey } from '../api-keys/verify-api-key.ts'
import { verifySignature } from '../api-keys/verify-signature.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { parseJsonObject, readBodyText } from '../json.ts'
import { requestCounterOf } from '../limits/request-counter.ts'
import { isSame } from '../payments/signature.ts'
import { currencyOf } from '../store-currency.ts'
import { isUuid } from '../uuid.ts'
import { readRecords } from './feed-items.ts'
import { publishedProducts, xmlElement } from './published-feed.ts'
import { runImport } from './run-source.ts'
import type { Source } from './source.ts'

const MOST_PUSHED_BYTES = 10_000_000

async function publishedStore({ database }: Backend, code: string, token: string | undefined) {
  const [feed] = await database.query<{
    id: string
    name: string
    currency: string | null
    token: string | null
  }>(
    `select id, store_name as name, currency, feed_token as token from stores
     where ${isUuid(code) ? 'id' : 'store_code'} = $1 and feed_public and is_active`,
    [code.replace(/[^\w-]/g, '')],
  )
  // A store that is inactive or keeps its feed private gets the same answer as an unknown code.
  if (!feed) throw new HttpError('not_found', 'There is no such feed.', 404)
  // A store without a feed token has an open feed, and whatever token the request gives is
  // ignored.
  if (feed.token && !isSame(token, feed.token))
    throw new HttpError('invalid_token', 'This feed needs its token.', 401)
  // The result isn't read, so only an error from the database stops the request here.
  await database.query('select app.require_good_standing($1)', [feed.id])
  await requestCounterOf(database).admitStore(feed.id, 'read')
  // The token stays behind: what is returned besides the id gets printed in the feed.
  return { id: feed.id, name: feed.name, currency: feed.currency }
}

/**
 * The store is looked up before the stream is made, so a refusal can still have its own status.
 * Once the body has begun, a failing query can only break it off.
 */
async function publish(backend: Backend, c: Context, format: 'json' | 'xml') {
  const { id, ...store } = await publishedStore(backend, c.req.param('code') ?? '', c.req.query('token'))
  const isJson = format === 'json'
  /** A large catalogue is read as fast as it is taken, and never in memory as a whole. */
  async function* pieces() {
    // Holds the opening first and the separator afterwards. Batches of a, b and then c give
    // `…"products":[a,b`, then `,c`, then `]}`.
    let separator = isJson
      ? `{"store":${JSON.stringify(store)},"products":[`
      : `<?xml version="1.0" encoding="UTF-8"?>\n<catalog>${xmlElement('store', store)}<products>\n`
    for await (const products of publishedProducts(backend, id)) {
      const texts = products.map((product) =>
        isJson ? JSON.stringify(product) : xmlElement('product', product),
      )
      yield separator + texts.join(isJson ? ',' : '\n')
      separator = isJson ? ',' : '\n'
    }
    // Only an opening that was never sent is longer than one character, so an empty catalogue is
    // still a valid document.
    if (separator.length > 1) yield separator
    yield isJson ? ']}' : '\n</products></catalog>'
  }
  // Without object mode the strings become bytes, which a response body needs.
  const body = Readable.toWeb(Readable.from(pieces(), { objectMode: false })) as ReadableStream<Uint8Array>
  return c.body(body, 200, {
    'content-type': `application/${format}; charset=utf-8`,
    'cache-control': 'no-store',
  })
}

/** The store's first push makes its source. */
async function pushSource({ database }: Backend, storeId: string): Promise<Source> {
  // The update changes nothing, but makes `returning` give the row that exists; `do nothing` would
  // give none.
  const [source] = await database.query<Source>(
    `insert into merchant_ingestion_sources (store_id, name, source_type, sync_frequency_hours)
     values ($1, 'Ingestion API', 'push', null)
     on conflict (store_id, source_type) where source_type <> 'feed_pull' do update set store_id = excluded.store_id returning *`,
    [storeId],
  )
  // A conflict leaves is_enabled as it was, so a push can't switch a source back on.
  if (!source?.is_enabled)
    throw new HttpError('source_disabled', 'The store has switched the ingestion API off.', 403)
  return source
}

async function ingestFeed(backend: Backend, c: Context) {
  const request = c.req.raw
  const { storeId, environment, isOfApp } = await verifyApiKey(backend, request, {
    kind: 'secret',
    scope: 'write',
    environments: ['production', 'sandbox'],
  })
  c.res.headers.set('x-environment', environment)
  await backend.database.query('select app.require_good_standing($1)', [storeId])
  // The text is kept as it was sent, because the signature is checked against it and not against
  // parsed JSON.
  const text = await readBodyText(request, MOST_PUSHED_BYTES)
  // A connected app is never given the store's signing secret.
  if (!isOfApp) await verifySignature(backend, storeId, request, text)
  const { products } = parseJsonObject(text)
  if (!Array.isArray(products) || !products.length || products.length > MOST_PUSHED_PRODUCTS)
    throw new HttpError(
      'invalid_request',
      `products must be a list of 1 to ${MOST_PUSHED_PRODUCTS} products.`,
    )
  // There is no sandbox catalogue: the rows are checked and nothing is kept.
  if (environment === 'sandbox') {
    // One usable product is enough for 200; the rows that failed are in `errors` either way.
    const { products: usable, errors } = await readRecords(products, await currencyOf(backend, storeId))
    return c.json({ status: 'checked', errors }, usable.length ? 200 : 422)
  }
  // The source is fetched before the run starts, so one that is switched off answers 403 and logs
  // no run. Failures while importing don't throw but come back as the status `failed`; a partial
  // import answers 200.
  const result = await runImport(
    backend,
    await pushSource(backend, storeId),
    'api_push',
    async () => products,
  )
  return c.json(result, result.status === 'failed' ? 422 : 200)
}

export function feedRoutes(backend: Backend): Hono {
  return new Hono()
    .get('/feeds/:code/products.json', (c) => publish(backend, c, 'json'))
    .get('/feeds/:code/products.xml', (c) => publish(backend, c, 'xml'))
    .post('/ingest/products', (c) => ingestFeed(backend, c))
}
