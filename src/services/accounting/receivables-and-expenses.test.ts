/*
 * Checks the receivables service through a real test backend, with one shop shared by both tests.
 * The service is loaded in beforeAll once the test app is open, whereas a static import would load
 * it before. Each test starts by acting as the shop again.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let receivables: typeof import('./receivables-service.ts')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  receivables = await import('./receivables-service.ts')
})
afterAll(() => backend.close())
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  actAs(backend, shop.token)
})

describe('receivables', () => {
  test('list the types in use, by name', async () => {
    const rent = await receivables.createCollectionType({ store_id: shop.id, name: 'Rent' })
    await receivables.createCollectionType({ store_id: shop.id, name: 'Deposit' })
    const gone = await receivables.createCollectionType({ store_id: shop.id, name: 'Gone' })
    // Setting deleted_at through the ordinary update is enough to drop a type from the list, since
    // getCollectionTypes keeps rows where it is null.
    await receivables.updateCollectionType(gone.id, { deleted_at: new Date().toISOString() }, shop.id)
    await receivables.updateCollectionType(rent.id, { name: 'Hire' }, shop.id)
    const types = await receivables.getCollectionTypes(shop.id)
    expect(types.map(({ name }) => name)).toEqual(['Deposit', 'Hire'])
  })

  test('take payments, and are deleted once', async () => {
    // Inserted with SQL because the service has no function that creates a collection.
    const [invoice] = await backend.database.query<{ id: string }>(
      `insert into collections (store_id, amount, due_date) values ($1, 100, '2025-04-01') returning id`,
      [shop.id],
    )
    const id = invoice?.id ?? ''
    const payment = { amount: 30, payment_date: '2025-03-01', payment_method: 'Cash' }
    expect(
      await receivables.createCollectionPayment({ ...payment, collection_id: id, store_id: shop.id }),
    ).toMatchObject(payment)
    expect(await receivables.getCollectionItems(id, shop.id)).toEqual([])
    // The payment of 30 doesn't stand in the way of deletion. The second call finds the collection
    // gone and must throw instead of returning true again.
    expect(await receivables.deleteCollection(id, shop.id)).toBe(true)
    await expect(receivables.deleteCollection(id, shop.id)).rejects.toThrow(
      'This collection could not be deleted — it may already have been removed.',
    )
  })
})
