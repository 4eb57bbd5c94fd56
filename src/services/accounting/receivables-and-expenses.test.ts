import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let receivables: typeof import('./receivables-service.ts')
let recurring: typeof import('./recurring-expense-service.ts')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  receivables = await import('./receivables-service.ts')
  recurring = await import('./recurring-expense-service.ts')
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
    await receivables.updateCollectionType(gone.id, { deleted_at: new Date().toISOString() }, shop.id)
    await receivables.updateCollectionType(rent.id, { name: 'Hire' }, shop.id)
    const types = await receivables.getCollectionTypes(shop.id)
    expect(types.map(({ name }) => name)).toEqual(['Deposit', 'Hire'])
  })

  test('take payments, and are deleted once', async () => {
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
    expect(await receivables.deleteCollection(id, shop.id)).toBe(true)
    await expect(receivables.deleteCollection(id, shop.id)).rejects.toThrow(
      'This collection could not be deleted — it may already have been removed.',
    )
  })
})

test('a recurring expense outlives its template', async () => {
  const [template] = await backend.database.query<{ id: string }>(
    `insert into recurring_expense_templates (store_id, category_id, name, amount, frequency, start_date, next_due_date)
     select $1, id, 'Shop rent', 900, 'monthly', '2025-01-01', '2025-02-01' from expense_categories where store_id = $1 and name = 'Rent & Lease'
     returning id`,
    [shop.id],
  )
  const id = template?.id ?? ''
  expect(await recurring.getRecurringExpenseTemplate(id, shop.id)).toMatchObject({
    expense_categories: { name: 'Rent & Lease' },
  })
  const due = await recurring.createRecurringExpenseInstance(id, '2025-02-01', 900, shop.id)
  expect(due).toMatchObject({ status: 'pending', amount: 900 })
  await recurring.deleteRecurringExpenseTemplate(id, shop.id)
  const left = await backend.database.query(
    'select template_id, due_date from recurring_expense_instances where id = $1',
    [due.id],
  )
  expect(left).toEqual([{ template_id: null, due_date: '2025-02-01' }])
})
