/*
 * Runs the expense services against a real test backend and checks what they return and what they
 * leave in the books. A fresh shop is opened before each test, so the tests can compare its whole
 * ledger exactly. Most expense tests follow one path: a helper sends an expense through the
 * service, the backend posts entries for it once it is paid, and `ledger` or `days` reads the
 * balances back with SQL. Recurring tests add a step, since a template yields expenses when it is
 * processed or approved. The last tests sign in as someone else and expect refusals.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import type { ExpenseInput } from './expense-service.ts'
import { calculateNextDueDate, projectDueDates, shiftDate } from './recurrence.ts'
import type { RecurringTemplateInput } from './recurring-expense-service.ts'

/**
 * The test app is opened before the service modules load, which is why they are imported
 * dynamically below. The static service imports above are types, which vanish at run time, and the
 * date functions of `recurrence.ts`, which need no backend.
 */
const backend = await openTestApp()
const expenses = await import('./expense-service.ts')
const categories = await import('./expense-category-service.ts')
const templates = await import('./category-templates.ts')
const recurring = await import('./recurring-expense-service.ts')
const { getStoreDay } = await import('@/services/reports/report-periods')
const { openStoreDay } = await import('@/services/reports/open-store-day')

/** In the zone that stores start with. */
const daysAgo = (days: number) => getStoreDay('America/New_York', { daysAgo: days })

/**
 * Reassigned before each test. The helpers read it when they are called, so they work on the shop
 * of the running test.
 */
let shop: Shop
afterAll(() => backend.close())
// One database serves the whole file, so the random part of the name keeps the shops apart. The
// shop is provisioned before a test uses its accounts and categories, and `actAs` makes its
// owner's token the current one until a test calls it again.
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  shop = await openShop(backend, `Shop${randomUUID().slice(0, 8)}`)
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  actAs(backend, shop.token)
})

/**
 * A range wide enough for the fixed dates from 2016 on as well as for those counted from today.
 */
const ALL = { from: '2000-01-01', to: '2100-01-01', deleted: false }
/**
 * Both ends of the range count, so a page holds 15 rows. Without a sort the newest date comes
 * first, which is why several tests reverse the rows before they compare dates.
 */
const list = (filters = {}, from = 0) =>
  expenses.searchExpenses(shop.id, {
    filters: { ...ALL, search: '', ...filters },
    sort: null,
    from,
    to: from + 14,
  })
const addCategory = async (name: string) =>
  (await categories.createExpenseCategory(shop.id, { id: newId(), name, budget: 0 })).id
/**
 * The given fields are spread last and win over the defaults, including the id, so a test can send
 * the same expense twice. Without a status the expense is pending and posts nothing.
 */
const add = (fields: Partial<ExpenseInput> & { id?: string } = {}) =>
  expenses.createExpense(shop.id, {
    id: randomUUID(),
    date: daysAgo(0),
    amount: 120,
    payment_method: 'Cash',
    ...fields,
  })

/** Debits less credits of every account with postings. */
async function ledger(): Promise<Record<string, number>> {
  // An account whose postings cancel out stays in the result with 0, while one that was never
  // posted to is absent. So `{}` proves that nothing was booked, and `{ 6011: 0, 1001: 0 }` that
  // something was booked and reversed.
  const rows = await backend.database.query<{ code: string; balance: number }>(
    `select a.account_code as code, sum(l.debit_amount - l.credit_amount)::float as balance
     from journal_entry_lines l join chart_of_accounts a on a.id = l.account_id where a.store_id = $1 group by 1`,
    [shop.id],
  )
  return Object.fromEntries(rows.map(({ code, balance }) => [code, balance]))
}
/** What was spent on each day, by the entries. */
async function days(): Promise<Record<string, number>> {
  // Reads the balances per day instead of the entry lines, and counts just the accounts whose code
  // starts with 6. A day whose spending was taken back stays with 0.
  const rows = await backend.database.query<{ day: string; spent: number }>(
    `select entry_date::text as day, sum(debit - credit)::float as spent
     from ledger_days d join chart_of_accounts a on a.id = d.account_id
     where d.store_id = $1 and a.account_code like '6%' group by 1 order by 1`,
    [shop.id],
  )
  return Object.fromEntries(rows.map(({ day, spent }) => [day, spent]))
}
/**
 * Goes straight to the table. A closed account takes no new expense, but corrections of what
 * already stands on it still go through.
 */
const setActive = (code: string, active: boolean) =>
  backend.database.query(
    'update chart_of_accounts set is_active = $3 where store_id = $1 and account_code = $2',
    [shop.id, code, active],
  )

describe('an expense', () => {
  test('for travel is paid, edited, deleted and restored on one account', async () => {
    const { id } = await add({ category_id: await addCategory('Travel'), amount: 100 })
    // The expense is still pending, so the correction from 100 to 120 must leave the ledger
    // without any posting.
    await expenses.updateExpense(shop.id, { id, amount: 120 })
    expect(await ledger()).toEqual({})
    // A page that was open since before the correction asks about the old amount.
    const pay = (agreedAmount: number) =>
      expenses.updateExpenseStatus(shop.id, { id, status: 'paid', agreedAmount })
    // The amount that the payer agreed to is compared with the stored one. Here 100 meets 120, and
    // the payment is refused before anything is posted.
    await expect(pay(100)).rejects.toThrow('changed the amount')
    expect(await ledger()).toEqual({})

    // Two people pay the same bill, and the second hears of it.
    const payments = await Promise.allSettled([pay(120), pay(120)])
    // Either call may win the race, so the outcomes are sorted before they are compared. The
    // ledger check below shows 120 and not 240.
    expect(payments.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
    // Without an agreed amount there is nothing to compare, yet a second payment is still refused,
    // with an error class of its own that callers can tell apart.
    await expect(expenses.updateExpenseStatus(shop.id, { id, status: 'paid' })).rejects.toThrow(
      expenses.AlreadyPaidError,
    )
    expect(await ledger()).toEqual({ 6011: 120, 1001: -120 })
    // On a paid expense the correction reaches both sides: the balances go from 120 to 99.9
    // instead of gaining a second expense.
    await expenses.updateExpense(shop.id, { id, amount: 99.9 })
    expect(await ledger()).toEqual({ 6011: 99.9, 1001: -99.9 })

    // Deleting reverses the postings but keeps the row, which the list still finds under `deleted:
    // true`. A repeated delete must fail, or it would reverse the amount twice.
    await expenses.deleteExpense(shop.id, id)
    await expect(expenses.deleteExpense(shop.id, id)).rejects.toThrow('could not be deleted')
    await expect(expenses.updateExpense(shop.id, { id, amount: 5 })).rejects.toThrow('could not be changed')
    expect(await ledger()).toEqual({ 6011: 0, 1001: 0 })
    expect((await list({ deleted: true })).rows).toMatchObject([{ id, category_name: 'Travel' }])

    // Restoring books the last amount, 99.9, and not the 120 that was first paid. A second restore
    // is refused, as it would book the amount again.
    await expenses.restoreExpense(shop.id, id)
    await expect(expenses.restoreExpense(shop.id, id)).rejects.toThrow('could not be restored')
    expect(await ledger()).toEqual({ 6011: 99.9, 1001: -99.9 })
  })

  test('takes its entries along when its method, category or date is corrected', async () => {
    const { id } = await add({ status: 'paid', date: daysAgo(40) })
    // Sends one correction and returns the balances after it. The steps below build on each other,
    // so accounts that the expense has left remain in the expected result with 0.
    const change = async (changes: Partial<ExpenseInput>) => {
      await expenses.updateExpense(shop.id, { id, ...changes })
      return ledger()
    }
    // A new payment method moves the credit from 1001 to 1002 and leaves the expense account as it
    // was. Without a category the cost stands on 6010.
    expect(await change({ payment_method: 'M-Pesa' })).toEqual({ 6010: 120, 1001: 0, 1002: -120 })
    const travel = await addCategory('Travel')
    expect(await change({ category_id: travel, amount: 150 })).toEqual({
      6010: 0,
      6011: 150,
      1001: 0,
      1002: -150,
    })
    // What stands on an account that was closed since is corrected there.
    await setActive('6011', false)
    expect(await change({ amount: 100 })).toEqual({ 6010: 0, 6011: 100, 1001: 0, 1002: -100 })

    // All the corrections above were made today, yet they count on the expense's own date, 40 days
    // ago. Changing that date then moves the whole 100 and leaves 0 behind.
    expect(await days()).toEqual({ [daysAgo(40)]: 100 })
    await change({ date: daysAgo(70) })
    expect(await days()).toEqual({ [daysAgo(40)]: 0, [daysAgo(70)]: 100 })
    await expenses.deleteExpense(shop.id, id)
    expect(await days()).toEqual({ [daysAgo(40)]: 0, [daysAgo(70)]: 0 })
  })

  // Both expenses carry the same date and differ in when they became paid. The 120 was entered as
  // paid and counts 40 days ago; the 30 was pending until now and counts today.
  test('counts on its own date if entered as paid, else on the day of payment', async () => {
    await add({ status: 'paid', date: daysAgo(40) })
    const { id } = await add({ date: daysAgo(40), amount: 30 })
    await expenses.updateExpenseStatus(shop.id, { id, status: 'paid' })
    expect(await days()).toEqual({ [daysAgo(40)]: 120, [daysAgo(0)]: 30 })
  })

  test('is corrected or entered today once a closing entry has settled its day, until that is taken back', async () => {
    // Posts a closing entry dated 20 days ago. The comparison with the account code gives 1 or 0,
    // so one account is debited 5 and the other credited 5. Calling it with the codes swapped
    // posts the opposite entry, which takes the closing back.
    const close = (debited: string, credited: string) =>
      backend.database.query(
        `select app.post_entry($1, jsonb_build_object('entry_number', 'C', 'reference_type', 'CLOSING', 'entry_date', $2::text),
           jsonb_agg(jsonb_build_object('account_id', id, 'debit_amount', 5 * (account_code = $3)::int,
             'credit_amount', 5 * (account_code = $4)::int)))
         from chart_of_accounts where store_id = $1 and account_code in ($3, $4)`,
        [shop.id, daysAgo(20), debited, credited],
      )
    const { id } = await add({ status: 'paid', date: daysAgo(40) })
    await close('3002', '4001')
    // The 120 stands on a day that is now settled, so the difference of -20 is booked today. The
    // new 50, dated 30 days ago, lands today too, which gives 120 on the old day and -20 + 50 = 30
    // today.
    await expenses.updateExpense(shop.id, { id, amount: 100 })
    await add({ status: 'paid', date: daysAgo(30), amount: 50 })
    expect(await days()).toEqual({ [daysAgo(40)]: 120, [daysAgo(0)]: 30 })
    // The 7 is first booked today because its date is settled. Correcting the date to one after
    // the closing moves it there, so today's sum is back at 30.
    const misdated = await add({ status: 'paid', date: daysAgo(30), amount: 7 })
    await expenses.updateExpense(shop.id, { id: misdated.id, date: daysAgo(10) })
    // This one counts on its day of payment, today, so a new date does not move it. That brings
    // today's sum to 30 + 1 = 31.
    const paidLater = await add({ date: daysAgo(30), amount: 1 })
    await expenses.updateExpenseStatus(shop.id, { id: paidLater.id, status: 'paid' })
    await expenses.updateExpense(shop.id, { id: paidLater.id, date: daysAgo(10) })
    expect(await days()).toEqual({ [daysAgo(40)]: 120, [daysAgo(10)]: 7, [daysAgo(0)]: 31 })
    // With the closing taken back, a date 30 days ago takes entries again and the 70 stands on it.
    // What was booked today in the meantime stays there.
    await close('4001', '3002')
    await add({ status: 'paid', date: daysAgo(30), amount: 70 })
    expect(await days()).toMatchObject({ [daysAgo(40)]: 120, [daysAgo(30)]: 70, [daysAgo(0)]: 31 })
  })

  // The category name decides the account, and whole names matter more than single words: "Stock
  // purchases" goes to 3001, but "Stock photos" to 6010, where names without a match end up. "Loan
  // Repayment" and "Loan interest" part in the same way.
  test.each([
    ['Apprentices', '6010'],
    ['Coffee', '6010'],
    ['Goods for Resale', '3001'],
    ['Stock purchases', '3001'],
    ['Stock photos', '6010'],
    ['Owner’s drawings', '3001'],
    ['Accounts Payable', '2001'],
    ['Loan Repayment', '2201'],
    ['Loan interest', '6010'],
    ['Repairs of the van', '6012'],
    ['sales tax payable', '2101'],
    ['VAT Payable', '2101'],
    ['Van', '6020'],
  ])('of the category %s is booked on %s', async (category, code) => {
    // Gives "Van" an account that matches it by name. "Repairs of the van" must still reach 6012,
    // although it contains the same word.
    await backend.database.query(
      `insert into chart_of_accounts (store_id, account_code, account_name, account_type_id)
       values ($1, '6020', 'Van Expense', 'OPERATING_EXPENSES')`,
      [shop.id],
    )
    // Once 2101 has this name, both "sales tax payable" and "VAT Payable" must still lead to it.
    await backend.database.query(
      `update chart_of_accounts set account_name = 'VAT Payable' where store_id = $1 and account_code = '2101'`,
      [shop.id],
    )
    await add({ status: 'paid', category_id: await addCategory(category) })
    expect(await ledger()).toEqual({ [code]: 120, 1001: -120 })
  })

  test('sent twice is stored once, and none is stored that the ledger refuses', async () => {
    // The id serves as idempotency key: the second call succeeds without a second row or posting,
    // so a client may repeat a request whose answer it lost.
    const { id } = await add({ status: 'paid' })
    await add({ id, status: 'paid' })
    await setActive('1001', false)
    // The expense and its entries are stored together or not at all. With the cash account closed
    // the posting fails, and the count below shows that no expense is left without entries.
    await expect(add({ status: 'paid' })).rejects.toThrow('chart of accounts is missing 1001')
    expect(await expenses.getExpenses(shop.id)).toHaveLength(1)
    expect(await ledger()).toEqual({ 6010: 120, 1001: -120 })
  })

  test.each([
    { status: 'pending' as const },
    { amount: 0 },
    { approved_by: 'The boss' },
    { id: randomUUID() },
  ])('once paid refuses the change %o', async (change) => {
    const { id } = await add({ status: 'paid' })
    // Writes to the table directly, past the service, so the refusal has to come from the backend
    // itself. The client returns errors instead of throwing them, hence the check on `error`.
    const { error } = await backend.client(shop.token).from('expenses').update(change).eq('id', id)
    expect(error).not.toBeNull()
  })

  test('is searched, paged and summed by the backend', async () => {
    const category_id = await addCategory('Café')
    // Sixteen pending cash expenses without a category stand against one paid by check, so each
    // search and sum below can tell the two groups apart.
    await Promise.all(Array.from({ length: 16 }, () => add({ amount: 0.1, date: '2025-03-01' })))
    const { id } = await add({
      category_id,
      date: '2025-03-02',
      payment_method: 'Check',
      description: '50% off',
      status: 'paid',
    })
    // The page starts at the sixteenth row of 17, so two rows are left, while `total` still counts
    // all the matches.
    expect(await list({}, 15)).toMatchObject({ total: 17, rows: { length: 2 } })
    // In turn these match the payment method and the category without regard to case, a percent
    // sign taken literally ("50% off"), nothing but blanks, which does not filter, and the first
    // eight characters of an id after "#".
    const searches = ['CASH', 'CAFÉ', '%', '  ', `#${id.slice(0, 8)}`]
    const results = await Promise.all(searches.map((search) => list({ search })))
    expect(results.map(({ total }) => total)).toEqual([16, 1, 1, 17, 1])
    expect(
      await expenses.getExpensesByDateRange(shop.id, { from: '2025-03-02', to: '2025-03-02' }),
    ).toHaveLength(1)
    // `total` and the lists are amounts, 16 × 0.1 + 120 = 121.6, whereas `pending` is the number
    // of pending expenses, 16, and not their sum of 1.6.
    expect(await expenses.sumExpenses(shop.id, ALL)).toEqual({
      total: 121.6,
      pending: 16,
      trend: [
        { date: '2025-03-01', amount: 1.6 },
        { date: '2025-03-02', amount: 120 },
      ],
      distribution: [
        { category: 'Café', amount: 120 },
        { category: 'Uncategorized', amount: 1.6 },
      ],
    })
  })
})

describe('a category', () => {
  test('counts paid and approved expenses of this month against its budget, and all in its running total', async () => {
    const [category_id, other] = [await addCategory('Fuel'), await addCategory('Tolls')]
    // The client asks for the month of the store that is open; here, none is.
    const today = openStoreDay()
    // The first day of next month. One day before it is the last day of this month, so the two
    // expenses below stand on either side of the boundary.
    const nextMonth = shiftDate(`${today.slice(0, 7)}-01`, { months: 1 })
    // The amounts are powers of two, so a sum reveals which expenses it holds: 3 is 1 + 2, this
    // month's paid and approved ones, and 7 is 1 + 2 + 4, which includes next month's.
    await add({ category_id, amount: 1, status: 'paid', date: shiftDate(nextMonth, { days: -1 }) })
    await add({ category_id, amount: 2, status: 'approved', date: today })
    await add({ category_id, amount: 4, status: 'paid', date: nextMonth })
    const pending = await add({ category_id, amount: 8 })
    const spent = async (read: typeof categories.getExpenseCategories) =>
      (await read(shop.id)).filter(({ id }) => id === category_id || id === other).map((row) => row.spent)
    expect(await spent(categories.getExpenseCategoriesWithSpending)).toEqual([3, 0])
    // The pending 8 is missing from the spending of the month but counts in the running total,
    // where it moves to the other category along with the expense.
    await expenses.updateExpense(shop.id, { id: pending.id, category_id: other })
    expect(await spent(categories.getExpenseCategories)).toEqual([7, 8])
  })

  test('is copied from a template unless the store has had its name', async () => {
    const before = await categories.getExpenseCategories(shop.id)
    const idOf = (wanted: string) => before.find(({ name }) => name === wanted)?.id ?? ''
    // The two categories lose their template names in different ways: one lives on under a new
    // name, the other is deleted under a name that differs just in case. Of the two templates one
    // is then copied and one skipped, and a skip is not an error.
    await categories.updateExpenseCategory(shop.id, { id: idOf('Utilities'), name: 'Power' })
    await categories.updateExpenseCategory(shop.id, { id: idOf('Insurance'), name: 'INSURANCE' })
    await categories.deleteExpenseCategory(shop.id, idOf('Insurance'))
    const chosen = (await templates.getExpenseCategoryTemplates(shop.id, 'retail'))
      .filter(({ category_name }) => ['Utilities', 'Insurance'].includes(category_name))
      .map(({ id }) => id)
    expect(await templates.createExpenseCategoriesFromTemplates(shop.id, chosen)).toEqual({
      created: 1,
      skipped: 1,
      errors: [],
    })
  })
})

describe('a recurring expense', () => {
  // A schedule is first due one period after its start, not on it. With these defaults, weekly
  // from seven days ago, that is today, so a single run has exactly one date to handle.
  const schedule = (fields: Partial<RecurringTemplateInput & { id: string }> = {}) =>
    recurring.createRecurringExpenseTemplate(shop.id, {
      id: crypto.randomUUID(),
      name: 'Rent',
      amount: 500,
      frequency: 'weekly',
      start_date: daysAgo(7),
      ...fields,
    })
  const run = () => recurring.processRecurringExpenses(shop.id)

  test('is one template, though it is saved again after a lost response', async () => {
    const { id } = await schedule({ is_active: false })
    // The insert meets the existing id and turns into an update, so the later amount of 600 wins.
    expect(await schedule({ id, is_active: false, amount: 600 })).toMatchObject({ id, amount: 600 })
  })

  test.each([
    ['2025-01-31', 'monthly', '2025-02-28'],
    ['2024-01-31', 'monthly', '2024-02-29'],
    ['2025-11-30', 'quarterly', '2026-02-28'],
    ['2024-02-29', 'yearly', '2025-02-28'],
    ['2025-12-31', 'daily', '2026-01-01'],
    ['2025-12-28', 'weekly', '2026-01-04'],
  ] as const)('started on %s, %s, is first due on %s', async (start_date, frequency, due) => {
    // The first expectation checks the date set by the backend, the second the client's own
    // calculation. The two must agree, or the calendar would announce other dates than those that
    // are booked.
    expect((await schedule({ start_date, frequency })).next_due_date).toBe(due)
    expect(calculateNextDueDate(start_date, frequency)).toBe(due)
  })

  // A day cut short by February comes back afterwards. From January 30 the February date is the
  // 28th, a month end, so the larger of 28 and the start day 30 gives March 30. A start on the
  // 28th stays on the 28th, though it is a month end too.
  test.each([
    ['2021-01-31', 'monthly', ['2021-02-28', '2021-03-31', '2021-04-30', '2021-05-31']],
    ['2021-01-30', 'monthly', ['2021-02-28', '2021-03-30', '2021-04-30', '2021-05-30']],
    ['2021-01-28', 'monthly', ['2021-02-28', '2021-03-28', '2021-04-28', '2021-05-28']],
    ['2016-02-29', 'yearly', ['2017-02-28', '2018-02-28', '2019-02-28', '2020-02-29']],
  ] as const)('started on %s, %s, skips no month and keeps its day', async (start_date, frequency, dates) => {
    const template = await schedule({ start_date, frequency })
    // 1500 days reach past the fourth yearly date, which is 1461 days after the start. The
    // projection may hold up to ten dates, so it is cut to the four that are compared.
    expect(projectDueDates(template, start_date, 1500).slice(0, 4)).toEqual(dates)
    // A run records one date per template, however many are overdue, so it takes one run for each
    // expected date.
    for (const _ of dates) await run()
    expect((await list()).rows.map(({ date }) => date).reverse()).toEqual(dates)
  })

  test('is projected from tomorrow, to its end and ten dates at most', () => {
    const daily = {
      start_date: '2024-12-31',
      next_due_date: '2025-01-01',
      end_date: null,
      frequency: 'daily',
    }
    // The dates from January 1 to 5 are passed over without counting towards the ten, so the
    // result runs from the 6th to the 15th. An end date is itself still included, as the 7th shows
    // below.
    expect(projectDueDates(daily, '2025-01-05', 30)).toHaveLength(10)
    expect(projectDueDates({ ...daily, end_date: '2025-01-07' }, '2025-01-05', 30)).toEqual([
      '2025-01-06',
      '2025-01-07',
    ])
  })

  test('processed from two windows at once becomes one expense', async () => {
    await schedule({ category_id: await addCategory('Shop rent'), notes: 'Lease' })
    // Both runs find the same due template, but one of them creates the expense and the other
    // reports 0. Which one is open, so the counts are sorted.
    const runs = await Promise.all([run(), run()])
    expect(runs.map(({ created }) => created).sort()).toEqual([0, 1])
    expect((await list()).rows).toMatchObject([
      {
        date: daysAgo(0),
        status: 'paid',
        description: 'Rent - Auto-generated recurring expense',
        notes: 'Recurring: Lease',
      },
    ])
    expect(await ledger()).toEqual({ 6001: 500, 1001: -500 })
  })

  // Each row gives the changed fields, the templates processed and the expenses created; 1 and 0
  // means that the amount waits for approval. The default amount of 500 still passes a threshold
  // of 500 but not one of 499.99, which holds it back even without `approval_required`. Without a
  // threshold, required approval applies to the full amount.
  test.each([
    [{ approval_required: true }, 1, 0],
    [{ approval_required: true, auto_approve_threshold: null }, 1, 0],
    [{ approval_required: true, auto_approve_threshold: 500 }, 1, 1],
    [{ auto_approve_threshold: 499.99 }, 1, 0],
    [{ end_date: daysAgo(0) }, 1, 1],
    [{ end_date: daysAgo(1) }, 0, 0],
    // It fell due before its end, though nobody came to process it by then.
    [{ start_date: daysAgo(8), end_date: daysAgo(1) }, 1, 1],
    [{ is_active: false }, 0, 0],
  ])('with %o: %i processed, %i created', async (fields, processed, created) => {
    await schedule(fields)
    expect(await run()).toEqual({ processed, created, errors: [] })
  })

  test('catches up a period a run, and repeats no date when its schedule starts over', async () => {
    const { id } = await schedule({ start_date: daysAgo(14) })
    // Due dates are seven days ago and today, so two runs create one expense each and the third
    // finds nothing.
    expect([await run(), await run(), await run()].map(({ created }) => created)).toEqual([1, 1, 0])
    const edit = async (changes: Partial<RecurringTemplateInput>) =>
      (await recurring.updateRecurringExpenseTemplate(shop.id, { id, ...changes })).next_due_date
    // Sending the unchanged frequency does not restart the schedule. The new start date does, and
    // would make today due again, but today is already recorded, so the next date stays a week
    // ahead.
    expect(await edit({ amount: 600, frequency: 'weekly' })).toBe(daysAgo(-7))
    expect(await edit({ start_date: daysAgo(7) })).toBe(daysAgo(-7))
    expect(await run()).toMatchObject({ processed: 0 })
    expect((await list()).rows.map(({ date }) => date)).toEqual([daysAgo(0), daysAgo(7)])
  })

  // Each row gives the edit, the next due date after it and the dates still to be recorded. Months
  // that have an expense are skipped even if the day differs: from January 29 the dates in
  // February, March and April drop out, which leaves May 29. A start in November opens December
  // and January, which were still free. Weekly steps from January 31 reach May 2, which is passed
  // over so soon after April 30, so May 9 is next.
  test.each([
    ['two days earlier', { start_date: '2026-01-29' }, '2026-05-29', []],
    ['on another day of the month', { start_date: '2026-01-01' }, '2026-05-01', []],
    ['months earlier', { start_date: '2025-11-15' }, '2025-12-15', ['2025-12-15', '2026-01-15']],
    ['every week', { frequency: 'weekly' }, '2026-05-09', []],
  ] as const)('edited to begin %s records no month twice', async (_, changes, due, caughtUp) => {
    // Its end keeps it from being due on any later day, whenever the test runs.
    const { id } = await schedule({ frequency: 'monthly', start_date: '2026-01-31', end_date: '2026-04-30' })
    const recorded = ['2026-02-28', '2026-03-31', '2026-04-30']
    for (const _ of recorded) await run()
    const edited = await recurring.updateRecurringExpenseTemplate(shop.id, { id, ...changes })
    expect(edited.next_due_date).toBe(due)
    // The extra run must add nothing, which shows that the schedule has ended and no recorded
    // month comes up again.
    for (const _ of [...caughtUp, 'one more']) await run()
    expect((await list()).rows.map(({ date }) => date).reverse()).toEqual([...caughtUp, ...recorded])
  })

  test('that fails stays due, and does not stop the others', async () => {
    await schedule()
    await schedule({ name: 'Internet', payment_method: 'Check' })
    // Rent is paid in cash and needs the closed account; Internet is paid by check and does not.
    // One failure therefore becomes a message in `errors` while the other expense is still
    // created.
    await setActive('1001', false)
    expect(await run()).toEqual({
      processed: 2,
      created: 1,
      errors: [expect.stringContaining('Error processing Rent: Cannot post')],
    })
    await setActive('1001', true)
    // Once the account is open again, just the failed template is still due, so it is processed
    // alone and its date is not lost.
    expect(await run()).toEqual({ processed: 1, created: 1, errors: [] })
  })

  test('approved twice is paid once, names its approver and outlives its template', async () => {
    const template = await schedule({ approval_required: true })
    await run()
    const [{ id } = { id: '' }] = await recurring.getPendingRecurringInstances(shop.id)
    // Both calls must resolve, so a double click shows no error, yet the list at the end holds a
    // single expense.
    await Promise.all([1, 2].map(() => recurring.approveRecurringExpenseInstance(shop.id, id)))
    // A second instance that is still waiting when its template is deleted. It drops out of the
    // pending list and can no longer be approved, while the expense already paid remains.
    const left = await recurring.createRecurringExpenseInstance(shop.id, {
      template_id: template.id,
      due_date: daysAgo(1),
      amount: 5,
    })
    await recurring.deleteRecurringExpenseTemplate(shop.id, template.id)
    expect(await recurring.getPendingRecurringInstances(shop.id)).toEqual([])
    await expect(recurring.approveRecurringExpenseInstance(shop.id, left.id)).rejects.toThrow(
      'no longer exists',
    )
    expect((await list()).rows).toMatchObject([{ amount: 500, approver_name: expect.any(String) }])
  })
})

// The cashier belongs to the right store but lacks the role; the owner has the role but in another
// store. Both must be refused.
test.each([
  ['a cashier', () => addEmployee(backend, shop, 'cashier')],
  ["another store's owner", async () => (await openShop(backend, 'Rival')).token],
])('%s neither reads nor processes expenses', async (_, signIn) => {
  actAs(backend, await signIn())
  // All attempts name the first shop, whoever is signed in. 42501 is PostgreSQL's code for
  // insufficient privilege. The approval uses an id that does not exist, so the refusal must come
  // before the instance is looked up.
  for (const attempt of [
    list,
    () => expenses.sumExpenses(shop.id, ALL),
    () => categories.getExpenseCategoriesWithSpending(shop.id),
    () => recurring.processRecurringExpenses(shop.id),
    () => recurring.approveRecurringExpenseInstance(shop.id, randomUUID()),
  ]) {
    await expect(attempt()).rejects.toMatchObject({ code: '42501' })
  }
})
