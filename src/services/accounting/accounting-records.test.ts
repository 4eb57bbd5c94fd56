import { afterAll, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
const records = await import('./accounting-records.ts')
const { createExpenseJournalEntry } = await import('./event-postings.ts')
afterAll(() => backend.close())

const shop = await openShop(backend, 'Corner')
const second = await openShop(backend, 'Second')
await backend.database.query('update stores set owner_id = $1 where id = $2', [shop.ownerId, second.id])
for (const { id } of [shop, second])
  await backend.database.query(`select app.provision_store($1, 'retail')`, [id])
actAs(backend, shop.token)

test('an account is listed in the chart of its own store while it is active', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const firstCodes = async (storeId: string) =>
    (await records.getChartOfAccounts(storeId)).slice(0, 2).map(({ account_code }) => account_code)
  const safe = { account_code: '1000', account_name: 'Safe', account_type_id: 'CASH_BANK' }

  const { id, account_types } = await records.createAccount(safe, shop.id)
  expect(account_types).toMatchObject({ category: 'ASSET', store_id: shop.id })
  expect(await firstCodes(shop.id)).toEqual(['1000', '1001'])
  expect(await firstCodes(second.id)).toEqual(['1001', '1002'])
  const taken = await records.createAccount(safe, shop.id).catch((error) => error)
  expect([taken instanceof Error, taken.code]).toEqual([true, '23505'])

  await records.updateAccount(id, { is_active: false }, shop.id)
  expect(await firstCodes(shop.id)).toEqual(['1001', '1002'])
  expect(await records.createAccount({ ...safe, is_active: true }, shop.id)).toMatchObject({ id })
  expect(await firstCodes(shop.id)).toEqual(['1000', '1001'])
  await records.deleteAccount(id, shop.id)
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
  for (const amount of [1, 2, 3]) await payRent(amount, shop.id)
  await payRent(9, second.id)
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
