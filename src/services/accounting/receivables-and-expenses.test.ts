import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let recurring: typeof import('./recurring-expense-service.ts')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  recurring = await import('./recurring-expense-service.ts')
})
afterAll(() => backend.close())
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  actAs(backend, shop.token)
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
