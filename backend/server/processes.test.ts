/*
 * Starts real server processes and checks that neither a killed process nor an update loses a sale
 * or breaks an open page. With a database server, two processes share a database while tills sell
 * through both, one is killed, and a newer version takes over from the other. Without one, a newer
 * version follows an older one in the same folder. Both tests take a script from
 * dist/client/assets, so the client must have been built before.
 */
import { randomUUID } from 'node:crypto'
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { type RunningServer, startServer } from '../../scripts/server-process.ts'
import { openTestBackend } from '../testing/backend.ts'
import { openTestDatabase } from '../testing/database.ts'
import { addProduct } from '../testing/past-sales.ts'
import { databaseOn } from '../testing/prepare.ts'
import { openShop, type Shop } from '../testing/shops.ts'

/**
 * Both tests look at this value, one with runIf and one with skipIf, so exactly one of them runs.
 */
const SERVER = process.env.TEST_DATABASE_URL ?? ''
const ROOT = resolve(import.meta.dirname, '../..')
const TILLS = 4
/**
 * Far more than the tills are expected to sell, so that no sale is refused for want of stock.
 */
const STOCK = 100_000

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'merovant-'))
  // Vitest runs these hooks in reverse order: a process registered after its folder is killed
  // before the folder is removed.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/** The present program with a further column in the table of sales, and without one of its scripts. */
function newerVersion(missingScript: string): string {
  const folder = temporaryFolder()
  // What is edited below, in backend and dist, has to be a copy: through a link the edits would
  // reach the real program.
  for (const name of ['backend', 'dist', 'scripts', 'package.json', 'package-lock.json', 'tsconfig.json'])
    cpSync(join(ROOT, name), join(folder, name), { recursive: true, preserveTimestamps: true })
  for (const name of ['src', 'public', 'node_modules', 'index.html', 'vite.config.ts'])
    symlinkSync(join(ROOT, name), join(folder, name))
  // Without force this throws if the script isn't there.
  rmSync(join(folder, 'dist/client/assets', missingScript))
  const sales = join(folder, 'backend/schema/sales.sql')
  const text = readFileSync(sales, 'utf8')
  // The column may be null, so an older process can go on inserting sales that don't mention it.
  writeFileSync(sales, text.replace('create table sales (', 'create table sales (\n  gift_note text,'))
  return folder
}

/** Tills that sell until they are told to stop. Like a load balancer, they ask the processes by turns. */
function openTills(processes: RunningServer[], shop: Shop, variantId: string) {
  const sold: string[] = []
  const refusals: string[] = []
  let isOpen = true
  // Shared by all tills, so that their requests together alternate between the processes.
  let turn = 0
  async function sell(): Promise<void> {
    // Built once for each sale, outside the loop: if a process stores the sale but dies before it
    // answers, the next try carries the same checkout key.
    const p_payload = {
      checkout_key: randomUUID(),
      items: [{ variant_id: variantId, quantity: 1, price: 10 }],
      total: 10,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    for (;;) {
      // The list is read anew at each try, so a process that the test puts into it gets requests
      // at once.
      const address = processes[turn++ % processes.length]?.address
      const answer = await fetch(`${address}/rest/v1/rpc/create_pos_sale`, {
        method: 'POST',
        headers: { authorization: `Bearer ${shop.token}`, 'content-type': 'application/json' },
        body: JSON.stringify({ p_store_id: shop.id, p_payload }),
      }).catch(() => null)
      // A lost connection gives null and is tried again without a note; an answer that refuses is
      // kept for the test to judge.
      if (answer?.ok) break
      if (answer) refusals.push(await answer.text())
      await sleep(50)
    }
    sold.push(p_payload.checkout_key)
  }
  // A till looks at isOpen only between sales, so close resolves when no sale is under way.
  const tills = Array.from({ length: TILLS }, async () => {
    while (isOpen) await sell()
  })
  return {
    sold,
    refusals,
    /** Waits until so many more are sold. */
    sellMore: async (count: number) => {
      // Counted from the call, so that each wait shows sales under the present state of the
      // processes.
      const expectedCount = sold.length + count
      await expect.poll(() => sold.length, { timeout: 30_000 }).toBeGreaterThan(expectedCount)
    },
    close: () => {
      isOpen = false
      return Promise.all(tills)
    },
  }
}

test.runIf(SERVER)(
  'while one of two processes is killed and then updated, every sale is there once',
  { timeout: 240_000 },
  async () => {
    const { database, folder, close } = await openTestDatabase('none')
    onTestFinished(close)
    const backend = await openTestBackend({ database, folder, close })
    const [named] = await database.query<{ name: string }>('select current_database() as name')
    const settings = {
      DATABASE_URL: databaseOn(SERVER, named?.name ?? ''),
      SECRET_KEY: backend.keys.secret,
      PUBLIC_URL: 'http://localhost:4000',
      DEMO: 'off',
    }
    const start = async (root?: string) => {
      const begin = () => startServer(temporaryFolder(), settings, root)
      // A service begins again when its start has lost the database, as it can on a machine that is overloaded.
      const process = await begin().catch(begin)
      onTestFinished(process.kill)
      return process
    }
    // The awaits run one after the other: the first process is up before the second starts.
    const [first, second] = [await start(), await start()]
    const processes = [first, second]
    const shop = await openShop(backend, 'Corner')
    const variants = [{ name: 'One', price: 10, cost: 4, stock: STOCK }]
    const [product] = await addProduct(backend, shop.id, { name: 'Tea', variants })
    const tills = openTills(processes, shop, product?.id ?? '')
    await tills.sellMore(50)

    await second.kill()
    await tills.sellMore(50)
    const [script = ''] = readdirSync(join(ROOT, 'dist/client/assets')).filter((name) => name.endsWith('.js'))
    const newer = await start(newerVersion(script))
    // Changes the very array that the tills hold; a new array would not reach them.
    processes[1] = newer
    const isHealthy = async () => (await fetch(`${first.address}/health`)).ok
    await expect.poll(isHealthy).toBe(false)
    // It still answers those whom the load balancer sends meanwhile, and its pages find their scripts at the other.
    expect((await fetch(`${first.address}/login`)).status).toBe(200)
    // The newer program's own build lacks this script, so it must come from elsewhere.
    expect((await fetch(`${newer.address}/assets/${script}`)).status).toBe(200)
    // The older process ends by itself, with exit code 0; the test never stops it.
    expect(await first.ended).toBe(0)
    await tills.sellMore(50)
    await tills.close()

    for (const refusal of tills.refusals) expect(refusal).toContain('Please try again')
    // The query itself fails without the new column, so it also shows that the update changed the
    // table.
    const stored = await database.query<{ key: string }>(
      'select checkout_key as key from sales where gift_note is null',
    )
    // Sorted, because sales finish in another order than they are stored. A lost sale or a key
    // stored twice makes the lists differ.
    expect(stored.map(({ key }) => key).sort()).toEqual(tills.sold.sort())
    // Shows a repeated try that took stock twice: after 400 sales exactly 99,600 must be left.
    expect(
      await database.query('select stock from inventory_tracking where variant_id = $1', [product?.id]),
    ).toEqual([{ stock: STOCK - tills.sold.length }])
  },
)

test.skipIf(SERVER)(
  'pages that are open through an update in another program folder keep their scripts',
  {
    timeout: 240_000,
  },
  async () => {
    const folder = temporaryFolder()
    const older = await startServer(folder, { DEMO: 'off' })
    const [script = ''] = readdirSync(join(ROOT, 'dist/client/assets')).filter((name) => name.endsWith('.js'))
    // The older server has to run in this folder first, since the newer program has no such script
    // of its own.
    await older.stop()
    const newer = await startServer(folder, { DEMO: 'off' }, newerVersion(script))
    onTestFinished(newer.kill)
    expect((await fetch(`${newer.address}/assets/${script}`)).status).toBe(200)
  },
)
