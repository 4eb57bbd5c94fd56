/*
 * Runs the settings, receivables, recurring expense and product profit services against a test
 * backend with two stores. The backend is opened once and shared, so rows written by one test are
 * still there for the next, and some expectations build on that. Each test starts out acting with
 * the token of the first store; the second serves as the foreign store whose data must stay out of
 * reach. Where a service offers no way to set up or inspect something, the tests query the
 * database directly.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../backend/testing/app-client.ts'
import type { TestBackend } from '../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let rival: Shop
/**
 * Only the types are taken here; the modules themselves are loaded in `beforeAll`.
 */
let settings: typeof import('./settings/store-settings-service.ts')
let receivables: typeof import('./accounting/receivables-service.ts')
let recurring: typeof import('./accounting/recurring-expense-service.ts')
let profit: typeof import('./sales/product-profit-service.ts')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  // No test inserts expense categories, yet the recurring expense test looks up "Rent & Lease", so
  // it relies on the store being set up beforehand.
  for (const store of [shop, rival])
    await backend.database.query(`select app.provision_store($1, 'retail')`, [store.id])
  // Loaded dynamically because static imports would run these modules before `openTestApp` has
  // finished.
  settings = await import('./settings/store-settings-service.ts')
  receivables = await import('./accounting/receivables-service.ts')
  recurring = await import('./accounting/recurring-expense-service.ts')
  profit = await import('./sales/product-profit-service.ts')
})
afterAll(() => backend.close())
beforeEach(() => {
  // Several tests provoke failures on purpose, and this keeps whatever is logged for them out of
  // the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Undoes a change of user made by the test before, such as the switch to a cashier.
  actAs(backend, shop.token)
})

/**
 * Stores a secret under a name that contains the store's id and returns the id of the kept entry.
 * Settings refer to a secret by this id.
 */
const secretOf = async (store: Shop) => {
  const [kept] = await backend.database.query<{ id: string }>(
    `select app.keep_secret('stripe_secret_key_' || $1::text, 'sk_live') as id`,
    [store.id],
  )
  return kept?.id ?? ''
}

describe('the settings of a store', () => {
  test('keep what a save leaves out, and are read back at once', async () => {
    const reference = await secretOf(shop)
    await settings.updatePaymentSettings(shop.id, {
      cash: true,
      maximum_amount: 500,
      stripe_secret_key_vault_id: reference,
    })
    // The foreign `store_id` in the values must have no effect: the answer is expected to belong
    // to the store given as the first argument.
    const answer = await settings.updatePaymentSettings(shop.id, { mpesa: true, store_id: rival.id })
    expect(answer).toMatchObject({ store_id: shop.id, cash: true, mpesa: true })
    // The answer to a save leaves the reference out, whereas the read below returns it.
    expect(answer).not.toHaveProperty('stripe_secret_key_vault_id')
    // `cash`, the maximum and the reference come from the first save and `mpesa` from the second,
    // which shows that the second merged. The callback address was in neither save.
    expect(await settings.getPaymentSettings(shop.id)).toMatchObject({
      cash: true,
      mpesa: true,
      maximum_amount: 500,
      stripe_secret_key_vault_id: reference,
      mpesa_callback_url: 'http://merovant.test/functions/v1/mpesa-callback',
    })
    await settings.updatePrinterSettings(shop.id, { paper_size: '58mm' })
    expect(await settings.getPrinterSettings(shop.id)).toMatchObject([{ paper_size: '58mm' }])
    // Settings that were never saved read as an empty list, not as null or an error.
    expect(await settings.getInvoiceSettings(shop.id)).toEqual([])
  })

  test("never answer a secret, nor take another store's", async () => {
    // Inserted directly, so that a password is certainly stored when the service reads the row.
    await backend.database.query(
      `insert into integration_settings (store_id, email_password, email_host) values ($1, 'hunter2', 'mail')`,
      [shop.id],
    )
    const [row] = await settings.getIntegrationSettings(shop.id)
    expect(row).toMatchObject({ email_host: 'mail' })
    // Searching the serialized row finds the password under any key and at any depth, not just in
    // its own column.
    expect(JSON.stringify(row)).not.toContain('hunter2')
    // The reference is a real one but belongs to the other store. The refusal is expected as
    // 42501, the PostgreSQL code for insufficient privilege.
    const stolen = { stripe_secret_key_vault_id: await secretOf(rival) }
    await expect(settings.updatePaymentSettings(shop.id, stolen)).rejects.toMatchObject({ code: '42501' })
  })

  test('are changed by those who may manage them', async () => {
    // From here on the calls come from a cashier of the same store, who may read the settings but
    // not change them.
    actAs(backend, await addEmployee(backend, shop, 'cashier'))
    await expect(settings.updatePrinterSettings(shop.id, { copies: 9 })).rejects.toMatchObject({
      code: '42501',
    })
    // Reading a foreign store fails with a different code from the refused write above.
    await expect(settings.getPaymentSettings(rival.id)).rejects.toMatchObject({ code: 'forbidden' })
    // `cash` was switched on by the first test of this group, so this line fails if the test is
    // run alone.
    expect(await settings.getPaymentSettings(shop.id)).toMatchObject({ cash: true })
  })
})

describe('receivables', () => {
  test('list the types in use, by name', async () => {
    const rent = await receivables.createCollectionType({ store_id: shop.id, name: 'Rent' })
    await receivables.createCollectionType({ store_id: shop.id, name: 'Deposit' })
    const gone = await receivables.createCollectionType({ store_id: shop.id, name: 'Gone' })
    await receivables.updateCollectionType(gone.id, { deleted_at: new Date().toISOString() }, shop.id)
    await receivables.updateCollectionType(rent.id, { name: 'Hire' }, shop.id)
    const types = await receivables.getCollectionTypes(shop.id)
    // "Rent" was created before "Deposit" but is now "Hire", so this order proves sorting by the
    // current name. "Gone" is missing because its `deleted_at` is set.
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
    // The collection was inserted without items, and the payment must not show up as one.
    expect(await receivables.getCollectionItems(id, shop.id)).toEqual([])
    expect(await receivables.deleteCollection(id, shop.id)).toBe(true)
    // The first deletion succeeds despite the payment; repeating it has to throw instead of
    // answering true again.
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
  // Queried directly to see the stored row: deleting the template must clear the link and keep the
  // expense with its due date.
  const left = await backend.database.query(
    'select template_id, due_date from recurring_expense_instances where id = $1',
    [due.id],
  )
  expect(left).toEqual([{ template_id: null, due_date: '2025-02-01' }])
})

test('products below the margin are told from those at it', async () => {
  // Creates a product, its variant at a price of 100, a sale and its line in one statement. The
  // sale's total stays 200 whatever the quantity, so only the line tells an unsold product apart.
  const sold = (name: string, cost: number, quantity = 2) =>
    backend.database.query(
      `with product as (insert into products (store_id, name) values ($1, $2) returning id),
         variant as (insert into product_variants (store_id, product_id, sku, price, cost_price) select $1, id, $2, 100, $3 from product returning id),
         sale as (insert into sales (store_id, total, payment_method) values ($1, 200, 'cash') returning id)
       insert into sale_items (sale_id, store_id, inventory_id, quantity, price, subtotal)
       select sale.id, $1, variant.id, $4::integer, 100, 100 * $4::integer from sale, variant`,
      [shop.id, name, cost, quantity],
    )
  // A cost of 80 on a price of 100 is a margin of exactly 20, which must not count as low.
  await sold('At it', 80)
  // One cent more gives 100 - 80.01 = 19.99, just below the limit, and over two pieces a profit of
  // 39.98.
  await sold('Below', 80.01)
  await sold('Loss', 120)
  // At this cost the margin would be far below the limit, so its absence from the result comes
  // from the quantity of 0.
  await sold('Unsold', 500, 0)
  const rows = await profit.getLowMarginProducts(shop.id)
  // The lowest margin comes first. "Loss" earns 100 - 120 = -20 a piece, hence -40 for two.
  expect(rows.map((row) => [row.product_name, row.profit_margin, row.total_profit])).toEqual([
    ['Loss', -20, -40],
    ['Below', 19.99, 39.98],
  ])
  expect(await profit.getLowMarginProducts(shop.id, 20, undefined, undefined, 'online')).toEqual([])
})
