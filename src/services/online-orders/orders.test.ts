/*
 * Checks the online order service and its neighbours (stock, books, refunds, mails, notes,
 * messages, reviews) through the real service calls against one test database. openOrder builds a
 * new store with one product and one unpaid order, and the tests drive that order through statuses
 * and payments, then read stock and account balances back by SQL. The database, the signed-up
 * account and the list of sent mails are shared by the tests, so assertions filter by store, order
 * or address. Mails and postings are background work: a test has to call runJobs or runPostingTick
 * before it can expect their result.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, expect, test, vi } from 'vitest'
import { roundToCents } from '@/foundation/money/money'
import { newId } from '@/foundation/runtime/new-id'
import { openTestApp } from '../../../backend/testing/app-client.ts'
import { recordEvents, runJobs } from '../../../backend/testing/jobs.ts'
import { returnUnit } from '../../../backend/testing/online-returns.ts'
import { addEmployee, openShop } from '../../../backend/testing/shops.ts'

/**
 * Static imports are evaluated before this statement, so the service modules below are loaded with
 * await import to run after the app is open. Turning one of them into a static import would change
 * that order.
 */
const backend = await openTestApp()
afterAll(() => backend.close())
const { backendClient } = await import('@/foundation/backend/backend-client')
const {
  OnlineOrdersService: orders,
  ordersPageQuery,
  orderStatsQuery,
  orderUnitsQuery,
  sameGoodsQuery,
} = await import('./online-orders-service')
const { OnlineOrderItemsService: items } = await import('./online-order-items-service')
const notes = await import('./order-notes-service')
const { getProductsByBarcode } = await import('../products/product-lookup')
const { addUnitBarcode, checkBarcodeAvailability } = await import('../products/barcode-units')
const { fillOrderNoteTemplate } = await import('./note-tokens')
const { messagingService: messaging } = await import('../messaging/messaging-service')
const { getCustomerPresence } = await import('../messaging/inbox-service')
const { ProductReviewsService: reviews } = await import('../reviews/product-reviews-service')
const { runPostingTick } = await import('../accounting/posting-queue')
const { QueryClient, QueryObserver } = await import('@tanstack/react-query')

/**
 * One account serves the whole file. openOrder makes it an owner of each store it opens, and a
 * test that needs another person makes a separate client from that person's token.
 */
const { data: account } = await backendClient.auth.signUp({
  email: 'grace@shop.test',
  password: 'Difference1',
})
/**
 * The row type says string for every column, whatever the database returns, so figures are passed
 * through Number or cast in the query before they are compared.
 */
const sql = (text: string, ...values: unknown[]) =>
  backend.database.query<Record<string, string>>(text, values)
/**
 * Gives the first column of the first row, or an empty string when there is no row. Number('') is
 * 0, so an account that does not exist reads as a balance of 0 instead of failing.
 */
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await sql(text, ...values))[0] ?? {})[0] ?? ''

/** A store with 10 mugs that cost it 20, and an unpaid order of 2 for 116, tax included. */
async function openOrder() {
  const shop = await openShop(backend, 'Harbour')
  const store = shop.id
  await sql(
    `insert into user_stores (user_id, store_id, role) values ($1, $2, 'owner')`,
    account.user?.id,
    store,
  )
  // Runs before any product or order exists. The account codes that the tests post to and read are
  // looked up per store in chart_of_accounts.
  await sql(`select app.provision_store($1, 'retail')`, store)
  const category = await value(
    `insert into categories (store_id, name) values ($1, 'Test') returning id`,
    store,
  )
  const product = await value(
    `insert into products (store_id, name, category_id) values ($1, 'Mug', $2) returning id`,
    store,
    category,
  )
  // The price includes tax: 2 × 58 = 116, which is the order's 100 plus 16. The cost price of 20
  // makes the two mugs worth 40 in the books, the figure that the cost postings below use.
  const variant = await value(
    `insert into product_variants (store_id, product_id, sku, price, cost_price) values ($1, $2, 'M', 58, 20) returning id`,
    store,
    product,
  )
  // The conflict clause covers a stock row that already exists for the variant, so the count is 10
  // either way.
  await sql(
    `insert into inventory_tracking (store_id, variant_id, stock) values ($1, $2, 10) on conflict (variant_id) do update set stock = 10`,
    store,
    variant,
  )
  // A random address per order lets a test pick out its own mails from the shared list.
  const email = `${randomUUID()}@buyer.test`
  // The order comes first because its line needs the id. The amounts are given here and again on
  // the line, so they have to be kept in step by hand.
  const { id } = await orders.create(
    { total_amount: 116, subtotal: 100, tax_amount: 16, customer_name: 'Ada King', customer_email: email },
    store,
  )
  await items.create(
    {
      order_id: id,
      product_id: product,
      variant_id: variant,
      product_name: 'Mug',
      quantity: 2,
      unit_price: 58,
      total_price: 116,
    },
    store,
  )
  const stock = async () =>
    Number(await value('select stock from inventory_tracking where variant_id = $1', variant))
  // Posts directly to the books, without the posting queue: the amount goes to the debit of the
  // first account code and to the credit of the second. The reference is the id of the order or
  // return that the posting belongs to.
  const post = (kind: string, reference: string, amount: number, debit: string, credit: string) =>
    sql(
      `select app.post_transfer($1, $2, $3, 'T', 't', 't', $4, array[$5, 't'], array[$6, 't'])`,
      store,
      kind,
      reference,
      amount,
      debit,
      credit,
    )
  const balance = async (code: string) =>
    Number(
      await value(
        'select balance from chart_of_accounts where store_id = $1 and account_code = $2',
        store,
        code,
      ),
    )
  /** As the product editor saves it. */
  const saveVariant = (changes: { tracking_mode?: string; cost_price?: number }) =>
    backendClient
      .rpc('update_product_with_variants', {
        p_store_id: store,
        p_product: { id: product },
        p_variants: [{ id: variant, ...changes }],
      })
      .throwOnError()
  return { shop, store, id, email, category, product, variant, stock, post, balance, saveVariant }
}

// Both changes are sent twice at the same time, so each side effect has to be tied to the actual
// change of status and not to the call.
test('shipping stamps the order, mails the customer and emits once; cancelling gives the stock back once', async () => {
  const { store, id, email, stock } = await openOrder()
  // Recording starts after openOrder, so the events of creating the order are not among those
  // compared below.
  const takeEvents = await recordEvents(backend)
  await Promise.all(
    [1, 2].map(() => orders.update(id, { order_status: 'shipped', tracking_number: 'T-9' }, store)),
  )
  expect((await orders.getById(id, store))?.shipped_at).not.toBeNull()
  // 10 − 2 = 8. Had both calls taken the goods, it would be 6.
  expect(await stock()).toBe(8)
  // Two calls, yet one event of each type. They are sorted because their order is not part of the
  // check.
  expect((await takeEvents()).map(({ type }) => type).sort()).toEqual(['order.shipped', 'order.updated'])
  // The mails wait in the queue until this runs. The first one is about the order being received,
  // the second carries the tracking number.
  await runJobs(backend)
  expect(backend.mails.filter(({ to }) => to === email)).toMatchObject([
    { subject: expect.stringContaining('has been received') },
    { text: expect.stringContaining('T-9') },
  ])
  // Once the goods have left, neither the lines nor the order can be deleted, as the cancellation
  // still needs them to give back the right stock.
  await expect(items.deleteByOrderId(id, store)).rejects.toThrow('no longer')
  await expect(orders.delete(id, store)).rejects.toThrow()

  await Promise.all([1, 2].map(() => orders.updateStatus(id, 'cancelled', store)))
  // Back to 10, not 12: the second cancellation finds nothing left to give back.
  expect(await stock()).toBe(10)
})

test('a cancellation frees the coded units that the order took, not those sold since', async () => {
  const { store, id, variant, stock } = await openOrder()
  await sql(`update product_variants set tracking_mode = 'barcode' where id = $1`, variant)
  // now() is the same for the whole statement, so adding n seconds is what gives the units
  // distinct ages. Without it, which two of the three the order takes would be open.
  await sql(
    `insert into barcode_inventory (store_id, variant_id, barcode, created_at) select $1, $2, 'U' || n, now() + n * interval '1 second' from generate_series(1, 3) n`,
    store,
    variant,
  )
  await orders.updateStatus(id, 'shipped', store)
  // Whoever packs it reads which of the equal units are meant.
  const [order] = await orders.getAll(store)
  // Narrows the type for the lines below and stops with a clear message if the list is empty.
  if (!order) throw new Error('No order')
  expect((await new QueryClient().fetchQuery(orderUnitsQuery(order))).map(({ barcode }) => barcode)).toEqual([
    'U1',
    'U2',
  ])
  // A sale outside the order takes the third unit, U3, so now all three are sold and the
  // cancellation has to tell them apart.
  await sql('select app.take_stock($1, $2, 1)', store, variant)
  await orders.updateStatus(id, 'cancelled', store)
  // U1 and U2 are free again, which makes 2. U3 was sold to somebody else and stays sold.
  expect(await stock()).toBe(2)
  expect(
    await value(`select barcode from barcode_inventory where variant_id = $1 and status = 'sold'`, variant),
  ).toBe('U3')
})

test('a unit that came back of an order is scanned in again once a part of the order is refunded', async () => {
  const { store, id, variant, stock, saveVariant } = await openOrder()
  await saveVariant({ tracking_mode: 'barcode' })
  // Exactly as many units as the order needs, so delivering it leaves none and every later change
  // in the count comes from a unit coming back.
  await sql(
    `insert into barcode_inventory (store_id, variant_id, barcode) select $1, $2, 'U' || n from generate_series(1, 2) n`,
    store,
    variant,
  )
  await orders.update(id, { order_status: 'delivered', payment_status: 'paid' }, store)
  expect(await stock()).toBe(0)
  // While the order holds U1 as sold, its code is taken and cannot be entered a second time.
  await expect(addUnitBarcode('U1', variant, store)).rejects.toThrow('already exists')
  // The last argument is how much the caller believes was refunded so far. The refund itself moves
  // no stock, it is what lets a sold code be scanned in again.
  await orders.refundInPart(store, id, randomUUID(), 20, 0)
  await addUnitBarcode('U1', variant, store)
  expect(await stock()).toBe(1)
  // Cancelling it later brings back only the other one.
  await orders.updateStatus(id, 'cancelled', store)
  // Stock goes from 1 to 2 and not to 3: U1 was already scanned in, so the cancellation frees U2
  // alone.
  expect(await stock()).toBe(2)
})

test('a till sells the unit that its customer holds, and the online order that was given it gets another', async () => {
  const { store, id, variant } = await openOrder()
  await sql(`update product_variants set tracking_mode = 'barcode' where id = $1`, variant)
  // Splits the string into single letters and makes each unit as many seconds younger as its
  // character code, so alphabetical order is also order of age.
  const addUnits = (codes: string) =>
    sql(
      `insert into barcode_inventory (store_id, variant_id, barcode, created_at)
       select $1, $2, code, now() + ascii(code) * interval '1 second' from unnest(string_to_array($3, null)) code`,
      store,
      variant,
      codes,
    )
  await addUnits('ABCD')
  // Gives the order its units without changing its status, so it holds stock while it is still
  // pending.
  await sql('select app.set_order_stock($1, true)', id)
  // Lists the units the order holds at this moment, in alphabetical order. It joins on the ids
  // stored with the order, so it shows a swap as soon as the till has made one.
  const units = () =>
    value(
      `select string_agg(barcode, ' ' order by barcode) from online_orders o
       join barcode_inventory u on u.id = any (o.stock_unit_ids) where o.id = $1 and u.status = 'sold'`,
      id,
    )
  // Asks both lookups that take a scanned code and requires them to agree, so a product cannot be
  // found by one and refused by the other.
  const isFound = async (code: string) => {
    const rows = await getProductsByBarcode(code, store)
    const { available } = await checkBarcodeAvailability(code, store)
    expect(available).toBe(rows.length > 0)
    return available
  }
  // Returns the error message, or undefined when the sale went through. The total comes from
  // compute_checkout_totals first, because the sale is sent together with the total that the till
  // shows.
  const sell = async (...scanned_barcodes: string[]) => {
    const lines = [{ variant_id: variant, quantity: scanned_barcodes.length, scanned_barcodes }]
    const { data } = await backendClient
      .rpc('compute_checkout_totals', { p_store_id: store, p_input: { items: lines } })
      .throwOnError()
    const sale = { items: lines, total: data.total, payment_method: 'cash' }
    return (await backendClient.rpc('create_pos_sale', { p_store_id: store, p_payload: sale })).error?.message
  }
  expect(await units()).toBe('A B')
  // Read before the sale on purpose: the packing query below is given this older copy of the order
  // and must still return the units that the order holds now.
  const [listedOrder] = await orders.getAll(store)
  if (!listedOrder) throw new Error('No order')
  // A belongs to the order, yet it can be found and sold: the customer at the till has it in hand,
  // and another unit can take its place in the order.
  expect(await isFound('A')).toBe(true)
  expect(await sell('A')).toBeUndefined()
  expect(await isFound('A')).toBe(false)
  // The till names C, the oldest one left, where it sells another without a scan.
  expect(await units()).toBe('B D')
  const unitsToPack = await new QueryClient().fetchQuery(orderUnitsQuery(listedOrder))
  expect(unitsToPack.map(({ barcode }) => barcode)).toEqual(['B', 'D'])
  // What is sold, being packed or the last one there is stays where it went.
  expect(await sell('A')).toContain('no longer available')
  // Once the order is being packed, its units can no longer be exchanged, so B is refused although
  // C is still free.
  await sql(`update online_orders set order_status = 'processing' where id = $1`, id)
  expect(await isFound('B')).toBe(false)
  expect(await sell('B')).toContain('no longer available')
  await sql(`update online_orders set order_status = 'confirmed' where id = $1`, id)
  // C was the last free unit. After this sale nothing could replace B in the order, so B is
  // refused even though the order is merely confirmed.
  expect(await sell('C')).toBeUndefined()
  expect(await isFound('B')).toBe(false)
  expect(await sell('B')).toContain('no longer available')
  expect(await units()).toBe('B D')

  // Releases B and D. With the 22 new letters that makes 24 free units; the order takes 12 of them
  // and 12 are left.
  await sql('select app.set_order_stock($1, false)', id)
  await addUnits('EFGHIJKLMNOPQRSTUVWXYZ')
  await sql('update online_order_items set quantity = 12 where order_id = $1', id)
  await sql('select app.set_order_stock($1, true)', id)
  // The till sells all 12 units that the order holds, which needs exactly the 12 others as
  // replacements. This fails if the units being sold, or one replacement twice, were counted as
  // available.
  expect(await sell(...String(await units()).split(' ')), 'a whole case').toBeUndefined()
})

test('an order that lapses brings back its own units, also of goods that got their codes meanwhile', async () => {
  const { store, id, variant, stock, balance, saveVariant } = await openOrder()
  const units = async (status: string) =>
    (
      await sql(
        'select barcode from barcode_inventory where variant_id = $1 and status = $2 order by 1',
        variant,
        status,
      )
    ).map(({ barcode }) => barcode)
  // Confirming comes first and the stock is taken by the next statement, while the mugs are still
  // counted by quantity. The order therefore holds two mugs without codes.
  await orders.updateStatus(id, 'confirmed', store)
  await sql('select app.set_order_stock($1, true)', id)
  // All ten are on the shelf and are scanned there, as the editor does before the change is saved.
  const codes = ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 'I', 'J']
  const rows = codes.map((barcode) => ({ barcode, variant_id: variant, store_id: store }))
  // Inserted one after another, not in parallel, so that A and B are the oldest and the result
  // below is predictable.
  for (const row of rows) await backendClient.from('barcode_inventory').insert(row).throwOnError()
  await saveVariant({ tracking_mode: 'barcode' })
  // Switching to codes keeps the count at 8 and marks two of the ten scanned units as the ones the
  // order holds. No goods came in or went out, so the books stay at 0.
  expect([await stock(), await units('sold'), await balance('1201')]).toEqual([8, ['A', 'B'], 0])

  // Sells C and D outside the order, which brings the count to 6. The cancellation then returns A
  // and B, 6 + 2 = 8, and leaves C and D sold.
  await sql('select app.take_stock($1, $2, 2)', store, variant)
  await orders.updateStatus(id, 'cancelled', store)
  expect([await stock(), await units('sold')]).toEqual([8, ['C', 'D']])

  // The other way round, its units are there when the goods are tracked by unit again.
  await sql(`update online_orders set order_status = 'confirmed' where id = $1`, id)
  // The order takes A and B again while codes are in use, and is cancelled after the switch back
  // to quantities. The count has to rise by 2 and the two units have to be freed as well, or they
  // would be missing at the next switch.
  await sql('select app.set_order_stock($1, true)', id)
  await saveVariant({ tracking_mode: 'quantity' })
  await orders.updateStatus(id, 'cancelled', store)
  expect([await stock(), await units('sold')]).toEqual([8, ['C', 'D']])
})

// Two mugs were shipped without codes. When they come back there is no unit to free, so they count
// neither as stock nor as value until somebody scans them.
test('goods that got codes after they were shipped are in the books once, when they are scanned in again', async () => {
  const { store, id, variant, stock, post, balance, saveVariant } = await openOrder()
  await orders.update(id, { order_status: 'shipped', payment_status: 'paid' }, store)
  // Books the cost of the two shipped mugs by hand: 2 × 20 = 40 leaves the goods account 1201 at
  // −40.
  await post('ONLINE_ORDER_COGS', id, 40, '5001', '1201')
  const scan = (barcode: string) =>
    backendClient
      .from('barcode_inventory')
      .insert({ barcode, variant_id: variant, store_id: store })
      .throwOnError()
  // Eight codes for the eight mugs still in stock, so the switch to codes changes neither count
  // nor value.
  for (let unit = 1; unit <= 8; unit++) await scan(`K${unit}`)
  await saveVariant({ tracking_mode: 'barcode' })
  await orders.updateStatus(id, 'cancelled', store)
  // The cancellation alone leaves the stock at 8 and the account at −40. If it booked the 40 back
  // here, the scans below would book it a second time.
  expect([await stock(), await balance('1201')]).toEqual([8, -40])
  // Each scan adds one mug and its cost of 20: 8 + 2 = 10 and −40 + 2 × 20 = 0.
  await scan('K9')
  await scan('K10')
  expect([await stock(), await balance('1201')]).toEqual([10, 0])
})

// The pairs are the cost prices of mug and cup at the time of sale. Zero and one cent are included
// because a cost of nothing, or one that nearly rounds away, must still lead to the present cost
// price later.
test.each([
  [0, 0],
  [0.01, 7],
  [20, 7],
])(
  'goods of a cancelled order that cost %d and %d when they were sold are in the books at their present cost price',
  async (cost, cupCost) => {
    const { store, id, product, variant, stock, balance, saveVariant } = await openOrder()
    // Inserts the cup and its stock row in one statement. The cup keeps its cost price through the
    // test, while the price of the mug is changed twice.
    const cup = await value(
      `with variant as (
         insert into product_variants (store_id, product_id, sku, price, cost_price) values ($1, $2, 'C', 9, $3) returning id)
       insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 10 from variant returning variant_id`,
      store,
      product,
      cupCost,
    )
    // Written by SQL before the order ships, so it is the cost at which the goods are sold.
    await sql('update product_variants set cost_price = $2 where id = $1', variant, cost)
    const cups = { product_name: 'Cup', quantity: 2, unit_price: 9, total_price: 18 }
    await items.create({ order_id: id, product_id: product, variant_id: cup, ...cups }, store)
    await orders.update(id, { order_status: 'shipped', payment_status: 'paid' }, store)
    // Posts the sale at the old costs. What follows corrects a finished posting.
    await runPostingTick()
    // One cup has come back.
    await sql(
      `with request as (
         insert into returns (store_id, online_order_id, status) values ($1, $2, 'processed') returning id)
       insert into return_items (return_id, inventory_id, quantity_returned, item_status)
       select id, $3, 1, 'approved' from request`,
      store,
      id,
      cup,
    )
    await saveVariant({ cost_price: 3000 })
    // Taken after the price change to 3000, so the revaluation of the mugs already in stock is not
    // part of the differences below.
    const before = await balance('1201')
    // Rounded because subtracting two balances can leave a tiny binary remainder, which toBe and
    // toEqual would not accept.
    const change = async () => roundToCents((await balance('1201')) - before)
    await orders.updateStatus(id, 'cancelled', store)
    // Two mugs return at 3000 each and one cup at its own cost, since the other cup came back
    // earlier. With a cup cost of 7 that is 6007.
    expect([await stock(), await change()]).toEqual([10, 2 * 3000 + cupCost])
    await saveVariant({ cost_price: 1000 })
    await orders.update(id, { payment_status: 'refunded' }, store)
    // Lowering the price by 2000 revalues the 10 mugs by −20000: 6007 − 20000 = −13993. The refund
    // before this check must leave the goods account alone, as the goods are already back.
    expect(await change()).toBe(2 * 3000 + cupCost - 10 * 2000)
    await orders.updateStatus(id, 'shipped', store)
    // Shipping again takes out two mugs at 1000 and the one cup: −13993 − 2000 − 7 = −16000. That
    // is the 8 mugs left, each worth 2000 less than at the start, and the cup cancels out.
    expect([await stock(), await change()]).toEqual([8, -8 * 2000])
  },
)

test('a new cost price counts for all goods of an order that was returned in part and cancelled before it was posted', async () => {
  const { shop, store, id, stock, balance, saveVariant } = await openOrder()
  await orders.update(id, { payment_status: 'paid' }, store)
  // One of the two mugs comes back before the cancellation, which must therefore return just the
  // other one.
  await returnUnit(backend, shop, id)
  await orders.updateStatus(id, 'cancelled', store)
  await saveVariant({ cost_price: 30 })
  // The sale, the return and the cancellation are posted here for the first time, after the cost
  // price has already changed.
  await runPostingTick()
  // The ten that cost 20 were there before the books.
  expect([await stock(), await balance('1201')]).toEqual([10, 10 * 30 - 10 * 20])
})

// Saving the product with a list that leaves a size out removes that size. The order still points
// to the removed variant, so stock has to find its way to the new one with the same sku.
test('a cancelled order gives its goods to the size that was added again since, and takes them from it', async () => {
  const { store, id, product, variant, balance } = await openOrder()
  const save = (...variants: object[]) =>
    backendClient
      .rpc('update_product_with_variants', {
        p_store_id: store,
        p_product: { id: product, has_variants: true },
        p_variants: variants as never,
      })
      .throwOnError()
  await orders.update(id, { payment_status: 'paid' }, store)
  // Its goods are on the shelf, where they would be counted for the new size.
  await expect(save({ sku: 'L', price: 58, stock: 10 })).rejects.toThrow('Still to be packed')
  // Without a stock figure the new size is accepted. The ids come back in the order of the list
  // sent, so the second one is L.
  const { data } = await save({ id: variant }, { sku: 'L', price: 58 })
  const large = { id: data.variant_ids[1] }
  // Leaves M out of the list and so removes it. Adding it again with a count is refused next,
  // because the mugs of the unpacked order would be in that count.
  await save(large)
  await expect(save(large, { sku: 'M', price: 58, stock: 10 })).rejects.toThrow('Still to be packed')
  const row = { product: { id: product }, variants: [{ sku: 'M', price: 58, stock: 10 }], custom_fields: [] }
  const imported = { p_store_id: store, p_rows: [row], p_is_import: true }
  // An import reports the refusal in the result of the row concerned and not as an error of the
  // whole call, so it is checked in the data.
  expect((await backendClient.rpc('write_product_rows', imported)).data).toEqual([
    { error: expect.objectContaining({ message: expect.stringContaining('Still to be packed') }) },
  ])
  // After shipping, the ordered mugs are no longer on the shelf and cannot be counted twice, which
  // is why M with a stock of 1 is accepted below.
  await orders.update(id, { order_status: 'shipped' }, store)
  await runPostingTick()
  await save({ sku: 'M', price: 58, cost_price: 30, stock: 1 })
  const before = await balance('1201')
  // Reads the variant that is not deleted, since the removed one has the sku M too. The second
  // figure is the change of the goods account since M was added again.
  const change = async () => [
    Number(
      await value(
        `select stock from inventory_tracking join product_variants v on v.id = variant_id
         where v.store_id = $1 and sku = 'M' and deleted_at is null`,
        store,
      ),
    ),
    (await balance('1201')) - before,
  ]
  await orders.updateStatus(id, 'cancelled', store)
  // 1 + 2 = 3 mugs, booked at the cost price of the new size: 2 × 30 = 60. Shipping again takes
  // the same two and the same 60 back out.
  expect(await change()).toEqual([3, 60])
  await orders.updateStatus(id, 'shipped', store)
  expect(await change()).toEqual([1, 0])
})

test('a refund reverses what returns have left, once, and paying again keeps the finished posting', async () => {
  const { store, id, post, balance, stock } = await openOrder()
  await orders.update(id, { payment_status: 'paid' }, store)
  // Books the sale as one entry of three lines: 116 into 1002, against 100 of revenue in 4001 and
  // 16 of tax in 2101.
  await sql(
    `select app.post_entry($1, jsonb_build_object('entry_number', 'E', 'entry_date', current_date, 'reference_type', 'ONLINE_ORDER', 'reference_id', $2::text),
       (select jsonb_agg(jsonb_build_object('account_id', id, 'debit_amount', d, 'credit_amount', c)) from chart_of_accounts
        join (values ('1002', 116, 0), ('4001', 0, 100), ('2101', 0, 16)) l (code, d, c) on code = account_code where store_id = $1))`,
    store,
    id,
  )
  await post('ONLINE_ORDER_COGS', id, 40, '5001', '1201')
  // Marks the posting as finished, so the changes below have to correct the books and not wait for
  // the queue.
  await sql(`update online_orders set accounting_status = 'complete' where id = $1`, id)
  const returned = await value(
    `insert into returns (store_id, online_order_id, status) values ($1, $2, 'processed') returning id`,
    store,
    id,
  )
  // The return pays back 25 plus 4 of tax. That leaves 116 − 29 = 87 in 1002 and 16 − 4 = 12 in
  // 2101.
  await post('RETURN', returned, 25, '4004', '1002')
  await post('RETURN_TAX', returned, 4, '2101', '1002')
  const books = () => Promise.all(['1002', '2101', '5001'].map(balance))

  await Promise.all([1, 2].map(() => orders.update(id, { payment_status: 'refunded' }, store)))
  // The refund takes out the remaining 87 and 12, not the full 116 and 16, and does so once for
  // two calls. The cost of 40 stays, because the goods have not come back.
  expect(await books()).toEqual([0, 0, 40])
  expect(await orders.update(id, { payment_status: 'paid' }, store)).toMatchObject({
    accounting_status: 'complete',
  })
  // Paying again restores what was there before the refund, so what was returned earlier stays
  // returned.
  expect(await books()).toEqual([87, 12, 40])
  await orders.update(id, { payment_status: 'refunded', order_status: 'cancelled' }, store)
  // With the cancellation the goods return too: their cost is reversed to 0 and the stock is 10.
  expect([...(await books()), await stock()]).toEqual([0, 0, 0, 10])
})

test('an order marked paid by mistake leaves the books when that is corrected, also while it is being posted', async () => {
  const { store, id, post, balance } = await openOrder()
  const mark = (payment_status: string) => orders.update(id, { payment_status }, store)
  // Paid and corrected before the queue has run. The lines that follow play a posting that had
  // already begun and finishes too late.
  await mark('paid')
  await mark('pending')
  await post('ONLINE_ORDER', id, 116, '1002', '4001')
  await sql(`update online_orders set accounting_status = 'complete' where id = $1`, id)
  // The late posting brought in 116, but the order is pending by then, so finishing it has to end
  // at 0.
  expect(await balance('1002')).toBe(0)
  await mark('paid')
  // The order was posted once, so from here on each change of payment shows in the books without
  // another posting run.
  expect(await balance('1002')).toBe(116)
  await mark('failed')
  expect(await balance('1002')).toBe(0)
})

test('what a store was paid for an order is in cash or in the bank as it says, also once that is corrected', async () => {
  const { store, id, balance } = await openOrder()
  // 1001 holds cash and 1002 holds what came in by bank.
  const money = () => Promise.all(['1001', '1002'].map(balance))
  const markPaid = (payment_method: string) =>
    orders.update(id, { payment_status: 'paid', payment_method }, store)
  await markPaid('cash')
  await runPostingTick()
  expect(await money()).toEqual([116, 0])
  await orders.update(id, { payment_status: 'refunded' }, store)
  expect(await money()).toEqual([0, 0])
  // A refund in cash is recorded as due, with no time of sending: nothing has been handed over
  // yet.
  expect(
    await sql('select provider, sent_at is null as is_due from refunds where online_order_id = $1', id),
  ).toEqual([{ provider: 'cash', is_due: true }])
  await orders.update(id, { payment_status: 'pending' }, store)
  // The order was posted to cash before. Being paid again by bank, its 116 has to go to the other
  // account.
  await markPaid('bank')
  expect(await money()).toEqual([0, 116])
  // It would be refunded from cash then.
  await expect(orders.update(id, { payment_method: 'cash' }, store)).rejects.toThrow(
    'when it is marked as paid',
  )
  // The method can be corrected together with the paid status. Setting the order to pending must
  // then empty the account that the money was moved to, or one of the two would keep 116 and the
  // other show −116.
  await markPaid('cash')
  await orders.update(id, { payment_status: 'pending' }, store)
  expect(await money()).toEqual([0, 0])
})

test('an order that was called refunded by mistake, before it was paid, can still be paid in cash', async () => {
  const { store, id, balance } = await openOrder()
  // Nothing was paid, so there is nothing to give back. This status must not keep the later
  // payment out of the books.
  await orders.update(id, { payment_status: 'refunded' }, store)
  await orders.update(id, { payment_status: 'paid', payment_method: 'cash' }, store)
  await runPostingTick()
  expect([await balance('1001'), await balance('1002')]).toEqual([116, 0])
})

test('of two people who say that an order was paid differently, the second hears of the first', async () => {
  const { store, id } = await openOrder()
  // Stands for a customer who began an online payment. Each markPaid call below sends the order as
  // it was seen in this state.
  await sql(`update online_orders set payment_method = 'paystack' where id = $1`, id)
  const seen = await orders.getById(id, store)
  const markPaid = (payment_method: string) =>
    orders.update(id, { payment_status: 'paid', payment_method }, store, seen ?? undefined)
  await markPaid('cash')
  // The order is paid in cash by now and the caller saw it as pending, so a different method is
  // refused instead of overwriting the first.
  await expect(markPaid('bank')).rejects.toThrow('This order has changed meanwhile')
  // The same request with the same outdated view succeeds, because the order already is as it
  // asks.
  expect((await markPaid('cash'))?.payment_method).toBe('cash')
  await orders.update(id, { payment_status: 'pending' }, store)
  await sql(`update online_orders set payment_method = 'paystack' where id = $1`, id)
  // Repeated, as after a lost response.
  for (const _ of [1, 2]) expect((await markPaid('bank'))?.payment_method).toBe('paystack')
})

test('an order whose goods came back and were refunded is not marked as unpaid', async () => {
  const { shop, store, id, balance } = await openOrder()
  await orders.update(id, { payment_status: 'paid' }, store)
  const { data } = await returnUnit(backend, shop, id)
  // The price of one mug, tax included.
  expect(data?.to_send).toBe(58)
  await expect(orders.update(id, { payment_status: 'pending' }, store)).rejects.toThrow(
    'returned and paid back',
  )
  // The cost of the two mugs is 40, and the returned one takes 20 off again.
  await runPostingTick()
  // One mug of two.
  expect(await balance('5001')).toBe(20)
})

test('a partially refunded order counts as a paid one does, unless nobody ever paid it', async () => {
  const { store, id, product } = await openOrder()
  // Some of the figures below cover products sold online, so the mug has to be one.
  await sql('update products set is_online_enabled = true where id = $1', product)
  // Reads eight totals from eight different places that decide for themselves which orders count
  // as paid. A new status has to be handled by each of them.
  const figures = async () =>
    (
      await sql(
        `select (select sum(total) from app.counted_sales($1, null, null, 'all')) as reports,
           (select sum(total_revenue) from online_product_sales_summary where store_id = $1) as products,
           (select orders_total from app.day_summary($1, (now() at time zone app.store_time_zone($1))::date)) as mails,
           (select sum(quantity) from app.purchase_lines($1)) as recommendations,
           (select sum(total) from app.orders_to_roll_up($1, current_date - 1, current_date + 1, 'UTC')) as analytics,
           (select app.paid_by_currency($1)) as operators,
           (select count(*) from app.store_milestones where store_id = $1 and trigger_key = 'first_order') as agencies,
           (select app.collection_members(jsonb_populate_record(null::product_collections,
             jsonb_build_object('store_id', $1, 'rules', '{"type": "auto", "auto_kind": "best_selling"}'::jsonb))))
             as best_sellers`,
        store,
      )
    )[0]
  const unpaid = await figures()
  // Sets the status without any payment. The figures must stay as they were for the unpaid order.
  await sql(`update online_orders set payment_status = 'partially_refunded' where id = $1`, id)
  expect(await figures()).toEqual(unpaid)

  await orders.update(id, { payment_status: 'paid' }, store)
  const paid = await figures()
  // Makes sure that every figure reacts to a payment at all. Without this, a query that always
  // returns nothing would pass the comparisons before and after it.
  for (const [name, figure] of Object.entries(paid ?? {})) expect(figure, name).not.toEqual(unpaid?.[name])
  await orders.refundInPart(store, id, randomUUID(), 16)
  // Analytics is blanked on both sides, so the comparison covers the other seven figures, which a
  // refund of 16 must leave unchanged.
  expect({ ...(await figures()), analytics: null }).toEqual({ ...paid, analytics: null })
})

// Runs the same refunds before and after the sale itself is posted. The books have to end up equal
// in both cases.
test.each(['posted first', 'posted last'])(
  'a partial refund is booked once with its share of the tax, and a full one pays the rest: %s',
  async (order) => {
    const { store, id, balance } = await openOrder()
    const books = async () => [await balance('1002'), await balance('4004'), await balance('2101')]
    const refundId = randomUUID()
    await expect(orders.refundInPart(store, id, refundId, 5)).rejects.toThrow('no payment')
    await orders.update(id, { payment_status: 'paid' }, store)
    if (order === 'posted first') await runPostingTick()
    // The status cannot be set by itself, since the books need to know how much was paid back.
    await expect(orders.update(id, { payment_status: 'partially_refunded' }, store)).rejects.toThrow(
      'its amount',
    )
    // A partial refund lies above 0 and below the total. The full 116 is refused too, as that is a
    // refund of the whole order.
    for (const amount of [0, -5, 116]) {
      await expect(orders.refundInPart(store, id, refundId, amount)).rejects.toThrow('below $116.00')
    }
    // The refund id makes a repeat harmless: both calls carry the same id, and 29 is recorded
    // once.
    await Promise.all([1, 2].map(() => orders.refundInPart(store, id, refundId, 29, 0)))
    // A new id with the old view of 0 means that the caller does not know of the 29, so it is
    // refused. Reusing an id with another amount is refused as well.
    await expect(orders.refundInPart(store, id, randomUUID(), 29, 0)).rejects.toThrow('Somebody else')
    await expect(orders.refundInPart(store, id, refundId, 30)).rejects.toThrow('recorded with $29.00')
    await orders.refundInPart(store, id, randomUUID(), 14.5, 29)
    if (order === 'posted last') await runPostingTick()
    // 29 + 14.5 = 43.5 is paid back, of which 16/116, that is 6, is tax. This leaves 116 − 43.5 =
    // 72.5 in 1002, 37.5 in 4004 and 16 − 6 = 10 in 2101.
    expect(await books()).toEqual([72.5, 37.5, 10])

    await orders.update(id, { payment_status: 'refunded' }, store)
    // The rest of 72.5 splits into 62.5 and 10 of tax, which brings 4004 to 100 and the other two
    // to 0.
    expect(await books()).toEqual([0, 100, 0])
    const refunds = await sql(
      'select amount::float from refunds where online_order_id = $1 order by created_at',
      id,
    )
    // The full refund is recorded with the remaining amount, so the three add up to 116.
    expect(refunds.map(({ amount }) => amount)).toEqual([29, 14.5, 72.5])
    await expect(orders.refundInPart(store, id, randomUUID(), 5)).rejects.toThrow('already refunded')

    await orders.update(id, { payment_status: 'paid' }, store)
    expect(await books()).toEqual([116, 0, 16])
    // Paying again removes the refunds. An empty select list still returns a row for each match,
    // so [] means that none is left.
    expect(await sql('select from refunds where online_order_id = $1', id)).toEqual([])
  },
)

test('a customer hears how much of their order is refunded, unless the store’s own text leaves that out', async () => {
  const [plain, worded] = [await openOrder(), await openOrder()]
  // This store's own text does not mention an amount, and it is enabled, so it would replace the
  // standard one.
  await sql(
    `insert into customer_message_templates (store_id, trigger_key, channel, body, enabled)
     values ($1, 'order_refunded', 'email', 'We have refunded your order.', true)`,
    worded.store,
  )
  for (const { id, store } of [plain, worded]) {
    await orders.update(id, { payment_status: 'paid' }, store)
    await orders.refundInPart(store, id, randomUUID(), 29)
  }
  await runJobs(backend)
  const refundMails = (email: string) =>
    backend.mails.filter(({ to, subject }) => to === email && subject.includes('refunded'))
  expect(refundMails(plain.email)).toMatchObject([{ text: expect.stringContaining('Refund: $29.00') }])
  // The store with its own wording sends no mail about the refund, as its text would suggest that
  // the whole order was refunded.
  expect(refundMails(worded.email)).toEqual([])
})

test('only who has paid is told of a refund', async () => {
  const [paid, unpaid] = [await openOrder(), await openOrder()]
  await orders.update(paid.id, { payment_status: 'paid' }, paid.store)
  // Both orders get the same status. What differs is that one was paid before, and that decides
  // who is mailed.
  for (const { id, store } of [paid, unpaid]) await orders.update(id, { payment_status: 'refunded' }, store)
  await runJobs(backend)
  const recipients = backend.mails.filter(({ subject }) => subject.includes('refunded')).map(({ to }) => to)
  expect(recipients).toContain(paid.email)
  expect(recipients).not.toContain(unpaid.email)
})

test('the bell tells the store once of a refunded order, cancelled with it or not', async () => {
  const { id, store } = await openOrder()
  // Counts rows in the notification log and not mails, so no jobs have to run. The count is cast
  // to text and compared as a string.
  const mailCount = () =>
    value(
      `select count(*)::text from transactional_notification_logs
       where store_id = $1 and trigger_key = 'order_status_changed'`,
      store,
    )
  await orders.update(id, { payment_status: 'paid' }, store)
  expect(await mailCount()).toBe('0')
  await orders.refundInPart(store, id, randomUUID(), 16)
  expect(await mailCount()).toBe('1')
  await orders.update(id, { payment_status: 'refunded', order_status: 'cancelled' }, store)
  // One more for a refund and a cancellation made in a single change, not two.
  expect(await mailCount()).toBe('2')
})

test('nobody is mailed what they have done with an order themselves, but all else about it', async () => {
  const { store, id } = await openOrder()
  const ownAddress = account.user?.email
  // Sets the store's address first, because that decides whether the mail would go to the person
  // who makes the change.
  const moveTo = async (status: 'processing' | 'shipped' | 'delivered', address = ownAddress) => {
    await sql('update stores set email = $1 where id = $2', address, store)
    await orders.updateStatus(id, status, store)
  }
  const subjects = async () => {
    await runJobs(backend)
    const mails = backend.mails.filter(({ to }) => to === ownAddress || to === 'team@harbour.test')
    // Emptied after the filter has made its own copy, so the next call sees new mails only.
    // Setting the length keeps the same array, which the backend goes on filling.
    backend.mails.length = 0
    return mails.map(({ subject }) => subject.split(':')[0])
  }
  // The mail about the new order still waits.
  await moveTo('processing')
  // The mail from creating the order arrives, and none about the move to processing, which the
  // owner made.
  expect(await subjects()).toEqual(['New order'])
  await moveTo('shipped')
  expect(await subjects()).toEqual([])
  // The same person makes the change, but the store's address is a different one now, so the mail
  // is sent.
  await moveTo('delivered', 'team@harbour.test')
  expect(await subjects()).toEqual(['Order delivered'])
})

test('nobody moves an order on from a status that it has left', async () => {
  const { store, id, stock } = await openOrder()
  // The state that the caller has on screen. Passing it to update makes the change depend on the
  // order still being in that state.
  const seenOrder = await orders.getById(id, store)
  if (!seenOrder) throw new Error('no order')
  await orders.updateStatus(id, 'cancelled', store)
  await expect(orders.update(id, { order_status: 'shipped' }, store, seenOrder)).rejects.toThrow(
    'it is now cancelled, and its payment pending',
  )
  await expect(orders.update(id, { payment_status: 'paid' }, store, seenOrder)).rejects.toThrow('meanwhile')
  // Neither refused change has taken goods, so the stock is still complete.
  expect(await stock()).toBe(10)
  // A repeated request finds its change made.
  expect(await orders.update(id, { order_status: 'cancelled' }, store, seenOrder)).not.toBeNull()
})

test('of two people who begin to pack the same order, the second hears of the first', async () => {
  const { shop, store, id } = await openOrder()
  const seenOrder = await orders.getById(id, store)
  // Both people ask for the very same change, so the wanted status alone cannot show who was
  // first.
  const packing = { order_status: 'processing' }
  const colleague = backend.client(await addEmployee(backend, shop, 'manager'))
  const begin = () =>
    colleague.rpc('update_online_order', {
      p_store_id: store,
      p_order_id: id,
      p_changes: packing,
      p_seen: { order_status: 'pending', payment_status: 'pending' },
    })
  // Repeated, as after a lost response.
  for (const _ of [1, 2]) expect((await begin()).error).toBeNull()
  // The order already is in the wanted status, but somebody else put it there. A repeat by the
  // same account passes, while this caller has to learn that a colleague is packing.
  await expect(orders.update(id, packing, store, seenOrder ?? undefined)).rejects.toThrow(
    'it is now processing',
  )
})

test('only staff with the right move an order of their own store, and never its amounts', async () => {
  const { shop, store, id } = await openOrder()
  const stranger = await openShop(backend, 'Other')
  const move = (token: string, p_store_id: string, p_changes: Record<string, string>) =>
    backend.client(token).rpc('update_online_order', { p_store_id, p_order_id: id, p_changes })
  const paid = { payment_status: 'paid' }
  // 42501 is the PostgreSQL code for insufficient privilege. The cashier belongs to the store but
  // lacks the right.
  expect((await move(await addEmployee(backend, shop, 'cashier'), store, paid)).error?.code).toBe('42501')
  // A stranger who names their own store gets an empty result and no error: the order is looked up
  // within that store and not found there.
  expect((await move(stranger.token, stranger.id, paid)).data).toEqual([])
  // Even the owner's token cannot change an amount this way.
  expect((await move(shop.token, store, { total_amount: '1' })).error?.code).toBe('42501')
})

test('whoever prepares an order hears of another of the same goods, unless both are paid', async () => {
  const { store, id: first, email, variant } = await openOrder()
  const customer = await value(
    'insert into customers (store_id, name, email) values ($1, $2, $2) returning id',
    store,
    email,
  )
  const second = await orders.create({ total_amount: 58 }, store)
  const line = { variant_id: variant, product_name: 'Mug', quantity: 1, unit_price: 58, total_price: 58 }
  await items.create({ ...line, order_id: second.id }, store)
  // The store has just these two orders, so the update gives both to the same customer.
  await sql('update online_orders set customer_id = $2 where store_id = $1', store, customer)
  // Uses a new client for each call, so no cached answer hides a change.
  const others = async (id: string) => {
    const order = await orders.getById(id, store)
    return order && new QueryClient().fetchQuery(sameGoodsQuery(order))
  }
  // A payment may still come in for an order that nobody has taken up.
  expect(await others(second.id)).toEqual([])
  await orders.update(first, { order_status: 'processing' }, store)
  await orders.update(second.id, { order_status: 'confirmed', payment_status: 'paid' }, store)
  const { order_number } = (await orders.getById(first, store)) ?? {}
  // The first is being prepared unpaid, the second is paid. Each names the other, since the
  // customer may have ordered twice by mistake.
  expect([await others(first), await others(second.id)]).toEqual([[second.order_number], [order_number]])
  const shown = await orders.getById(first, store)
  if (!shown) throw new Error('the order is gone')
  // Watches the order as an open page would, with a cache of its own that outlives the payment
  // below.
  const notice = new QueryObserver(new QueryClient(), sameGoodsQuery(shown))
  const close = notice.subscribe(() => {})
  await vi.waitFor(() => expect(notice.getCurrentResult().data).toEqual([second.order_number]))
  await orders.update(first, { payment_status: 'paid' }, store)
  // Once both are paid, the customer evidently wants both, and the notice goes away.
  expect([await others(first), await others(second.id)]).toEqual([[], []])
  // An open order follows.
  notice.setOptions(sameGoodsQuery({ ...shown, payment_status: 'paid' }))
  await vi.waitFor(() => expect(notice.getCurrentResult().data).toEqual([]))
  close()
})

test('the search narrows the list and not its figures; the filters narrow both', async () => {
  const { store, id } = await openOrder()
  // Half a second before the end of the day, to show that the end date includes its whole day.
  await orders.create({ total_amount: 5, created_at: '2020-03-01T23:59:59.5Z' }, store)
  await orders.update(id, { payment_status: 'paid' }, store)
  // Parentheses, the percent sign and the comma can have a meaning in a filter or a pattern. The
  // search has to take them literally.
  await backend.database.query(
    `update online_orders set customer_name = 'Ada K (50%), Ltd', estimated_delivery = 'Feb 14, 2027, 10:00 AM' where id = $1`,
    [id],
  )
  // Returns the length of the filtered list, the number of orders in the figures and their paid
  // revenue, in that order.
  const read = async (changes: object) => {
    const filters = {
      search: '',
      orderStatus: 'all',
      paymentStatus: 'all',
      fromDate: '',
      toDate: '',
      ...changes,
    }
    const cache = new QueryClient()
    const page = await cache.fetchQuery(ordersPageQuery(store, { filters, sort: null, from: 0, to: 14 }))
    const stats = await cache.fetchQuery(orderStatsQuery(store, filters))
    return [page.total, stats.total, stats.paid_revenue]
  }
  // The list shrinks to 1 while the figures keep both orders. Case and outer spaces do not matter,
  // and the comma is part of the name.
  expect(await read({ search: ' ADA k (50%), ', orderStatus: 'pending' })).toEqual([1, 2, 116])
  expect(await read({ search: 'feb 14' })).toEqual([1, 2, 116])
  expect(await read({ fromDate: '2020-03-01', toDate: '2020-03-01' })).toEqual([1, 1, 0])
  // 116 + 5 = 121: this total includes the order of 5 that nobody paid. That order has no lines,
  // so Mug is the sole product.
  expect(await orders.getOrderAnalytics('2020-01-01', '2999-01-01', store)).toMatchObject({
    totalRevenue: 121,
    statusCounts: { pending: 2 },
    topProducts: [{ name: 'Mug', quantity: 2, revenue: 116 }],
  })
})

test('the most specific enabled message is proposed, and a note is sent once and only when visible', async () => {
  const { store, id, category } = await openOrder()
  const proposed = async () => (await notes.resolveOrderStatusPreset(store, id, 'shipped'))?.name
  // A new store already has five messages, yet none of them is proposed for shipping until one is
  // created below.
  expect(await notes.listOrderStatusNotePresets(store)).toHaveLength(5)
  expect(await proposed()).toBeUndefined()
  await notes.createOrderStatusNotePreset(store, {
    id: newId(),
    to_status: 'shipped',
    name: 'Mugs',
    body: 'b',
    category_id: category,
  })
  // Covers every category and is added later. The one for the mugs' category still wins, so it is
  // not the newest that counts.
  await notes.createOrderStatusNotePreset(store, {
    id: newId(),
    to_status: 'shipped',
    name: 'All',
    body: 'b',
  })
  expect(await proposed()).toBe('Mugs')

  const note = { id: randomUUID(), orderId: id, body: 'Packed', sendMessage: true }
  // Asks for a message but is hidden from the customer, so it must not appear in the thread.
  await notes.addOrderStatusNote(store, { ...note, id: randomUUID(), isCustomerVisible: false })
  await notes.addOrderStatusNote(store, note)
  // Sent again under the same id: it reports the time of the message and adds no second one. The
  // check below matches exactly one thread with one message.
  expect((await notes.addOrderStatusNote(store, note)).messaged_at).not.toBeNull()
  expect(await messaging.threads.getThreads(store, 'store')).toMatchObject([
    { messages: [{ content: 'Packed' }] },
  ])
  // This order has neither a customer nor an address, so there is nobody to open a thread with.
  const unreachable = await orders.create({ total_amount: 1 }, store)
  expect(await notes.ensureOrderThread(store, unreachable.id)).toBeNull()
})

test("an order that is opened again has a colleague's note, and the figures above the list their order", async () => {
  // The cache that the app itself uses, since the point is whether a write makes its stored
  // answers outdated. A new client would pass without that.
  const { appQueryClient } = await import('@/foundation/backend/query-client')
  const { store, id } = await openOrder()
  const filters = { search: '', orderStatus: 'all', paymentStatus: 'all', fromDate: '', toDate: '' }
  const open = async () => [
    (await appQueryClient.fetchQuery(notes.orderNotesQuery(store, id))).length,
    (await appQueryClient.fetchQuery(orderStatsQuery(store, filters))).total,
  ]
  expect(await open()).toEqual([0, 1])
  await notes.addOrderStatusNote(store, { id: randomUUID(), orderId: id, body: 'Call first' })
  await orders.create({ total_amount: 1 }, store)
  // Both writes have to reach the cache, or opening the order again would still give [0, 1].
  expect(await open()).toEqual([1, 2])
})

test('a note that continues an earlier conversation is mailed about its own order, to its own address', async () => {
  const { store, id, email } = await openOrder()
  // The customer has no address of their own, so the mail has to take it from the order.
  const customer_id = await value(
    `insert into customers (store_id, name) values ($1, 'Ada') returning id`,
    store,
  )
  await sql('update online_orders set customer_id = $1 where id = $2', customer_id, id)
  const thread = await notes.ensureOrderThread(store, id)
  const customer_email = `new-${email}`
  const next = await orders.create({ total_amount: 5, customer_id, customer_email }, store)
  const note = { id: randomUUID(), orderId: next.id, body: 'Packed', sendMessage: true }
  // The same customer has one thread for both orders. The mail must therefore go by the order of
  // the note and not by the one that opened the thread.
  expect((await notes.addOrderStatusNote(store, note)).thread_id).toBe(thread)
  await runJobs(backend)
  expect(backend.mails.filter(({ to }) => to === customer_email).map(({ subject }) => subject)).toContain(
    `Order ${next.order_number}`,
  )
})

// Values are trimmed, a blank or absent one is replaced by a neutral phrase, and an unknown token
// stays as written. Every object inherits a property called constructor, so a plain lookup would
// wrongly find a value for it.
test.each([
  ['{{ customer_name }}', 'Ada'],
  ['{{order_number}} {{items}}', 'your order your items'],
  ['{{constructor}}', '{{constructor}}'],
])('the tokens of %s', (template, filled) => {
  expect(fillOrderNoteTemplate(template, { customer_name: ' Ada ', order_number: ' ' })).toBe(filled)
})

test('a thread keeps its counts, and takes no message from another store', async () => {
  const { store } = await openOrder()
  const inquiry = await messaging.inquiries.createInquiry({ message: 'Hello?' })
  const { id } = await messaging.inquiries.convertInquiryToThread(inquiry.id)
  expect(await messaging.threads.getTotalUnreadCount(store)).toBe(1)
  expect(await getCustomerPresence(store, id)).toEqual({ customerOnline: true })
  const reply = { thread_id: id, store_id: store, sender_type: 'store', message_content: 'Yes' } as const
  // Passed along with the reply to show that neither is taken over: the sender becomes the store
  // and the time is set anew.
  const forged = { sender_id: randomUUID(), created_at: '2001-01-01T00:00:00Z' }
  expect(await messaging.messages.sendMessage({ id: newId(), ...reply, ...forged })).toMatchObject({
    sender_id: store,
    created_at: expect.not.stringMatching(/^2001/),
  })
  // The store's side cannot write in the name of the customer.
  await expect(
    messaging.messages.sendMessage({ id: newId(), ...reply, sender_type: 'customer' }),
  ).rejects.toThrow()
  await messaging.threads.markThreadAsRead(id, 'store')
  await messaging.feedback.submitFeedback({ thread_id: id, rating: 4 })
  // The inquiry has been read by the store, and the reply still waits for the customer, hence 0
  // and 1.
  expect(await messaging.threads.getThread(id)).toMatchObject({
    unread_count_store: 0,
    unread_count_customer: 1,
    first_response_time_minutes: expect.any(Number),
    customer_satisfaction: 4,
  })
  const [thread] = await messaging.threads.getThreads(store, 'store')
  expect(thread?.messages.map(({ status }) => status)).toEqual(['read', 'sent'])
  // The first message came from the customer, so the store may not change its text.
  await expect(messaging.messages.editMessage(thread?.messages[0]?.id ?? '', 'Forged')).rejects.toThrow()

  const other = await openShop(backend, 'Other')
  const stranger = backend.client(other.token)
  // The stranger names their own store truthfully, but the thread belongs to another one, and that
  // is enough to refuse the message.
  expect(
    (await stranger.from('ecommerce_messages').insert({ ...reply, store_id: other.id })).error?.code,
  ).toBe('42501')
  expect((await stranger.rpc('mark_thread_read', { p_thread_id: id, p_reader: 'store' })).error?.code).toBe(
    '42501',
  )
})

test('only approved reviews count towards the average, and approval clears a rejection', async () => {
  const { store, product } = await openOrder()
  // Two approved reviews of 4, and a 1 and a 5 that are pending. Until it is approved, the 5 must
  // not raise the average.
  await sql(
    `insert into product_reviews (store_id, product_id, rating, status) values ($1, $2, 4, 'approved'), ($1, $2, 4, 'approved'), ($1, $2, 1, 'pending'), ($1, $2, 5, 'pending')`,
    store,
    product,
  )
  const [best] = await reviews.list(store, { sort: 'highest' })
  expect(best).toMatchObject({ rating: 5, product: { name: 'Mug' } })
  await reviews.moderate(store, best?.id ?? '', 'rejected', 'Spam')
  expect(await reviews.moderate(store, best?.id ?? '', 'approved')).toMatchObject({ rejection_reason: null })
  // (4 + 4 + 5) / 3 = 4.33. The pending 1 is part of the total of 4 but not of the average.
  expect(await reviews.getStats(store)).toMatchObject({ total: 4, pending: 1, average_rating: 4.33 })
  expect(await reviews.getProductSummary(store, product)).toMatchObject({ total_reviews: 3 })
})
