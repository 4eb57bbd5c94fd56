/*
 * Measures how long a shop's sales take while visitors and the owner of another store load the
 * same server. The scene is written straight into a copy of the demo's database, which is closed
 * before the server starts on that folder. After a minute of warming up, five searches are timed;
 * then the attacks run in turn, and the till sells beside each one until it is over. They share
 * one database, so the rows that one attack stores are there for the next. The result is one line
 * of text for each measurement.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { Agent, fetch } from 'undici'
import { openEmbedded } from '../../backend/server/database/embedded.ts'
import { keepKeys } from '../../backend/server/keys.ts'
import { openShop, type Shop } from '../../backend/testing/shops.ts'
import { copyDemo } from '../bench-folders.ts'
import { figure } from '../figures.ts'
import { startServer } from '../server-process.ts'

const LIMIT_MS = 1000
const WARMING_MS = 60_000
/** As long as a request of somebody who is signed in may be. */
const LONGEST = 3_900_000

interface Scene {
  /** A store that was opened a moment ago, by whoever wants to harm the others. */
  stranger: Shop
  till: Shop
  /** What the till sells. */
  variant: string
  /**
   * Ids of up to 200 products that the marketplace view lists, from any store in the database.
   */
  products: string[]
}

/** A shop that sells, and a stranger's new store with 6,000 products, whose descriptions are as long as they may be. */
async function prepareScene(folder: string): Promise<Scene> {
  const database = await openEmbedded(join(folder, 'database'))
  const backend = { database, keys: await keepKeys(folder) }
  try {
    const stranger = await openShop(backend, 'Stranger')
    // Each description is 4 × 24,000 = 96,000 characters, so 6,000 of them make 576 million for a
    // search to go through. The pattern *tea* matches each one.
    await database.query(
      `with p as (insert into products (store_id, name, description, is_online_enabled)
         select $1, 'Tea ' || n, repeat('tea ', 24000), true from generate_series(1, 6000) n returning id)
       insert into product_variants (store_id, product_id, sku, price, is_default) select $1, id, id, 3, true from p`,
      [stranger.id],
    )
    await database.query('update stores set online_store_enabled = true where id = $1', [stranger.id])
    const till = await openShop(backend, 'Corner shop')
    // The last insert returns its variant_id, so this one statement yields the id that the till
    // sells. The stock of 100,000 is far above the 120 or so sales that fit into the warm-up.
    const [soldLine] = await database.query<{ id: string }>(
      `with p as (insert into products (store_id, name) values ($1, 'Pen') returning id),
         v as (insert into product_variants (store_id, product_id, sku, price) select $1, id, 'PEN', 3 from p returning id)
       insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 100000 from v returning variant_id as id`,
      [till.id],
    )
    const listedProducts = await database.query<{ id: string }>(
      'select distinct product_id as id from marketplace_products_view limit 200',
    )
    return {
      stranger,
      till,
      variant: soldLine?.id ?? '',
      products: listedProducts.map(({ id }) => id),
    }
  } finally {
    // Has to happen before benchStrangers starts the server, which works on the same folder.
    await database.close()
  }
}

type Send = (path: string, body?: unknown, address?: string) => Promise<{ status: number; text: string }>

/**
 * Starts every call before it waits for any, so that all the requests are under way together. It
 * rejects as soon as one call does, which is why the senders below turn a broken connection into a
 * value.
 */
const times = (count: number, work: (n: number) => Promise<unknown>) =>
  Promise.all(Array.from({ length: count }, (_, n) => work(n)))

/** What strangers send, all at once; the owner's requests come from the new store's account. */
const attacks: Record<string, (visitor: Send, owner: Send, scene: Scene) => Promise<unknown>> = {
  'nobody else': () => sleep(3000),
  '100 visitors look up 200 products each': (visitor, _, { products }) => {
    // Goes round when fewer than 200 are listed: with 60 products, item 60 is product 0 again, and
    // the request still holds 200 items.
    const p_items = Array.from({ length: 200 }, (_, n) => ({ product_id: products[n % products.length] }))
    return times(100, () => visitor('rpc/get_current_offers', { p_items }))
  },
  'an owner stores texts of 3.9 MB, and looks in them for a pattern of 200 letters': async (
    _,
    owner,
    { stranger },
  ) => {
    // Awaited by itself, since the searches below need the texts to be stored.
    await times(5, (n) =>
      owner('customers', { store_id: stranger.id, name: `C ${n}`, address: 'a'.repeat(LONGEST) }),
    )
    // A star stands for any text here. The 197 a's with a b after them occur nowhere in a text of
    // a's alone, so the search has to go through all of it to find nothing.
    await times(5, () => owner(`customers?address=like.*${'a'.repeat(197)}b*`))
  },
  'an owner looks for many patterns in all products': (_, owner) => {
    // The stored texts repeat "tea " and never have an x after it, so none of the nine
    // alternatives matches and none spares the database the next. Within the template the array
    // turns into a list with commas, as or=(…) wants it.
    const one = `description.ilike.*${'tea '.repeat(12)}x*`
    return times(20, () => owner(`products?select=id&or=(${Array(9).fill(one)})`))
  },
  'visitors search 10 products with long descriptions': async (visitor, owner, { stranger }) => {
    // These texts are 4 × 950,000 = 3.8 million characters each, about forty times as long as
    // those of the scene. They must be in place before the two rounds of searches.
    await times(10, (n) =>
      owner('products', {
        store_id: stranger.id,
        name: `Tea for all ${n}`,
        description: 'tea '.repeat(950_000),
      }),
    )
    await times(20, () => visitor('rpc/storefront_products', { p_filters: { query: 'tea' } }))
    await times(20, () => visitor('products?select=*&description=ilike.*tea*'))
  },
  'searches from 300 addresses': (visitor) => {
    const texts = ['tea', 't', 'taes', 'tea for all', 'strong kettle', 'a b c d e f g h i j']
    return times(300, (n) =>
      visitor(
        'rpc/storefront_products',
        { p_filters: { query: texts[n % texts.length], sortBy: n % 2 ? 'price_asc' : undefined } },
        `198.51.${n >> 8}.${n & 255}`,
      ),
    )
  },
  'an owner writes 5,000 rows at a time': (_, owner, { stranger }) =>
    times(10, () =>
      owner(
        'customers',
        Array.from({ length: 4999 }, (_, n) => ({ store_id: stranger.id, name: `Customer ${n}` })),
      ),
    ),
  'an owner sends 4 MB of small values': (_, owner, { stranger }) =>
    times(10, () =>
      owner('products', {
        store_id: stranger.id,
        name: 'List',
        description_blocks: Array(99_000).fill('x'.repeat(30)),
      }),
    ),
}

/** A cashier sells without a pause while strangers do their worst. */
export async function benchStrangers(): Promise<string[]> {
  const folder = await copyDemo()
  const scene = await prepareScene(folder)
  const { till, stranger, variant } = scene
  const server = await startServer(folder)
  // The till's browser keeps its connection; of shared ones, strangers would take it.
  const tillConnections = new Agent()
  // A request with a body is a POST, one without is a GET. The token and the store are sent only
  // if given, which is what tells an owner from a visitor; without a dispatcher, the request uses
  // the connections that all the strangers share.
  const send = async (
    path: string,
    body: unknown,
    token?: string,
    store?: string,
    sender = '192.0.2.1',
    dispatcher?: Agent,
  ) => {
    const response = await fetch(`${server.address}/rest/v1/${path}`, {
      dispatcher,
      method: body ? 'POST' : 'GET',
      body: body ? JSON.stringify(body) : undefined,
      headers: {
        'content-type': 'application/json',
        'x-forwarded-for': sender,
        ...(token && { authorization: `Bearer ${token}` }),
        ...(store && { 'x-store-context': store }),
      },
    })
    const text = await response.text()
    return { status: response.status, text }
  }
  // A connection that breaks while a stranger floods the server is the stranger's loss.
  const broken = (error: unknown) => ({ status: 0, text: String(error) })
  // The attacks don't look at the answers, so a request that is refused or breaks off counts as
  // done.
  const visitor: Send = (path, body, address) => send(path, body, undefined, undefined, address).catch(broken)
  const owner: Send = (path, body) => send(path, body, stranger.token, stranger.id, '192.0.2.2').catch(broken)

  // Times one sale up to the last byte of the answer. The price and the total are the 3 that
  // prepareScene gave the pen, and each call draws its own checkout_key, so no two sales share
  // one.
  async function sell(): Promise<number> {
    const began = performance.now()
    const p_payload = {
      checkout_key: randomUUID(),
      items: [{ variant_id: variant, quantity: 1, price: 3 }],
      total: 3,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    const sale = { p_store_id: till.id, p_payload }
    const { status, text } = await send(
      'rpc/create_pos_sale',
      sale,
      till.token,
      till.id,
      '192.0.2.3',
      tillConnections,
    )
    // Ends the whole benchmark: a refused sale may be quick, and its time would say nothing.
    if (status !== 200) throw new Error(`The till's sale was refused: ${text}`)
    return performance.now() - began
  }

  try {
    // Deadlines hold once the server is warm.
    const started = performance.now()
    while (performance.now() - started < WARMING_MS) {
      await sell()
      await sleep(500)
    }
    const lines: string[] = []
    const search = { p_filters: { query: 'tea' } }
    const searchTimes: number[] = []
    for (let n = 0; n < 5; n++) {
      const began = performance.now()
      const { status, text } = await visitor('rpc/storefront_products', search, '198.51.100.1')
      if (status !== 200) throw new Error(`The search was refused: ${text}`)
      searchTimes.push(performance.now() - began)
    }
    lines.push(`a search beside 6,000 long descriptions: ${figure(Math.max(...searchTimes), LIMIT_MS)}`)
    for (const [name, attack] of Object.entries(attacks)) {
      let over = false
      // Not awaited yet, so that the till sells meanwhile. The callback runs later than the first
      // look at "over", so there is at least one sale and Math.max never gets an empty list.
      const attacked = attack(visitor, owner, scene).finally(() => {
        over = true
      })
      const sales: number[] = []
      while (!over) {
        sales.push(await sell())
        await sleep(20)
      }
      // The attack is over by now; this passes on its error, if it had one.
      await attacked
      lines.push(`${name}: ${sales.length} sales, the slowest ${figure(Math.max(...sales), LIMIT_MS)}`)
    }
    return lines
  } finally {
    await server.stop()
    await tillConnections.destroy()
  }
}
