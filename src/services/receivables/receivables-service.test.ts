/*
 * Runs the receivables service against a test backend with a database and checks what ends up in
 * receivables, ledger, sales and stock. Each test gets a new shop with its own customer, so the
 * tests share one backend but no store. The helpers save, pay, read and ledger call the service or
 * the database with defaults that a test overrides. They read the shop variable when called, so
 * they follow a test that replaces it.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import type { CollectionDraft } from './receivables-service.ts'

let backend: TestBackend
let shop: Shop
let customer: string
let service: typeof import('./receivables-service.ts')

beforeAll(async () => {
  backend = await openTestApp()
  // Imported here and above as a type only, so that the module's code does not run before the test
  // app is open.
  service = await import('./receivables-service.ts')
})
afterAll(() => backend.close())

/**
 * The shop's id is bound as $1 in each statement, so a test's own values start at $2.
 */
const sql = <Row>(text: string, ...values: unknown[]) =>
  backend.database.query<Row>(text, [shop.id, ...values])

beforeEach(async () => {
  // Many tests provoke errors on purpose; this keeps them out of the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  shop = await openShop(backend, 'Corner')
  customer = randomUUID()
  await sql(`select app.provision_store($1, 'retail')`)
  // The comma, the brackets and the percent sign have a meaning in filters and patterns. The
  // search test needs them in a name.
  await sql(`insert into customers (store_id, id, name) values ($1, $2, 'Lantern, Ltd (50%)')`, customer)
  actAs(backend, shop.token)
})

/**
 * With the id of a saved receivable this is an edit, and the defaults are sent along: save({ id })
 * sets the amount to 100 again and sends an empty list of lines.
 */
async function save(changes: Partial<CollectionDraft> = {}): Promise<string> {
  const draft = {
    id: randomUUID(),
    customer_id: customer,
    amount: 100,
    due_date: '2999-01-01',
    items: [],
    ...changes,
  }
  await service.saveCollection(shop.id, draft)
  return draft.id
}

/**
 * The id identifies the payment, so passing it again means the same payment. seenPaid is the sum
 * that the form showed as paid when it was opened.
 */
const pay = (
  collection_id: string,
  amount: number,
  id = randomUUID(),
  seenPaid?: number,
  payment_date = '2026-01-05',
) =>
  service.recordCollectionPayment(shop.id, {
    id,
    collection_id,
    amount,
    payment_date,
    payment_method: 'Cash',
    seenPaid,
  })

const read = (id: string) => service.getCollectionWithItems(shop.id, id)
const line = (quantity: number, unit_price: number) => ({
  is_product: false,
  description: 'Repair',
  quantity,
  unit_price,
})

/** The balances of the accounts that have one. */
async function ledger() {
  // The cast makes the balances plain numbers, which toEqual can compare with literals.
  const rows = await sql<{ account_code: string; balance: number }>(
    'select account_code, balance::float from chart_of_accounts where store_id = $1 and balance <> 0',
  )
  return Object.fromEntries(rows.map((row) => [row.account_code, row.balance]))
}

test('a receivable is part paid, falls overdue and is written off', async () => {
  const id = await save()
  const key = randomUUID()
  // The same payment sent twice at once counts once: 30 is paid afterwards, not 60.
  await Promise.all([pay(id, 30, key, 0), pay(id, 30, key, 0)])
  // A colleague whose form is older records the same money.
  await expect(pay(id, 30, randomUUID(), 0)).rejects.toThrow('Somebody else has recorded a payment')
  expect(await read(id)).toMatchObject({ status: 'partial', amount_paid: 30, balance: 70 })
  // 100 less 30 leaves 70.00, so this is one cent too much.
  await expect(pay(id, 70.01)).rejects.toThrow('Amount cannot exceed the remaining balance of $70.00')
  await expect(pay(id, 10, randomUUID(), undefined, '2999-01-05')).rejects.toThrow(
    'cannot be dated after today',
  )
  // The key belongs to a payment of 30. With another amount it is no repetition and is refused.
  await expect(pay(id, 20, key)).rejects.toThrow('already recorded')

  await save({ id, due_date: '2020-01-01' })
  expect((await read(id)).status).toBe('overdue')
  // The 30 received and the 70 still owed make up the revenue of 100. The edit of the due date has
  // posted nothing more.
  expect(await ledger()).toEqual({ 1001: 30, 1101: 70, 4001: 100 })

  // Both calls succeed, yet the loss is posted once: account 5201 shows 70 below, not 140.
  await Promise.all([service.writeOffCollection(id, shop.id), service.writeOffCollection(id, shop.id)])
  await expect(pay(id, 10)).rejects.toThrow('written-off')
  await expect(save({ id })).rejects.toThrow('written-off')
  await service.deleteCollection(id, shop.id)
  // Deleting a receivable that was written off leaves its postings alone; the 30 and the 70 still
  // add up to 100.
  expect(await ledger()).toEqual({ 1001: 30, 4001: 100, 5201: 70 })
  await expect(service.deleteCollection(id, shop.id)).rejects.toThrow('could not be deleted')
  await expect(save({ id })).rejects.toThrow('deleted meanwhile')
})

test('the list, its figures and the ways to pay are read anew when the page is opened again', async () => {
  const { appQueryClient } = await import('@/foundation/backend/query-client')
  const ways = await import('./invoice-payment-methods.ts')
  const request = { filters: { search: '', status: 'pending' }, sort: null, from: 0, to: 9 }
  // fetchQuery would answer from the cache while the data is fresh, so the second call shows the
  // new figures only if the queries are stale at once.
  const open = async () => [
    (await appQueryClient.fetchQuery(service.collectionsQuery(shop.id, request))).total,
    (await appQueryClient.fetchQuery(service.collectionSummaryQuery(shop.id))).collected,
    (await appQueryClient.fetchQuery(ways.paymentMethodsQuery(shop.id))).length,
  ]
  const id = await save()
  expect(await open()).toEqual([1, 0, 0])
  await pay(id, 100)
  await ways.savePaymentMethod(shop.id, {
    id: randomUUID(),
    method_name: 'Bank',
    method_type: 'bank_transfer',
    instructions: 'Account 0100200300',
    account_details: {},
    display_order: 1,
    qr_code_data: '',
  })
  // The paid receivable no longer matches the filter for pending ones, so the total drops from 1
  // to 0.
  expect(await open()).toEqual([0, 100, 1])
})

test("the due day ends in the store's zone", async () => {
  // The en-CA format gives the year-month-day form. Pago Pago is at UTC-11 and Kiritimati at
  // UTC+14: with 25 hours between them, today in the first is a past day in the second.
  const due_date = new Date().toLocaleDateString('en-CA', { timeZone: 'Pacific/Pago_Pago' })
  const id = await save({ due_date })
  for (const [zone, status] of [
    ['Pacific/Pago_Pago', 'pending'],
    ['Pacific/Kiritimati', 'overdue'],
  ]) {
    // Only the store's zone changes, not the receivable, so the status has to follow from the zone
    // at the time of reading.
    await sql('update stores set timezone = $2 where id = $1', zone)
    expect((await read(id)).status).toBe(status)
  }
})

test('edits, deletion and restoration post the difference', async () => {
  const id = await save()
  await pay(id, 100)
  await expect(service.writeOffCollection(id, shop.id)).rejects.toThrow('No amount to write off')
  await expect(save({ id, amount: 90 })).rejects.toThrow('less than the $100.00 already paid')
  // Lines would turn a receivable that is already part of the books into an invoice that is sold
  // on payment.
  await expect(save({ id, items: [line(1, 200)] })).rejects.toThrow('already has payments')
  await save({ id, amount: 150, description: 'Beans' })
  expect(await read(id)).toMatchObject({ status: 'partial', line_items: [] })
  await service.deleteCollection(id, shop.id)
  // Deletion takes back the unpaid 50 from receivables and revenue; the 100 that was paid stays.
  expect(await ledger()).toEqual({ 1001: 100, 4001: 100 })
  const owner = backend.client(shop.token)
  expect((await owner.rpc('list_restorable_rows', { p_store_id: shop.id })).data).toMatchObject([
    { audit_id: id, entity_type: 'collections', label: 'INV-00001 · Beans' },
  ])
  await owner.rpc('restore_row', { p_table: 'collections', p_store_id: shop.id, p_id: id }).throwOnError()
  // Restoring posts the 50 again, which gives 50 owed and a revenue of 150.
  expect(await ledger()).toEqual({ 1001: 100, 1101: 50, 4001: 150 })
})

test('a corrected issue date takes the revenue along, but not what was added since', async () => {
  const id = await save({ issue_date: '2027-11-03' })
  // Adds 30 in a later edit, so that the amount consists of two parts with different posting days.
  await save({ id, amount: 130 })
  await save({ id, amount: 130, issue_date: '2026-11-03' })
  expect(
    await sql(
      `select entry_date::text as day, (credit - debit)::float as revenue
       from ledger_days d join chart_of_accounts a on a.id = d.account_id
       where d.store_id = $1 and account_code = '4001' and reference_type = 'COLLECTION' order by 1`,
    ),
  ).toMatchObject([{ day: '2026-11-03', revenue: 100 }, { revenue: 30 }, { day: '2027-11-03', revenue: 100 }])
  expect(await ledger()).toEqual({ 1101: 130, 4001: 130 })
})

test('lines take a receivable out of the books, and an empty list puts it back', async () => {
  const id = await save()
  // 2 × 25 + 1 × 10 is 60, and 16 % tax adds 9.60. The result of 69.60 shows that the amount of 1
  // sent along is ignored.
  await save({ id, items: [line(2, 25), line(1, 10)], tax_rate: 16, amount: 1 })
  expect(await read(id)).toMatchObject({ amount: 69.6, tax_rate: 16, has_items: true })
  expect(await ledger()).toEqual({})
  // A refused edit must leave the former lines in place, hence the count of two after it.
  await expect(save({ id, items: [line(0, 5)] })).rejects.toThrow('Qty must be > 0')
  expect((await read(id)).line_items).toHaveLength(2)
  // The default empty list removes the lines and with them the tax rate; the amount sent counts
  // again and is posted.
  await save({ id, amount: 40 })
  expect(await read(id)).toMatchObject({ tax_rate: null, line_items: [] })
  expect(await ledger()).toEqual({ 1101: 40, 4001: 40 })

  // Invoices with lines are not in the books before payment, so writing one off or deleting one
  // changes no balance.
  await service.writeOffCollection(await save({ items: [line(1, 500)] }), shop.id)
  await service.deleteCollection(await save({ items: [line(1, 500)] }), shop.id)
  expect(await ledger()).toEqual({ 1101: 40, 4001: 40 })
})

test("an invoice's goods are sold on the day of its payment, in the invoice's order", async () => {
  await sql(`update stores set timezone = 'Pacific/Kiritimati' where id = $1`)
  // The prices are in neither rising nor falling order, so a list sorted by price would not pass.
  // They add up to the 100 that is paid.
  const lines = [30, 10, 40, 20].map((price) => line(1, price))
  await pay(await save({ items: lines }), 100)
  // The items' times follow the order of the lines but stay within a second of the sale. The
  // quotes keep the capital in isSame, which Postgres would otherwise fold to lower case.
  expect(
    await sql(
      `select app.store_day(s.store_id, s.created_at)::text as day, i.price::int,
         i.created_at - s.created_at < interval '1 second' as "isSame"
       from sales s join sale_items i on i.sale_id = s.id where s.store_id = $1 order by i.created_at`,
    ),
  ).toEqual([30, 10, 40, 20].map((price) => ({ day: '2026-01-05', price, isSame: true })))
})

test("an invoice is taxed in the store's way, and keeps it when the store's changes", async () => {
  const setIncluded = (included: boolean) =>
    sql(
      `insert into tax_settings (store_id, default_tax_rate, prices_include_tax) values ($1, 16, $2)
       on conflict (store_id) do update set prices_include_tax = excluded.prices_include_tax`,
      included,
    )
  // 2 × 1160 is 2320. With the tax included that splits into 2000 net and 320 tax.
  const books = { items: [line(2, 1160)], tax_rate: 16 }
  await setIncluded(true)
  const [inside, untaxed] = [await save(books), await save({ ...books, tax_rate: null })]
  expect(await read(inside)).toMatchObject({ amount: 2320, tax_amount: 320, is_tax_included: true })
  expect(await read(untaxed)).toMatchObject({ amount: 2320, tax_amount: 0 })
  await setIncluded(false)
  // Both are now saved with 16 %. The first was taxed before and keeps its included tax; the
  // second had none and takes the store's new way, 2320 + 371.20 = 2691.20.
  for (const id of [inside, untaxed]) await save({ ...books, id, notes: 'By hand' })
  expect(await read(inside)).toMatchObject({ amount: 2320, tax_amount: 320 })
  expect(await read(untaxed)).toMatchObject({ amount: 2691.2, tax_amount: 371.2, is_tax_included: false })

  for (const [id, amount] of [
    [inside, 2320],
    [untaxed, 2691.2],
  ] as const)
    await pay(id, amount)
  // The sales made by the payments carry over the split of their invoices.
  expect(
    await sql(`select total::float, subtotal_before_tax::float as net, tax_amount::float as tax from sales
      where store_id = $1 order by total`),
  ).toEqual([
    { total: 2320, net: 2000, tax: 320 },
    { total: 2691.2, net: 2320, tax: 371.2 },
  ])
})

test('an invoice with lines takes only its full balance, as one sale', async () => {
  // 1.5 × 33.33 is 49.995. The line is rounded to 50.00 before the tax of 8.00 is added, which
  // gives 58.00; the unrounded figures would end at 57.99.
  const id = await save({ items: [line(1.5, 33.33)], tax_rate: 16 })
  await expect(pay(id, 50)).rejects.toThrow('only its full balance of $58.00')
  const key = randomUUID()
  await Promise.all([pay(id, 58, key), pay(id, 58, key)])
  // With a new key this is a second payment, and nothing is left to pay.
  await expect(pay(id, 58)).rejects.toThrow('cannot exceed')
  await expect(save({ id })).rejects.toThrow('paid as a sale')
  expect(
    await sql('select total::float, tax_amount::float, customer_id from sales where store_id = $1'),
  ).toEqual([{ total: 58, tax_amount: 8, customer_id: customer }])
})

test('the units that the customer of an invoice gets leave the stock, and not the oldest', async () => {
  const { backendClient } = await import('@/foundation/backend/backend-client')
  const { data: phone } = await backendClient
    .rpc('create_product_with_variants', {
      p_store_id: shop.id,
      p_product: { name: 'Phone' },
      p_variants: [
        { sku: 'P1', price: 50, tracking_mode: 'barcode', scanned_barcodes: ['A', 'B', 'C', 'D'] },
      ],
    })
    .throwOnError()
  const variant_id = phone.variant_ids[0] ?? ''
  const phones = (quantity: number) => ({
    is_product: true,
    variant_id,
    description: 'Phone',
    quantity,
    unit_price: 50,
  })
  // 2 × 50 + 5 + 1 × 50 makes the 155 that is paid below. The phones are split over two lines to
  // test how the codes are shared out.
  const collection_id = await save({ items: [phones(2), line(1, 5), phones(1)] })
  // They had no codes yet when they were invoiced.
  await sql(`update collection_items set tracking_mode = 'quantity' where store_id = $1`)
  // The two phone lines are summed into one entry of 3 units, with the three oldest codes as a
  // proposal.
  expect(await service.getInvoicedUnits(shop.id, collection_id)).toEqual([
    { variantId: variant_id, name: 'Phone', quantity: 3, oldest: ['A', 'B', 'C'] },
  ])
  const payment = {
    id: newId(),
    collection_id,
    amount: 155,
    payment_date: '2026-01-05',
    payment_method: 'Cash',
  }
  // Both attempts use the same payment id, so the refused one must not have used it up.
  const recordFor = (codes: string[]) =>
    service.recordCollectionPayment(shop.id, { ...payment, unit_codes: { [variant_id]: codes } })
  await expect(recordFor(['D', 'B', 'X'])).rejects.toThrow('X no longer available')
  await recordFor(['D', 'B', 'C'])
  // The codes are dealt out in the order given: the first line takes D and B, the repair none and
  // the last line C.
  expect(
    await sql(`select app.sold_codes(i) as codes, tracking_mode as mode from sale_items i where store_id = $1
      order by created_at`),
  ).toEqual([
    { codes: ['D', 'B'], mode: 'barcode' },
    { codes: [], mode: 'quantity' },
    { codes: ['C'], mode: 'barcode' },
  ])
  // A was the oldest and is still in stock, so the chosen codes counted rather than the age.
  expect(
    await sql(`select barcode from barcode_inventory where store_id = $1 and status = 'available'`),
  ).toEqual([{ barcode: 'A' }])
})

test('invoice numbers are drawn once each', async () => {
  const reference = async (changes?: Partial<CollectionDraft>) =>
    (await read(await save(changes))).reference_number
  const id = randomUUID()
  // Saving a receivable again keeps its number instead of drawing another.
  expect([await reference({ id }), await reference({ id })]).toEqual(['INV-00001', 'INV-00001'])
  await save({ reference_number: 'KC-00041' })
  // Unlike KC-00041, these references leave the count alone: the next number drawn is 42.
  for (const reference_number of ['352099001234018', 'PO 4711', 'Job 15/2027'])
    await save({ reference_number })
  expect(await reference()).toBe('INV-00042')

  // Saved for its footer alone.
  await sql(`insert into invoice_settings (store_id, prefix, next_number) values ($1, 'INV', 0)`)
  expect(await reference()).toBe('INV-00043')
  // 41 is already taken under this prefix by the number entered by hand, so the two draws below
  // give 40 and 42.
  await sql(`update invoice_settings set prefix = 'KC', next_number = 40 where store_id = $1`)
  // A refused save uses up no number, since KC-00040 is still drawn afterwards.
  await expect(save({ amount: 0 })).rejects.toThrow('Amount must be greater than 0')
  // Sorted because either of the two parallel saves may come first.
  expect((await Promise.all([reference(), reference()])).sort()).toEqual(['KC-00040', 'KC-00042'])
  // Five digits are the least width, not a limit: a longer number is printed in full.
  await sql('update invoice_settings set next_number = 123456 where store_id = $1')
  expect(await reference()).toBe('KC-123456')
})

test('the list is searched and summed on the server', async () => {
  await pay(await save({ issue_date: '2026-01-01' }), 100)
  await save({ amount: 50, issue_date: '2025-12-31', description: 'Beans' })
  await pay(await save({ amount: 50, issue_date: '2026-01-20' }), 20)
  // The range from 0 to 0 asks for a single row, while total counts what matches.
  const count = async (search: string, status = 'all') =>
    (await service.getCollections(shop.id, { filters: { search, status }, sort: null, from: 0, to: 0 })).total
  // The first search finds the customer's name on three receivables, and case does not matter in
  // the second. In the third, % is an ordinary character; as a wildcard it would match "Beans".
  expect([
    await count('n, ltd (50%)'),
    await count('bEAN'),
    await count('b%s'),
    await count('', 'paid'),
  ]).toEqual([3, 1, 0, 1])
  // 120 is 100 + 20 collected. Under by_status, partial holds the 30 still owed of 50, while paid
  // holds the full 100. The months go by issue date.
  expect(await service.getCollectionSummary(shop.id)).toEqual({
    count: 3,
    amount: 200,
    collected: 120,
    active_customers: 1,
    by_status: { pending: 50, partial: 30, paid: 100, overdue: 0, cancelled: 0 },
    by_month: [
      { month: '2025-12', amount: 50 },
      { month: '2026-01', amount: 150 },
    ],
  })
})

test('nobody writes past the procedures, and those refuse cashiers and other stores', async () => {
  const id = await save()
  const direct = await backend
    .client(shop.token)
    .from('collections')
    .update({ amount_paid: 100 })
    .eq('id', id)
  // 42501 is the code of Postgres for insufficient privilege. Even the shop's own token cannot
  // update the table directly.
  expect(direct.error?.code).toBe('42501')
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  await expect(pay(id, 1)).rejects.toMatchObject({ code: '42501' })
  await expect(service.getCollectionSummary(shop.id)).rejects.toMatchObject({ code: '42501' })
  // From here on the helpers use the new shop, while customer still belongs to the first. That is
  // why the last save fails over its customer.
  shop = await openShop(backend, 'Rival')
  actAs(backend, shop.token)
  await expect(save({ id })).rejects.toThrow('Collection not found')
  await expect(save()).rejects.toThrow('does not belong to the store')
})

test('the types in use are listed by name', async () => {
  const types = await import('./collection-types.ts')
  const rent = await types.createCollectionType({ id: newId(), store_id: shop.id, name: 'Rent' })
  await types.createCollectionType({ id: newId(), store_id: shop.id, name: 'Deposit' })
  const deletedType = await types.createCollectionType({ id: newId(), store_id: shop.id, name: 'Gone' })
  // Setting deleted_at retires the type without removing its row, and the list below leaves it
  // out.
  await types.updateCollectionType(deletedType.id, { deleted_at: new Date().toISOString() }, shop.id)
  await types.updateCollectionType(rent.id, { name: 'Hire' }, shop.id)
  expect((await types.getCollectionTypes(shop.id)).map(({ name }) => name)).toEqual(['Deposit', 'Hire'])
})
