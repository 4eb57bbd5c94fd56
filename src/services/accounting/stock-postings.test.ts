/*
 * Changes goods through the product, unit, sale and return functions and checks what that leaves
 * in three accounts: inventory, capital and adjustments. Changes of stock and cost are read from
 * the books right after the call, while sales and invoice payments need runPostingTick first. A
 * delivery is credited to capital, a loss is debited to adjustments, and goods that are found
 * again take the loss back. Time is simulated by moving stored dates into the past, not by a fake
 * clock. The tests share one backend, but each works in a shop of its own.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

// The catalogue cache would wait for a browser's session after each write.
vi.mock('@/services/products/product-catalog', () => ({ refreshProductCatalog: async () => {} }))

/**
 * The modules under test are imported dynamically below, because static imports would be loaded
 * before openTestApp has run.
 */
const backend = await openTestApp()
afterAll(() => backend.close())
const products = await import('@/services/products/product-service')
const units = await import('@/services/products/barcode-units')
const queue = await import('./posting-status.ts')
const { runPostingTick } = await import('./posting-queue.ts')
const { restoreRow } = await import('@/services/soft-deletion')
const books = await import('./financial-statements.ts')
const { updateAccount, deleteAccount } = await import('./accounting-records.ts')

let shop: Shop
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A new shop for each test, so that the sums in ledger() start from nothing. Its accounts must
  // exist before goods are entered, as the postings look for them by code.
  shop = await openShop(backend, 'Depot')
  await backend.database.query('select app.provision_accounts($1)', [shop.id])
  actAs(backend, shop.token)
})

/** A lamp that costs 10. */
const addLamp = (fields: { stock?: number; tracking_mode?: 'barcode'; scannedBarcodes?: string[] }) =>
  products.createProductWithAllVariants(
    { name: 'Lamp' },
    [{ sku: 'L1', price: 25, cost_price: 10, ...fields }],
    shop.id,
  )

/** One of which there is none, added some days ago: the first counts of a new product are corrections. */
async function addKnownLamp(): Promise<string> {
  // Starts at 0 so that the first count in a test is a change of stock. The created_at of three
  // days ago makes that change a delivery to a known product, not a correction of a new one.
  const { variantIds } = await addLamp({ stock: 0 })
  await backend.database.query(
    `update product_variants set created_at = now() - interval '3 days' where store_id = $1`,
    [shop.id],
  )
  return variantIds[0] ?? ''
}

/** Debits less credits of inventory, capital and adjustments. */
async function ledger(): Promise<number[]> {
  const accounts = await books.getTrialBalance(shop.id)
  // The order of the codes is the order of the three numbers in each expectation. A missing
  // account gives NaN, which equals none of the expected amounts, so the test fails instead of
  // passing on a 0.
  return ['1201', '3001', '5002'].map((code) => {
    const account = accounts.find(({ account_code }) => account_code === code)
    return account ? account.debit_balance - account.credit_balance : Number.NaN
  })
}

/**
 * Moves only delivered_on, so what came in before counts as of an earlier day. The time in
 * arriving_since stays as it was.
 */
const endDay = () =>
  backend.database.query(
    'update inventory_tracking set delivered_on = delivered_on - 1 where store_id = $1',
    [shop.id],
  )

/** All goods have been there for three days. */
async function passDays() {
  // Unlike endDay, this also ages the variants and arriving_since, so that the goods are neither
  // new nor just arriving.
  await backend.database.query(
    `update product_variants set created_at = now() - interval '3 days' where store_id = $1`,
    [shop.id],
  )
  await backend.database.query(
    `update inventory_tracking set delivered_on = delivered_on - 3, arriving_since = arriving_since - interval '3 days'
     where store_id = $1`,
    [shop.id],
  )
}

test('a count that falls is written off, one that is corrected taken back, and a delivery is neither', async () => {
  const { variantIds } = await addLamp({ stock: 19 })
  await endDay()
  const count = (stock: number) => products.updateInventoryTracking(variantIds[0] ?? '', { stock }, shop.id)
  await count(1)
  // 18 of 19 are gone at a cost of 10: inventory keeps 10, and 180 is written off. Capital stays
  // at the 190 of the opening stock.
  expect(await ledger()).toEqual([10, -190, 180])
  await count(19)
  expect(await ledger()).toEqual([190, -190, 0])
  await count(17)
  // Two were missing and 20 come in. They are taken as a delivery as a whole: capital grows by 200
  // to 390, and the loss of 20 stays.
  await count(37)
  expect(await ledger()).toEqual([370, -390, 20])
})

test('a count that was entered too high and is corrected on the same day is no loss, nor is the next delivery income', async () => {
  const { variantIds } = await addLamp({ stock: 10 })
  await endDay()
  const count = (stock: number) => products.updateInventoryTracking(variantIds[0] ?? '', { stock }, shop.id)
  await count(200)
  // The 190 that the first count added are mostly taken back on the same day, which leaves a
  // delivery of 10 and no loss.
  await count(20)
  expect(await ledger()).toEqual([200, -200, 0])
  await count(30)
  expect(await ledger()).toEqual([300, -300, 0])
  // Fewer than came in that day: the others were there before, and are missing.
  await count(5)
  // The day began with 10 and brought 20. Of the 25 that are now missing, 20 undo that delivery,
  // which returns capital to 100, and the other 5 are a loss of 50.
  expect(await ledger()).toEqual([50, -100, 50])
  await count(30)
  // The 25 that come back are the 5 lost ones, which clears the adjustment, and the 20 delivered
  // ones, which raises capital to 300 again.
  expect(await ledger()).toEqual([300, -300, 0])
})

test('what a bakery throws away at night is a cost, also if as much is baked the next morning, but a corrected delivery is none', async () => {
  const variantId = await addKnownLamp()
  const count = (stock: number) => products.updateInventoryTracking(variantId, { stock }, shop.id)
  // Nine hours pass within the same day: delivered_on stays, so only the time since the goods
  // arrived tells a late loss from a quick correction.
  const passHours = () =>
    backend.database.query(
      `update inventory_tracking set arriving_since = arriving_since - interval '9 hours' where store_id = $1`,
      [shop.id],
    )
  await count(30)
  await count(3)
  // 30 corrected to 3 at once is a typing error, so capital shows 30 and not 300.
  expect(await ledger()).toEqual([30, -30, 0])
  await passHours()
  // The same kind of fall nine hours later is a loss: the 3 were really there and were thrown
  // away.
  await count(0)
  expect(await ledger()).toEqual([0, -30, 30])
  // Somebody had looked at the wrong shelf.
  await count(1)
  await count(0)
  expect(await ledger()).toEqual([0, -30, 30])

  await endDay()
  await count(3)
  // As many come in as were lost the evening before, yet they are new goods: capital rises by 30
  // and the loss of 30 remains.
  expect(await ledger()).toEqual([30, -60, 30])
  // Only what came last can have been mistyped.
  await passHours()
  await count(7)
  await count(2)
  // The fall from 7 to 2 takes back the 4 that had just come in. The fifth was there before, so
  // the loss grows by 10 to 40.
  expect(await ledger()).toEqual([20, -60, 40])

  // Some were kept overnight, and fewer are baked than were thrown away.
  await passHours()
  // From here, 10 come in (capital 160), 7 are thrown away hours later (loss 110) and 4 come in
  // the next day (capital 200). That leaves 9 on the shelf, worth 90. The 4 must not be taken for
  // some of the 7.
  await count(12)
  await passHours()
  await count(5)
  await endDay()
  await count(9)
  expect(await ledger()).toEqual([90, -200, 110])
})

test('what comes into a shelf that was emptied on an earlier day is a delivery, also if it is less than was thrown away', async () => {
  const variantId = await addKnownLamp()
  const count = (stock: number) => products.updateInventoryTracking(variantId, { stock }, shop.id)
  await count(25)
  await endDay()
  await count(0)
  expect(await ledger()).toEqual([0, -250, 250])
  await endDay()
  await count(20)
  // The 20 would fit into the 25 that were lost, but the shelf was emptied on an earlier day. So
  // capital grows by 200 to 450 and the loss of 250 stays.
  expect(await ledger()).toEqual([200, -450, 250])
})

test('a size that was removed and is added again on a later day was no loss', async () => {
  const size = (sku: string, stock: number) => ({ name: sku, sku, price: 25, cost_price: 10, stock })
  const sizes = [size('S', 4), size('M', 6)]
  const { productId, variantIds } = await products.createProductWithAllVariants(
    { name: 'Shirt' },
    sizes,
    shop.id,
  )
  await passDays()
  const small = { id: variantIds[0] ?? '', name: 'S' }
  // The list that is passed is the whole list of sizes, so save() without arguments removes M and
  // save(size('M', 6)) adds it as a new variant.
  const save = (...added: ReturnType<typeof size>[]) =>
    products.updateProductWithAllVariants(productId, { has_variants: true }, [small, ...added], shop.id)
  await save()
  // Removing M writes off its 6 pieces. Adding as many under the same name and SKU must clear
  // these 60 without touching capital.
  expect(await ledger()).toEqual([40, -100, 60])
  await endDay()
  await save(size('M', 6))
  expect(await ledger()).toEqual([100, -100, 0])
})

test('a mistyped delivery that is corrected soon is no loss, and hides none of the next days', async () => {
  const variantId = await addKnownLamp()
  const change = (stock: object) => products.updateInventoryTracking(variantId, stock, shop.id)
  const passMinutes = (minutes: number) =>
    backend.database.query(
      "update inventory_tracking set arriving_since = arriving_since - $2 * interval '1 minute' where store_id = $1",
      [shop.id, minutes],
    )
  await change({ stock_change: 15 })
  await passMinutes(50)
  await change({ stock_change: 150 })
  await passMinutes(15)
  // The stock stands at 165, and 30 is counted 15 minutes after the 150 were entered. The missing
  // 135 are taken off that entry, so 15 and 15 remain as deliveries and nothing is lost.
  await change({ stock: 30 })
  expect(await ledger()).toEqual([300, -300, 0])

  for (const day of [1, 2]) {
    // Ten hours after the last entry, a fall of 2 is no longer a correction. Each round adds a
    // loss of 20 and a delivery of 200, so day 1 ends at 480, -500 and 20.
    await passMinutes(600)
    await change({ stock_change: -2 })
    await endDay()
    await change({ stock_change: 20 })
    expect(await ledger(), `day ${day}`).toEqual([300 + 180 * day, -300 - 200 * day, 20 * day])
  }

  // More is thrown away than came last.
  for (const _ of [1, 2, 3]) {
    await passMinutes(45)
    await change({ stock_change: 20 })
  }
  await passMinutes(45)
  // The stock is 66 plus three deliveries of 20, and 50 leave it. Only the last 20 are undone,
  // which brings capital from 1300 to 1100. The other 30 are lost and raise adjustments from 40 to
  // 340.
  await change({ stock_change: -50 })
  expect(await ledger()).toEqual([760, -1100, 340])
})

test('a delivery that is entered piece by piece finds nothing again', async () => {
  const { variantIds } = await addLamp({ stock: 10 })
  await endDay()
  const change = (stock: object) => products.updateInventoryTracking(variantIds[0] ?? '', stock, shop.id)
  // Enters the pieces one call at a time, as the result must not depend on how a delivery is split
  // up, and reads the books only after the last one.
  const add = async (pieces: number) => {
    for (let piece = 0; piece < pieces; piece += 1) await change({ stock_change: 1 })
    return ledger()
  }
  // Mistyped, and corrected at once.
  await change({ stock: 4 })
  await change({ stock: 10 })
  // The loss of 6 was cleared by the correction, so there is nothing left to be found and the new
  // piece is a delivery.
  expect(await add(1)).toEqual([110, -110, 0])
  await endDay()
  await change({ stock: 9 })
  await endDay()
  // 11 fell to 9 two steps earlier. Two pieces could be those that were missing, so the loss of 20
  // is taken back for now.
  expect(await add(2)).toEqual([110, -110, 0])
  // More than were lost, so none of them was found.
  expect(await add(1)).toEqual([120, -140, 20])
  expect(await add(1)).toEqual([130, -150, 20])
})

// Each row lists changes made after 20 of 30 went missing, and how many pieces must end up as
// delivered and as lost. In the third row another 8 go missing, 26 of the 28 are found and 2 stay
// lost, and the last 24 are a delivery.
test.each([
  { habit: 'a delivery in crates', changes: [8, 8, 8], delivered: 24, lost: 20 },
  { habit: 'some found again, then a delivery', changes: [5, 30], delivered: 30, lost: 15 },
  { habit: 'a slip that is corrected, then a delivery', changes: [-8, 26, 24], delivered: 24, lost: 2 },
  { habit: 'all found shelf by shelf', changes: [10, 10], delivered: 0, lost: 0 },
  { habit: 'all found at once, then a delivery of as many', changes: [20, 20], delivered: 20, lost: 0 },
])('of 20 that were missing, $lost stay a loss after $habit', async ({ changes, delivered, lost }) => {
  const { variantIds } = await addLamp({ stock: 30 })
  await endDay()
  // The changes are awaited one after another, because how each is judged depends on those before
  // it.
  for (const stock_change of [-20, ...changes])
    await products.updateInventoryTracking(variantIds[0] ?? '', { stock_change }, shop.id)
  // The opening 300 grows by what was delivered and shrinks by what was lost. For the crates that
  // is 300 + 10 * (24 - 20) = 340, with capital at -540 and a loss of 200.
  expect(await ledger()).toEqual([300 + 10 * (delivered - lost), -300 - 10 * delivered, 10 * lost])
})

test('a product that is deleted on the day on which it was entered is no loss, also if it comes back later', async () => {
  const { productId } = await addLamp({ stock: 10 })
  await products.deleteProduct(productId, shop.id)
  // Goods entered and removed on one day leave no trace: capital is taken back instead of a loss
  // being booked.
  expect(await ledger()).toEqual([0, 0, 0])
  await endDay()
  await restoreRow('products', productId, shop.id)
  // Since the deletion had taken back the opening stock, the return enters it again, against
  // capital.
  expect(await ledger()).toEqual([100, -100, 0])
  // On a later day it may have been thrown away.
  await endDay()
  await products.deleteProduct(productId, shop.id)
  expect(await ledger()).toEqual([0, -100, 100])
  await restoreRow('products', productId, shop.id)
  // Here the deletion was a loss, so the return clears that and capital doesn't move.
  expect(await ledger()).toEqual([100, -100, 0])
})

test('units under their own codes count like any others', async () => {
  const { variantIds } = await addLamp({ tracking_mode: 'barcode', scannedBarcodes: ['A', 'B'] })
  const { id } = await units.addUnitBarcode('C', variantIds[0] ?? '', shop.id)
  expect(await ledger()).toEqual([30, -30, 0])
  await units.removeUnitBarcode(id, shop.id)
  // C was added and removed on the same day, so its 10 are taken out of capital again.
  expect(await ledger()).toEqual([20, -20, 0])
})

test('a missing unit stays a loss when others are scanned in, until it is found itself', async () => {
  const { variantIds } = await addLamp({ tracking_mode: 'barcode', scannedBarcodes: ['A', 'B'] })
  const add = (code: string) => units.addUnitBarcode(code, variantIds[0] ?? '', shop.id)
  const { id } = await add('C')
  await endDay()
  await units.removeUnitBarcode(id, shop.id)
  // On a later day the same removal is a loss of 10, and capital keeps the 30.
  expect(await ledger()).toEqual([20, -30, 10])
  for (const code of ['D', 'E']) await add(code)
  // D and E carry other codes, so they can't be the missing C. They are a delivery of 20.
  expect(await ledger()).toEqual([40, -50, 10])
  await add('C')
  // Its code proves that C itself is back: the loss goes to 0 and capital stays at 50.
  expect(await ledger()).toEqual([50, -50, 0])
})

test('a unit that had been scanned in as another product is no loss once that is corrected', async () => {
  const { variantIds } = await addLamp({ tracking_mode: 'barcode', scannedBarcodes: ['A'] })
  const { variantIds: shades } = await products.createProductWithAllVariants(
    { name: 'Shade' },
    [{ sku: 'S1', price: 9, cost_price: 4, tracking_mode: 'barcode', scannedBarcodes: ['B'] }],
    shop.id,
  )
  const { id } = await units.addUnitBarcode('C', variantIds[0] ?? '', shop.id)
  await endDay()
  await units.removeUnitBarcode(id, shop.id)
  // Two lamps at 10 and one shade at 4 made 24. The loss of C is booked at the cost of a lamp.
  expect(await ledger()).toEqual([14, -24, 10])
  await units.addUnitBarcode('C', shades[0] ?? '', shop.id)
  // C is now a shade, worth 4 and not 10. The loss of 10 is cleared, and capital falls by the
  // difference of 6 from 24 to 18.
  expect(await ledger()).toEqual([18, -18, 0])
})

test('inventory is worth what its goods cost today, and nothing once they are deleted', async () => {
  const { productId, variantIds } = await addLamp({ stock: 5 })
  const [id = ''] = variantIds
  const save = (variant: object) =>
    products.updateProductWithAllVariants(productId, {}, [{ id, ...variant }], shop.id)
  // Mistyped, and corrected on the same day.
  await save({ cost_price: 100 })
  // The second save takes back what the first added. Without that, the slip would leave 450 too
  // much behind.
  await save({ cost_price: 10 })
  expect(await ledger()).toEqual([50, -50, 0])
  await endDay()
  // Cleared, and entered again.
  await save({ cost_price: 0 })
  await save({ cost_price: 10 })
  expect(await ledger()).toEqual([50, -50, 0])
  await endDay()
  await save({ cost_price: 12, stock_change: 4 })
  // Nine pieces at 12 are worth 108. The 4 new ones add 48 to capital, and the 5 old ones gain 2
  // each, which is a credit of 10 in adjustments.
  expect(await ledger()).toEqual([108, -98, -10])
  await endDay()

  const client = backend.client(shop.token)
  // Reports tell it from what was earned.
  const profit = await client.rpc('store_profit_summary', { p_store_id: shop.id }).throwOnError()
  expect(profit.data).toMatchObject({ net_profit: 10, stock_adjustments: -10 })
  const sale = { items: [{ variant_id: id, quantity: 1 }], total: 25, payment_method: 'cash' }
  await client.rpc('create_pos_sale', { p_store_id: shop.id, p_payload: sale }).throwOnError()
  // The sale waits to be posted, at the price of then.
  await save({ cost_price: 10 })
  // The stock is already down to 8, but the cost of the sold piece hasn't been posted. So 9 pieces
  // lose 2 each: inventory falls from 108 to 90, and adjustments go from -10 to 8.
  expect(await ledger()).toEqual([90, -98, 8])
  await runPostingTick()
  // The tick takes the sold piece out at 10. Inventory then matches the 8 pieces that are left,
  // and adjustments don't change.
  expect(await ledger()).toEqual([80, -98, 8])

  await products.deleteProduct(productId, shop.id)
  expect(await ledger()).toEqual([0, -98, 88])
  await restoreRow('products', productId, shop.id)
  expect(await ledger()).toEqual([80, -98, 8])
})

// With 0, the goods have no worth when they are sold and get one only while the sale is being
// posted.
test.each([10, 0])('inventory stays right if a cost of %i changes while a sale is posted', async (cost) => {
  const { productId, variantIds } = await addLamp({ stock: 10 })
  const [id = ''] = variantIds
  let cost_price = cost
  const save = () => products.updateProductWithAllVariants(productId, {}, [{ id, cost_price }], shop.id)
  await save()
  const sale = { items: [{ variant_id: id, quantity: 1 }], total: 25, payment_method: 'cash' }
  await backend
    .client(shop.token)
    .rpc('create_pos_sale', { p_store_id: shop.id, p_payload: sale })
    .throwOnError()

  // Before and after each entry of the sale somebody saves another price.
  const answering = globalThis.fetch
  let entries = 0
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    // The saves made below pass through this function too. They go to other addresses and so are
    // let through, which keeps them from starting further saves.
    if (!String(input).endsWith('/rpc/create_journal_entry')) return answering(input, init)
    entries += 1
    cost_price += 5
    await save()
    const response = await answering(input, init)
    cost_price += 5
    await save()
    return response
  })
  await runPostingTick()
  vi.mocked(globalThis.fetch).mockRestore()
  // One entry for the revenue and one for the cost of goods. This also proves that the price
  // changes really came in between.
  expect(entries).toBe(2)
  // Four saves add 5 each, so a cost of 10 ends at 30 and the 9 pieces left must stand at 270,
  // whatever price the sale was posted at.
  expect((await ledger())[0]).toBe(9 * cost_price)
})

/** Sells units for cash, and bills a customer for one more. */
async function sellAndBill(variant_id: string | undefined, quantity: number) {
  // Returns must be enabled in the shop's settings before bringBack is called. The statement
  // replaces the settings as a whole.
  await backend.database.query(`update stores set settings = '{"returns_enabled": true}' where id = $1`, [
    shop.id,
  ])
  const [customer] = await backend.database.query<{ id: string }>(
    `insert into customers (store_id, name) values ($1, 'Ada') returning id`,
    [shop.id],
  )
  const client = backend.client(shop.token)
  const store = { p_store_id: shop.id }
  const items = [{ variant_id, quantity }]
  const { data: sold } = await client
    .rpc('create_pos_sale', { ...store, p_payload: { items, total: 25 * quantity, payment_method: 'cash' } })
    .throwOnError()
  // The id is made here so that payInvoice can later name the same invoice.
  const invoice = { ...store, p_collection_id: crypto.randomUUID() }
  await client
    .rpc('save_collection', {
      ...invoice,
      p_values: { customer_id: customer?.id, due_date: '2999-12-31' },
      p_items: [{ is_product: true, variant_id, description: 'Lamp', quantity: 1, unit_price: 25 }],
    })
    .throwOnError()
  // Posts the cash sale now, so that a test starts with its cost already out of inventory. The
  // invoice is paid and posted only when payInvoice is called.
  await runPostingTick()

  return {
    async payInvoice() {
      const p_payment = { id: crypto.randomUUID(), amount: 25, payment_method: 'Cash' }
      await client.rpc('record_collection_payment', { ...invoice, p_payment }).throwOnError()
      await runPostingTick()
    },
    async bringBack() {
      // A return refers to the line of the sale, not to the variant, so the line's id is looked up
      // first.
      const [line] = await backend.database.query<{ id: string }>(
        'select id from sale_items where sale_id = $1',
        [sold.sale_id],
      )
      const { data: p_return_id } = await client
        .rpc('create_return', {
          ...store,
          p_channel: 'pos',
          p_sale_id: sold.sale_id,
          p_return_type: 'full_refund',
          p_reason_code: 'other',
          p_items: [{ source_item_id: line?.id ?? '', quantity, condition: 'sellable' }],
        })
        .throwOnError()
      // A return passes through three steps, each of which needs the id from the first. No tick
      // follows, so the tests expect its effect in the books at once.
      await client.rpc('approve_return', { ...store, p_return_id }).throwOnError()
      await client.rpc('process_return', { ...store, p_return_id, p_process_type: 'refund' }).throwOnError()
    },
  }
}

// Of 5 pieces one is sold, one is billed and the sold one comes back. The three numbers needn't
// add up to 0, as the cost of what was sold stands in an account that ledger() leaves out.
test.each([
  { entered: 'that day', isNew: true, deleted: [0, -10, 0], sold: [0, -20, 0], back: [0, -20, 10] },
  { entered: 'before', isNew: false, deleted: [0, -50, 40], sold: [0, -50, 30], back: [0, -50, 40] },
])(
  'what a deleted product, entered $entered, still sells or gets back leaves inventory right, now and once it is restored',
  async ({ isNew, deleted, sold, back }) => {
    const { productId, variantIds } = await addLamp({ stock: 5 })
    const { payInvoice, bringBack } = await sellAndBill(variantIds[0], 1)
    if (!isNew) await endDay()
    await products.deleteProduct(productId, shop.id)
    // The 4 pieces left are taken out of capital if they came that day (50 becomes 10), and are a
    // loss of 40 otherwise.
    expect(await ledger()).toEqual(deleted)

    await payInvoice()
    // Paying the invoice sells one more piece of the deleted product. It can't have been withdrawn
    // or lost, so either capital rises by 10 or the loss falls by 10, and inventory stays at 0.
    expect(await ledger()).toEqual(sold)
    await endDay()
    await bringBack()
    // The piece that comes back has no shelf to go to while the product is deleted. It is written
    // off for 10, and inventory stays at 0.
    expect(await ledger()).toEqual(back)

    await restoreRow('products', productId, shop.id)
    // Both ways end alike: 5 less the sold and the billed piece plus the returned one are 4
    // pieces, worth 40, and no loss remains.
    expect(await ledger()).toEqual([40, -50, 0])
  },
)

/** The product's whole list: those that it lacks are removed. */
const saveVariants = (
  productId: string,
  variants: Parameters<typeof products.updateProductWithAllVariants>[2],
) => products.updateProductWithAllVariants(productId, { has_variants: true }, variants, shop.id)

// Run without and with a name, as the size has to be recognized when it is added again in both
// cases.
test.each([{}, { name: 'Large' }])(
  'a size that was removed and added again gets back what was sold of it before, at its present cost: %j',
  async (named) => {
    const large = { sku: 'L', price: 25, ...named }
    const { productId, variantIds } = await products.createProductWithAllVariants(
      { name: 'Lamp' },
      [
        { sku: 'S', price: 25, cost_price: 10, stock: 1 },
        { ...large, cost_price: 10, stock: 5 },
      ],
      shop.id,
    )
    const { payInvoice, bringBack } = await sellAndBill(variantIds[1], 2)
    const sale = {
      items: [{ variant_id: variantIds[1] ?? '', quantity: 1 }],
      total: 25,
      payment_method: 'cash',
    }
    const client = backend.client(shop.token)
    // Not followed by a tick, so the cost of this piece is still open when its size is removed and
    // added again.
    await client.rpc('create_pos_sale', { p_store_id: shop.id, p_payload: sale }).throwOnError()
    const small = { id: variantIds[0] ?? '' }
    await saveVariants(productId, [small])
    await saveVariants(productId, [small, { ...large, cost_price: 12, stock: 3 }])
    // The sale had waited to be posted.
    await runPostingTick()
    // Compares the shelves with the books: pieces and worth of the variants that aren't deleted,
    // then the balance of the inventory account. The last two must agree after each step.
    const stockAndInventory = async () => {
      const [stock] = await backend.database.query<{ units: number; worth: number }>(
        `select sum(stock)::integer as units, sum(stock * cost_price)::float8 as worth
       from inventory_tracking join product_variants v on v.id = variant_id where v.deleted_at is null and v.store_id = $1`,
        [shop.id],
      )
      return [stock?.units, stock?.worth, (await ledger())[0]]
    }
    // One small at 10 and three large at 12 make 46. The late posting of the old size's sale must
    // not take anything from that.
    expect(await stockAndInventory()).toEqual([4, 46, 46])
    await bringBack()
    // The 2 returned pieces were bought at 10 but join the new size at 12, so the worth grows by
    // 24 to 70.
    expect(await stockAndInventory()).toEqual([6, 70, 70])
    await payInvoice()
    // The invoice was written for the removed size, yet its piece leaves the new one, at 12.
    expect(await stockAndInventory()).toEqual([5, 58, 58])
  },
)

test('goods come back to the size that a deleted product is restored with', async () => {
  const small = { sku: 'S', price: 25, cost_price: 10 }
  const { productId, variantIds } = await products.createProductWithAllVariants(
    { name: 'Lamp' },
    [
      { ...small, stock: 5 },
      { sku: 'L', price: 25 },
    ],
    shop.id,
  )
  const { bringBack } = await sellAndBill(variantIds[0], 2)
  const large = { id: variantIds[1] ?? '' }
  await saveVariants(productId, [large])
  // S is now a new variant with 3 pieces. The 2 that were sold belong to the removed one, though
  // they have the same SKU.
  await saveVariants(productId, [large, { ...small, stock: 3 }])
  await products.deleteProduct(productId, shop.id)
  await bringBack()
  // While the product is deleted, the returned pieces must not show up in inventory.
  expect((await ledger())[0]).toBe(0)
  await restoreRow('products', productId, shop.id)
  const stock = await backend.database.query(
    `select v.sku, t.stock from product_variants v join inventory_tracking t on t.variant_id = v.id
     where v.product_id = $1 and v.deleted_at is null order by v.sku`,
    [productId],
  )
  // The restored S holds its 3 pieces and the 2 that came back during the deletion, and the
  // removed S doesn't reappear. At 10 each they are worth the 50 below.
  expect(stock).toEqual([
    { sku: 'L', stock: 0 },
    { sku: 'S', stock: 5 },
  ])
  expect((await ledger())[0]).toBe(50)
})

test('a balance sheet adds up where goods cost fractions of a cent', async () => {
  for (const cost_price of [1.115, 0.333])
    await products.createProductWithAllVariants(
      { name: 'Nail' },
      [{ sku: `N${cost_price}`, price: 2, cost_price, stock: 3 }],
      shop.id,
    )
  const { totalAssets, totalEquity } = await books.getBalanceSheet('2999-12-31', shop.id)
  // Three nails at 1.115 are 3.345, or 3.35 in cents, and three at 0.333 are 0.999, or 1.00.
  // Rounded one by one they add up to 4.35, while their exact sum of 4.344 would give 4.34. Both
  // sides must use the same one.
  expect([totalAssets, totalEquity]).toEqual([4.35, 4.35])
})

test('goods that get codes and another cost price in one step are worth that', async () => {
  const { productId, variantIds } = await addLamp({ stock: 2 })
  const coded = {
    id: variantIds[0] ?? '',
    cost_price: 12,
    tracking_mode: 'barcode' as const,
    scannedBarcodes: ['A', 'B'],
  }
  await products.updateProductWithAllVariants(productId, {}, [coded], shop.id)
  // Both pieces are revalued although their stock is now counted by codes: 2 * 12 = 24.
  expect((await ledger())[0]).toBe(24)
})

test('goods of which fewer have codes than were entered on the same day are no loss', async () => {
  const { productId, variantIds } = await addLamp({ stock: 5 })
  const coded = {
    id: variantIds[0] ?? '',
    tracking_mode: 'barcode' as const,
    scannedBarcodes: ['A', 'B'],
  }
  await products.updateProductWithAllVariants(productId, {}, [coded], shop.id)
  // Only 2 of 5 pieces got a code. The other 3 were entered the same day, so they are taken back
  // from capital and not written off.
  expect(await ledger()).toEqual([20, -20, 0])
})

test('a cost price entered later is opening stock, and a removed variant is written off', async () => {
  const { productId, variantIds } = await products.createProductWithAllVariants(
    { name: 'Vase' },
    [
      { sku: 'V1', price: 25, stock: 4 },
      { sku: 'V2', price: 25, cost_price: 7, tracking_mode: 'barcode', scannedBarcodes: ['A', 'B'] },
    ],
    shop.id,
  )
  // V1 has no cost price, so its 4 pieces add nothing. The 14 are the two units of V2 at 7.
  expect(await ledger()).toEqual([14, -14, 0])
  await endDay()
  const [id = ''] = variantIds
  // One piece goes missing while it has no cost, so no loss is booked for it.
  await products.updateInventoryTracking(id, { stock: 3 }, shop.id)
  // Mistyped, and corrected on the same day.
  for (const cost_price of [100, 10])
    await products.updateProductWithAllVariants(
      productId,
      { has_variants: true },
      [{ id, cost_price }],
      shop.id,
    )
  // The 3 pieces of V1 are now worth 30, which is credited to capital. The list names only V1, so
  // V2 is removed and its 14 are a loss.
  expect(await ledger()).toEqual([30, -44, 14])
  await endDay()
  // It was no loss when it was missing, so it is no gain.
  await products.updateInventoryTracking(id, { stock: 4 }, shop.id)
  // The returned piece adds 10 to capital. The loss of 14 belongs to V2 and stays.
  expect(await ledger()).toEqual([40, -54, 14])
  await endDay()
  await products.deleteProduct(productId, shop.id)
  expect(await ledger()).toEqual([0, -54, 54])
})

// In each row, had is the stock of the sizes at first, kept that of the first ones that stay, and
// added that of the new ones. In the last row the second size falls from 3 to 1: these 2 stay a
// loss of 20, and the 5 new pieces are a delivery of 50.
test.each<[string, { had: number[]; kept: number[]; added: number[]; books: number[] }]>([
  ['goods that are divided into new sizes', { had: [10], kept: [], added: [6, 4], books: [100, -100, 0] }],
  ['those of which one stays as a size', { had: [10], kept: [6], added: [4], books: [100, -100, 0] }],
  ['those of which more come in', { had: [7, 3], kept: [], added: [6, 9], books: [150, -150, 0] }],
  ['only what is missing afterwards', { had: [10], kept: [], added: [6, 3], books: [90, -100, 10] }],
  ['what is missing of other sizes', { had: [7, 3], kept: [7, 1], added: [5], books: [130, -150, 20] }],
])('a save writes off what is lost: %s', async (_, { had, kept, added, books: expected }) => {
  const size = (stock: number, index: number) => ({ sku: `S${index}`, price: 25, cost_price: 10, stock })
  const lamp = { name: 'Lamp', has_variants: true }
  const { productId, variantIds } = await products.createProductWithAllVariants(lamp, had.map(size), shop.id)
  await passDays()
  const sizes = [
    ...kept.map((stock, index) => ({ id: variantIds[index] ?? '', stock })),
    ...added.map((stock, index) => ({ ...size(stock, 5 + index), name: `New ${index}` })),
  ]
  await products.updateProductWithAllVariants(productId, { has_variants: true }, sizes, shop.id)
  expect(await ledger()).toEqual(expected)
})

test('units that get their colours later, under the same codes, are no loss', async () => {
  const { productId } = await addLamp({ tracking_mode: 'barcode', scannedBarcodes: ['A', 'B', 'C'] })
  await endDay()
  await backend.database.query(
    `update product_variants set created_at = now() - interval '3 days' where store_id = $1`,
    [shop.id],
  )
  const colour = (name: string, code: string) => ({
    ...{ sku: name, name, price: 25, cost_price: 10 },
    ...{ tracking_mode: 'barcode' as const, scannedBarcodes: [code] },
  })
  // The variant without a colour isn't in this list and so is removed. The codes A and B connect
  // its units with the new variants, and C is left over.
  const colours = [colour('Red', 'A'), colour('Blue', 'B')]
  await products.updateProductWithAllVariants(productId, { has_variants: true }, colours, shop.id)
  // One is missing.
  expect(await ledger()).toEqual([20, -30, 10])
})

test('goods of a deleted product that become a size of another were neither lost nor delivered', async () => {
  const size = (sku: string, stock: number) => ({ name: sku, sku, price: 25, cost_price: 10, stock })
  const add = (name: string, sku: string, stock: number) =>
    products.createProductWithAllVariants({ name }, [size(sku, stock)], shop.id)
  const small = await add('Small lock', 'S', 4)
  const large = await add('Large lock', 'L', 7)
  await passDays()
  await products.deleteProduct(large.productId, shop.id)
  expect(await ledger()).toEqual([40, -110, 70])
  const present = { id: small.variantIds[0] ?? '', name: 'S' }
  const known = { has_variants: true }
  await products.updateProductWithAllVariants(small.productId, known, [present, size('L', 9)], shop.id)
  // Of the 9 pieces 7 are those written off before, which clears the loss of 70. The other 2 are a
  // delivery, so capital grows by 20 to 130.
  expect(await ledger()).toEqual([130, -130, 0])
  // What was found once is not found again.
  await products.deleteProduct(small.productId, shop.id)
  await add('Lock', 'L', 9)
  // Only the 4 small ones are lost in the end. The 9 large ones moved on to the new product, so
  // neither capital nor the loss counts them a second time.
  expect(await ledger()).toEqual([90, -130, 40])
})

test('so are units with codes of their own that are scanned in again with a new product', async () => {
  const codes = { tracking_mode: 'barcode' as const, scannedBarcodes: ['A', 'B', 'C'] }
  const { productId } = await addLamp(codes)
  await passDays()
  await products.deleteProduct(productId, shop.id)
  // All three are written off first. The codes A and B then take back 20 of it, though they belong
  // to another product now.
  expect(await ledger()).toEqual([0, -30, 30])
  await addLamp({ ...codes, scannedBarcodes: ['A', 'B'] })
  // One is missing.
  expect(await ledger()).toEqual([20, -30, 10])
})

test('a change that cannot be posted fails in the queue, and is posted later on its own day unless that is closed', async () => {
  const setActive = (active: boolean) =>
    backend.database.query(
      `update chart_of_accounts set is_active = $2 where store_id = $1 and account_code = '3001'`,
      [shop.id, active],
    )
  // Without an active capital account the posting can't be made. The goods are saved all the same,
  // and the change waits in the queue with the reason.
  await setActive(false)
  await addLamp({ stock: 4 })
  const [item] = await queue.getPostingQueueItems(shop.id, 'failed')
  expect(item).toMatchObject({ total: 40, last_accounting_error: expect.stringContaining('missing 3001') })
  expect(await queue.getPostingQueueCounts(shop.id)).toMatchObject({ failed: 1 })
  // The account is still inactive, so a retry reports the failure as a result and doesn't throw.
  expect(await queue.retryPostingQueueItem(item?.id ?? '', shop.id)).toMatchObject({
    success: false,
    error: expect.stringContaining('missing 3001'),
  })

  await setActive(true)
  await backend.database.query(`update unposted_stock_changes set day = '2026-01-31' where store_id = $1`, [
    shop.id,
  ])
  // A copy of the waiting change under an id of its own, dated one day before the closing entry
  // that follows. Together they test an open and a closed day.
  await backend.database.query(
    `insert into unposted_stock_changes
     select (jsonb_populate_record(u, jsonb_build_object('id', gen_random_uuid(), 'day', '2025-12-30'))).*
     from unposted_stock_changes u where store_id = $1`,
    [shop.id],
  )
  await backend.database.query(
    `select app.post_transfer($1, 'CLOSING', null, 'JE', 'it', 'Closing', 5, '{4001,Closed}', '{3002,Closed}', '2025-12-31')`,
    [shop.id],
  )
  // Both are posted, but the copy must stay out of its closed year: the first balance sheet shows
  // 0, and the second only the 40 of the change dated 2026-01-31.
  expect(await queue.retryAllFailedPostings(shop.id)).toEqual({ success: true, count: 2 })
  expect(await queue.getPostingQueueCounts(shop.id)).toMatchObject({ failed: 0 })
  expect(await books.getBalanceSheet('2025-12-31', shop.id)).toMatchObject({ totalAssets: 0 })
  expect(await books.getBalanceSheet('2026-01-31', shop.id)).toMatchObject({ totalAssets: 40 })
})

test('so does a prepaid budget that was saved without its entry', async () => {
  // Written by SQL, so the campaign exists without the entry for its 500. The queue has to notice
  // that by itself.
  await backend.database.query(
    `insert into campaigns (store_id, name, start_date, end_date, budget, budget_type)
     values ($1, 'Spring', '2026-03-01', '2026-04-01', 500, 'prepaid')`,
    [shop.id],
  )
  expect(await queue.getPostingQueueItems(shop.id)).toMatchObject([{ total: 500 }])
  expect(await queue.retryAllFailedPostings(shop.id)).toEqual({ success: true, count: 1 })
  // The retry must also remove the item, or the budget could be posted twice.
  expect(await queue.getPostingQueueItems(shop.id)).toEqual([])
})

test('the accounts that postings need keep their code and stay active', async () => {
  // The defaults give an empty id if the account isn't found.
  const [{ id = '' } = {}] = await backend.database.query<{ id: string }>(
    `select id from chart_of_accounts where store_id = $1 and account_code = '3001'`,
    [shop.id],
  )
  // Tried one at a time, so that each change has to be refused for itself.
  for (const change of [{ account_code: '3000' }, { is_active: false }, { is_system_account: false }])
    await expect(updateAccount(id, change, shop.id)).rejects.toThrow('needed for automatic entries')
  await expect(deleteAccount(id, shop.id)).rejects.toThrow('needed for automatic entries')
  // A new name is harmless because postings find the account by its code. The test fails if this
  // call throws.
  await updateAccount(id, { account_name: 'Partners' }, shop.id)
})
