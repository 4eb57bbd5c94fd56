/*
 * Runs a random series of till events for each seed and compares the shop's database with the
 * running totals that the events object keeps beside it. Stock and refund limits are checked after
 * each event, the ledger after each tenth one. At the end everything is brought back, and each
 * purchase must have been refunded in full. A failure is rethrown with the log of the events that
 * led to it.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { Random } from '../../demo/random.ts'
import { openTestApp } from '../app-client.ts'
import { sum } from './sums.ts'

const backend = await openTestApp()
afterAll(() => backend.close())
/**
 * Loaded dynamically because a static import would be evaluated before openTestApp has run.
 */
const { cents, openTillEvents } = await import('./till-events.ts')
type Events = Awaited<ReturnType<typeof openTillEvents>>

const EVENTS = 60
const seeds = process.env.SEEDS?.split(',') ?? ['1', '2', '3', '4']

async function checkGoods({ query, forSale, purchases }: Events) {
  const stock = await query<{ id: string; stock: number }>(
    'select variant_id as id, stock from inventory_view where store_id = $1',
  )
  // Keyed by variant id, so row order is irrelevant while a variant missing on either side fails.
  expect(Object.fromEntries(stock.map((row) => [row.id, row.stock])), 'stock').toEqual(
    Object.fromEntries(forSale().map((size) => [size.variant, size.stock])),
  )
  for (const [index, { paid, tax, paidBack, taxBack }] of purchases.entries()) {
    expect(paidBack, `paid back of purchase ${index}`).toBeLessThanOrEqual(paid)
    expect(taxBack, `tax paid back of purchase ${index}`).toBeLessThanOrEqual(tax)
  }
}

async function checkBooks({ query, forSale, purchases, takings, writeBooks }: Events) {
  await writeBooks()
  const [{ books = {}, cards, credits } = {}] = await query<{
    books: Record<string, number>
    cards: number
    credits: number
  }>(
    `select (select jsonb_object_agg(account_code, amount) from (
         select account_code, sum(debit_amount - credit_amount) as amount
         from journal_entry_lines l join chart_of_accounts a on a.id = l.account_id where a.store_id = $1 group by 1) sums) as books,
       (select sum(balance) from gift_cards where store_id = $1) as cards,
       (select sum(balance) from store_credits where store_id = $1) as credits`,
  )
  const debit = (code: string) => cents(books[code] ?? 0)
  // Credits make debit() negative: -10 and -5 become 15. Subtracting from 0 keeps an untouched
  // account at 0, as a unary minus would give -0, which toEqual tells apart from 0.
  const credit = (...codes: string[]) => 0 - sum(codes.map(debit))
  // The expected cash and bank come from takings. The paid amount includes tax: 11.60 with 1.60
  // tax, half of it returned, leaves 5.00 revenue and 0.80 tax.
  expect({
    cash: debit('1001'),
    bank: debit('1002'),
    goods: debit('1201'),
    'on gift cards': credit('2003'),
    'store credit': credit('2300'),
    tax: credit('2101'),
    revenue: credit('4001', '4003', '4004'),
  }).toEqual({
    ...takings,
    goods: sum(forSale().map(({ stock, cost }) => stock * cost)),
    'on gift cards': cents(cards),
    'store credit': cents(credits),
    tax: sum(purchases.map(({ tax, taxBack }) => tax - taxBack)),
    revenue: sum(purchases.map(({ paid, tax, paidBack, taxBack }) => paid - tax - paidBack + taxBack)),
  })
}

test.each(seeds)(
  'whatever a till sells and takes back, and in whatever order, goods and money are accounted for (%s)',
  async (seed) => {
    for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
    const events = await openTillEvents(backend, new Random(`till ${seed}`))
    try {
      for (let count = 1; count <= EVENTS; count++) {
        await events.happen()
        await checkGoods(events)
        if (count % 10 === 0) await checkBooks(events)
      }
      await events.bringAllBack()
      await checkGoods(events)
      await checkBooks(events)
      for (const { paid, tax, paidBack, taxBack } of events.purchases)
        expect([paidBack, taxBack], 'all that was paid').toEqual([paid, tax])
    } catch (error) {
      throw new Error(`${error instanceof Error ? error.message : error}, after:\n${events.log.join('\n')}`, {
        cause: error,
      })
    }
  },
)
