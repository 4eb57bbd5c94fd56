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
  expect(await change({ name: 'Bea', address: 'a'.repeat(20_000) })).toBe('changed')
  expect(await change({ address: 'b'.repeat(20_000) })).toBe('The address is too long.')
})

test('a visitor files one application at a time, and 60 an hour', async () => {
  const apply = async (count: number) => {
    const rows = Array(count).fill({
      applicant_name: 'Ada',
      applicant_email: 'ada@mail.example',
      business_name: 'Tea',
    })
    return (await backend.client().from('merchant_applications').insert(rows)).error?.message ?? 'filed'
  }
  expect(await apply(2)).toBe('Send one form at a time.')
  for (let n = 0; n < 60; n++) expect(await apply(1)).toBe('filed')
  expect(await apply(1)).toContain('too often')
})
