/*
 * Runs the posting queue against a real test backend with two stores of one owner. The tests
 * insert sales and orders straight into the database, run a tick as a chosen user, and then read
 * the rows and journal entries back by SQL, past the access rules of the page. Sales and orders
 * are cleared before each test, but accounts, stores and the open store are shared, so a test that
 * changes these has to put them back. The last test looks at the timers alone.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let second: Shop
/**
 * These types load nothing at run time; the modules themselves are imported in beforeAll, once the
 * test app is open.
 */
let queue: typeof import('./posting-queue.ts')
let rows: typeof import('./posting-rows.ts')
let status: typeof import('./posting-status.ts')
let context: typeof import('@/foundation/backend/backend-client')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  second = await openShop(backend, 'Second')
  for (const store of [shop, second])
    await backend.database.query(`select app.provision_store($1, 'retail')`, [store.id])
  // Gives the second store to the first shop's owner, so that one token reaches both. A cashier
  // added to the first shop still sees only that one.
  await backend.database.query('update stores set owner_id = $1 where id = $2', [shop.ownerId, second.id])
  queue = await import('./posting-queue.ts')
  rows = await import('./posting-rows.ts')
  status = await import('./posting-status.ts')
  context = await import('@/foundation/backend/backend-client')
})
afterAll(() => backend.close())
beforeEach(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  actAs(backend, shop.token)
  // Items go before the sales they belong to. Journal entries stay from test to test, which is why
  // entriesOf looks them up by reference.
  await backend.database.query('delete from sale_items')
  await backend.database.query('delete from sales')
  await backend.database.query('delete from online_orders')
})

const MINUTE = 60_000
const ago = (minutes: number) => new Date(Date.now() - minutes * MINUTE)

/** Pending sales of 10 without tax, the first the oldest. */
async function sell(store: Shop, columns: Record<string, unknown> = {}, count = 1): Promise<string[]> {
  // Each row is created one second after the one before it, so the order by age is fixed within a
  // batch. The local name rows hides the module of that name in this function.
  const rows = await backend.database.query<{ id: string }>(
    `insert into sales (store_id, total, payment_method, accounting_status, accounting_retry_count, last_retry_at, updated_at, created_at)
     select $1, 10, 'cash', $2, $3, $4, $5, $6::timestamptz + n * interval '1 second' from generate_series(1, $7::integer) n returning id`,
    [
      store.id,
      columns.status ?? 'pending',
      columns.failures ?? 0,
      columns.lastRetry ?? null,
      columns.updated ?? null,
      columns.created ?? new Date(),
      count,
    ],
  )
  return rows.map(({ id }) => id)
}

/**
 * The default value lets callers pass an array element, which the type checker takes for possibly
 * undefined.
 */
const sale = async (id = '') =>
  (
    await backend.database.query<Record<string, unknown>>(
      'select accounting_status as status, accounting_retry_count as failures, last_accounting_error as error from sales where id = $1',
      [id],
    )
  )[0]

const entriesOf = (reference = '') =>
  backend.database.query<{ type: string; total: number }>(
    'select reference_type as type, total_debit as total from journal_entries where reference_id = $1 order by 1',
    [reference],
  )

describe('a tick', () => {
  test("posts revenue and cost under each sale's own store, from a cashier's page too", async () => {
    const [first] = await sell(shop)
    const [elsewhere] = await sell(second)
    // Two pieces at a cost of 1.5 each make the cost entry of 3 expected below.
    await backend.database.query(
      `with product as (insert into products (store_id, name) values ($1, 'Lamp') returning id),
         variant as (insert into product_variants (store_id, product_id, sku, price, cost_price) select $1, id, 'LAMP', 5, 1.5 from product returning id)
       insert into sale_items (sale_id, store_id, inventory_id, quantity, price, subtotal) select $2, $1, id, 2, 5, 10 from variant`,
      [shop.id, first],
    )
    // The page has the second store open while the sale belongs to the first, so the posting must
    // go by the sale's store and not by the page's.
    context.setGlobalStoreContext(second.id)
    actAs(backend, await addEmployee(backend, shop, 'cashier'))
    await queue.runPostingTick()
    expect(await sale(first)).toMatchObject({ status: 'complete' })
    expect(await entriesOf(first)).toEqual([
      { type: 'SALE', total: 10 },
      { type: 'SALE_COGS', total: 3 },
    ])
    // The cashier has no part in the second store, so its sale waits until the owner's page runs a
    // tick.
    expect(await sale(elsewhere)).toMatchObject({ status: 'pending' })

    actAs(backend, shop.token)
    await queue.runPostingTick()
    expect(await sale(elsewhere)).toMatchObject({ status: 'complete' })
    // Posting for other stores must not change which store is open on the page.
    expect(context.getGlobalStoreContext()).toBe(second.id)
  })

  test('in the page of someone who sees sales but may not post them leaves them to the others', async () => {
    // With 9 failures, one more counted attempt would make this sale fail for good. That the count
    // is still 9 shows these users' ticks never tried it.
    const [waiting] = await sell(shop, { failures: 9 })
    for (const role of ['staff', 'marketing']) {
      actAs(backend, await addEmployee(backend, shop, role))
      await queue.runPostingTick()
    }
    expect(await sale(waiting)).toEqual({ status: 'pending', failures: 9, error: null })
  })

  test('counts failures with their reason, waits longer after each and gives up at the tenth', async () => {
    // Switches account 4001 off or on in all stores. Without it a sale can't be posted, since
    // resolveAccountIds finds active accounts only.
    const close = (open: boolean) =>
      backend.database.query(`update chart_of_accounts set is_active = $1 where account_code = '4001'`, [
        open,
      ])
    await close(false)
    const [fresh] = await sell(shop)
    // The last try lies just over twelve hours back, long enough for a sale with 9 failures to be
    // due again.
    const [last] = await sell(shop, { failures: 9, lastRetry: ago(721) })
    await queue.runPostingTick()
    // The reason stored with the sale is the message that requireAccounts throws.
    const error = (id = '') => `Cannot post SALE ${id}: chart of accounts is missing 4001.`
    expect(await sale(fresh)).toEqual({ status: 'pending', failures: 1, error: error(fresh) })
    expect(await sale(last)).toEqual({ status: 'failed', failures: 10, error: error(last) })
    // The account is open again, yet the fresh sale stays pending, because it has to wait after
    // its failure. Reopening also serves the tests that follow.
    await close(true)
    await queue.runPostingTick()
    expect(await sale(fresh)).toMatchObject({ status: 'pending' })
    // After one failure a sale is not due at 30 seconds but is at 66, so the first wait ends
    // between the two.
    expect([
      rows.isPostingDue(1, ago(0.5).toISOString()),
      rows.isPostingDue(1, ago(1.1).toISOString()),
    ]).toEqual([false, true])
  })

  test('is not held up by older sales that wait out a failure', async () => {
    // These 30 are older but tried two minutes ago, too recently after 5 failures. A tick that
    // picked by age alone could spend its turn on them and never get to the fresh sale.
    await sell(shop, { failures: 5, lastRetry: ago(2), created: ago(600) }, 30)
    const [fresh] = await sell(shop)
    await queue.runPostingTick()
    expect(await sale(fresh)).toMatchObject({ status: 'complete' })
  })

  test('is not held up by older sales and orders of a suspended store, where nobody can post', async () => {
    await sell(second, { created: ago(600) }, 30)
    // The count is also the age: 30 orders are created 30 minutes ago, a single one is 1 minute
    // old. So the second store's orders come first by age.
    const order = async (store: Shop, count: number) =>
      backend.database.query<{ id: string }>(
        `insert into online_orders (store_id, order_number, total_amount, subtotal, payment_status, paid_at, created_at)
         select $1, gen_random_uuid(), 10, 10, 'paid', now(), now() - $2 * interval '1 minute' from generate_series(1, $2::integer) n
         returning id`,
        [store.id, count],
      )
    await order(second, 30)
    const [fresh] = await sell(shop)
    const [paid] = await order(shop, 1)
    const suspend = (isSuspended: boolean) =>
      backend.database.query('update stores set is_active = $1 where id = $2', [!isSuspended, second.id])
    await suspend(true)
    await queue.runPostingTick()
    expect(await sale(fresh)).toMatchObject({ status: 'complete' })
    // One entry only, as the order has no items and therefore no cost to post.
    expect(await entriesOf(paid?.id)).toHaveLength(1)
    // The store is shared by all tests, so it has to be active again for the next ones.
    await suspend(false)
  })

  test('is not held up by older sales of another store, where its user only reads', async () => {
    const token = await addEmployee(backend, shop, 'cashier')
    // Gives the cashier just added, found as the newest member of the shop, a second role as staff
    // in the other store. The user can then see the 30 older sales there but not post them.
    await backend.database.query(
      `insert into user_stores (user_id, store_id, role) select user_id, $2, 'staff' from user_stores
       where store_id = $1 order by created_at desc limit 1`,
      [shop.id, second.id],
    )
    await sell(second, { created: ago(600) }, 30)
    const [fresh] = await sell(shop)
    context.setGlobalStoreContext(shop.id)
    actAs(backend, token)
    await queue.runPostingTick()
    expect(await sale(fresh)).toMatchObject({ status: 'complete' })
  })

  test('takes up what a closed page left behind, and leaves what another page is at', async () => {
    // A claim left for 30 minutes counts as abandoned and is taken over; one of a minute ago still
    // belongs to the page that made it.
    const [left] = await sell(shop, { status: 'processing', updated: ago(30) })
    const [busy] = await sell(shop, { status: 'processing', updated: ago(1) })
    await queue.runPostingTick()
    expect([await sale(left), await sale(busy)]).toMatchObject([
      { status: 'complete' },
      { status: 'processing' },
    ])
    const [contested] = await sell(shop)
    // Both claims go out at once and exactly one may win, or the same sale would be worked on
    // twice. Sorting puts false first, so it doesn't matter which one that is.
    const claims = await Promise.all([1, 2].map(() => rows.claimPosting('sales', contested ?? '', shop.id)))
    expect(claims.sort()).toEqual([false, true])
  })

  test("posts a paid online order, and of a marketplace's order only the cost", async () => {
    const [group] = await backend.database.query<{ id: string }>(
      `insert into marketplace_order_groups (group_number) values ('G1') returning id`,
    )
    // The total of 85 is the subtotal of 100 less a discount of 15, of which 5 was paid by gift
    // card. The two vases cost 7 each.
    const order = async (number: string, payment: string, groupId: string | null) => {
      const [row] = await backend.database.query<{ id: string }>(
        `insert into online_orders (store_id, order_number, total_amount, subtotal, discount_amount, attribution, payment_method,
           payment_status, marketplace_order_group_id)
         values ($1, $2, 85, 100, 15, '{"discount_breakdown": {"gift_card_discount": 5}}', 'card', $3, $4) returning id`,
        [shop.id, number, payment, groupId],
      )
      await backend.database.query(
        `with product as (insert into products (store_id, name) values ($1, 'Vase') returning id),
           variant as (insert into product_variants (store_id, product_id, sku, price, cost_price) select $1, id, $3, 5, 7 from product returning id)
         insert into online_order_items (order_id, store_id, variant_id, product_name, quantity, unit_price, total_price)
         select $2, $1, id, 'Vase', 2, 50, 100 from variant`,
        [shop.id, row?.id, number],
      )
      return row?.id ?? ''
    }
    const paid = await order('A1', 'paid', null)
    const unpaid = await order('A2', 'pending', null)
    const marketplace = await order('A3', 'paid', group?.id ?? null)
    actAs(backend, await addEmployee(backend, shop, 'cashier'))
    await queue.runPostingTick()
    const lines = await backend.database.query(
      `select account_code as code, debit_amount as debit from journal_entry_lines l join chart_of_accounts a on a.id = l.account_id
       join journal_entries e on e.id = l.journal_entry_id where e.reference_id = $1 and debit_amount > 0 order by 1`,
      [paid],
    )
    // A card payment goes to 1002 with 85. The discount of 15 is split into 5 for the gift card
    // and 10 for the rest, which brings the debits of the sale to 100; the cost of 2 x 7 = 14
    // comes from an entry of its own.
    expect(lines).toEqual([
      { code: '1002', debit: 85 },
      { code: '2003', debit: 5 },
      { code: '4003', debit: 10 },
      { code: '5001', debit: 14 },
    ])
    expect(await entriesOf(marketplace)).toEqual([{ type: 'ONLINE_ORDER_COGS', total: 14 }])
    expect(await entriesOf(unpaid)).toEqual([])
    actAs(backend, shop.token)
    // The paid order and the marketplace order are complete. The unpaid one is not even counted as
    // pending.
    expect(await status.getPostingQueueCounts(shop.id)).toMatchObject({ complete24h: 2, pending: 0 })
  })

  test('posts nothing while an operator looks at all stores', async () => {
    const [waiting] = await sell(shop)
    // Answers the next backend call with success, so that the page can switch to all stores
    // although this user is no operator. Only that one call is replaced.
    vi.spyOn(context.backendClient, 'rpc').mockResolvedValueOnce({ error: null } as never)
    await context.setSuperAdminContext()
    await queue.runPostingTick()
    // Left on, this mode would keep later ticks from posting.
    context.clearSuperAdminContext()
    expect(await sale(waiting)).toMatchObject({ status: 'pending' })
  })
})

describe('the state of the queue', () => {
  test('lists, counts and resets what failed', async () => {
    const failed = await sell(shop, { status: 'failed', failures: 10, created: ago(60) }, 3)
    const [done] = await sell(shop, { status: 'complete' })
    expect(await status.getPostingQueueCounts(shop.id)).toEqual({
      failed: 3,
      pending: 0,
      processing: 0,
      complete24h: 0,
    })
    // The newest come first: the finished sale, then the last of the failed batch. A limit of 4
    // lists only two of the four sales here.
    expect((await status.getPostingQueueItems(shop.id, undefined, 4)).map(({ id }) => id)).toEqual([
      done,
      failed[2],
    ])
    expect(await status.retryPostingQueueItem(done ?? '', shop.id)).toEqual({ success: true })
    // The id of a store matches neither a sale nor an order, which gives a result with an error
    // text and not an exception.
    expect(await status.retryPostingQueueItem(second.id, shop.id)).toEqual({
      success: false,
      error: 'Not found in sales or online orders',
    })
    // Counts the three failed sales and not the finished one. They go back to pending with no
    // failures and no error, so a second call finds nothing to reset.
    expect(await status.retryAllFailedPostings(shop.id)).toEqual({ success: true, count: 3 })
    expect(await sale(failed[0])).toEqual({ status: 'pending', failures: 0, error: null })
    expect(await status.retryAllFailedPostings(shop.id)).toEqual({ success: true, count: 0 })
  })

  test('leaves out an online order until it is paid', async () => {
    const [{ id = '' } = {}] = await backend.database.query<{ id: string }>(
      `insert into online_orders (store_id, order_number, total_amount) values ($1, 'W1', 85) returning id`,
      [shop.id],
    )
    const listed = async (filter?: 'pending') =>
      (await status.getPostingQueueItems(shop.id, filter)).map((item) => item.id)
    // Gathers what the four ways into the queue say about the order. The elements run in sequence,
    // so the retry comes after the reads and can't affect them.
    const seen = async () => [
      (await status.getPostingQueueCounts(shop.id)).pending,
      await listed(),
      await listed('pending'),
      (await status.retryPostingQueueItem(id, shop.id)).success,
    ]
    expect(await seen()).toEqual([0, [], [], false])
    await backend.database.query(`update online_orders set payment_status = 'paid' where id = $1`, [id])
    // Payment alone brings the order into the queue; no other column was changed.
    expect(await seen()).toEqual([1, [id], [id], true])
  })
})

test('the queue starts once a page: after 5 seconds, then every 15, while a store is open', async () => {
  const { startAccountingQueue } = await import('./start-accounting-queue.ts')
  context.setGlobalStoreContext(shop.id)
  // Has to come before the start, or the queue would set real timers that the test can't advance.
  vi.useFakeTimers()
  // Each tick stops at its first query, so the number of calls equals the number of ticks. The
  // error also shows that a failed tick doesn't end the later ones.
  const asked = vi.spyOn(context.backendClient, 'from').mockImplementation(() => {
    throw new Error('no connection')
  })
  startAccountingQueue()
  // The second start must add no timers, otherwise the counts below would double.
  startAccountingQueue()
  const ticks = []
  for (let second = 5; second <= 30; second += 5) {
    await vi.advanceTimersByTimeAsync(5000)
    ticks.push(asked.mock.calls.length)
  }
  // Ticks come at 5, 15 and 30 seconds: the 15 seconds count from the start and not from the first
  // tick.
  expect(ticks).toEqual([1, 1, 2, 2, 2, 3])
  // With no store open the timers still fire during the next minute, but no query goes out.
  context.setGlobalStoreContext(null)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked).toHaveBeenCalledTimes(3)
  vi.useRealTimers()
  asked.mockRestore()
})
