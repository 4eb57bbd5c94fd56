/*
 * Runs the financial statements against a real test backend. One shop is filled at load time with
 * opening balances and entries over three years, and the tests then read it at different dates, so
 * a changed amount in that setup shifts the figures of several tests. Tests that need other
 * entries open a store of their own and switch back to the first shop's token at the end. Expected
 * figures can be worked out by hand from the signed amounts given to post.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, expect, test, vi } from 'vitest'
import { ensureSchema } from '../../../backend/server/database/schema.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { addEmployee, openShop } from '../../../backend/testing/shops.ts'
import type { JournalReferenceType } from './posting-engine.ts'
import type { StatementLine } from './statement-rules.ts'

const backend = await openTestApp()
/**
 * Static imports would be hoisted and load the services before openTestApp has run, so they are
 * imported here at run time.
 */
const books = await import('./financial-statements.ts')
const { postJournalEntryAtomic } = await import('./posting-engine.ts')
const { getChartOfAccounts, updateAccount } = await import('./accounting-records.ts')
const { createExpenseCategory, updateExpenseCategory } = await import(
  '../expenses/expense-category-service.ts'
)
const { createExpense, deleteExpense, updateExpense } = await import('../expenses/expense-service.ts')
afterAll(() => backend.close())

const shop = await openShop(backend, 'Corner')
await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
actAs(backend, shop.token)
const accounts = await getChartOfAccounts(shop.id)
/**
 * An unknown code gives an empty id instead of an error at this point. Other stores have account
 * ids of their own, so post passes in their chart.
 */
const idOf = (code: string, chart = accounts) =>
  chart.find(({ account_code }) => account_code === code)?.id ?? ''

/** Debits are above 0 and credits below. */
async function post(
  entries: [day: string, kind: JournalReferenceType, amounts: Record<string, number>][],
  store = shop.id,
) {
  const chart = await getChartOfAccounts(store)
  // Entries are posted one after the other, since entries of the same day are told apart by their
  // creation time in the ledger's order.
  for (const [entry_date, reference_type, amounts] of entries) {
    await postJournalEntryAtomic(
      store,
      {
        entry_date,
        reference_type,
        entry_number: 'JE',
        description: 'Entry',
        reference_id: null,
        status: 'POSTED',
      },
      Object.entries(amounts).map(([code, amount], at) => ({
        account_id: idOf(code, chart),
        description: code,
        debit_amount: Math.max(0, amount),
        credit_amount: Math.max(0, -amount),
        line_number: at + 1,
      })),
    )
  }
}

// Debit balances of 100 and 400 face a credit balance of 500, so the books balance before the
// first entry.
for (const [code, opening_balance] of Object.entries({ 1002: 100, 1301: 400, 3001: 500 })) {
  await updateAccount(idOf(code), { opening_balance }, shop.id)
}
// The manual entry is backdated.
await post([
  ['2024-03-01', 'SALE', { 1001: 97.2, 4003: 10, 4001: -100, 2101: -7.2 }],
  ['2024-03-01', 'EXPENSE', { 6001: 35, 1001: -35 }],
  ['2024-03-01', 'EXPENSE_ADJUSTMENT', { 6001: -5, 1001: 5 }],
  ['2024-03-15', 'CORRECTION', { 4002: 50, 6002: -20, 1002: -30 }],
  ['2024-04-01', 'EXPENSE', { 6001: 5, 1001: -5 }],
  ['2025-02-01', 'SALE', { 1001: 40, 4001: -40 }],
  ['2023-12-31', 'MANUAL', { 1001: 200, 3001: -200 }],
  ['2025-12-31', 'CLOSING', { 4001: 140, 4002: -50, 4003: -10, 6001: -35, 6002: 20, 3002: -65 }],
])
// Of these accounts, 1301 has only an opening balance, 6001 has postings and 6003 has neither. The
// first two must still show up in the statements, the last must not.
for (const code of ['1301', '6001', '6003']) await updateAccount(idOf(code), { is_active: false }, shop.id)

/**
 * Leaves out lines with a zero balance, so that a test names only the accounts that have something
 * on them.
 */
const moved = (lines: StatementLine[]) =>
  Object.fromEntries(
    lines.filter((line) => line.current_balance).map((line) => [line.account_code, line.current_balance]),
  )

test('the income statement sums signed activity, of inactive accounts with postings too', async () => {
  // Revenue is 100 - 50 - 10 = 40. Expenses are 35 - 5 = 30 for 6001 less 20 for 6002, so 10. The
  // 7.2 on 2101 belongs to neither, and the 5 of April 1 lies outside the period.
  const march = await books.getIncomeStatement('2024-03-01', '2024-03-31', shop.id)
  expect(moved([...march.revenue, ...march.expenses])).toEqual({
    4001: 100,
    4002: -50,
    4003: -10,
    6001: 30,
    6002: -20,
  })
  expect(march).toMatchObject({ totalRevenue: 40, totalExpenses: 10, netIncome: 30 })
  expect(march.expenses.map((line) => line.account_code)).not.toContain('6003')
  // A period that ends before it starts gives zeros, not an error.
  expect(await books.getIncomeStatement('2024-03-31', '2024-03-01', shop.id)).toMatchObject({
    totalRevenue: 0,
    netIncome: 0,
  })
})

test("the balance sheet balances with opening balances and the year's income", async () => {
  // Account 1001 holds 200 + 97.2 - 35 + 5 = 267.2 and 1002 holds 100 - 30 = 70. With the 400 of
  // 1301 that makes 737.2, against 7.2 owed and equity of 500 + 200 plus the income of 30. An
  // entry dated on the day of the sheet counts.
  const sheet = await books.getBalanceSheet('2024-03-15', shop.id)
  expect(moved(sheet.assets)).toEqual({ 1001: 267.2, 1002: 70, 1301: 400 })
  expect(sheet).toMatchObject({ totalAssets: 737.2, totalLiabilities: 7.2, totalEquity: 730, netIncome: 30 })
})

// The income of 2024 is 30 less the 5 of April, so 25, and that of 2025 is 40. On January 1 the 25
// moves from the current year to a line for earlier years. The closing entry carries 25 + 40 = 65
// to 3002, after which neither figure is left.
test.each([
  ['2024-12-31', undefined, 25],
  ['2025-01-01', 25, 0],
  ['2025-06-30', 25, 40],
  // The closing entry settles both years.
  ['2025-12-31', undefined, 0],
  ['2026-01-01', undefined, 0],
])('on %s the sheet balances, with %s of earlier years left unclosed', async (date, unclosed, netIncome) => {
  const sheet = await books.getBalanceSheet(date, shop.id)
  // The line is absent, not zero, when nothing of earlier years is open, hence the undefined in
  // the table.
  const earlier = sheet.equity.find((line) => line.account_name === "Prior Years' Net Income")
  expect([earlier?.current_balance, sheet.netIncome]).toEqual([unclosed, netIncome])
  // The sums are fractions such as 267.2, so they are compared with a tolerance.
  expect(sheet.totalLiabilities + sheet.totalEquity).toBeCloseTo(sheet.totalAssets)
})

test("the cash flow runs between the balance sheet's cash at the period's bounds", async () => {
  // The period opens with 100 in 1002 and the backdated 200 in 1001. The adjustment of 5 reduces
  // the 35 paid for expenses, while the correction's 30 from 1002 counts as another movement. So
  // 300 + 97.2 - 30 - 30 = 337.2.
  expect(await books.getCashFlowStatement('2024-03-01', '2024-03-31', shop.id)).toMatchObject({
    operatingActivities: [
      { description: 'Cash from Sales', amount: 97.2 },
      { description: 'Cash for Expenses', amount: -30 },
      { description: 'Other Cash Movements', amount: -30 },
    ],
    beginningCashBalance: 300,
    netCashFlow: 37.2,
    endingCashBalance: 337.2,
  })
})

test('the cash flow tells equipment, loans and owners from the business, and adds up', async () => {
  // Uses a store of its own, so that its entries leave the figures of the first shop alone.
  const other = await openShop(backend, 'Harbour')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [other.id])
  actAs(backend, other.token)
  await post(
    [
      ['2024-05-10', 'SALE', { 1001: 500, 4001: -500 }],
      ['2024-05-10', 'MANUAL', { 1002: 10000, 3001: -10000 }],
      // The bank kept a fee of 100, and the savings account is cash as well.
      ['2024-05-10', 'MANUAL', { 1003: 4900, 6009: 100, 2201: -5000 }],
      ['2024-05-10', 'MANUAL', { 1002: 1000, 1003: -1000 }],
      // Of 3,000 for equipment, 2,000 are still owed.
      ['2024-05-10', 'MANUAL', { 1301: 3000, 1002: -1000, 2001: -2000 }],
      ['2024-05-10', 'MANUAL', { 1002: 300, 6010: 50, 1301: -350 }],
      ['2024-05-10', 'MANUAL', { 2201: 900, 6009: 60, 1002: -960 }],
      ['2024-05-10', 'EXPENSE', { 1302: 400, 1002: -400 }],
      ['2024-05-10', 'EXPENSE', { 6001: 70, 1001: -70 }],
      // A supplier's goods.
      ['2024-05-10', 'EXPENSE', { 3001: 250, 1002: -250 }],
      ['2024-05-10', 'MANUAL', { 3002: 150, 1001: -150 }],
      ['2024-05-10', 'INVENTORY_ADDITION', { 1201: 800, 3001: -800 }],
    ],
    other.id,
  )
  const flow = await books.getCashFlowStatement('2024-05-01', '2024-05-31', other.id)
  const figures = [...flow.operatingActivities, ...flow.investingActivities, ...flow.financingActivities]
  // An entry is split by its other side. The loan brings in 4900, not 5000, and the payment of 960
  // is 900 of loan and 60 of other movements. Equipment costs 1000 + 400, as the 2000 still owed
  // moved no cash. The 250 on 3001 counts with the expenses because its entry is an EXPENSE,
  // giving 70 + 250 = 320. Moving 1000 between two cash accounts and adding inventory change
  // nothing.
  expect(Object.fromEntries(figures.map(({ description, amount }) => [description, amount]))).toEqual({
    'Cash from Sales': 500,
    'Cash for Expenses': -320,
    'Other Cash Movements': -60,
    'Purchase of Equipment': -1400,
    'Sale of Equipment': 300,
    'Owner Contributions': 10000,
    'Owner Withdrawals': -150,
    'Loan Proceeds': 4900,
    'Loan Repayments': -900,
  })
  expect(flow).toMatchObject({ beginningCashBalance: 0, netCashFlow: 12870, endingCashBalance: 12870 })
  const { assets } = await books.getBalanceSheet('2024-05-31', other.id)
  // The codes 1001 to 1003 are the cash accounts used above; their balances must add up to the
  // ending cash of the cash flow.
  const cash = assets.filter(({ account_code }) => account_code.startsWith('100'))
  expect(cash.reduce((sum, line) => sum + line.current_balance, 0)).toBe(12870)
  actAs(backend, shop.token)
})

test('a corrected expense sells no equipment and takes up no loan, and what owners take is no expense', async () => {
  const other = await openShop(backend, 'Quay')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [other.id])
  actAs(backend, other.token)
  const category = async (name: string) =>
    (await createExpenseCategory(other.id, { id: randomUUID(), name, budget: 0 })).id
  // Creates a paid expense and returns its id, so that the calls below can edit or delete it after
  // its first posting.
  const pay = async (category_id: string, amount: number) => {
    const expense = { id: randomUUID(), date: '2024-06-10', category_id, amount, payment_method: 'Cash' }
    await createExpense(other.id, { ...expense, status: 'paid' })
    return expense.id
  }
  const [rent, shelves, loan] = [
    await category('Rent'),
    await category('Furniture & Fixtures'),
    await category('Long-term Debt'),
  ]
  // Only the corrected state may remain in June: 600 for shelves, as the 50 moves to July and the
  // 222 is deleted. The 400 moves from loan to rent and the 70 the other way.
  await updateExpense(other.id, { id: await pay(shelves, 900), amount: 600 })
  await updateExpense(other.id, { id: await pay(shelves, 50), date: '2024-07-01' })
  await deleteExpense(other.id, await pay(shelves, 222))
  await updateExpense(other.id, { id: await pay(loan, 400), category_id: rent })
  await updateExpense(other.id, { id: await pay(rent, 70), category_id: loan })
  await updateExpense(other.id, { id: await pay(await category('Drawings'), 25), amount: 30 })
  const goods = await category('Goods for Resale')
  await pay(goods, 5)
  // Renaming the category after the payment must leave the 5 where it was, so expenses come to 400
  // + 5 = 405.
  await updateExpenseCategory(other.id, { id: goods, name: 'Suppliers' })
  const flow = await books.getCashFlowStatement('2024-06-01', '2024-06-30', other.id)
  const figures = [...flow.operatingActivities, ...flow.investingActivities, ...flow.financingActivities]
  // Lines of zero are dropped first. What remains proves that no reversal shows up as a sale of
  // equipment or as a new loan.
  expect(
    figures.filter(({ amount }) => amount).map(({ description, amount }) => [description, amount]),
  ).toEqual([
    ['Cash for Expenses', -405],
    ['Purchase of Equipment', -600],
    ['Owner Withdrawals', -30],
    ['Loan Repayments', -70],
  ])
  actAs(backend, shop.token)
})

test('every page of the ledger has the running balances of the whole journal', async () => {
  const all = await backend.database.query<{ account_code: string; running_balance: number }>(
    `select account_code, running_balance from general_ledger where store_id = $1
     order by entry_date desc, created_at desc, account_code desc`,
    [shop.id],
  )
  // The loop goes on to an offset equal to the row count, where the page is empty but the count
  // must still be the full one.
  for (let offset = 0; offset <= all.length; offset++) {
    const { data, count } = await books.getGeneralLedger(shop.id, {}, 3, offset)
    expect(count).toBe(all.length)
    expect(data).toMatchObject(all.slice(offset, offset + 3))
  }
  const cash = await books.getGeneralLedger(shop.id, {
    accountId: idOf('1001'),
    startDate: '2024-03-01',
    endDate: '2024-03-31',
  })
  // Newest first: 200 + 97.2 = 297.2, then less 35, then plus 5. The 200 from before the start
  // date is part of the running balance though its row is filtered out.
  expect([cash.count, cash.data.map((row) => row.running_balance)]).toEqual([3, [267.2, 262.2, 297.2]])
})

test('a database from before the daily sums has them after its upgrade', async () => {
  const balancesBefore = await books.getTrialBalance(shop.id)
  // The 267.2 of March, less 5 in April 2024 and plus 40 in February 2025.
  expect(balancesBefore[0]).toMatchObject({ account_code: '1001', debit_balance: 302.2, credit_balance: 0 })
  // Dropping the table and changing the stored hash makes the database look like one set up
  // earlier. The balances read afterwards must equal those read before.
  await backend.database.script(
    `drop table ledger_days; update app.installation set schema_hash = 'older', complete = true`,
  )
  expect(await ensureSchema(backend.database)).toEqual({ fresh: false, keptSchema: null })
  expect(await books.getTrialBalance(shop.id)).toEqual(balancesBefore)
})

test("neither a cashier nor another store's owner reads the books", async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The cashier belongs to the shop but lacks the right; the rival owner has that right only in
  // another store.
  for (const token of [
    await addEmployee(backend, shop, 'cashier'),
    (await openShop(backend, 'Rival')).token,
  ]) {
    actAs(backend, token)
    // 42501 is PostgreSQL's code for insufficient privilege.
    await expect(books.getBalanceSheet('2024-03-15', shop.id)).rejects.toMatchObject({ code: '42501' })
    await expect(books.getGeneralLedger(shop.id)).rejects.toMatchObject({ code: '42501' })
    // The trial balance may either be refused or come back without amounts; both pass, as long as
    // no figure gets through.
    const trial = await books.getTrialBalance(shop.id).catch(() => [])
    expect(trial.filter((row) => row.debit_balance || row.credit_balance)).toEqual([])
  }
  actAs(backend, shop.token)
})
