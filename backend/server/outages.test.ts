import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { openTestBackend } from '../testing/backend.ts'
import { openTestDatabase } from '../testing/database.ts'
import { addProduct } from '../testing/past-sales.ts'
import { openShop } from '../testing/shops.ts'
import { openSilentProxy } from '../testing/silent-proxy.ts'
import { openStandIn } from '../testing/stand-in.ts'
import type { Database } from './database/database.ts'
import { openRemote } from './database/remote.ts'
import { discoverJobs, registryOf } from './jobs/registry.ts'
import { startWorker } from './jobs/worker.ts'

const SERVER = process.env.TEST_DATABASE_URL ?? ''
const TILLS = 6
const STOCK = 100_000
/** A job whose worker never heard that it had claimed it is due again after a minute. */
const PATIENCE = { timeout: 80_000 }

async function openTown() {
  const direct = await openTestDatabase()
  const [named] = await direct.database.query<{ name: string }>('select current_database() as name')
  const proxy = await openSilentProxy(SERVER, named?.name ?? '')
  let present = await openRemote(proxy.url)
  const database: Database = {
    hasStatementTimeout: true,
    get schemaVersion() {
      return present.schemaVersion
    },
    query: (sql, values) => present.query(sql, values),
    script: (sql) => present.script(sql),
    transaction: (work) => present.transaction(work),
    listen: (channel, onNotify) => present.listen(channel, onNotify),
    close: () => present.close(),
  }
  const backend = await openTestBackend({ ...direct, database })
  backend.settings.databaseUrl = proxy.url
  /** Mail programs show a mail that arrived twice under one id once. */
  const mailed = new Map<string | undefined, string>()
  backend.sendMail = async ({ subject }, identity) => void mailed.set(identity?.id, subject)
  const registry = registryOf(await discoverJobs())
  let stopWorker = await startWorker(backend, registry)
  return {
    direct: direct.database,
    backend,
    mailed,
    proxy,
    /** The program vanishes with all that it had begun, and starts anew. */
    restart: async () => {
      proxy.cut()
      const [stop, before] = [stopWorker, present]
      present = await openRemote(proxy.url)
      await Promise.all([stop(), before.close()])
      await direct.database.query(
        `update app.jobs set run_at = created_at, lease = null where lease is not null`,
      )
      stopWorker = await startWorker(backend, registry)
    },
    close: async () => {
      await stopWorker()
      await present.close()
      proxy.close()
      await direct.close()
    },
  }
}

type Town = Awaited<ReturnType<typeof openTown>>

/** A store whose tills sell one product until they are told to stop, each sale as often as it takes. */
async function openBusyStore({ backend, direct }: Town, name: string) {
  const shop = await openShop(backend, name)
  const variants = [{ name: 'One', price: 10, cost: 4, stock: STOCK }]
  const [product] = await addProduct(backend, shop.id, { name: 'Tea', variants })
  const receiver = await openStandIn()
  const client = backend.client(shop.token)
  await client.functions.invoke('webhooks-admin', {
    body: { store_id: shop.id, action: 'create', url: receiver.httpsUrl, events: ['payment.succeeded'] },
  })
  const sold: string[] = []
  const times: number[] = []
  const refusals = new Set<string>()
  let isOpen = true
  async function sell() {
    const checkout_key = randomUUID()
    const p_payload = {
      checkout_key,
      items: [{ variant_id: product?.id ?? '', quantity: 1, price: 10 }],
      total: 10,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    for (;;) {
      const began = performance.now()
      const { error } = await client.rpc('create_pos_sale', { p_store_id: shop.id, p_payload })
      times.push(performance.now() - began)
      if (!error) break
      refusals.add(error.message)
      await sleep(100)
    }
    sold.push(checkout_key)
    const letter = { to: `${name}@mail.example`, subject: checkout_key, text: ['Sold'] }
    await direct.query('select app.queue_mail($1::text::jsonb, store => $2)', [
      JSON.stringify(letter),
      shop.id,
    ])
  }
  const tills = Array.from({ length: TILLS }, async () => {
    while (isOpen) {
      await sell()
      await sleep(100)
    }
  })
  return {
    ...shop,
    receiver,
    sold,
    refusals,
    variantId: product?.id,
    /** The longest that a till has waited since this was last asked. */
    longestWait: () => Math.max(...times.splice(0)),
    closeTills: () => {
      isOpen = false
      return Promise.all(tills)
    },
  }
}

test.runIf(SERVER)(
  'through a dead endpoint, a held lock, silent connections and a restart every sale and message is there once',
  { timeout: 240_000 },
  async () => {
    const town = await openTown()
    const { direct, proxy } = town
    const [unlucky, other] = [await openBusyStore(town, 'Unlucky'), await openBusyStore(town, 'Other')]
    unlucky.receiver.failNext('hang', 1000)
    await sleep(3000)
    const usual = other.longestWait()

    await direct.transaction(async (inside) => {
      await inside.query('select from inventory_tracking where variant_id = $1 for update', [
        unlucky.variantId,
      ])
      await sleep(6000)
    })
    expect(other.longestWait()).toBeLessThan(usual + 2000)

    proxy.cut()
    await sleep(4000)
    expect(other.longestWait()).toBeLessThan(usual + 2000)
    await town.restart()
    await sleep(2000)

    await Promise.all([unlucky.closeTills(), other.closeTills()])
    for (const store of [unlucky, other]) {
      for (const refusal of store.refusals) expect(refusal).toContain('Please try again')
      const [stored] = await direct.query(
        `select (select count(*) from sales where store_id = $1) as sales,
           (select stock from inventory_tracking where variant_id = $2) as stock`,
        [store.id, store.variantId],
      )
      expect(stored).toEqual({ sales: store.sold.length, stock: STOCK - store.sold.length })
    }
    const sold = [...unlucky.sold, ...other.sold].sort()
    // What was sent just before the program vanished is sent again under its id, mails and webhooks alike.
    await expect.poll(() => town.mailed.size, PATIENCE).toBe(sold.length)
    expect([...town.mailed.values()].sort()).toEqual(sold)
    const messages = () => new Set(other.receiver.requests.map(({ json }) => Object(json).id))
    await expect.poll(() => messages().size, PATIENCE).toBe(other.sold.length)
    await town.close()
    await Promise.all([unlucky.receiver.close(), other.receiver.close()])
  },
)
