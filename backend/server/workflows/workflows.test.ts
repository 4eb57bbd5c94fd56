/*
 * Runs workflows end to end against a test backend with a movable clock. A test sets up shop data,
 * adds a workflow by its template key, then calls `pass` to move time and run the due jobs, and
 * reads back runs, drafts, mails or tags. The backend is shared by all tests, while each test gets
 * its own shop. `pass` must come before `sell`, since past sales are dated from the `now` it sets.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { openScriptedModel } from '../../testing/language-model.ts'
import { addPastSale, addPastShipment, addProduct, type StockedVariant } from '../../testing/past-sales.ts'
import { openShop, type Shop } from '../../testing/shops.ts'
import { TEMPLATES } from './catalogue.ts'
import { curateWorkflows } from './curate-workflows.ts'
import { describeTemplates, saveWorkflow, type WorkflowInput } from './save-workflow.ts'
import { clearOldRuns, startDueWorkflows } from './workflows.jobs.ts'

let backend: TestBackend
let shop: Shop
let now: Date

/**
 * The shop's id is always `$1`, so a caller's own values start at `$2`.
 */
const rows = <Row = Record<string, unknown>>(sql: string, ...values: unknown[]) =>
  backend.database.query<Row>(sql, [shop.id, ...values])
const add = (template_key: string, more: WorkflowInput = {}) =>
  saveWorkflow(backend.database, shop.id, { template_key, ...more })
/**
 * Newest first, so expected lists below read backwards in time.
 */
const runs = () => rows('select * from automation_workflow_runs where store_id = $1 order by created_at desc')
const workflows = () => rows('select * from automation_workflows where store_id = $1 order by template_key')

/**
 * The clock moves before the jobs run, so they judge what is due by the new time. Clearing old
 * runs is part of each pass too.
 */
async function pass(time: string) {
  now = await moveClock(backend, time)
  await runJobs(backend, { schedules: [startDueWorkflows, clearOldRuns] })
}

/**
 * Price 10 and cost 2 leave a wide margin unless a test passes a higher cost. The update ages all
 * products of the shop by a year, not just the new one, which does no harm when it is repeated.
 */
async function product(name: string, cost = 2): Promise<StockedVariant> {
  const [variant] = await addProduct(backend, shop.id, { name, variants: [{ name: 'One', price: 10, cost }] })
  if (!variant) throw new Error('no variant')
  await rows(`update products set created_at = now() - interval '1 year' where store_id = $1`)
  return variant
}

/**
 * Days are taken off the test clock's time, not the machine's, at 86,400,000 milliseconds each.
 */
const sell = (variant: StockedVariant, quantity: number, daysAgo = 1, customerId?: string) =>
  addPastSale(backend, shop.id, {
    variant,
    quantity,
    customerId,
    at: new Date(+now - daysAgo * 86_400_000).toISOString(),
  })

/**
 * Appends `returning id`, so the statement passed in must not end with its own.
 */
async function idOf(sql: string, ...values: unknown[]) {
  const [row] = await rows<{ id: string }>(`${sql} returning id`, ...values)
  return row?.id ?? ''
}
/**
 * The customer is inserted first, since the awaited argument is settled before the outer call.
 * Credit of 90 out of 100 lies above the default threshold of 80 percent.
 */
const addBuyer = async (name: string) =>
  idOf(
    'insert into b2b_buyer_accounts (store_id, customer_id, credit_limit, credit_used) values ($1, $2, 100, 90)',
    await idOf('insert into customers (store_id, name) values ($1, $2)', name),
  )
const collection = () => idOf(`insert into product_collections (store_id, name) values ($1, 'Featured')`)
const members = async () =>
  (await rows('select product_id from product_collection_items where store_id = $1 order by sort_order')).map(
    (row) => row.product_id,
  )

beforeAll(async () => {
  backend = await openTestBackend()
})
// The first pass gives `now` a value before a test can sell anything.
beforeEach(async () => {
  shop = await openShop(backend, 'Corner')
  await pass('1 minute')
})
// The due check looks at all stores, so workflows left behind would run again during the passes of
// later tests.
afterEach(() => rows('delete from automation_workflows where store_id = $1'))
afterAll(() => backend.close())

test('a collection follows the best sellers once a day, and the run has the figures', async () => {
  const [mug, bowl] = [await product('Mug'), await product('Bowl')]
  await sell(mug, 5)
  await add('rotate_collection_by_performance', { action: { collection_id: await collection(), size: 1 } })
  await pass('1 minute')
  // The bowl now leads 9 to 5, but 23 hours after the first run the daily workflow is not due and
  // the mug stays. One more hour completes the day, and with size 1 the bowl replaces the mug: one
  // added, one removed.
  await sell(bowl, 9)
  await pass('23 hours')
  expect(await members()).toEqual([mug.productId])
  await pass('1 hour')
  expect(await members()).toEqual([bowl.productId])
  expect(await runs()).toMatchObject([
    { outcome: 'acted', basis: { units_sold: 9, best_seller: 'Bowl', added: 1, removed: 1 } },
    { outcome: 'acted' },
  ])
  expect(
    await rows(`select summary from audit_log where store_id = $1 and actor_type = 'system'`),
  ).toHaveLength(2)
})

test('five failures pause a workflow, which says why; its runs are cleared in time', async () => {
  await add('refresh_trending_collection', {
    interval_hours: 1,
    action: { collection_id: await collection() },
  })
  // The workflow was saved with a collection that existed; marking that as deleted afterwards
  // makes its runs fail.
  await rows('update product_collections set deleted_at = now() where store_id = $1')
  // Seven hourly passes leave five runs, which shows that the pause holds after the fifth failure.
  for (let hour = 0; hour < 7; hour++) await pass('1 hour')
  expect(await runs()).toHaveLength(5)
  const reason =
    'Stopped after 5 failures in a row. The last one: The collection of this workflow no longer exists.'
  expect(await workflows()).toMatchObject([{ enabled: false, paused_by: 'breaker', paused_reason: reason }])
  expect(backend.mails.at(-1)?.text).toContain('Stopped after 5 failures')
  // Goes beyond the 90 days that runs are kept by default. The paused workflow still has its row,
  // which the clearing schedule needs to pick this store.
  await pass('92 days')
  expect(await runs()).toEqual([])
})

test('stale members leave down to the minimum, and the tag moves, but not where the merchant put it', async () => {
  const all = [await product('Mug'), await product('Bowl'), await product('Jug')] as const
  const collection_id = await collection()
  await rows(
    'select set_collection_members($1, $2, $3::uuid[])',
    collection_id,
    all.map(({ productId }) => productId),
  )
  // The merchant's own tag has the same text as the one the workflow gives, so the test can tell
  // whether the workflow takes away a tag it did not set.
  await rows(`update products set tags = '{Bestseller,Blue}' where store_id = $1 and name = 'Mug'`)
  await sell(all[2], 1)
  // Mug and bowl have no sales, yet only one of them can leave, because three members may shrink
  // to two at most.
  await add('retire_stale_collection_members', { action: { collection_id, min_size: 2 } })
  await add('tag_top_sellers', { action: { size: 1 } })
  await pass('1 minute')
  expect(await members()).toEqual([all[0].productId, all[2].productId])
  const tags = async () =>
    (await rows('select to_jsonb(tags) as tags from products where store_id = $1 order by name')).map(
      (row) => row.tags,
    )
  // Sorted by name: bowl, jug, mug. The jug sold one and is tagged, while the mug keeps what the
  // merchant gave it.
  expect(await tags()).toEqual([null, ['Bestseller'], ['Bestseller', 'Blue']])
  await sell(all[1], 5)
  await pass('1 day')
  // The bowl's five sales move the tag to it and leave the jug an empty list, not null.
  expect(await tags()).toEqual([['Bestseller'], [], ['Bestseller', 'Blue']])
})

test.each([
  ['propose_dormant_stock_promo', { min_products: 2 }, 'promotions', { status: 'draft', value: '10%' }],
  ['propose_campaign_for_slow_period', {}, 'promotions', { status: 'draft' }],
  [
    'propose_clearance_for_aging_stock',
    {},
    'pricing_rules',
    { is_active: false, target_ids: [expect.any(String)] },
  ],
  ['propose_pricing_rule_for_aging_stock', {}, 'pricing_rules', { is_active: false, discount_value: 15 }],
  [
    'propose_loyalty_gift_cards',
    { min_spend: 500 },
    'gift_cards',
    { status: 'draft', value: 25, issued_to: 'Ada' },
  ],
])('%s drafts once', async (key, condition, table, draft) => {
  // None of these three has an ordinary sale. The clearance case expects exactly one target id, so
  // the thin margin and the shipped product must not add further ones.
  await product('Idle')
  await product('Idle without margin', 9)
  await addPastShipment(backend, shop.id, await product('Sold to cafés only'))
  // Sixty mugs at 10 come to 600, enough for Ada to pass the `min_spend` of 500 in the gift card
  // case.
  await sell(
    await product('Mug'),
    60,
    20,
    await idOf(`insert into customers (store_id, name) values ($1, 'Ada')`),
  )
  await add(key, { condition })
  await pass('1 minute')
  await pass('1 day')
  // The last entry is the first pass, which drafts; a day later the workflow runs again but
  // proposes nothing.
  expect((await runs()).map(({ outcome }) => outcome)).toEqual([
    expect.stringMatching(/skipped|evaluated/),
    'proposed',
  ])
  // A list with one element also checks the count, so a second draft would fail here.
  expect(await rows(`select to_jsonb(t) as draft from ${table} t where store_id = $1`)).toMatchObject([
    { draft },
  ])
})

test('stock is marked down only as far as its margin without tax bears', async () => {
  await product('Idle')
  // A price of 10 with 16 percent tax inside is about 8.62 without it. At a cost of 7 that leaves
  // 1.62 rather than 3, while the product that costs 2 keeps 6.62.
  await product('Idle with a margin that is mostly tax', 7)
  await rows(
    `insert into tax_settings (store_id, default_tax_rate, prices_include_tax) values ($1, 16, true)
     on conflict (store_id) do update set default_tax_rate = 16, prices_include_tax = true`,
  )
  await add('propose_pricing_rule_for_aging_stock')
  await pass('1 minute')
  await pass('1 day')
  // Joins on the ids stored in the rule, so a second rule for the same product would show up as a
  // second row.
  expect(
    await rows(`select p.name from pricing_rules r join products p on to_jsonb(r.target_ids) ? p.id::text
      where r.store_id = $1`),
  ).toEqual([{ name: 'Idle' }])
})

test('gift cards fit what customers usually spend, and no more are drafted while some wait', async () => {
  const mug = await product('Mug')
  const customer = (name: string) => idOf('insert into customers (store_id, name) values ($1, $2)', name)
  // Five sales of 4,800 without a customer set the usual level; Ada's single purchase of 225,860
  // is far above it.
  for (let day = 1; day < 6; day++) await sell(mug, 480, day)
  await sell(mug, 22_586, 1, await customer('Ada'))
  await add('propose_loyalty_gift_cards')
  await pass('1 minute')
  // Ben's 90,000 also passes the minimum of 50,000, so the second run is not skipped for want of a
  // customer who qualifies.
  await sell(mug, 9000, 1, await customer('Ben'))
  await pass('1 day')
  // The card is worth a twentieth of the minimum spend, 2,500 for 50,000, the same share as 25 for
  // 500 in the case above.
  expect(await runs()).toMatchObject([
    { outcome: 'skipped' },
    { outcome: 'proposed', basis: { min_spend: 50_000, card_value: 2500 } },
  ])
})

test.each([
  ['draft_quote_for_stale_rfq', 'The quote of USD 70.00 for Acme'],
  ['chase_overdue_invoice', 'Acme owes $90.00'],
  ['review_credit_at_threshold', 'Acme has used $90.00 of $100.00'],
  ['refresh_stale_price_list', 'not reviewed for 90 days: Trade'],
])('%s tells the owner once', async (key, finding) => {
  // One setup serves all four templates: a draft quote of 70, an invoice with 100 less 10 still
  // owed, credit at 90 of 100, and an old default price list.
  const buyer = await addBuyer('Acme')
  await rows(
    `insert into b2b_quotes (store_id, buyer_account_id, status, total, created_at) values ($1, $2, 'draft', 70, '2020-01-01')`,
    buyer,
  )
  await rows(
    `insert into b2b_invoices (store_id, buyer_account_id, invoice_number, amount, amount_paid, due_date) values ($1, $2, '1', 100, 10, '2020-01-01')`,
    buyer,
  )
  await rows(
    `insert into b2b_price_lists (store_id, name, is_default, updated_at) values ($1, 'Trade', true, '2020-01-01')`,
  )
  await add(key)
  await pass('1 minute')
  await pass('1 day')
  // The finding still stands on the second day, but that run is recorded as 'evaluated' and sends
  // no second mail.
  expect(await runs()).toMatchObject([
    { outcome: 'evaluated' },
    { summary: expect.stringContaining(finding) },
  ])
  // Counts by the text of the finding, because the mails belong to the backend that all tests
  // share.
  expect(backend.mails.filter(({ text }) => text.includes(finding))).toHaveLength(1)
})

test('a price list is as new as the latest of its prices', async () => {
  const { id: variant } = await product('Mug')
  // A default list is considered only in a store with a buyer account; without this one the query
  // would find nothing, whatever the dates.
  await addBuyer('Acme')
  const list = await idOf(
    `insert into b2b_price_lists (store_id, name, is_default, updated_at) values ($1, 'Trade', true, '2020-01-01')`,
  )
  await rows(
    'insert into b2b_price_list_items (store_id, price_list_id, variant_id, unit_price) values ($1, $2, $3, 7)',
    list,
    variant,
  )
  await add('refresh_stale_price_list', { condition: { days_unreviewed: 365 } })
  await pass('1 minute')
  expect(await runs()).toMatchObject([{ summary: 'No price list has gone stale.' }])
})

test('written content is saved as drafts, and the merchant’s own wording stays', async () => {
  const { productId: id } = await product('Mug')
  // The title is already filled and the description is not, so the sweep may fill in just the
  // latter.
  await rows(
    `update products set seo_title = 'Mine', image = 'https://shop.test/mug.png' where store_id = $1`,
  )
  const model = await openScriptedModel()
  backend.settings.providerUrls.assistant = model.url
  backend.settings.assistantKey = 'key'
  // Keyed by template, each with the answer the model is to give. The unclosed tag must come out
  // escaped, and 'made up' is an id that no product has.
  const replies = {
    seo_sweep: { products: [{ id, title: 'Theirs', description: 'A mug', keywords: ['mug'] }] },
    draft_recurring_post: {
      title: 'On mugs',
      excerpt: 'Mugs',
      paragraphs: ['<b>Hot'],
      product_ids: [id, 'made up'],
    },
    draft_recurring_lookbook: { title: 'Table', description: 'Laid', product_ids: [id] },
  }
  for (const [key, save] of Object.entries(replies)) {
    // The reply has to be scripted before the pass in which the workflow asks for it.
    model.script({ save })
    await add(key)
    await pass('1 minute')
  }
  await model.close()
  expect(await rows('select seo_title, seo_description from products where store_id = $1')).toEqual([
    { seo_title: 'Mine', seo_description: 'A mug' },
  ])
  expect(await rows('select * from cms_posts where store_id = $1')).toMatchObject([
    { status: 'draft', content: { blocks: [{ data: { text: '&lt;b&gt;Hot' } }] } },
  ])
  expect(await rows('select * from cms_lookbooks where store_id = $1')).toMatchObject([
    { status: 'draft', images: [{ hotspots: [{ product_id: id }] }] },
  ])
})

test('in an empty store no template fails or changes anything', async () => {
  const collection_id = await collection()
  for (const { template_key, action } of describeTemplates()) {
    // A collection is passed just to the templates whose action has a `collection_id`.
    await add(template_key, { action: action?.collection_id ? { collection_id } : {} })
  }
  await pass('1 minute')
  // One run is expected for each template, and a failure or a change would show as another
  // outcome.
  expect(await runs()).toEqual(
    Object.keys(TEMPLATES).map(() =>
      expect.objectContaining({ outcome: expect.stringMatching(/skipped|evaluated/) }),
    ),
  )
})

test('saving checks the settings, the interval and the limit', async () => {
  await expect(add('rotate_collection_by_performance')).rejects.toThrow('action.collection_id')
  // The range is 14 to 90 days in hours, so a daily sweep is refused.
  await expect(add('seo_sweep', { interval_hours: 24 })).rejects.toThrow('between 336 and 2160')
  // Lowers the limit to one workflow, so the next save fits and the one after it is refused.
  await rows('select workflow_settings_save($1, 1, 90, 5)')
  const { id } = await add('tag_top_sellers', { action: { tag: 'Hot' } })
  await expect(add('seo_sweep')).rejects.toThrow('limit of 1 workflows')
  // With an `id` the save changes the existing workflow, so the limit does not stand in the way.
  // Settings are merged: the tag stays while the size changes. 168 hours are seven days, hence
  // weekly.
  expect(await add('', { id, action: { size: 3 }, interval_hours: 168 })).toMatchObject({
    cadence: 'weekly',
    action: { tag: 'Hot', size: 3 },
  })
})

test('autonomy adds what fits, retires its idle ones, and brings nothing back', async () => {
  const curate = () => curateWorkflows(backend, shop.id, now)
  await sell(await product('Mug', 9), 1)
  // Autonomy is not switched on yet, so curating adds nothing despite the sale.
  await curate()
  expect(await workflows()).toEqual([])
  await rows('select autonomy_set_enabled($1, true)')
  await add('chase_overdue_invoice', { paused_reason: 'Paused by you' })
  await curate()
  expect(await runs()).toMatchObject([
    { summary: expect.stringContaining('Set up automatically'), basis: { tagged: 1 } },
  ])
  // Moves the clock without running jobs, so whatever changes next is the work of curating alone.
  now = await moveClock(backend, '61 days')
  await curate()
  expect(await workflows()).toMatchObject([
    { enabled: false, paused_reason: 'Paused by you' },
    { enabled: false, authored_by: 'autonomous', paused_reason: expect.stringContaining('Retired') },
  ])
  // Even with the rows gone and a fresh sale to build on, curating must not set up again what was
  // there before.
  await rows('delete from automation_workflows where store_id = $1')
  await sell(await product('Bowl'), 1)
  await curate()
  expect(await workflows()).toEqual([])
})
