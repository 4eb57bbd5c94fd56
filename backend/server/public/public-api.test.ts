import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { openShop, type Shop } from '../../testing/shops.ts'
import { onSlowDatabase } from '../../testing/slow-database.ts'
import { openStandIn, type StandIn } from '../../testing/stand-in.ts'

let backend: TestBackend
let shop: Shop
/**
 * Its token is valid but belongs to no member of `shop`, which tells the 403 for a stranger from
 * the 401 for a bad token.
 */
let rival: Shop

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
})
afterAll(() => backend.close())

/**
 * Spreading an undefined token adds nothing, so without one the header is absent rather than
 * empty.
 */
const post = (path: string, body: object, token?: string) =>
  backend.fetch(`http://merovant.test${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { 'x-auth-token': token }) },
    body: JSON.stringify(body),
  })

describe('the catalogue cache', () => {
  // Gives back the raw text, because this route's refusals are plain sentences that would not
  // parse as JSON.
  const get = async (resource: string, token = shop.token) => {
    const answer = await post('/catalog-cache', { storeId: shop.id, resource, mode: 'get' }, token)
    return { status: answer.status, text: await answer.text() }
  }

  it('answers the present rows, a product’s default variant first', async () => {
    expect(JSON.parse((await get('products')).text)).toEqual({ data: [] })
    const query = backend.database.query
    const [category] = await query<{ id: string }>(
      `insert into categories (store_id, name, active) values ($1, 'Tea', false) returning id`,
      [shop.id],
    )
    // The quotes in the name show that values are escaped before their JSON text is joined into
    // the answer.
    const [product] = await query<{ id: string }>(
      `insert into products (store_id, name, category_id, description_blocks)
       values ($1, 'Green "leaf"', $2, '{"blocks": []}') returning id`,
      [shop.id, category?.id],
    )
    // The default variant B follows A both in this list and by name, so only the sorting by
    // `is_default` can bring it to the front.
    await query(
      `insert into product_variants (store_id, product_id, sku, name, price, is_default, deleted_at)
       values ($1, $2, 'A', 'Small', 3.5, false, null), ($1, $2, 'B', 'Tin', 9, true, null), ($1, $2, 'C', 'Old', 1, false, now())`,
      [shop.id, product?.id],
    )
    const { data } = JSON.parse((await get('products')).text)
    // `toMatchObject` compares the length of an array, so this also proves that the deleted
    // variant C is left out. Further columns of a row are ignored.
    expect(data).toMatchObject([
      {
        id: product?.id,
        sku: 'B',
        name: 'Green "leaf"',
        price: 9,
        category_name: 'Tea',
      },
      { id: product?.id, sku: 'A', price: 3.5 },
    ])
    expect(Object.keys(data[0])).not.toContain('description_blocks')
    expect(JSON.parse((await get('categories')).text).data).toMatchObject([{ name: 'Tea', active: false }])
  })

  it('answers a large catalogue whole and in order', async () => {
    const large = await openShop(backend, 'Large')
    // Counting from 5100 down to 1000 makes 4101 products with one variant each, just over the
    // 4000 rows of a turn: the answer is put together from turns of 4000 and 101. They are entered
    // in falling order, so the rising result comes from sorting. All names have four digits, so
    // their order as text is also their order as numbers.
    await backend.database.query(
      `with p as (insert into products (store_id, name) select $1, n::text from generate_series(5100, 1000, -1) n returning id, name)
       insert into product_variants (store_id, product_id, sku, price) select $1, id, name, 1 from p`,
      [large.id],
    )
    const answer = await post('/catalog-cache', { storeId: large.id, resource: 'products' }, large.token)
    const { data }: { data: { name: string }[] } = await answer.json()
    const names = Array.from({ length: 4101 }, (_, at) => 1000 + at)
    expect(data.map(({ name }) => Number(name))).toEqual(names)

    const inColumns = async (columns: string[]) =>
      (
        await post(
          '/catalog-cache',
          { storeId: large.id, resource: 'products', layout: 'columns', columns },
          large.token,
        )
      ).json()
    // Each `sku` equals the name, so that column is given as a reference to `name`, and the price
    // shrinks to the one value that all rows have. The last requested name is no column of the
    // view, so it is dropped before any SQL is built. Three columns allow 500,000 / 3 = 166,666
    // rows a turn, hence a single batch.
    expect(await inColumns(['sku', 'price', 'name', 'cost"; --'])).toEqual({
      batches: [{ length: 4101, columns: { name: names.map(String), sku: 'name', price: [1] } }],
    })

    // The condition picks answers whose first row reports a `length` above 1000, which are the
    // large column batches. `Object(row)` covers an answer without rows: its length becomes NaN,
    // and NaN > 1000 is false.
    const answerOfSlowServer = await onSlowDatabase(
      backend.database,
      (_, [row]) => Number(Object(row).length) > 1000,
      () =>
        post('/catalog-cache', { storeId: large.id, resource: 'products', layout: 'columns' }, large.token),
    )
    // However many batches there are, their names laid end to end must give every product once and
    // in order.
    const { batches }: { batches: { columns: { name: string[] } }[] } = await answerOfSlowServer.json()
    expect(batches.flatMap(({ columns }) => columns.name.map(Number))).toEqual(names)
  })

  it.each(['subcategories', 'products_online', 'specifications', 'currencies', 'default_currency'])(
    'knows %s',
    async (resource) => {
      // Running each query once is enough to catch a wrong table or column, which would answer
      // 500. The rows themselves are not compared.
      expect(await get(resource)).toMatchObject({ status: 200, text: expect.stringMatching(/^\{"data":\[/) })
    },
  )

  it('refuses with a text that can be shown', async () => {
    expect(await get('products', rival.token)).toEqual({
      status: 403,
      text: 'You do not belong to this store.',
    })
    expect(await get('products', 'nonsense')).toMatchObject({ status: 401 })
    // Every plain object inherits `constructor`, so a simple lookup among the resources would find
    // a function. The test for own properties makes it an unknown resource instead.
    expect(await get('constructor')).toMatchObject({ status: 400 })
    const everything = { scope: 'deployment' }
    // This scope names no store, so being signed in is enough for the empty answer, but a token is
    // still required.
    expect((await post('/catalog-cache?scope=deployment', everything)).status).toBe(401)
    expect((await post('/catalog-cache?scope=deployment', everything, shop.token)).status).toBe(200)
  })
})

it('gives payment settings to the store’s people only', async () => {
  const ask = async (token: string) =>
    (
      await backend
        .client(token)
        .functions.invoke('settings-cache', { body: { storeId: shop.id, mode: 'get' } })
    ).data
  expect(await ask(shop.token)).toEqual({ data: null })
  await backend.database.query(`insert into payment_settings (store_id, cash) values ($1, true)`, [shop.id])
  expect(await ask(shop.token)).toMatchObject({ data: { cash: true, minimum_amount: 0 } })
  // The rival gets no object at all, whereas a member of a store without settings gets one whose
  // `data` is null.
  expect(await ask(rival.token)).toBeNull()
})

it("leaves the tax to the store's own rate while no tax service is connected", async () => {
  const cart = { ship_to: { country: 'US' }, lines: [{ quantity: 1, amount: 5, item_code: 'cup' }] }
  const answer = await post('/v1/tax/resolve', { store_id: shop.id, ...cart }, shop.token)
  expect(await answer.json()).toEqual({ tax_source: 'manual' })
})

describe('the assistant', () => {
  let service: StandIn
  const question = { prompt: 'Tidy these rows', systemPrompt: 'Answer in JSON', model: 'claude-haiku-4-5' }
  // Changes are spread last, so they can replace any part of the question, even the store. The
  // status joins the body's fields so that one expectation covers both.
  const ask = async (change: object = {}, token = shop.token) => {
    const answer = await post('/v1/assistant/generate', { ...question, store_id: shop.id, ...change }, token)
    return { status: answer.status, ...((await answer.json()) as object) }
  }

  beforeAll(async () => {
    service = await openStandIn({
      'POST /v1/messages': () => ({ content: [{ type: 'text', text: '[]' }], usage: {} }),
    })
  })
  afterAll(() => service.close())

  it('says who can set it up, then passes the prompt on for members and known models', async () => {
    // Has to run before the key is set below, because the settings belong to the shared backend
    // and stay changed afterwards.
    expect(await ask()).toMatchObject({
      status: 503,
      error: { message: expect.stringContaining('Whoever runs this platform') },
    })
    backend.settings.assistantKey = 'secret'
    backend.settings.providerUrls.assistant = service.url
    expect(await ask({}, rival.token)).toMatchObject({ status: 403 })
    expect(await ask({ model: 'another' })).toMatchObject({ error: { code: 'unknown_model' } })
    // One character over the limit of 200,000. The body is still far below its own limit of
    // 1,201,000 bytes, so it is the check of the text's length that refuses.
    expect(await ask({ prompt: 'x'.repeat(200_001) })).toMatchObject({ status: 413 })
    // None of the three refusals reached the service: membership, length and model are all checked
    // before the call.
    expect(service.requests).toEqual([])
    expect(await ask()).toEqual({ status: 200, content: [{ type: 'text', text: '[]' }] })
    expect(service.requests).toMatchObject([
      {
        headers: { 'x-api-key': 'secret' },
        json: { system: 'Answer in JSON', messages: [{ role: 'user', content: 'Tidy these rows' }] },
      },
    ])
    service.failNext('down')
    expect(await ask()).toMatchObject({ status: 502, error: { code: 'unavailable' } })
  })

  it('asks no more for a store that has used up its hour, and goes on for the others', async () => {
    // An update creates no row, so this relies on the questions that the previous test asked for
    // this shop.
    await backend.database.query('update auth.attempts set count = 1500 where what = $1', [
      `assistant:${shop.id}`,
    ])
    const requestCount = service.requests.length
    expect(await ask()).toMatchObject({ status: 429 })
    expect(service.requests).toHaveLength(requestCount)
    await ask({ store_id: rival.id }, rival.token)
    expect(service.requests).toHaveLength(requestCount + 1)
  })
})
