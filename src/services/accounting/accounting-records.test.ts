/*
 * Runs the chart of accounts and the journal against a test backend with two stores. The tests
 * share that database and run in order, so entries made by one are still there for the next. Each
 * store serves as the other's counterexample: what belongs to one must not turn up in the other's
 * lists or counts.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { addProduct } from '../../../backend/testing/past-sales.ts'
import { openShop } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
/**
 * The modules under test are imported only after the test app is open.
 */
const records = await import('./accounting-records.ts')
const { runPostingTick } = await import('./posting-queue.ts')
const { createExpenseJournalEntry } = await import('./event-postings.ts')
afterAll(() => backend.close())

const shop = await openShop(backend, 'Corner')
const second = await openShop(backend, 'Second')
// Both stores now have the same owner, so the tests can act on either with the first shop's token,
// and the store id has to keep their records apart.
await backend.database.query('update stores set owner_id = $1 where id = $2', [shop.ownerId, second.id])
for (const { id } of [shop, second])
  await backend.database.query(`select app.provision_store($1, 'retail')`, [id])
actAs(backend, shop.token)

test('an account is listed in the chart of its own store while it is active', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Two codes are enough, because 1000 sorts ahead of 1001, the first code of a provisioned chart.
  const firstCodes = async (storeId: string) =>
    (await records.getChartOfAccounts(storeId)).slice(0, 2).map(({ account_code }) => account_code)
  const safe = { account_code: '1000', account_name: 'Safe', account_type_id: 'CASH_BANK' }

  const { id, account_types } = await records.createAccount(safe, shop.id)
  expect(account_types).toMatchObject({ category: 'ASSET', store_id: shop.id })
  expect(await firstCodes(shop.id)).toEqual(['1000', '1001'])
  expect(await firstCodes(second.id)).toEqual(['1001', '1002'])
  // The code belongs to an active account, and createAccount revives only inactive ones, so the
  // unique violation comes through. Catching it as a value lets both its class and its code be
  // checked.
  const taken = await records.createAccount(safe, shop.id).catch((error) => error)
  expect([taken instanceof Error, taken.code]).toEqual([true, '23505'])

  await records.updateAccount(id, { is_active: false, opening_balance: 100 }, shop.id)
  expect(await firstCodes(shop.id)).toEqual(['1001', '1002'])
  // Adding the code again revives the same row. An opening balance of 0 counts as not entered, so
  // the 100 set before remains.
  const again = { ...safe, is_active: true, opening_balance: 0 }
  expect(await records.createAccount(again, shop.id)).toMatchObject({ id, opening_balance: 100 })
  expect(await firstCodes(shop.id)).toEqual(['1000', '1001'])
  await records.deleteAccount(id, shop.id)
  // After the deletion no row matches the update, and a single-row request reports that with this
  // code.
  await expect(records.updateAccount(id, { is_active: true }, shop.id)).rejects.toMatchObject({
    code: 'PGRST116',
  })
})

test('the journal is read a page at a time, the newest first, and is empty past its end', async () => {
  const payRent = async (amount: number, storeId: string) => {
    const [expense] = await backend.database.query<{ id: string }>(
      `insert into expenses (store_id, category_id, amount, date, status, payment_method)
       values ($1, (select id from expense_categories where store_id = $1 and name like 'Rent%'), $2, current_date, 'paid', 'cash')
       returning id`,
      [storeId, amount],
    )
    await createExpenseJournalEntry(expense?.id ?? '', storeId)
  }
  // The amounts identify the entries. They are posted one after another and share a date, so their
  // time of creation decides the order.
  for (const amount of [1, 2, 3]) await payRent(amount, shop.id)
  // An entry in the other store must leave the count at 3.
  await payRent(9, second.id)
  // Pages hold two entries: offset 2 finds the one that is left, and offset 10 finds none but
  // still reports the full count.
  const page = async (offset: number) => {
    const { data, count } = await records.getJournalEntries(2, offset, shop.id)
    return [data.map(({ total_debit }) => total_debit), count]
  }
  expect([await page(0), await page(2), await page(10)]).toEqual([
    [[3, 2], 3],
    [[1], 3],
    [[], 3],
  ])
  const [newest] = (await records.getJournalEntries(1, 0, shop.id)).data
  expect(newest?.journal_entry_lines.map((line) => line.chart_of_accounts?.account_code)).toEqual([
    '6001',
    '1001',
  ])
})

test("a sale's number finds all its entries in the whole journal, with its seller as their author", async () => {
  const client = backend.client(second.token)
  actAs(backend, second.token)
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const store = { p_store_id: second.id }
  await backend.database.query(`update stores set settings = '{"returns_enabled": true}' where id = $1`, [
    second.id,
  ])
  // The cost matters: an item that costs nothing would get no cost of goods entry, and the test
  // expects one.
  const [kettle] = await addProduct(backend, second.id, {
    name: 'Kettle',
    variants: [{ name: 'Default', price: 50, cost: 20 }],
  })
  const sell = async () => {
    const items = [{ variant_id: kettle?.id ?? '', quantity: 1, price: 50 }]
    const p_payload = { items, total: 50, payment_method: 'cash' }
    return (await client.rpc('create_pos_sale', { ...store, p_payload }).throwOnError()).data.sale_id
  }
  const sale = await sell()
  // A second sale that the search for the first one's number must leave out.
  await sell()
  // The sales' entries come from the posting queue, so it has to run before the journal is read.
  await runPostingTick()
  const { data: lines } = await client.from('sale_items').select('id').eq('sale_id', sale).throwOnError()
  const { data: p_return_id } = await client
    .rpc('create_return', {
      ...store,
      p_channel: 'pos',
      p_sale_id: sale,
      p_return_type: 'full_refund',
      p_reason_code: 'wrong_size',
      p_items: [{ source_item_id: lines[0]?.id ?? '', quantity: 1, condition: 'sellable' }],
    })
    .throwOnError()
  await client.rpc('approve_return', { ...store, p_return_id }).throwOnError()
  await client.rpc('process_return', { ...store, p_return_id, p_process_type: 'refund' }).throwOnError()

  const count = async (filter: Parameters<typeof records.getJournalEntries>[3]) =>
    (await records.getJournalEntries(1, 0, second.id, filter)).count
  const number = `#${sale.slice(0, 8)}`
  const { data } = await records.getJournalEntries(50, 0, second.id, { search: number })
  // The return's number isn't known beforehand. It is taken from one entry, and the cost entry of
  // the return must carry the same.
  const returned = data.find(({ reference_type }) => reference_type === 'RETURN')?.document
  expect(data.map((entry) => [entry.reference_type, entry.document]).sort()).toEqual([
    ['RETURN', returned],
    ['RETURN_COGS', returned],
    ['SALE', number],
    ['SALE_COGS', number],
  ])
  // As the sales history shortens it.
  expect(await count({ search: `#${sale.slice(-12)}` })).toBe(2)
  // All four entries name one author, and the sign in it shows that it is an email address rather
  // than an id.
  expect(new Set(data.map(({ created_by }) => created_by)).size).toBe(1)
  expect(data[0]?.created_by).toContain('@')

  const days = (await records.getJournalEntries(50, 0, second.id)).data.map(({ entry_date }) => entry_date)
  const [day = ''] = days
  const ofDay = { startDate: day, endDate: day }
  // Start and end are the same day, so both bounds must be inclusive. The expected number is
  // counted from the unfiltered list, which also holds the rent entry of the test before.
  expect(await count({ ...ofDay, status: 'POSTED' })).toBe(days.filter((one) => one === day).length)
  expect(await count({ ...ofDay, status: 'REVERSED' })).toBe(0)
  expect(await count({ endDate: '2020-01-01' })).toBe(0)
})
