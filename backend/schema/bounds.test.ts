/*
 * Checks the limits that the database sets on what clients send: text lengths, amounts, forms per
 * hour and open wholesale orders. Each test goes up to a limit and past it through a client, and
 * some use direct queries to plant rows that a client couldn't write. One backend and one shop
 * serve them all.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { openShop, type Shop } from '../testing/shops.ts'

let backend: TestBackend
let shop: Shop
beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
})
afterAll(() => backend.close())

test('a text has the length that its purpose needs, and an older one that is longer stays', async () => {
  const customers = () => backend.client(shop.token).from('customers')
  const add = async (letters: number) =>
    (await customers().insert({ store_id: shop.id, name: 'Ada', address: 'a'.repeat(letters) })).error
      ?.message
  expect(await add(5000)).toBeUndefined()
  expect(await add(20_000)).toBe('The address is too long.')

  // The direct query isn't held to the length limit, so it can stand for a row from before the
  // limit existed.
  const [older] = await backend.database.query<{ id: string }>(
    `insert into customers (store_id, name, address) values ($1, 'Bo', repeat('a', 20000)) returning id`,
    [shop.id],
  )
  const change = async (values: object) =>
    (
      await customers()
        .update(values)
        .eq('id', older?.id ?? '')
    ).error?.message ?? 'changed'
  // The address is sent again but is the same, so the long text passes along with the new name.
  // Another text of equal length is refused, which shows that a changed value is what gets
  // checked.
  expect(await change({ name: 'Bea', address: 'a'.repeat(20_000) })).toBe('changed')
  expect(await change({ address: 'b'.repeat(20_000) })).toBe('The address is too long.')
})

test('no endless or absurd amount comes into the books, and a row that has one can be mended', async () => {
  const owner = backend.client(shop.token)
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // The value travels as a string because JSON numbers can't express NaN or Infinity, and 1e400 is
  // beyond a JavaScript number. The cast gets it past the generated types.
  const issue = async (value: string) =>
    (
      await owner.rpc('issue_gift_card', {
        p_store_id: shop.id,
        p_card: { code: crypto.randomUUID(), value: value as never },
      })
    ).error?.message
  expect(await issue('1e400')).toBe('The value is too large, or no number.')
  expect(await issue('50')).toBeUndefined()
  const { data } = await owner.from('chart_of_accounts').select('balance').throwOnError()
  // The largest balance is exactly the 50 of the accepted card, so the refused one left no trace
  // in the books.
  expect(Math.max(...(data ?? []).map(({ balance }) => Math.abs(balance ?? 0)))).toBe(50)

  const zones = () => backend.client(shop.token).from('delivery_pricing_tiers')
  const tier = { store_id: shop.id, tier_name: 'Near', delivery_fee: 'NaN' as never }
  expect((await zones().insert(tier)).error?.message).toBe('The delivery fee is too large, or no number.')
  // The replica role keeps ordinary triggers from firing, which lets a NaN fee into the table. The
  // setting belongs to the session, so the three statements must run on the same connection.
  await backend.database.script(
    `set session_replication_role = replica;
     insert into delivery_pricing_tiers (store_id, tier_name, delivery_fee) values ('${shop.id}', 'Old', 'NaN');
     reset session_replication_role`,
  )
  const change = async (values: object) =>
    (await zones().update(values).eq('store_id', shop.id).select('tier_name')).error?.message ?? 'changed'
  // Renaming works while the fee is still NaN, and a proper fee mends the row. Without this, a row
  // with a bad amount could no longer be edited.
  expect(await change({ tier_name: 'Older' })).toBe('changed')
  expect(await change({ delivery_fee: 5 })).toBe('changed')
  expect(await change({ delivery_fee: 'Infinity' })).toBe('The delivery fee is too large, or no number.')
})

test('a visitor files one application at a time, and 60 an hour', async () => {
  // Inserts the given number of equal applications in one request, as a visitor without a token.
  const apply = async (count: number) => {
    const rows = Array(count).fill({
      applicant_name: 'Ada',
      applicant_email: 'ada@mail.example',
      business_name: 'Tea',
    })
    return (await backend.client().from('merchant_applications').insert(rows)).error?.message ?? 'filed'
  }
  expect(await apply(2)).toBe('Send one form at a time.')
  // All 60 pass after the refused pair, so a refused request doesn't count towards the hour. The
  // 61st is turned away.
  for (let n = 0; n < 60; n++) expect(await apply(1)).toBe('filed')
  expect(await apply(1)).toContain('too often')
})

test('a wholesale buyer who pays up front has 50 orders at most waiting for the seller', async () => {
  const buyer = await openShop(backend, 'Cafe')
  const [account] = await backend.database.query<{ id: string }>(
    `with goods as (insert into products (store_id, name) values ($1, 'Bag') returning id),
       variant as (insert into product_variants (store_id, product_id, sku, price) select $1, id, 'BAG', 5 from goods),
       customer as (insert into customers (store_id, name) values ($1, 'Cafe') returning id)
     insert into b2b_buyer_accounts (store_id, customer_id) select $1, id from customer returning id`,
    [shop.id],
  )
  await backend.database.query('update b2b_buyer_accounts set buyer_store_id = $1', [buyer.id])
  await backend.database.query(
    'insert into b2b_settings (store_id, allow_retail_fallback) values ($1, true)',
    [shop.id],
  )
  // A new idempotency key for each call makes it a separate order instead of a repeat of the last
  // one.
  const order = async () => {
    const { error } = await backend.client(buyer.token).rpc('b2b_create_direct_order', {
      p_buyer_account_id: account?.id ?? '',
      p_items: [{ variant_id: 'BAG', quantity: 1 }],
      p_idempotency_key: crypto.randomUUID(),
    })
    return error?.message ?? 'ordered'
  }
  for (let n = 0; n < 50; n++) expect(await order()).toBe('ordered')
  expect(await order()).toContain('50 of your orders to confirm')
  // Confirming one order brings the number waiting from 50 down to 49, so one more fits. The limit
  // is on waiting orders, not on orders ever made.
  await backend.database.query(
    `update b2b_purchase_orders set status = 'confirmed' where po_number = 'PO-00001'`,
  )
  expect(await order()).toBe('ordered')
})
