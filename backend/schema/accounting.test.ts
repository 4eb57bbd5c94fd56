/*
 * Checks a store's double-entry books against a real test database: what an entry moves, who may
 * post it, how closed years are kept shut, and how an invoice becomes a sale. Entries go through
 * create_journal_entry by way of the post helper, while direct database queries plant the sales
 * and orders that they refer to. The tests share one backend and one shop, and the balances,
 * closed years and rows of earlier tests carry over, so they must run in order. The last test
 * deletes the shop.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { Database as Tables } from '../../src/foundation/backend/database.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../testing/shops.ts'

type Client = SupabaseClient<Tables>
/**
 * Amounts may be strings because JSON has no number for NaN, which one refusal case has to send.
 */
type Line = [code: string, debit: number | string, credit: number | string]

let backend: TestBackend
let shop: Shop
let rival: Shop
let owner: Client
let cashier: Client
let accounts: Map<string, string>

/**
 * Maps each account code to the row id that it has in one store, since journal lines name accounts
 * by id and every store has ids of its own.
 */
const codesOf = async (store: Shop) => {
  const rows = await backend.database.query<{ account_code: string; id: string }>(
    'select account_code, id from chart_of_accounts where store_id = $1',
    [store.id],
  )
  return new Map(rows.map((row) => [row.account_code, row.id]))
}

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  // Provisioning has to come before codesOf, which reads the chart of accounts. The rival needs a
  // chart too, because a later case borrows an account id from it.
  for (const store of [shop, rival])
    await backend.database.query(`select app.provision_store($1, 'retail')`, [store.id])
  owner = backend.client(shop.token)
  cashier = backend.client(await addEmployee(backend, shop, 'cashier'))
  accounts = await codesOf(shop)
})
afterAll(() => backend.close())

/**
 * Builds a whole entry for the shop, whoever the caller is, so a stranger's client can be tried
 * against it. The header is spread last and can override any default, even with null. A code that
 * isn't in the shop's chart goes through as it stands, which lets a test pass a foreign account
 * id.
 */
const post = (type: string, reference: string | null, lines: Line[], by = owner, header = {}) =>
  by.rpc('create_journal_entry', {
    p_store_id: shop.id,
    p_header: {
      entry_number: 'JE-1',
      entry_date: '2025-03-01',
      description: 'A test',
      reference_type: type,
      reference_id: reference,
      status: 'POSTED',
      ...header,
    },
    p_lines: lines.map(([code, debit, credit], index) => ({
      account_id: accounts.get(code) ?? code,
      description: `Line ${index + 1}`,
      debit_amount: debit,
      credit_amount: credit,
      line_number: index + 1,
    })),
  })

/**
 * Fingerprint of the books: the number of entries, the number of lines and the sum of absolute
 * balances. Equal results before and after a call show that it left nothing behind, not even half
 * an entry.
 */
const written = async () =>
  backend.database.query(
    `select (select count(*) from journal_entries), (select count(*) from journal_entry_lines), (select sum(abs(balance)) from chart_of_accounts)`,
  )

describe('a journal entry', () => {
  test('moves the accounts and every view of the books in the same step', async () => {
    const sale = await post('SALE', 'sale-1', [
      ['1001', 97.2, 0],
      ['4003', 10, 0],
      ['4001', 0, 100],
      ['2101', 0, 7.2],
    ])
    expect(sale.error).toBeNull()
    await post('EXPENSE', 'expense-1', [
      ['6001', 30, 0],
      ['1001', 0, 30],
    ])
    // Booked late on an earlier day, so it comes first in the ledger.
    await post(
      'MANUAL',
      null,
      [
        ['1001', 50, 0],
        ['3001', 0, 50],
      ],
      owner,
      { entry_date: '2025-02-01' },
    )

    const { data: entry } = await owner
      .from('journal_entries')
      .select('total_debit, total_credit, journal_entry_lines(debit_amount, chart_of_accounts(account_code))')
      .eq('id', sale.data ?? '')
      .order('line_number', { referencedTable: 'journal_entry_lines' })
      .single()
    // The totals are summed from the lines: 97.2 + 10 on the debit side and 100 + 7.2 on the
    // credit side, both 107.2.
    expect(entry).toMatchObject({ total_debit: 107.2, total_credit: 107.2 })
    expect(entry?.journal_entry_lines[0]).toEqual({
      debit_amount: 97.2,
      chart_of_accounts: { account_code: '1001' },
    })

    const { data: balances } = await owner
      .from('account_balances')
      .select('account_code, current_balance')
      .neq('current_balance', 0)
      .order('account_code')
    // Each balance is positive on the normal side of its account. Cash is 97.2 - 30 + 50 = 117.2,
    // and revenue shows 100 although it was credited.
    expect(balances?.map((row) => [row.account_code, row.current_balance])).toEqual([
      ['1001', 117.2],
      ['2101', 7.2],
      ['3001', 50],
      ['4001', 100],
      ['4003', 10],
      ['6001', 30],
    ])
    const { data: cash } = await owner
      .from('general_ledger')
      .select('running_balance')
      .eq('account_code', '1001')
      .gte('entry_date', '2025-03-01')
      .order('created_at')
    // The February entry is filtered out of the rows but still counts in the running balance: 50 +
    // 97.2 = 147.2, then 147.2 - 30 = 117.2.
    expect(cash?.map((row) => row.running_balance)).toEqual([147.2, 117.2])
    const { data: trial } = await owner.from('trial_balance').select('debit_balance, credit_balance')
    const sum = (side: 'debit_balance' | 'credit_balance') =>
      trial?.reduce((total, row) => total + row[side], 0)
    // Debit side: 117.2 cash + 10 discount + 30 expense = 157.2. Credit side: 7.2 + 50 + 100 =
    // 157.2. The comparison is approximate because the sums are made in floating point.
    expect(sum('debit_balance')).toBeCloseTo(157.2)
    expect(sum('credit_balance')).toBeCloseTo(157.2)
  })

  // A caller that got no answer may send the same id again. An equal entry returns the first
  // result without posting, while a different amount under that id is an error rather than a
  // silent success.
  test('sent again under its id is posted once, and says so if it was changed meanwhile', async () => {
    const enter = (amount = 5) =>
      post(
        'MANUAL',
        null,
        [
          ['6001', amount, 0],
          ['1001', 0, amount],
        ],
        owner,
        { id: '7d0c2a52-5a0e-4a53-9d61-0f8f3b1c9e11' },
      )
    const first = await enter()
    const before = await written()
    expect((await enter()).data).toBe(first.data)
    expect((await enter(6)).error?.message).toContain('The books already have this entry')
    expect(await written()).toEqual(before)
  })

  test('is refused whole', async () => {
    const before = await written()
    // A valid account id from the rival's chart. It isn't a key of accounts, so post hands it over
    // unchanged.
    const elsewhere = (await codesOf(rival)).get('4001') ?? ''
    // Each case pairs the expected message with lines, and a header where the header is at fault.
    // The NaN case matters because PostgreSQL treats NaN as equal to NaN, so comparing the two
    // sums alone would find them balanced.
    const cases: [fault: RegExp, lines: Line[], header?: object][] = [
      [
        /not balanced: debits 10 <> credits 9.99/,
        [
          ['1001', 10, 0],
          ['4001', 0, 9.99],
        ],
      ],
      [
        /not in the chart of this store/,
        [
          ['1001', 10, 0],
          [elsewhere, 0, 10],
        ],
      ],
      [/needs lines/, []],
      [
        /not balanced/,
        [
          ['1001', 'NaN', 0],
          ['4001', 0, 'NaN'],
        ],
      ],
      [
        /entry_date/,
        [
          ['1001', 1, 0],
          ['4001', 0, 1],
        ],
        { entry_date: null },
      ],
      [
        /Only posted/,
        [
          ['1001', 1, 0],
          ['4001', 0, 1],
        ],
        { status: 'DRAFT' },
      ],
    ]
    for (const [fault, lines, header] of cases) {
      expect((await post('ADJUSTMENT', null, lines, owner, header)).error?.message).toMatch(fault)
    }
    // Compared once after the loop, so a single stray row or moved balance from any of the cases
    // fails the test.
    expect(await written()).toEqual(before)
  })

  test('stands once for a sale, and as often as needed for a receivable', async () => {
    const lines: Line[] = [
      ['1001', 5, 0],
      ['4001', 0, 5],
    ]
    expect((await post('SALE_COGS', 'sale-2', lines)).error).toBeNull()
    // 23505 is PostgreSQL's unique violation. The index stops a second cost entry for the same
    // sale, whereas COLLECTION may repeat its reference, as when an invoice is paid in parts.
    const second = await post('SALE_COGS', 'sale-2', lines)
    expect(second.error).toMatchObject({
      code: '23505',
      message: expect.stringContaining('idx_journal_entries_reference_unique'),
    })
    expect((await post('COLLECTION', 'invoice-1', lines)).error).toBeNull()
    expect((await post('COLLECTION', 'invoice-1', lines)).error).toBeNull()
  })

  test('changes no year that is closed, until its closing entry is taken back', async () => {
    // Moves 5 from the credited to the debited account on a given day. Swapping the two codes
    // takes an earlier transfer back.
    const transfer = (type: string, day: string, [debited, credited]: [string, string]) =>
      post(
        type,
        null,
        [
          [debited, 5, 0],
          [credited, 0, 5],
        ],
        owner,
        { entry_date: day },
      )
    await transfer('MANUAL', '2024-12-30', ['6011', '1002'])
    await transfer('MANUAL', '2024-12-30', ['1002', '4001'])
    // Moves the 5 of revenue to 3002, which closes the books up to this day. The entry dated the
    // day before is refused from here on.
    await transfer('CLOSING', '2024-12-31', ['4001', '3002'])
    const late = await transfer('MANUAL', '2024-12-30', ['6002', '1002'])
    expect(late.error?.message).toMatch(
      /closed up to December 31, 2024\..* back first, also dated December 31, 2024/,
    )
    const change = async (code: string, changes: { opening_balance?: number; account_type_id?: string }) => {
      const chart = owner.from('chart_of_accounts')
      const { error } = await chart.update(changes).eq('id', accounts.get(code) ?? '')
      return error?.message ?? 'changed'
    }
    // An opening balance reaches back into the closed year, so neither changing one nor adding an
    // account with one is allowed. A new type is refused for 6011 because it has a line in 2024.
    expect(await change('1002', { opening_balance: 900 })).toContain('2024. Enter the difference')
    expect(await change('6011', { account_type_id: 'FIXED_ASSETS' })).toContain('2024. Add another account')
    // Nothing is on this one yet.
    expect(await change('6012', { account_type_id: 'FIXED_ASSETS' })).toBe('changed')
    const safe = {
      store_id: shop.id,
      account_code: '1099',
      account_name: 'Safe',
      account_type_id: 'CASH_BANK',
    }
    const created = await owner.from('chart_of_accounts').insert({ ...safe, opening_balance: 9 })
    expect(created.error?.message).toContain('2024. Enter the difference')
    // The first day after the closed year is open, so the limit is the closing date itself and not
    // the whole ledger.
    expect((await transfer('MANUAL', '2025-01-01', ['6002', '1002'])).error).toBeNull()
    // The mirror image of the closing entry, with the same type and date, opens the year again.
    // The tests that work in 2017 to 2021 depend on it, since those years also lie before the end
    // of 2024.
    await transfer('CLOSING', '2024-12-31', ['3002', '4001'])
    expect((await transfer('CORRECTION', '2024-12-30', ['6002', '1002'])).error).toBeNull()
    expect(await change('1002', { opening_balance: 900 })).toBe('changed')
  })

  test('comes from those whose work it records, and only through the procedure', async () => {
    const lines: Line[] = [
      ['1001', 5, 0],
      ['4001', 0, 5],
    ]
    // A cashier's entry needs a real sale behind it, so this one is planted directly with the same
    // total of 5 as the lines.
    const [sale] = await backend.database.query<{ id: string }>(
      `insert into sales (store_id, total, payment_method) values ($1, 5, 'cash') returning id`,
      [shop.id],
    )
    const saleId = sale?.id ?? ''
    expect((await post('SALE', saleId, lines, cashier)).error).toBeNull()
    // None of these references names a record of the right kind: a store's id, the sale's id in
    // other letter case, no id, and a sale's id given as an online order. 42501 is PostgreSQL's
    // code for insufficient privilege.
    for (const [type, madeUp] of [
      ['SALE', shop.id],
      ['SALE', saleId.toUpperCase()],
      ['SALE_COGS', null],
      ['ONLINE_ORDER', saleId],
    ] as const) {
      expect((await post(type, madeUp, lines, cashier)).error?.code).toBe('42501')
    }
    expect((await post('MANUAL', null, lines, cashier)).error?.code).toBe('42501')
    expect((await post('SALE', 'sale-4', lines, backend.client(rival.token))).error?.code).toBe('42501')
    // Even the owner can't write the tables directly. Entries and balances change through the
    // procedure, which keeps the two in step.
    const straight = await owner
      .from('journal_entries')
      .insert({ store_id: shop.id, reference_type: 'MANUAL', entry_date: '2025-03-01', entry_number: 'x' })
    expect(straight.error?.code).toBe('42501')
    const balance = await owner.from('chart_of_accounts').update({ balance: 1 }).eq('account_code', '1001')
    expect(balance.error?.code).toBe('42501')
    // A till looks for the entries that its queue posts, and sees no others.
    const { data: seen } = await cashier.from('journal_entries').select('reference_type')
    // The books also hold MANUAL, EXPENSE, CLOSING and other entries by now, so two types here
    // prove that rows are filtered for the cashier.
    expect(new Set(seen?.map((row) => row.reference_type))).toEqual(new Set(['SALE', 'SALE_COGS']))
  })

  test('of any other kind takes its lines from a bookkeeper only', async () => {
    const manager = backend.client(await addEmployee(backend, shop, 'manager'))
    const before = await written()
    const lines: Line[] = [
      ['6004', 50_000, 0],
      ['1001', 0, 50_000],
    ]
    // Splitting on any whitespace lets the list run over several lines. The kind is also passed to
    // expect as its label, so a failure names the one that got through.
    const kinds =
      `GIFT_CARD_ISSUANCE GIFT_CARD_ADJUSTMENT GIFT_CARD_CANCELLATION GIFT_CARD_REINSTATEMENT EXPENSE
      EXPENSE_ADJUSTMENT INVENTORY_ADDITION COLLECTION COLLECTION_REVERSAL BAD_DEBT_WRITEOFF CAMPAIGN_ALLOCATION
      CAMPAIGN_BUDGET_UPDATE CAMPAIGN_BUDGET_DECREASE`.split(/\s+/)
    for (const kind of kinds) {
      for (const caller of [cashier, manager])
        expect((await post(kind, null, lines, caller)).error?.code, kind).toBe('42501')
    }
    expect(await written()).toEqual(before)
  })

  test('of a till is what its sale comes to, on the day of the sale, and nothing else ends the wait for it', async () => {
    // The sale adds up as 100 + 9 tax - 10 discount - 20 gift card = 79 in cash. Its time, 22:30
    // at UTC-4 on March 31, is already April 1 in UTC, which shows whether the store's own day is
    // used. The goods cost 2 x 30.002 = 60.004.
    const [{ id = '' } = {}] = await backend.database.query<{ id: string }>(
      `with product as (insert into products (store_id, name) values ($1, 'Lamp') returning id),
         variant as (insert into product_variants (store_id, product_id, sku, price, cost_price) select $1, id, 'SOLD', 50, 30.002 from product returning id),
         sale as (insert into sales (store_id, total, payment_method, subtotal_before_tax, tax_amount, discount_total, gift_card_amount, created_at)
           values ($1, 79, 'cash', 100, 9, 10, 20, '2026-03-31 22:30-04') returning id)
       insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal)
       select $1, sale.id, variant.id, 2, 50, 100 from sale, variant returning sale_id as id`,
      [shop.id],
    )
    /** Debits above 0, credits below. */
    const send = (type: string, amounts: Record<string, number>, ...more: Line[]) => {
      const lines = Object.entries(amounts).map(
        ([code, amount]): Line => [code, Math.max(0, amount), Math.max(0, -amount)],
      )
      return post(type, id, [...lines, ...more], cashier, { entry_number: 'JE-20260401-1' })
    }
    const complete = () => cashier.from('sales').update({ accounting_status: 'complete' }).eq('id', id)
    // The part of the true entry that isn't cash. With 79 on 1001, debits are 79 + 10 + 20 = 109
    // and credits 100 + 9 = 109.
    const rest = { 4003: 10, 2003: 20, 4001: -100, 2101: -9 }
    const honest = { 1001: 79, ...rest }
    // Each forged entry balances, so the refusal must come from comparing it with the sale. They
    // use a wrong account, miss a cent, inflate the discount to 80, leave out tax and discount, or
    // hide 500 on both sides of a line. The client's queries are sent when awaited, so these run
    // one after the other, and complete() is tried while no entry exists.
    for (const forged of [
      send('SALE', { ...rest, 1002: 79 }),
      send('SALE', { ...rest, 6001: 79 }),
      send('SALE', { ...honest, 1001: 78.99, 4001: -99.99 }),
      send('SALE', { ...honest, 1001: 9, 4003: 80 }),
      send('SALE', { 1001: 79, 4001: -79 }),
      send('SALE', honest, ['1001', 500, 500]),
      send('SALE', { ...rest }, ['1001', 579, 500]),
      send('SALE_COGS', { 5001: 60, 1001: -60 }),
      complete(),
    ]) {
      expect((await forged).error?.code).toBe('42501')
    }
    expect((await send('SALE', honest)).error).toBeNull()
    // The till names the right accounts but a cost of 1. The entry is accepted and stored with 60,
    // worked out from the sale's items.
    expect((await send('SALE_COGS', { 5001: 1, 1201: -1 })).error).toBeNull()
    expect((await complete()).error).toBeNull()
    // The day and the number come from the sale as well: the till sent JE-20260401-1, and
    // JE-20260331-1 is stored.
    expect(
      await backend.database.query(
        `select total_debit, entry_date::text as day, entry_number as number from journal_entries where reference_id = $1 order by 1`,
        [id],
      ),
    ).toEqual([
      { total_debit: 60, day: '2026-03-31', number: 'JE-20260331-1' },
      { total_debit: 109, day: '2026-03-31', number: 'JE-20260331-1' },
    ])
  })

  describe('that closes a year', () => {
    // Posts signed amounts, debits above zero and credits below, and returns the error message, or
    // undefined when the entry was accepted. The amounts must add up to zero.
    const enter = async (type: string, day: string, amounts: Record<string, number>) => {
      const lines = Object.entries(amounts).map(
        ([code, amount]): Line => [code, Math.max(0, amount), Math.max(0, -amount)],
      )
      return (await post(type, null, lines, owner, { entry_date: day })).error?.message
    }

    // An entry closes what is open up to its date, not just its own year. Closing 2018 with 30
    // takes the 10 of 2017 along, so 2017 has $0.00 left. Once that is taken back, the years close
    // separately with 10 and 20.
    test('is refused for a year that was closed together with the next', async () => {
      for (const [year, revenue] of [
        ['2017', 10],
        ['2018', 20],
      ] as const)
        await enter('MANUAL', `${year}-05-01`, { 4001: -revenue, 1002: revenue })
      const closeFirst = () => enter('CLOSING', '2017-12-31', { 4001: 10, 3002: -10 })
      expect(await enter('CLOSING', '2018-12-31', { 4001: 30, 3002: -30 })).toBeUndefined()
      expect(await closeFirst()).toContain('up to December 31, 2017: Sales Revenue $0.00. ')
      expect(await enter('CLOSING', '2018-12-31', { 4001: -30, 3002: 30 })).toBeUndefined()
      expect(await closeFirst()).toBeUndefined()
      expect(await enter('CLOSING', '2018-12-31', { 4001: 20, 3002: -20 })).toBeUndefined()
      // Opened again between closed years, it is closed once more.
      expect(await enter('CLOSING', '2017-12-31', { 4001: -10, 3002: 10 })).toBeUndefined()
      expect(await closeFirst()).toBeUndefined()
    })

    // Both people post the same revenue and expense but book the 20 of profit differently: one all
    // to 3002, the other 10 each to 3002 and 3001. They don't send equal entries, so the second
    // can't pass for a repeat of the first.
    test('is refused to the slower of two people, who split the income differently', async () => {
      await enter('MANUAL', '2019-05-01', { 4001: -50, 6009: 30, 1002: 20 })
      const close = { 4001: 50, 6009: -30, 3002: -20 }
      const reopen = { 4001: -50, 6009: 30, 3002: 20 }
      // The loser's message shows the state that the winner left: nothing after a closing, and the
      // full 50 and 30 after a reopening. Closing again proves that the cycle can repeat.
      for (const [year, leftToClose] of [
        [close, 'Sales Revenue $0.00, Bank Charges $0.00.'],
        [reopen, 'Sales Revenue $50.00, Bank Charges $30.00.'],
        [close, 'Sales Revenue $0.00, Bank Charges $0.00.'],
      ] as const) {
        const shared = { ...year, 3002: year[3002] / 2, 3001: year[3002] / 2 }
        // Both requests run at once and either may win, so the check is that exactly one message
        // remains, not whose it is.
        const refusals = await Promise.all(
          [year, shared].map((amounts) => enter('CLOSING', '2019-12-31', amounts)),
        )
        expect(refusals.filter(Boolean)).toEqual([
          expect.stringContaining(
            `The books have this left to close up to December 31, 2019: ${leftToClose}`,
          ),
        ])
      }
    })

    test('waits until its last day is over', async () => {
      // Today is asked of the database for this store, because its day can differ from that of the
      // machine running the test.
      const [{ today = '' } = {}] = await backend.database.query<{ today: string }>(
        'select app.store_day($1)::text as today',
        [shop.id],
      )
      expect(await enter('CLOSING', today, { 6009: -10, 3002: 10 })).toContain("that day isn't over yet")
    })

    test('waits for its sales and takes no figures from before, and later sales count today', async () => {
      // Plants a sale dated on the last day of 2020 whose entry hasn't been posted, whenever it is
      // called. Called after the closing, it stands for a sale that reached the server late.
      const sell = async () => {
        const [{ id = '' } = {}] = await backend.database.query<{ id: string }>(
          `insert into sales (store_id, total, payment_method, created_at) values ($1, 5, 'cash', '2020-12-31 12:00Z')
           returning id`,
          [shop.id],
        )
        return id
      }
      const postSale = (id: string) =>
        post(
          'SALE',
          id,
          [
            ['1001', 5, 0],
            ['4001', 0, 5],
          ],
          cashier,
        )
      await enter('MANUAL', '2020-05-01', { 4001: -70, 6009: 10, 1002: 60 })
      const sale = await sell()
      // The figures as someone read them before the sale was posted: 70 revenue less 10 expenses
      // leaves 60. Posting the sale raises revenue to 75, and this entry is then refused as out of
      // date.
      const asRead = { 4001: 70, 6009: -10, 3002: -60 }
      expect(await enter('CLOSING', '2020-12-31', asRead)).toContain(
        'lack 1 of the transactions up to December 31, 2020',
      )
      await postSale(sale)
      await cashier.from('sales').update({ accounting_status: 'complete' }).eq('id', sale).throwOnError()
      expect(await enter('CLOSING', '2020-12-31', asRead)).toContain(': Sales Revenue $75.00. ')
      // Revenue and expenses may be closed one after the other.
      expect(await enter('CLOSING', '2020-12-31', { 4001: 75, 3002: -75 })).toBeUndefined()
      // The year is partly closed by now, so this sale doesn't hold up closing the expenses, as
      // the first sale held up the closing before it.
      const late = await sell()
      expect(await enter('CLOSING', '2020-12-31', { 6009: -10, 3002: 10 })).toBeUndefined()
      await postSale(late)
      // Both sales carry the same date in 2020, but just the late one is booked on the current
      // day, since its own day is closed. The single row returned must be that one.
      expect(
        await backend.database.query(
          `select reference_id = $2 as "isLate" from journal_entries
           where reference_id in ($1, $2) and entry_date = app.store_day(store_id)`,
          [sale, late],
        ),
      ).toEqual([{ isLate: true }])
    })

    test('takes what sales left over that were added to a closed year before its entry kept them out', async () => {
      await enter('MANUAL', '2021-05-01', { 4001: -50, 1002: 50 })
      // Closes 40 of the 50 directly in the database, which leaves 10 of revenue open in a closed
      // year. Entering the full 50 is refused, and entering the remaining 10 succeeds.
      await backend.database.query(
        `select app.post_transfer($1, 'CLOSING', null, 'JE', 'it', 'Closing', 40, '{4001,Closed}', '{3002,Closed}',
           '2021-12-31')`,
        [shop.id],
      )
      // The income statement shows the whole year, closed or not.
      expect(await enter('CLOSING', '2021-12-31', { 4001: 50, 3002: -50 })).toMatch(
        /: Sales Revenue \$10\.00\. .* enter what is left\.$/,
      )
      expect(await enter('CLOSING', '2021-12-31', { 4001: 10, 3002: -10 })).toBeUndefined()
    })
  })

  test('of a till is for no order that is unpaid', async () => {
    const [order] = await backend.database.query<{ id: string }>(
      `insert into online_orders (store_id, order_number, total_amount) values ($1, 'A1', 5) returning id`,
      [shop.id],
    )
    const lines: Line[] = [
      ['1002', 5, 0],
      ['4001', 0, 5],
    ]
    // The order exists and its amount matches, so payment is what is lacking. The same call passes
    // once payment_status is 'paid'.
    expect((await post('ONLINE_ORDER', order?.id ?? '', lines, cashier)).error?.code).toBe('42501')
    await backend.database.query(`update online_orders set payment_status = 'paid'`)
    expect((await post('ONLINE_ORDER', order?.id ?? '', lines, cashier)).error).toBeNull()
  })

  test('keeps its account: one with lines can not be deleted, and shows them on the side of its type', async () => {
    const bank = owner.from('chart_of_accounts')
    // 23503 is PostgreSQL's foreign key violation: the journal lines still point at the account.
    expect((await bank.delete().eq('account_code', '6001')).error?.code).toBe('23503')
    const { data } = await bank
      .update({ account_type_id: 'EQUITY' })
      .eq('account_code', '6001')
      .select('balance, account_types(normal_balance)')
      .single()
    // The account holds debits of 30 + 5 = 35. On a type whose normal side is credit, the same
    // lines show as -35. The change is allowed because its lines are dated 2025, after the last
    // closed year.
    expect(data).toEqual({ balance: -35, account_types: { normal_balance: 'CREDIT' } })
  })
})

describe('an invoice paid as a sale', () => {
  // Plants an invoice for some lamps at 50 each plus a delivery of 10, with 3 lamps in stock. The
  // fixed 26 in the amount is that delivery and 16 of tax. Each call makes a new product, so
  // invoices don't share stock.
  const invoice = async (quantity: number) => {
    const [row] = await backend.database.query<{ id: string; variant: string }>(
      `with product as (insert into products (store_id, name) values ($1, 'Lamp') returning id),
         variant as (insert into product_variants (store_id, product_id, sku, price, cost_price)
           select $1, id, gen_random_uuid()::text, 50, 20 from product returning id),
         stock as (insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 3 from variant),
         invoice as (insert into collections (store_id, amount, due_date) values ($1, $2::integer * 50 + 26, '2025-04-01') returning id),
         lines as (insert into collection_items (collection_id, store_id, is_product, variant_id, description, quantity, unit_price, cost_price)
           select invoice.id, $1, true, variant.id, 'Lamp', $2::integer, 50, 20 from invoice, variant
           union all select invoice.id, $1, false, null, 'Delivery', 1, 10, 0 from invoice)
       select invoice.id, variant.id as variant from invoice, variant`,
      [shop.id, quantity],
    )
    if (!row) throw new Error('no invoice')
    return row
  }
  // The absurd tax of 9999 is sent on purpose: the sale must show the tax that follows from the
  // invoice instead.
  const pay = (id: string) =>
    owner.rpc('pay_invoice_as_sale', {
      p_store_id: shop.id,
      p_collection_id: id,
      p_payload: { payment_method: 'Cash', payment_reference: null, tax_amount: 9999 },
    })
  const stockOf = (variant: string) =>
    backend.database.query('select stock from inventory_tracking where variant_id = $1', [variant])

  test('takes its goods out of stock, works out its own tax and is settled', async () => {
    const { id, variant } = await invoice(2)
    const { data } = await pay(id)
    const { data: sale } = await owner
      .from('sales')
      .select('total, tax_amount, subtotal_before_tax, total_cogs, accounting_status, sale_items(subtotal)')
      .eq('id', data?.sale_id ?? '')
      .single()
    // For 2 lamps the total is 2 x 50 + 26 = 126. Less the lines of 100 and 10, this leaves 16 of
    // tax. The cost is 2 x 20 = 40, and delivery adds none.
    expect(sale).toEqual({
      total: 126,
      tax_amount: 16,
      subtotal_before_tax: 110,
      total_cogs: 40,
      accounting_status: 'pending',
      sale_items: [{ subtotal: 100 }, { subtotal: 10 }],
    })
    expect(await stockOf(variant)).toEqual([{ stock: 1 }])
    const { data: settled } = await owner.from('collections').select('*').eq('id', id).single()
    expect(settled).toMatchObject({
      status: 'paid',
      balance: 0,
      sale_id: data?.sale_id,
      payment_method: 'Cash',
    })
    expect((await pay(id)).error?.message).toBe('This invoice is already settled')
  })

  test('stays open when the stock does not suffice, and says so of all its goods at once', async () => {
    const { id, variant } = await invoice(4)
    expect((await pay(id)).error?.message).toMatch(/^insufficient_stock: 3 left of \S+$/)
    const other = await invoice(5)
    // Moves the second invoice's lamps onto the first, which then lacks stock for two products.
    // Both must appear in one message, so the user needn't find the shortages one at a time.
    await backend.database.query(
      'update collection_items set collection_id = $1 where collection_id = $2 and is_product',
      [id, other.id],
    )
    expect((await pay(id)).error?.message).toMatch(/^insufficient_stock: 3 left of \S+, 3 left of \S+$/)
    // The stock and the open invoice are unchanged after two failed payments, so a refusal undoes
    // every step.
    expect(await stockOf(variant)).toEqual([{ stock: 3 }])
    const { data } = await owner.from('collections').select('status, sale_id').eq('id', id).single()
    expect(data).toEqual({ status: 'pending', sale_id: null })
  })
})

// Must stay last, because it removes the shop that the other tests use. Every entry was posted to
// this shop, so no line may remain in the whole table.
test('a store that is deleted takes its books along', async () => {
  await backend.database.query('delete from stores where id = $1', [shop.id])
  expect(await backend.database.query('select from journal_entry_lines')).toHaveLength(0)
})
