/*
 * Runs the profit analysis against a real test backend and compares it with sums worked out by
 * hand, and with the income statement and the sales totals. Each test opens its own shop, which
 * keeps the tests apart even where they ask for the whole history. Sales come in two ways:
 * backdated ones through a helper, current ones through the same backend functions that handle
 * returns and exchanges. Who is asking depends on the last actAs call, so the order of steps
 * matters.
 */
import { afterAll, expect, test } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { addPastSale, addProduct } from '../../../backend/testing/past-sales.ts'
import { addEmployee, openShop } from '../../../backend/testing/shops.ts'

/**
 * The backend has to be open before the modules below are loaded. Static imports would be
 * evaluated ahead of this line, which is why these are awaited one by one.
 */
const backend = await openTestApp()
afterAll(() => backend.close())
const { backendClient } = await import('@/foundation/backend/backend-client')
const { getIncomeStatement } = await import('@/services/accounting/financial-statements')
const { runPostingTick } = await import('@/services/accounting/posting-queue')
const { loadProfitAnalysis } = await import('./profit-service')
const { getStoreDay } = await import('./report-periods')

/**
 * The base that tests spread and then narrow by a field or two. Used as it is, it reaches back far
 * enough to count a sale of 2020.
 */
const ALL = { startDate: '', endDate: '', channel: 'both' } as const

async function setUp(timeZone: string) {
  const shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // The settings are replaced as a whole, not merged, so a further setting belongs in this same
  // literal.
  await backend.database.query(
    `update stores set timezone = $2, settings = '{"returns_enabled": true}' where id = $1`,
    [shop.id, timeZone],
  )
  // From here on, calls through backendClient are made with this shop's token, until a test
  // switches to somebody else.
  actAs(backend, shop.token)
  return shop
}

test('each variant is costed on its own in both channels, up to the end of the last day', async () => {
  const { id } = await setUp('Africa/Nairobi')
  // The costs sit around a margin of 20 percent: 80 of 100 leaves exactly 20 and must stay off the
  // low-margin list, while 80.01 leaves 19.99 and must be on it.
  const [atMargin, below, loss] = await addProduct(backend, id, {
    name: 'Tea',
    variants: [
      { name: 'At it', price: 100, cost: 80 },
      { name: 'Below', price: 100, cost: 80.01 },
      { name: 'Loss', price: 100, cost: 120 },
    ],
  })
  if (!atMargin || !below || !loss) throw new Error('no variants')
  const day = new Date(Date.now() - 5 * 86_400_000).toISOString().slice(0, 10)
  // Half an hour before the Nairobi day ends, which is 20:30 UTC on the same date. An end date
  // taken as the start of its day would lose these sales.
  const at = `${day} 23:30+03`
  await addPastSale(backend, id, { at, variant: atMargin })
  // Given away for nothing, it brings no revenue but still costs 120.
  await addPastSale(backend, id, { at, variant: { ...loss, price: 0 } })
  await addPastSale(backend, id, { at, variant: below })
  await addPastSale(backend, id, { at, variant: below, online: {} })
  await addPastSale(backend, id, { at, variant: loss, online: {} })
  // Far outside the day that is asked for first; it only shows up in the unbounded total of 500.
  await addPastSale(backend, id, { at: '2020-01-01', variant: atMargin })

  const analysis = await loadProfitAnalysis(id, { ...ALL, startDate: day, endDate: day })
  // Four of the five units brought 100 each. Their costs are 80 + 120 + 80.01 + 80.01 + 120 =
  // 480.02.
  expect(analysis.summary).toMatchObject({ total_revenue: 400, total_cogs: 480.02, total_units_sold: 5 })
  // Loss took 100 for two units that cost 240, so both its profit and its margin are -140. Below
  // took 200 at a cost of 160.02, which leaves 39.98. The worst margin comes first.
  expect(analysis.lowMargin.map((row) => [row.variant_name, row.profit_margin, row.total_profit])).toEqual([
    // With one given away.
    ['Loss', -140, -140],
    ['Below', 19.99, 39.98],
  ])
  expect(analysis.monthly).toMatchObject([{ first_day: `${day.slice(0, 8)}01`, revenue: 400, cogs: 480.02 }])
  expect((await loadProfitAnalysis(id, ALL)).summary.total_revenue).toBe(500)
  expect((await loadProfitAnalysis(id, { ...ALL, channel: 'online' })).summary.total_revenue).toBe(200)

  // Last year's same month is whole.
  const [year, month] = getStoreDay('Africa/Nairobi').split('-')
  // Ten past midnight in Nairobi is still the evening before in UTC, in the previous month. The
  // sale lands in the right month only if months follow the store's clock, and the trend must
  // reach back to that month's first day.
  const firstDay = `${Number(year) - 1}-${month}-01`
  await addPastSale(backend, id, { at: `${firstDay} 00:10+03`, variant: atMargin })
  expect((await loadProfitAnalysis(id, ALL)).monthly[0]).toMatchObject({ first_day: firstDay, revenue: 100 })
})

test("after a return and a paid expense, a day's bottom line equals the income statement", async () => {
  const shop = await setUp('UTC')
  const store = { p_store_id: shop.id }
  const today = new Date().toISOString().slice(0, 10)
  const [kettle] = await addProduct(backend, shop.id, {
    name: 'Kettle',
    variants: [{ name: 'Default', price: 50, cost: 20 }],
  })
  if (!kettle) throw new Error('no variant')
  const { data: sale } = await backendClient
    .rpc('create_pos_sale', {
      ...store,
      p_payload: {
        items: [{ variant_id: kettle.id, quantity: 3, price: 50 }],
        total: 150,
        payment_method: 'cash',
      },
    })
    .throwOnError()
  await runPostingTick()
  // At the very first instant of the day, so the start of the period has to be inclusive.
  await addPastSale(backend, shop.id, { at: `${today} 00:00Z`, variant: kettle, online: {} })
  const [line] = await backend.database.query<{ id: string }>(
    'select id from sale_items where sale_id = $1',
    [sale.sale_id],
  )
  const { data: returnId } = await backendClient
    .rpc('create_return', {
      ...store,
      p_channel: 'pos',
      p_sale_id: sale.sale_id,
      p_return_type: 'partial_refund',
      p_reason_code: 'wrong_size',
      p_items: [{ source_item_id: line?.id ?? '', quantity: 1, condition: 'sellable' }],
    })
    .throwOnError()
  // A return that is only requested doesn't count yet; it has to be approved and processed first.
  expect((await loadProfitAnalysis(shop.id, ALL)).returns.total_returns).toBe(0)
  const target = { ...store, p_return_id: returnId }
  await backendClient.rpc('approve_return', target).throwOnError()
  await backendClient.rpc('process_return', { ...target, p_process_type: 'refund' }).throwOnError()
  await backendClient
    .from('expenses')
    .insert({
      id: newId(),
      store_id: shop.id,
      amount: 12.5,
      date: today,
      status: 'paid',
      payment_method: 'Cash',
    })
    .throwOnError()
  // Read before the switch to the analyst, who holds no permission for the books.
  const statement = await getIncomeStatement(today, today, shop.id)

  // Somebody who may read reports, but neither expenses nor the books.
  await backend.database.query(
    `insert into roles (store_id, name, permissions) values ($1, 'analyst', '["view_reports"]')`,
    [shop.id],
  )
  actAs(backend, await addEmployee(backend, shop, 'analyst'))
  const { bottomLine, returns } = await loadProfitAnalysis(shop.id, {
    ...ALL,
    startDate: today,
    endDate: today,
  })
  // 150 sold less 50 refunded is 100. Three kettles cost 60, and the one that came back in
  // sellable condition takes off 20, which leaves 40. With the expense, 100 - 40 - 12.5 = 47.5.
  // The backdated online sale is not part of these figures.
  expect(statement).toMatchObject({ totalRevenue: 100, netIncome: 47.5 })
  expect(bottomLine).toMatchObject({
    revenue: statement.totalRevenue,
    net_profit: statement.netIncome,
    refunds: 50,
    cogs: 40,
    operating_expenses: 12.5,
  })
  // Here the online sale does count: one kettle of four came back, or 50 of 200, which is 25
  // percent either way.
  expect(returns).toMatchObject({
    total_refund_amount: 50,
    return_rate_percentage: 25,
    return_reasons: [{ reason: 'wrong_size', count: 1, percentage: 100 }],
    monthly_return_trends: [{ returns_count: 1, refund_amount: 50 }],
    top_returned_products: [{ product_name: 'Kettle', total_returned_quantity: 1 }],
  })
})

test('an exchange counts without the items that were rejected', async () => {
  const { id } = await setUp('UTC')
  // The header says 150 returned and 0 refunded, and neither is the expected 100. That sum can
  // only come from the items, with the rejected 50 left out.
  await backend.database.query(
    `with swap as (
       insert into returns (store_id, return_type, status, total_return_amount, refund_amount)
       values ($1, 'exchange', 'processed', 150, 0) returning id)
     insert into return_items (return_id, quantity_returned, unit_price, return_amount, item_status)
     select id, 1, amount, amount, status from swap, (values (100, 'approved'), (50, 'rejected')) i (amount, status)`,
    [id],
  )
  expect((await loadProfitAnalysis(id, ALL)).returns).toMatchObject({
    total_refund_amount: 100,
    total_returned_items: 1,
  })
})

test('tax, discounts and exchanges are no profit', async () => {
  const shop = await setUp('UTC')
  const store = { p_store_id: shop.id }
  await backend.database.query(
    'update tax_settings set default_tax_rate = 16, prices_include_tax = true where store_id = $1',
    [shop.id],
  )
  const [offer] = await backend.database.query<{ id: string }>(
    `insert into promotions (store_id, name, type, value, status, start_date, end_date)
     values ($1, 'A fifth off', 'discount', '20', 'active', '2020-01-01', '2099-01-01') returning id`,
    [shop.id],
  )
  const [red, blue] = await addProduct(backend, shop.id, {
    name: 'Kettle',
    variants: [
      { name: 'Red', price: 116, cost: 80 },
      { name: 'Blue', price: 116, cost: 80 },
    ],
  })
  if (!red || !blue || !offer) throw new Error('nothing to sell')
  // The line keeps its full price of 116, while the total is what the customer pays after the
  // promotion.
  const sell = async (total: number, applied_promotions: { id: string }[]) => {
    const p_payload = {
      items: [{ variant_id: red.id, quantity: 1, price: 116 }],
      total,
      payment_method: 'cash',
      applied_promotions,
    }
    return (await backendClient.rpc('create_pos_sale', { ...store, p_payload }).throwOnError()).data.sale_id
  }
  // A fifth off 116 is 92.8, and without the 16 percent tax inside it that is 80, just what the
  // kettle cost.
  await sell(92.8, [offer])
  expect((await loadProfitAnalysis(shop.id, ALL)).summary).toMatchObject({
    total_revenue: 80,
    total_cogs: 80,
    total_profit: 0,
    overall_profit_margin: 0,
  })

  const swapped = await sell(116, [])
  const [line] = await backend.database.query<{ id: string }>(
    'select id from sale_items where sale_id = $1',
    [swapped],
  )
  const { data: returnId } = await backendClient
    .rpc('create_return', {
      ...store,
      p_channel: 'pos',
      p_sale_id: swapped,
      p_return_type: 'exchange',
      p_reason_code: 'wrong_size',
      p_items: [{ source_item_id: line?.id ?? '', quantity: 1, condition: 'sellable' }],
    })
    .throwOnError()
  const target = { ...store, p_return_id: returnId }
  await backendClient.rpc('approve_return', target).throwOnError()
  // Blue has the same price and cost as red, so the swap should leave revenue, cost and units
  // where the sale put them.
  const p_replacements = [{ variant_id: blue.id, quantity: 1 }]
  await backendClient.rpc('process_exchange', { ...target, p_replacements }).throwOnError()
  await runPostingTick()

  const { summary, bottomLine } = await loadProfitAnalysis(shop.id, ALL)
  // The second sale adds 116 / 1.16 = 100 to the 80 from before. Cost is 80 twice, which leaves a
  // gross profit of 20.
  expect(summary).toMatchObject({ total_revenue: 180, total_cogs: 160, total_units_sold: 2 })
  expect(bottomLine).toMatchObject({ revenue: 180, gross_profit: 20 })
  const { data: takings } = await backendClient
    .rpc('report_sales_totals', { ...store, p_from: null, p_to: null, p_channel: 'both' })
    .throwOnError()
  // Takings keep the tax that profit leaves out: 92.8 + 116 = 208.8. The exchange is no third
  // transaction.
  expect(takings).toMatchObject({ revenue: 208.8, units: 2, pos: { transactions: 2 } })
})

test("a bundle's saving comes off its own products, and no cent gets lost", async () => {
  const { id } = await setUp('UTC')
  const goods = await addProduct(backend, id, {
    name: 'Kettle',
    variants: [{ name: 'Kettle', price: 200, cost: 150 }],
  })
  // Added one after the other to keep the kettle first, because slice(1) below leaves it out of
  // the bundle.
  for (const name of ['Tea', 'Cup'])
    goods.push(...(await addProduct(backend, id, { name, variants: [{ name, price: 100, cost: 20 }] })))
  const bundled = goods.slice(1).map(({ productId }) => ({ productId, quantity: 1, discountedPrice: '75' }))
  const [offer] = await backend.database.query<{ id: string }>(
    `insert into promotions (store_id, name, type, value, bundle_products, status, start_date, end_date)
     values ($1, 'Tea time', 'bundle', 'Save $50.00', $2, 'active', '2020-01-01', '2099-01-01') returning id`,
    [id, JSON.stringify(bundled)],
  )
  await backendClient
    .rpc('create_pos_sale', {
      p_store_id: id,
      p_payload: {
        items: goods.map((one) => ({ variant_id: one.id, quantity: 1, price: one.price })),
        total: 350,
        payment_method: 'cash',
        applied_promotions: [{ id: offer?.id ?? '' }],
      },
    })
    .throwOnError()
  const { complete, summary } = await loadProfitAnalysis(id, ALL)
  // Tea and Cup carry 25 each of the 50 saved. Spread over the whole sale by price, the saving
  // would have cut the kettle to 175.
  expect(Object.fromEntries(complete.map((row) => [row.product_name, row.total_revenue]))).toEqual({
    Kettle: 200,
    Tea: 75,
    Cup: 75,
  })
  expect(summary.total_revenue).toBe(350)
})
