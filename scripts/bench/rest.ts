/*
 * Measures how much longer a read takes through the backend than straight in the database.
 * benchRest serves the app on a local port, reads products through the Supabase client and records
 * the SQL that the backend runs for it, so that the same statement can be repeated without HTTP in
 * between. middles alternates the two ways and gives the middle time of each. The recording is put
 * in place before the app is created, and a read through the client has to come before the first
 * bare one.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { createClient } from '@supabase/supabase-js'
import ws from 'ws'
import { createApp } from '../../backend/server/app.ts'
import { openTestBackend } from '../../backend/testing/backend.ts'
import prepare from '../../backend/testing/prepare.ts'
import { sessionToken } from '../../backend/testing/shops.ts'
import type { Database as Tables } from '../../src/foundation/backend/database.ts'
import { figure } from '../figures.ts'

const OWNER = '00000000-0000-4000-8000-000000000001'
const STORE = '00000000-0000-4000-8000-000000000002'
/**
 * Makes 20 categories, 5,000 products and 15,000 variants. Postgres counts array places from 1,
 * hence 1 + n % 20: product 19 gets place 20 and product 20 gets place 1. The closing analyze
 * gives the planner figures about the new rows.
 */
const SHOP = `
insert into users (id, email) values ('${OWNER}', 'owner@bench.test');
insert into stores (id, store_name, store_code, owner_id) values ('${STORE}', 'Bench', 'BENCH', '${OWNER}');
insert into categories (store_id, name) select '${STORE}', 'Bench ' || n from generate_series(1, 20) n;
insert into products (store_id, category_id, name, description)
  select '${STORE}', (array(select id from categories where name like 'Bench %'))[1 + n % 20], 'Product ' || n, repeat('word ', 20)
  from generate_series(1, 5000) n;
insert into product_variants (store_id, product_id, sku, name, price)
  select store_id, id, name || '-' || n, 'Variant ' || n, n from products, generate_series(1, 3) n where store_id = '${STORE}';
analyze;`

/**
 * RUNS less WARMING has to be even, since half of it is used as an array index: 250 - 50 leaves
 * 200 times, and place 100 is taken. A fraction would find nothing and report 0.
 */
const RUNS = 250
const WARMING = 50

/** The middle time of each, taken in turns so that a busy moment of the machine meets them all. */
async function middles(...works: (() => Promise<unknown>)[]): Promise<number[]> {
  const times = works.map((): number[] => [])
  for (let run = 0; run < RUNS; run++) {
    for (const [n, work] of works.entries()) {
      const begin = performance.now()
      await work()
      // The warming runs do the same work, but their times are dropped.
      if (run >= WARMING) times[n]?.push(performance.now() - begin)
    }
  }
  // Without a comparison function, sort would compare the times as text and put 10 before 9.
  return times.map((ownTimes) => ownTimes.sort((a, b) => a - b)[(RUNS - WARMING) / 2] ?? 0)
}

/** 50 products with their category and variants, as a member of the store asks for them and as bare SQL. */
export async function benchRest(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  const { database, keys } = backend
  await database.script(SHOP)

  let lastQuery: { sql: string; values?: unknown[] } | undefined
  // The original function is kept and called without its object, so it must not depend on `this`.
  const { transaction } = database
  database.transaction = (work) =>
    transaction((inside) =>
      work({
        ...inside,
        query: (sql, values) => {
          // Each query in a transaction replaces the one before, so the statement left after a
          // read is the last one the backend ran for it.
          lastQuery = { sql, values }
          return inside.query(sql, values)
        },
      }),
    )

  // The client runs in this same process, so the adapter is told to leave the global Request and
  // Response as they are.
  const server = createServer(getRequestListener(createApp(backend).fetch, { overrideGlobalObjects: false }))
  // Port 0 lets the system choose a free one, which can be read from the server's address once it
  // listens.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const token = await sessionToken(backend, OWNER)
  const client = createClient<Tables>(
    `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    keys.anon,
    {
      global: { headers: { authorization: `Bearer ${token}`, 'x-store-context': STORE } },
      auth: { persistSession: false, autoRefreshToken: false },
      realtime: { transport: ws as never },
    },
  )
  const readProducts = async () => {
    const { data } = await client
      .from('products')
      .select('id, name, description, categories(id, name), product_variants(id, name, sku, price)')
      .eq('store_id', STORE)
      .order('name')
      .limit(50)
      .throwOnError()
    // A read that finds fewer rows would be quicker and spoil the comparison, so it ends the
    // bench.
    if (data.length !== 50) throw new Error(`50 products were to be read, not ${data.length}`)
  }
  try {
    // The order counts: the read through the client fills lastQuery, without which the second work
    // would do nothing and be timed at almost 0 ms.
    const [through = 0, straight = 0] = await middles(
      readProducts,
      async () => lastQuery && database.query(lastQuery.sql, lastQuery.values),
    )
    return [
      `50 rows with two embedded relations, request counter on: ${through.toFixed(1)} ms through the backend, ${straight.toFixed(1)} ms straight in the database, ${figure(through / straight, 3, 'times', 1)} as long`,
    ]
  } finally {
    // Connections kept alive by the client would hold up the closing of the server, so they are
    // cut first.
    server.closeAllConnections()
    server.close()
    await backend.close()
  }
}
