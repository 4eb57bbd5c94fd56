import { strFromU8, unzipSync } from 'fflate'
import { afterAll, expect, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addProduct } from '../../testing/past-sales.ts'
import { addEmployee, openShop, type Shop } from '../../testing/shops.ts'
import { createEndpoint } from '../webhooks/endpoints.ts'

const backend = await openTestBackend()
const { database } = backend
afterAll(() => backend.close())

const start = ({ id, token }: Shop) =>
  backend.client(token).functions.invoke('export-store-data', { body: { store_id: id } })
const jobsOf = async (token: string) =>
  (await backend.client(token).from('data_export_jobs').select('*').throwOnError()).data

async function download(link: string | null | undefined): Promise<Record<string, string>> {
  const bytes = await (await backend.fetch(link ?? '')).arrayBuffer()
  return Object.fromEntries(
    Object.entries(unzipSync(new Uint8Array(bytes))).map(([name, file]) => [name, strFromU8(file)]),
  )
}

test('a small store gets every data set at once, without secrets or other tenants, for an hour', async () => {
  const [shop, rival] = [await openShop(backend, 'Mine'), await openShop(backend, 'Rival')]
  const client = backend.client(shop.token)
  await database.query(
    `insert into customers (store_id, name) values ($1, '=Zoë, "Z"'), ($2, 'Rival Buyer')`,
    [shop.id, rival.id],
  )
  await database.query(
    `update stores set feed_token = 'SECRET-1', settings = '{"mail": {"apiKey": "SECRET-2", "from": "kept"}}' where id = $1`,
    [shop.id],
  )
  await database.query(
    `insert into integration_settings (store_id, email_password) values ($1, 'SECRET-3')`,
    [shop.id],
  )
  await database.query(
    `insert into merchant_ingestion_sources (store_id, name, feed_url, field_mapping)
     values ($1, 'Feed', 'https://me:SECRET-7@example.com/feed', '{"Authorization": "SECRET-8"}')`,
    [shop.id],
  )
  // The audit log keeps the start of a long value as text, where no key of the JSON tells a secret.
  const mail = { apiKey: 'SECRET-2', from: 'kept', footer: 'x'.repeat(400) }
  await client
    .from('stores')
    .update({ settings: { mail, accessToken: 'SECRET-9' } })
    .eq('id', shop.id)
    .throwOnError()
  const endpoint = { url: 'https://example.com/hook?token=SECRET-6', events: ['*'], enabled: true }
  await createEndpoint(backend, database, shop.id, endpoint, 'SECRET-4')
  await database.script(`create table later_notes (store_id uuid, note text, access_token text);
    insert into later_notes values ('${shop.id}', 'from a later area', 'SECRET-5')`)
  for (const [store, text] of [
    [shop, 'Mine'],
    [rival, 'Rival'],
  ] as const)
    await database.query(
      `with rfq as (insert into sourcing_rfqs (buyer_store_id, quantity, status) values ($1, 1, 'quoted') returning id),
         quote as (insert into sourcing_quotes (rfq_id, quantity, currency, unit_price, status)
           select id, 1, 'USD', 5, $2 from rfq),
         escrow as (insert into sourcing_escrows (buyer_store_id, quantity, currency, gross_amount, net_amount)
           values ($1, 1, 'USD', 5, 5) returning id)
       insert into marketplace_disputes (sourcing_escrow_id, reason) select id, $2 from escrow`,
      [store.id, text],
    )

  const link = (await start(shop)).data.download_url
  const files = await download(link)
  const manifest = (await client.rpc('gdpr_export_manifest').throwOnError()).data ?? {}
  expect(Object.keys(files)).toEqual(
    Object.entries(manifest).flatMap(([area, sets]) => sets.map((set) => `${area}/${set}.csv`)),
  )
  expect(files['Customers/customers.csv']).toContain(`"'=Zoë, ""Z"""`)
  expect(files['Store and settings/stores.csv']).toContain('kept')
  expect(files['Staff and activity/audit_log.csv']).toContain('kept')
  expect(files['Other/later_notes.csv']).toContain('from a later area')
  for (const set of ['sourcing_quotes', 'marketplace_disputes'])
    expect(files[`Wholesale and marketplace/${set}.csv`]).toContain('Mine')
  expect(files).toHaveProperty(['Integrations/extension_runs.csv'])
  expect(files).toHaveProperty(['Sales and returns/return_items.csv'])
  expect(Object.values(files).join()).not.toMatch(/SECRET|Rival|vault_id|_hash/)

  await moveClock(backend, '61 minutes')
  await runJobs(backend)
  expect((await backend.fetch(link)).status).toBe(404)
})

test('a large store is exported once by a job, every row once, while the till sells', async () => {
  const shop = await openShop(backend, 'Large')
  await database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  const [mug] = await addProduct(backend, shop.id, {
    name: 'Mug',
    variants: [{ name: 'Blue', price: 250, cost: 100, stock: 100_000 }],
  })
  const till = backend.client(await addEmployee(backend, shop, 'cashier'))
  const items = [{ variant_id: mug?.id, quantity: 1, price: 250, item: { name: 'Mug' } }]
  const sale = { p_store_id: shop.id, p_payload: { total: 250, payment_method: 'cash', items } }
  await database.query(
    `insert into webhook_events (store_id, type, payload) select $1, 'event-' || n, '{}' from generate_series(1, 12000) n`,
    [shop.id],
  )
  expect([(await start(shop)).data, (await start(shop)).data]).toEqual([{}, {}])

  let isDone = false
  const building = runJobs(backend).finally(() => {
    isDone = true
  })
  const isRunning = async () => (await jobsOf(shop.token))[0]?.status === 'running'
  let soldMeanwhile = 0
  while (!isDone) {
    if (soldMeanwhile < 3 && (await isRunning())) {
      await till.rpc('create_pos_sale', sale).throwOnError()
      if (await isRunning()) soldMeanwhile++
    }
    await new Promise(setImmediate)
  }
  await building
  expect(soldMeanwhile).toBeGreaterThan(0)

  const jobs = await jobsOf(shop.token)
  expect(jobs).toMatchObject([
    { status: 'complete', row_counts: { 'Integrations/webhook_events.csv': 12000 } },
  ])
  const files = await download(jobs[0]?.download_url)
  expect(new Set(files['Integrations/webhook_events.csv']?.match(/event-\d+/g)).size).toBe(12000)
})

test('not even an administrator starts an export or reaches its file', async () => {
  const shop = await openShop(backend, 'Guarded')
  await database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  const token = await addEmployee(backend, shop, 'admin')
  await start(shop)
  expect((await start({ ...shop, token })).error.context.status).toBe(403)
  expect(await jobsOf(token)).toEqual([])
  const [job] = await jobsOf(shop.token)
  const file = await backend.client(token).storage.from('documents').download(`exports/${job?.id}.zip`)
  expect(file.data).toBeNull()
})
