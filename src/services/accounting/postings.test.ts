/*
 * Runs the posting functions against a test backend and checks the journal entries that they leave
 * in its database. One backend and one shop serve all tests, so each test works on ids of its own
 * and has to undo what it changes for the others, such as inactive accounts or the acting user.
 * Helpers insert records, read an entry back as lines of text, or net a record's entries by
 * account. The expense and receivable tests post, change the record and post again, to see that
 * only the difference is booked.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
/**
 * These are types only and load nothing; the modules themselves come in during the setup.
 */
let sales: typeof import('./sale-postings.ts')
let events: typeof import('./event-postings.ts')
let integration: typeof import('./accounting-integration-service.ts')
let engine: typeof import('./posting-engine.ts')

// The order matters: the modules are imported only after the backend is open and the shop's user
// is acting, so none of their code runs before that.
beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  actAs(backend, shop.token)
  sales = await import('./sale-postings.ts')
  events = await import('./event-postings.ts')
  integration = await import('./accounting-integration-service.ts')
  engine = await import('./posting-engine.ts')
})
afterAll(() => backend.close())
beforeEach(() => {
  // Keeps the output quiet, and makes console.error a mock whose calls a test can check.
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

interface Entry {
  description: string
  reference_type: string
  reference_id: string | null
  lines: string[]
}

/** An entry with its lines written as "debit 1001 108 Sale payment via cash". */
async function entry(id: string | null): Promise<Entry> {
  // A line carries its amount as debit or credit, so the greater of the two is the amount, and
  // trim_scale turns 108.00 into 108. The lines come in the order of their numbers, which the
  // expectations rely on.
  const [entry] = await backend.database.query<Entry>(
    `select description, reference_type, reference_id, (select json_agg(
        case when debit_amount > 0 then 'debit ' else 'credit ' end || account_code || ' '
        || trim_scale(greatest(debit_amount, credit_amount)) || ' ' || l.description order by line_number)
      from journal_entry_lines l join chart_of_accounts a on a.id = l.account_id where l.journal_entry_id = e.id) as lines
     from journal_entries e where id = $1`,
    [id],
  )
  // A null id, as given back when nothing was posted, finds no row and ends here.
  if (!entry) throw new Error(`no entry ${id}`)
  return entry
}

/**
 * Cuts "debit 1001 108 Sale payment via cash" down to "debit 1001 108".
 */
const amounts = ({ lines }: Entry) => lines.map((line) => line.split(' ').slice(0, 3).join(' '))

/**
 * Switches the accounts off by code while the work runs. They come back on even when an
 * expectation fails, since later tests post to the same accounts.
 */
async function without(codes: string[], work: () => Promise<void>) {
  const setActive = (active: boolean) =>
    backend.database.query('update chart_of_accounts set is_active = $1 where account_code = any($2)', [
      active,
      codes,
    ])
  await setActive(false)
  try {
    await work()
  } finally {
    await setActive(true)
  }
}

describe('the revenue of a sale', () => {
  // The amounts in the order in which the posting function takes them after the sale's id, leaving
  // out the shop; cut is the discount.
  type Sale = [
    total: number,
    method: string,
    tax: number,
    base: number | undefined,
    gift: number,
    cut: number,
  ]
  // Debits equal credits in each case: by card, 97.2 paid and 10 off match 100 revenue and 7.2
  // tax. A gift card of 60 counts only for the 50 that the sale costs. A discount counts only as
  // far as the total shows it: 90 paid of 100 leaves 10 of the 15, and 100 paid of 100 leaves
  // none. Without a base the revenue is the total less tax, 50 - 5 = 45. In the last case 10.68
  // and 0.34 would exceed the debits of 11.01 by a cent, so the revenue gives way.
  test.each<[name: string, sale: Sale, lines: string[]]>([
    [
      'in cash, with tax',
      [108, 'cash', 8, 100, 0, 0],
      ['debit 1001 108', 'credit 4001 100', 'credit 2101 8'],
    ],
    [
      'by card, with a discount',
      [97.2, 'card', 7.2, 100, 0, 10],
      ['debit 1002 97.2', 'debit 4003 10', 'credit 4001 100', 'credit 2101 7.2'],
    ],
    ['partly by gift card', [30, 'Cash', 0, 50, 20, 0], ['debit 1001 30', 'debit 2003 20', 'credit 4001 50']],
    ['by gift card alone', [0, 'cash', 0, 50, 60, 0], ['debit 2003 50', 'credit 4001 50']],
    [
      'with more discount than its total shows',
      [90, 'cash', 0, 100, 0, 15],
      ['debit 1001 90', 'debit 4003 10', 'credit 4001 100'],
    ],
    ['with a discount that its total lacks', [100, '', 0, 100, 0, 10], ['debit 1002 100', 'credit 4001 100']],
    [
      'without a revenue base',
      [50, 'mpesa', 5, undefined, 0, 0],
      ['debit 1002 50', 'credit 4001 45', 'credit 2101 5'],
    ],
    [
      'whose parts all round up',
      [10.01, 'cash', 0.335, 10.675, 0, 1],
      ['debit 1001 10.01', 'debit 4003 1', 'credit 4001 10.67', 'credit 2101 0.34'],
    ],
  ])('%s', async (_name, [total, method, tax, base, gift, cut], lines) => {
    const id = await sales.createSaleJournalEntry(randomUUID(), total, method, shop.id, tax, base, gift, cut)
    expect(amounts(await entry(id))).toEqual(lines)
  })

  test('says what it holds, and is posted once', async () => {
    const saleId = randomUUID()
    const post = () => sales.createSaleJournalEntry(saleId, 97.2, 'card', shop.id, 7.2, 100, 0, 10)
    const id = await post()
    expect(await entry(id)).toEqual({
      description: `Sale transaction #${saleId.slice(0, 8)} (Tax: 7.20) (Discount: 10.00)`,
      reference_type: 'SALE',
      reference_id: saleId,
      lines: [
        'debit 1002 97.2 Sale payment via card',
        'debit 4003 10 Discount given on sale',
        'credit 4001 100 Sales revenue',
        'credit 2101 7.2 Sales tax collected',
      ],
    })
    // The second call gives back the first entry's id instead of making another.
    expect(await post()).toBe(id)
  })

  test('is refused where an account is missing', async () => {
    const post = (tax: number) =>
      sales.createSaleJournalEntry('s1', 100 + tax, 'cash', shop.id, tax, 100, 0, 0)
    // Without the tax account the 8 of tax has no line, so 108 stands against 100 and the entry is
    // refused.
    await without(['2101'], () =>
      expect(post(8)).rejects.toThrow(
        'Refusing to post unbalanced journal entry for SALE s1: debits 108 <> credits 100',
      ),
    )
    // No tax this time, so only the revenue and cash accounts are needed, and the message names
    // both.
    await without(['4001', '1001'], () =>
      expect(post(0)).rejects.toThrow('Cannot post SALE s1: chart of accounts is missing 4001, 1001.'),
    )
    await expect(
      integration.createSaleAccountingEntry('s1', 1, 'cash', '', 0, undefined, 0, 0),
    ).rejects.toThrow('Store ID is required for accounting entries')
  })

  // The total is 126 both times: 100 + 16 tax + 10 shipping, or 116 with the tax inside + 10
  // shipping. The revenue has to be 126 - 16 = 110 in either case.
  test.each([
    ['on top of', 100],
    ['inside', 116],
  ])('of an online order counts shipping, and leaves out a tax %s its prices', async (_where, subtotal) => {
    const orderId = randomUUID()
    await integration.createOnlineOrderAccountingEntry(orderId, 126, 'card', shop.id, 16, subtotal, 0, 10, 0)
    // The entry is looked up by its reference, as the test does not take an id from the posting
    // call.
    const [{ id } = { id: '' }] = await backend.database.query<{ id: string }>(
      `select id from journal_entries where reference_type = 'ONLINE_ORDER' and reference_id = $1`,
      [orderId],
    )
    const posted = await entry(id)
    expect(amounts(posted)).toEqual(['debit 1002 126', 'credit 4001 110', 'credit 2101 16'])
    expect(posted.description).toBe(`Online order #${orderId.slice(0, 8)} (Tax: 16.00)`)
  })
})

test('the cost of goods leaves the stock, unless there is none', async () => {
  const saleId = randomUUID()
  // The cost is 3 x 4 + 2 x 2.5 = 17.
  const items = [
    { cost_price: 4, quantity: 3 },
    { cost_price: 2.5, quantity: 2 },
  ]
  const id = await integration.createCOGSAccountingEntry(saleId, items, shop.id)
  expect(await entry(id)).toMatchObject({
    description: `Cost of Goods Sold for Sale #${saleId.slice(0, 8)}`,
    reference_type: 'SALE_COGS',
    lines: ['debit 5001 17 Cost of goods sold', 'credit 1201 17 Inventory reduction'],
  })
  expect(await integration.createCOGSAccountingEntry(saleId, items, shop.id)).toBe(id)
  // Nine items at no cost add up to 0, which gives null and no entry.
  const free = [{ cost_price: 0, quantity: 9 }]
  expect(await integration.createOnlineOrderCOGSAccountingEntry(saleId, free, shop.id)).toBeNull()
})

/**
 * Table and column names go into the SQL text and only the values are parameters, so names must
 * come from the tests themselves. A row of one column gives "(store_id,amount) values ($1,$2)",
 * and a store_id in the row would replace the shop's.
 */
async function insert(table: string, row: Record<string, string | number | boolean>): Promise<string> {
  const columns = Object.entries({ store_id: shop.id, ...row })
  const [stored] = await backend.database.query<{ id: string }>(
    `insert into ${table} (${columns.map(([name]) => name)}) values (${columns.map((_, at) => `$${at + 1}`)}) returning id`,
    columns.map(([, value]) => value),
  )
  return stored?.id ?? ''
}

/** Debits less credits by account, over all entries of a record. */
async function ledgerOf(reference: string) {
  // An expense of 120 paid in cash gives 120 on its own account and -120 on 1001. An account whose
  // entries cancel out still shows, with 0.
  const rows = await backend.database.query<{ code: string; net: number }>(
    `select account_code as code, sum(debit_amount - credit_amount) as net
     from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id
     join chart_of_accounts a on a.id = l.account_id where reference_id = $1 group by 1`,
    [reference],
  )
  return Object.fromEntries(rows.map(({ code, net }) => [code, net]))
}

describe('an expense', () => {
  // The category is stored first because the expense needs its id. The given fields come last and
  // so override the defaults.
  const record = async (category: string, fields = {}) =>
    insert('expenses', {
      category_id: await insert('expense_categories', { name: category }),
      amount: 120,
      date: '2020-01-01',
      status: 'paid',
      payment_method: 'Cash',
      ...fields,
    })
  const post = (id: string) => events.createExpenseJournalEntry(id, shop.id)

  // The account follows from the category's name. A shared first word does not settle it: contract
  // labour goes to 6013, contract cleaning to the miscellaneous account 6010.
  test.each([
    ['Office rent', '6001'],
    ['Equipment repair', '6012'],
    ['Health insurance', '6003'],
    ['Contract labour', '6013'],
    ['Contract cleaning', '6010'],
    ['Storage', '6015'],
  ])('of the category %s is booked to %s', async (category, code) => {
    const id = await record(category)
    await post(id)
    expect(await ledgerOf(id)).toEqual({ [code]: 120, 1001: -120 })
  })

  test('is posted once when paid, and adjusted on the account of its first entry', async () => {
    const id = await record('Travel', { status: 'pending' })
    // Changes the stored expense and posts it again; the result is the new entry's id, or null
    // when there is nothing to post.
    const change = async (assignment: string) => {
      await backend.database.query(`update expenses set ${assignment} where id = $1`, [id])
      return post(id)
    }
    // A pending expense is not booked yet.
    expect(await post(id)).toBeNull()
    expect(await entry(await change(`status = 'paid'`))).toMatchObject({
      description: `Travel expense #${id.slice(0, 8)}`,
      lines: ['debit 6011 120 Travel expense', 'credit 1001 120 Expense payment via Cash'],
    })
    expect(await post(id)).toBeNull()
    // From 120 down to 100, only the difference of 20 is booked, with the sides swapped.
    expect(await entry(await change('amount = 100'))).toMatchObject({
      description: `Travel expense adjustment (decrease: $20.00) - Expense #${id.slice(0, 8)}`,
      lines: [
        'debit 1001 20 Expense correction refund via Cash',
        'credit 6011 20 Expense adjustment (decrease)',
      ],
    })
    // The category goes along with the expense, so the account to clear can only come from the
    // first entry. The restored expense has no category either, and still lands on 6011.
    await change('deleted_at = now(), category_id = null')
    expect(await ledgerOf(id)).toEqual({ 6011: 0, 1001: 0 })
    await change('deleted_at = null')
    expect(await ledgerOf(id)).toEqual({ 6011: 100, 1001: -100 })
  })

  test('falls back on the miscellaneous account, then says what is missing', async () => {
    const id = await record('Travel abroad')
    // The refusal must leave no entry behind, because the same expense is posted again below and
    // has to come out at the full 120.
    await without(['6011', '6010'], () =>
      expect(post(id)).rejects.toThrow(
        'Cannot post Travel abroad expense: chart of accounts is missing an expense account (6011 or 6010).',
      ),
    )
    await without(['6011'], async () =>
      expect(amounts(await entry(await post(id)))).toContain('debit 6010 120'),
    )
  })
})

describe('a receivable', () => {
  const open = () => insert('collections', { amount: 100, due_date: '2030-01-01' })
  const pay = (id: string) =>
    insert('collection_payments', {
      collection_id: id,
      amount: 30,
      payment_date: '2030-01-01',
      payment_method: 'Cash',
    })
  const post = (id: string) => events.createCollectionJournalEntries(id, shop.id)

  // All start from 100 owed with 30 paid. Raised to 150, 120 is still owed and the revenue is 150.
  // Written off, the open 70 moves to 5201 and the revenue stays. Deleted, only the 30 that was
  // paid remains as revenue.
  test.each([
    ['raised', 'amount = 150', { 1101: 120, 4001: -150 }],
    ['written off', `status = 'written_off'`, { 1101: 0, 4001: -100, 5201: 70 }],
    ['deleted', 'deleted_at = now()', { 1101: 0, 4001: -30 }],
  ])('that is part paid and then %s posts the difference, once', async (_name, assignment, ledger) => {
    const id = await open()
    await post(id)
    // Paid after the first posting, so the next one has just the payment to add.
    await pay(id)
    await post(id)
    expect(await ledgerOf(id)).toEqual({ 1001: 30, 1101: 70, 4001: -100 })
    await backend.database.query(`update collections set ${assignment} where id = $1`, [id])
    await post(id)
    // With nothing changed since, there is no difference left to book.
    expect(await post(id)).toBeNull()
    expect(await ledgerOf(id)).toEqual({ 1001: 30, ...ledger })
  })

  test('that got lines and is paid as a sale is not revenue twice', async () => {
    const id = await open()
    await post(id)
    const line = { is_product: false, description: 'Repair', quantity: 1, unit_price: 100 }
    await insert('collection_items', { collection_id: id, ...line })
    // No posting call follows, so this one has to take back the 100 itself. The ledger below
    // covers only entries under the receivable's id, where both accounts must come to 0.
    await backend.database.query(`select pay_invoice_as_sale($1, $2, '{"payment_method": "Cash"}')`, [
      shop.id,
      id,
    ])
    expect(await ledgerOf(id)).toEqual({ 1101: 0, 4001: 0 })
  })

  test('says which account is missing for its payment', async () => {
    const id = await open()
    await post(id)
    await pay(id)
    // The receivable itself is already booked, so only its payment is left to post and the message
    // speaks of that.
    await without(['1101'], () =>
      expect(post(id)).rejects.toThrow('Cannot post collection payment: chart of accounts is missing 1101.'),
    )
  })
})

test('a campaign budget whose entry fails leaves word that the entry is missing', async () => {
  // The failure comes back as false rather than as an exception, so the log line has to carry the
  // id and the amount.
  expect(await integration.createCampaignBudgetAllocationEntry('k1', 5, '')).toBe(false)
  expect(console.error).toHaveBeenLastCalledWith(
    'ACCOUNTING LOG: Campaign Budget Allocation k1 - Amount 5 - Manual entry required',
  )
})

test('a cashier posts for no expense, receivable or campaign', async () => {
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  // The backend is shared, so the owner's token is put back even when an expectation fails.
  onTestFinished(() => actAs(backend, shop.token))
  // The random ids belong to no record, yet the answer has to be 42501, PostgreSQL's code for
  // insufficient privilege.
  for (const post of [
    () => events.createExpenseJournalEntry(randomUUID(), shop.id),
    () => events.createCollectionJournalEntries(randomUUID(), shop.id),
    () => events.createCampaignBudgetAllocation(randomUUID(), 5, shop.id),
  ]) {
    await expect(post()).rejects.toMatchObject({ code: '42501' })
  }
})

test("an entry's number carries the day of the device", () => {
  // Months count from 0, so this is half past midnight on 9 March in local time. East of Greenwich
  // it is still 8 March in UTC, and a number made from the UTC date would not match there.
  vi.useFakeTimers({ now: new Date(2025, 2, 9, 0, 30) })
  expect(engine.entryNumber('EXP-ADJ')).toMatch(/^EXP-ADJ-20250309-\d{13}-[0-9a-z]{0,4}$/)
  vi.useRealTimers()
})
