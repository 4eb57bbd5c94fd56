/*
 * Tests the assistant's ask endpoint from the HTTP request down to the database, with a scripted
 * model in place of a real one. Each test opens its own shop and hands ask the turns of the model:
 * an object holds tool calls with their input, a string is the final answer. It then checks the
 * reply, the stored rows and what the model was sent. The backend, its settings and the model are
 * shared by all tests, so a changed setting outlives the test that changed it, while model.asked
 * starts again with each ask.
 */
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { getDaysRange } from '../../../src/services/reports/report-periods.ts'
import { openTestBackend } from '../../testing/backend.ts'
import { runJobs } from '../../testing/jobs.ts'
import { openScriptedModel, type Turn, toolResultsOf } from '../../testing/language-model.ts'
import { openMediaGenerator } from '../../testing/media-generator.ts'
import { addPastSale, addPastShipment, addProduct } from '../../testing/past-sales.ts'
import { addEmployee, openShop } from '../../testing/shops.ts'
import type { Inquiry } from './tool.ts'

const backend = await openTestBackend()
const model = await openScriptedModel(backend)
afterAll(() => Promise.all([model.close(), backend.close()]))

type Answer = Pick<Inquiry, 'charts' | 'actions'> & {
  answer: string
  conversation_id: string
  error?: object
}

/**
 * Counts back in steps of 24 hours from now, not in calendar days of the store.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
/**
 * Requests count from 0 within the latest ask. Request 1 carries what the tool calls of the first
 * turn returned, in the order of the calls, so most tests look at results(1).
 */
const results = (request: number) => toolResultsOf(model.asked[request])
const rows = <Row>(sql: string, ...values: unknown[]) => backend.database.query<Row>(sql, values)

/**
 * Opens a shop with a single product, Tea, at a price of 50 and a cost of 20; the sums expected in
 * the tests rest on these figures. The helpers it returns are bound to this shop, so a test can
 * open a second shop without mixing them up.
 */
async function openTeaShop() {
  const shop = await openShop(backend, 'Corner')
  await rows(`select app.provision_store($1, 'retail')`, shop.id)
  const [tea] = await addProduct(backend, shop.id, {
    name: 'Tea',
    variants: [{ name: 'Tin', price: 50, cost: 20 }],
  })
  if (!tea) throw new Error('no product')

  // Asks as the owner unless a token is given. The other fields are spread last into the body, so
  // they can replace the default question or add a conversation_id. The turns are queued before
  // the request because the model is called while the request is being handled.
  async function ask(turns: Turn[], { token = shop.token, ...fields }: Record<string, unknown> = {}) {
    model.script(...turns)
    const response = await backend.fetch('http://merovant.test/v1/assistant/ask', {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'x-auth-token': String(token) },
      body: JSON.stringify({ question: 'How are sales?', store_id: shop.id, ...fields }),
    })
    return { status: response.status, ...((await response.json()) as Answer) }
  }
  // An action carries the id of the drafted row, but the RPC wants the id of the proposal, so that
  // is looked up by its target first. The lookup is plain SQL on the backend; only the RPC runs
  // with the rights of the token.
  async function decide(decision: 'approve' | 'reject', draftId = '', token = shop.token) {
    const [proposal] = await rows<{ id: string }>(
      'select id from ai_action_proposals where target_id = $1',
      draftId,
    )
    return backend
      .client(token)
      .rpc(`ai_${decision}_proposal`, { p_id: proposal?.id ?? '', p_store_id: shop.id })
  }
  return { shop, tea, ask, decide, owner: backend.client(shop.token) }
}

/**
 * The dataset is the name that a read earlier in the same ask was given, such as sales_1 for the
 * first read of sales.
 */
const chartOf = (dataset: string, ...columns: string[]) => ({
  show_chart: { dataset, kind: 'line', title: 'Sales', columns },
})
const PROMOTION = {
  draft_promotion: { name: 'Ten off', type: 'discount', value: 10, rationale: 'A slow week' },
}

test('a chart of sales agrees with the sales history, and the conversation is stored and continued', async () => {
  const { shop, tea, ask, owner } = await openTeaShop()
  await addPastSale(backend, shop.id, { at: daysAgo(1), variant: tea, quantity: 2 })
  await addPastSale(backend, shop.id, { at: daysAgo(3), variant: tea })
  await addPastSale(backend, shop.id, { at: daysAgo(2), variant: tea, online: {} })
  await addPastSale(backend, shop.id, { at: daysAgo(2), variant: tea, online: { payment: 'pending' } })

  // In store, 2 tins and 1 tin at 50 make 150. Online, only the sale without a pending payment
  // counts, which makes 50. Sales fall on at most three of the seven days, so the 7 rows show that
  // days without sales get a row too.
  const first = await ask([{ read_sales: { days: 7 } }, chartOf('sales_1', 'in_store', 'online'), 'Steady.'])
  const sum = (key: string) => first.charts[0]?.rows.reduce((total, row) => total + Number(row[key]), 0)
  const { data: history } = await owner.rpc('sales_by_user', { p_store_id: shop.id, p_filter: {} })
  expect(first.charts).toMatchObject([{ xKey: 'day', valueFormat: 'currency', rows: { length: 7 } }])
  expect([sum('in_store'), history?.[0]?.total_sales, sum('online')]).toEqual([150, 150, 50])

  const recentTurns = [
    { role: 'user', content: 'How are sales?' },
    { role: 'assistant', content: 'Steady.' },
  ]
  // The model is sent the turns that the client passes along, followed by the new question. The
  // conversation_id decides only where the exchange is stored: two exchanges of two messages each
  // give a count of 4, and the title stays the first question.
  await ask(['Tea.'], { question: 'Why?', recentTurns, conversation_id: first.conversation_id })
  expect(model.asked[0]?.messages).toEqual([...recentTurns, { role: 'user', content: 'Why?' }])
  expect((await owner.from('assistant_conversations').select()).data).toMatchObject([
    { title: 'How are sales?', message_count: 4 },
  ])
  expect((await owner.from('assistant_messages').select().order('seq')).data).toMatchObject([
    { role: 'user' },
    { content: 'Steady.', charts: first.charts },
    { content: 'Why?' },
    { content: 'Tea.' },
  ])
})

test('what ships to wholesale buyers isn’t among the products that don’t sell', async () => {
  const { shop, tea, ask } = await openTeaShop()
  await addProduct(backend, shop.id, { name: 'Pot', variants: [{ name: 'Pot', price: 9, cost: 1 }] })
  await addPastShipment(backend, shop.id, tea)
  // Neither product has a retail sale, but Tea was shipped to a wholesale buyer. An array given to
  // toMatchObject must also match in length, so the single row proves that Tea is absent.
  await ask([{ read_products: { pick: 'not_selling' } }, 'The pot.'])
  const [products] = results(1).map(({ content }) => JSON.parse(String(content)))
  expect(products.rows).toMatchObject([{ product: 'Pot' }])
})

test('last month is read with the figures of Reports, and a promotion for later is scheduled', async () => {
  const { shop, tea, ask, decide, owner } = await openTeaShop()
  // Nairobi is three hours ahead of UTC, so its month begins at 21:00 UTC on the day before.
  // Figures cut at UTC midnight would differ from those expected below.
  await rows(`update stores set timezone = 'Africa/Nairobi' where id = $1`, shop.id)
  // The four instants in around enclose last month: a second before it begins, its first instant,
  // its last second and the first instant after it.
  const [span] = await rows<{ first: string; last: string; around: string[] }>(
    `select first::text, last::text, to_jsonb(array[first::timestamp at time zone 'Africa/Nairobi' - interval '1 second',
       first::timestamp at time zone 'Africa/Nairobi', (last + 1)::timestamp at time zone 'Africa/Nairobi' - interval '1 second',
       (last + 1)::timestamp at time zone 'Africa/Nairobi']) as around
     from (select (date_trunc('month', today) - interval '1 month')::date as first, date_trunc('month', today)::date - 1 as last
       from (select now() at time zone 'Africa/Nairobi' as today) n) m`,
  )
  // The quantities are 1, 10, 100 and 1000, so a total tells which sales were counted. Only the
  // middle two lie within the month: 110 units, which at 50 each and an earned share of a half
  // make 2750.
  for (const [index, at] of (span?.around ?? []).entries())
    await addPastSale(backend, shop.id, { at, variant: tea, quantity: 10 ** index })
  // Half of the price was a discount, and a better seller is gone by now.
  await rows('update sales set earned_share = 0.5 where store_id = $1', shop.id)
  const [deletedProduct] = await addProduct(backend, shop.id, {
    name: 'Pot',
    variants: [{ name: 'Pot', price: 9000, cost: 1 }],
  })
  if (!deletedProduct) throw new Error('no product')
  await addPastSale(backend, shop.id, { at: span?.around[1] ?? '', variant: deletedProduct })
  // The Tea sales total 50, 500, 5000 and 50000, so a total of 9000 picks out the Pot sale alone
  // and the others keep their half share.
  await rows('update sales set earned_share = 1 where store_id = $1 and total = 9000', shop.id)
  // Deleted only after its sale, so that the sale refers to a product which is gone. It must still
  // lead the best sellers, with a stock of 0.
  await rows('update products set deleted_at = now() where id = $1', deletedProduct.productId)
  const period = { first_day: span?.first, last_day: span?.last }
  await ask([{ read_products: { pick: 'best_selling', ...period }, read_sales: period }, 'Tea.'])
  expect(model.asked[0]?.system).toContain(`last month ${span?.first} to ${span?.last}`)
  const [products, sales] = results(1).map(({ content }) => JSON.parse(String(content)))
  expect(products.rows).toMatchObject([
    { product: 'Pot', units: 1, revenue: 9000, stock: 0 },
    { product: 'Tea', units: 110, revenue: 2750 },
  ])
  // The same two days, turned into instants by the function that Reports uses, must lead the
  // report RPCs to the figures the assistant was given.
  const { start, end } = getDaysRange(String(span?.first), String(span?.last), 'Africa/Nairobi')
  const reported = { p_store_id: shop.id, p_from: start, p_to: end, p_channel: 'both' }
  const totals = await owner.rpc('report_sales_totals', reported)
  expect(totals.data?.revenue).toBe(sales.revenue)
  const top = await owner.rpc('report_top_products', { ...reported, p_limit: 5 })
  expect(top.data).toMatchObject([{ totalRevenue: 9000 }, { totalRevenue: 2750, totalQuantity: 110 }])

  // The start lies far in the future, so approval leads to scheduled and not to active. The stored
  // value is formatted text: a fixed 1500 becomes $1,500 and a discount of 10 becomes 10%.
  const later = { ...PROMOTION.draft_promotion, start_date: '2098-02-01', end_date: '2098-02-14' }
  const fixed = { ...later, type: 'fixed', value: 1500 }
  const { actions } = await ask([{ draft_promotion: later }, { draft_promotion: fixed }, 'Drafted.'])
  for (const { id } of actions) await decide('approve', id).then(({ error }) => expect(error).toBeNull())
  expect(
    await rows('select status, value from promotions where store_id = $1 order by value', shop.id),
  ).toEqual([
    { status: 'scheduled', value: '$1,500' },
    { status: 'scheduled', value: '10%' },
  ])
})

test('an extension is written by the builder, and stays off until the merchant turns it on', async () => {
  const { shop, ask } = await openTeaShop()
  // This is the builder's reply, not a call by the assistant, although both go by the name
  // write_extension: the assistant's call has a description, the builder's reply has the code.
  const extension = (code: string) => ({
    write_extension: {
      extension: {
        name: 'Orders to ERP',
        tier: 'function',
        kind: 'automation',
        trigger_event: 'order.paid',
        code,
      },
      notes: 'Connect the key as "erp".',
      test_plan: { expect: 'A request.' },
    },
  })
  const description = 'Send each paid order to https://erp.example'
  // The assistant and the builder take their turns from one script, in the order in which they
  // ask. The second turn calls the tool, the third answers the builder's own request, and the
  // fourth is the assistant's again.
  const { actions } = await ask([
    { read_integrations: {} },
    { write_extension: { description } },
    extension('export default () => 1'),
    'It is written.',
  ])
  const stored = () => rows('select enabled, code from merchant_extensions where store_id = $1', shop.id)
  expect(await stored()).toEqual([{ enabled: false, code: 'export default () => 1' }])

  const refine = { write_extension: { description: 'Retry it', extension_id: actions[0]?.id } }
  await ask([refine, extension('export default () => 2'), 'Done.'])
  // Request 0 was the assistant's and request 1 the builder's, which must contain the present code
  // for the builder to change it.
  expect(JSON.stringify(model.asked[1]?.messages)).toContain('export default () => 1')
  expect(await stored()).toEqual([{ enabled: false, code: 'export default () => 2' }])
  await rows('update merchant_extensions set enabled = true where store_id = $1', shop.id)
  // No builder turn is scripted here: an extension that is switched on is refused before the
  // builder is asked, so request 1 is already the assistant's next one.
  await ask([refine, 'It is in use.'])
  expect(results(1)).toMatchObject([{ is_error: true }])
})

test('a question reads and drafts only what its asker may', async () => {
  const { shop, tea, ask } = await openTeaShop()
  await addPastSale(backend, shop.id, { at: daysAgo(1), variant: tea })
  // The first turn makes four calls at once, and the refused list below has one entry for each, in
  // this order. The chart then asks for a margin, which only some callers may see.
  const tried = [
    { read_products: {}, read_sales: {}, read_customers: {}, ...PROMOTION },
    chartOf('products_1', 'margin_percent'),
    'Done.',
  ]
  // The keys of the first product row show which figures the caller was given, whatever their
  // values. A refused chart adds nothing to charts, so its count is 0.
  const outcomeFor = async (token: string) => {
    const { charts } = await ask(tried, { token })
    return {
      figures: Object.keys(JSON.parse(String(results(1)[0]?.content)).rows[0])
        .sort()
        .join(' '),
      refused: results(1).map((result) => result.is_error ?? false),
      charts: charts.length,
    }
  }
  expect(await outcomeFor(await addEmployee(backend, shop, 'cashier'))).toEqual({
    figures: 'id price product revenue stock units',
    refused: [false, false, false, true],
    charts: 0,
  })
  // Staff get neither units nor revenue with the products, and reading sales is refused outright.
  // Customers can still be read.
  expect(await outcomeFor(await addEmployee(backend, shop, 'staff'))).toEqual({
    figures: 'id price product stock',
    refused: [false, true, false, true],
    charts: 0,
  })
  expect(await outcomeFor(shop.token)).toMatchObject({ refused: [false, false, false, false], charts: 1 })
  // The owner of another shop is turned away before the model is asked; had the empty script been
  // reached, the status would be 502.
  expect(await ask([], { token: (await openShop(backend, 'Rival')).token })).toMatchObject({ status: 403 })
})

test('a conversation is seen by its asker and by those who manage the settings, and only its asker adds to it', async () => {
  const { shop, ask } = await openTeaShop()
  const [cashier, manager] = [
    await addEmployee(backend, shop, 'cashier'),
    await addEmployee(backend, shop, 'manager'),
  ]
  const { conversation_id } = await ask(['For the cashier.'], { token: cashier })
  // The owner names the cashier's conversation, but the exchange must not end up in it: the
  // cashier sees only one answer below.
  await ask(['For the owner.'], { conversation_id })
  const seenBy = async (token: string) => {
    const { data } = await backend.client(token).from('assistant_messages').select().eq('role', 'assistant')
    return data?.map(({ content }) => content).sort()
  }
  // The call itself isn't checked. That the cashier still sees the answer two lines further down
  // shows that the manager deleted nothing.
  await backend.client(manager).from('assistant_conversations').delete().eq('id', conversation_id)
  expect(await seenBy(manager)).toEqual([])
  expect(await seenBy(cashier)).toEqual(['For the cashier.'])
  expect(await seenBy(shop.token)).toEqual(['For the cashier.', 'For the owner.'])
})

test('the till ignores a drafted discount until the owner approves it', async () => {
  const { shop, ask, decide, owner } = await openTeaShop()
  const manager = await addEmployee(backend, shop, 'manager')
  const id = (await ask([PROMOTION, 'Drafted.'], { token: manager })).actions[0]?.id ?? ''
  // Asks the database function that judges a promotion for a sale; a refusal of null means that
  // the promotion may be applied.
  const refusal = async () =>
    (
      await rows<{ refusal: string | null }>(
        `select (app.judge_promotion(p, '{}', 0)).refusal from promotions p where id = $1`,
        id,
      )
    )[0]?.refusal
  expect(await refusal()).toBe('This promotion is not active.')

  // The mail to the owner is sent by a job, so the jobs must run before the mails are looked at.
  // The list is shared by all tests, hence the filter by address.
  await runJobs(backend)
  const [{ email } = { email: '' }] = await rows<{ email: string }>(
    'select email from users where id = $1',
    shop.ownerId,
  )
  expect(backend.mails.filter(({ to }) => to === email)).toMatchObject([
    { subject: 'A promotion is waiting for your approval' },
  ])

  // 42501 is the Postgres code for insufficient privilege. Neither a direct update by the owner
  // nor an approval by the manager who asked for the draft gets past it; the owner's approval
  // does.
  expect((await owner.from('promotions').update({ status: 'active' }).eq('id', id)).error?.code).toBe('42501')
  expect((await decide('approve', id, manager)).error?.code).toBe('42501')
  expect((await decide('approve', id)).data).toMatchObject({ action: 'create_promotion' })
  expect(await refusal()).toBeNull()
  // A decision is final: an approved suggestion can't be rejected afterwards.
  expect((await decide('reject', id)).error?.message).toBe('This suggestion was already approved.')
})

test('an approved gift card posts its liability once; a rejected one posts nothing', async () => {
  const { shop, ask, decide, owner } = await openTeaShop()
  const card = (value: number) => ({ draft_gift_card: { value, issued_to: 'Ada', rationale: 'Thanks' } })
  const [kept, dropped] = (await ask([card(25), card(40), 'Drafted.'])).actions.map(({ id }) => id)
  const posted = () => rows(`select reference_id from journal_entries where store_id = $1`, shop.id)
  const switchedOn = await owner.rpc('update_gift_card', {
    p_store_id: shop.id,
    p_gift_card_id: kept ?? '',
    p_changes: { status: 'active' },
  })
  // Switching the card on without a decision is refused, and no journal entry is left behind.
  expect([switchedOn.error?.code, await posted()]).toEqual(['42501', []])

  // The second approval succeeds as well but must not post again, so a repeated request does no
  // harm: one entry for the kept card is expected below.
  for (const _ of [1, 2]) expect((await decide('approve', kept)).error).toBeNull()
  await decide('reject', dropped)
  expect(await posted()).toEqual([{ reference_id: kept }])
  // The rejected card of 40 is no longer among the rows that aren't deleted.
  expect((await owner.from('gift_cards').select().is('deleted_at', null)).data).toMatchObject([
    { status: 'active', balance: 25 },
  ])
})

test('drafted rules stay off, even when restored after a rejection, and name only the store’s products', async () => {
  const { shop, tea, ask, decide, owner } = await openTeaShop()
  const rules = (productId: string) => ({
    draft_pricing_rule: {
      name: 'Markdown',
      rule_type: 'percentage',
      discount_value: 20,
      applies_to: 'product',
      target_ids: [productId],
      rationale: 'Slow',
    },
    draft_search_rule: {
      query_pattern: 'tea',
      action: 'pin',
      target_product_ids: [productId],
      rationale: 'Ours',
    },
  })
  // The product belongs to a second shop opened just for this, so neither rule may be drafted.
  expect((await ask([rules((await openTeaShop()).tea.productId), 'No.'])).actions).toEqual([])
  // Actions are listed in the order of the tool calls, so the pricing rule comes first.
  const [pricing = '', search = ''] = (await ask([rules(tea.productId), 'Drafted.'])).actions.map(
    ({ id }) => id,
  )
  const switchedOn = await owner.rpc('save_pricing_rule', {
    p_store_id: shop.id,
    p_rule_id: pricing,
    p_changes: { is_active: true },
  })
  expect(switchedOn.error?.code).toBe('42501')
  await decide('approve', pricing)
  // Counts the rules in force for shoppers: the approved pricing rule is the only one, as the
  // search rule is still a draft.
  expect(await rows(`select cardinality(app.shopper_rules($1, null, null)) as live`, shop.id)).toEqual([
    { live: 1 },
  ])

  await decide('reject', search)
  // Rejecting removes the rule and restoring brings it back, which must not serve as a way around
  // the approval: switching it on directly is still refused.
  await owner.rpc('restore_row', { p_table: 'search_rules', p_store_id: shop.id, p_id: search })
  expect((await owner.from('search_rules').update({ is_active: true }).eq('id', search)).error?.code).toBe(
    '42501',
  )
  // The restored draft is up for a decision again.
  expect((await decide('approve', search)).error).toBeNull()
})

test('a draft whose last day has passed is not approved', async () => {
  const { ask, decide } = await openTeaShop()
  const past = { ...PROMOTION.draft_promotion, start_date: '2020-01-01', end_date: '2020-01-31' }
  expect((await ask([{ draft_promotion: past }, 'No.'])).actions).toEqual([])
  const id = (await ask([PROMOTION, 'Drafted.'])).actions[0]?.id
  // The tool has just refused to draft a promotion with past dates, so the dates are moved by SQL
  // after drafting. This stands for a draft that waited too long. It can't be approved any more,
  // but it can still be rejected.
  await rows(`update promotions set start_date = '2020-01-01', end_date = '2020-01-31' where id = $1`, id)
  expect((await decide('approve', id)).error?.message).toContain('ended on 2020-01-31')
  expect((await decide('reject', id)).error).toBeNull()
})

test('a workflow is made and changed on the merchant’s word, and only drafted once store text was read', async () => {
  const { shop, ask, owner } = await openTeaShop()
  await rows(
    `insert into product_collections (store_id, name, slug) values ($1, 'Window display', 'window')`,
    shop.id,
  )
  const create = (name: string) => ({
    create_workflow: { template_key: 'rotate_collection_by_performance', name, collection: 'window' },
  })
  const change = (size: number) => ({ change_workflow: { workflow: 'Wanted', action: { size } } })
  // Templates and sales figures don't count as store text, so the workflow is switched on and its
  // size changed to 5 at once.
  await ask([{ list_workflow_templates: {}, read_sales: {} }, create('Wanted'), change(5), 'Done.'])
  // Product names are store text. After reading them, the new workflow stays off and the change to
  // size 1 isn't applied.
  const { conversation_id } = await ask([{ read_products: {} }, create('Steered'), change(1), 'Done.'])
  // Nothing is read in this ask, but the conversation remembers that store text was seen, so size
  // 2 isn't applied either and 5 remains.
  await ask([change(2), 'Done.'], { conversation_id })
  await ask([create('Forbidden'), 'No.'], { token: await addEmployee(backend, shop, 'manager') })
  expect((await owner.from('automation_workflows').select().order('name')).data).toMatchObject([
    { name: 'Steered', enabled: false },
    { name: 'Wanted', enabled: true, action: { size: 5 } },
  ])

  // Two workflows exist, and the one that is off counts too. Seven more make nine, so of the last
  // two calls only one fits under the limit of 10.
  await rows('insert into store_workflow_settings (store_id, max_workflows) values ($1, 10)', shop.id)
  const tagging = { create_workflow: { template_key: 'tag_top_sellers' } }
  // Seven calls and the answer take eight requests to the model, which is as many as one ask
  // makes.
  await ask([...Array(7).fill(tagging), 'Done.'])
  expect((await ask([tagging, tagging, 'Full.'])).actions).toHaveLength(1)
})

test('banners are saved to a drafted promotion, never to a live one', async () => {
  const generator = await openMediaGenerator()
  onTestFinished(generator.close)
  backend.settings.mediaKey = 'test-key'
  backend.settings.providerUrls.gemini = generator.url
  const { ask, decide, owner } = await openTeaShop()
  const id = (await ask([PROMOTION, 'Drafted.'])).actions[0]?.id
  const design = [{ make_banner: { promotion_id: id, prompt: 'Steaming tea' } }, 'Designed.']
  // The banners come in the order of their slots, desktop before mobile.
  const [desktop, mobile] = (await ask(design)).actions[0]?.banners ?? []
  expect([desktop?.slot, mobile?.slot]).toEqual(['desktop', 'mobile'])
  await decide('approve', id)
  // The promotion is live by now, so the same call does nothing, and the pictures saved to the
  // draft are still in place below.
  expect((await ask(design)).actions).toEqual([])
  expect((await owner.from('promotions').select()).data).toMatchObject([
    { image: desktop?.url, image_mobile: mobile?.url },
  ])
})

test('a failing or endless model is reported, with what was done before', async () => {
  const { ask } = await openTeaShop()
  // With an empty script the first request to the model fails. Nothing has been done by then, so
  // the failure itself is the reply.
  expect(await ask([])).toMatchObject({ status: 502 })
  // The draft is made, and then the script runs out. The reply lists the draft instead of failing,
  // because asking again would make a second one.
  expect((await ask([PROMOTION])).answer).toContain('- A promotion is drafted')
  // A model that only calls tools is cut off after eight requests. Reading leaves no action to
  // report, so this ends as a failure too.
  expect(await ask(Array(20).fill({ read_sales: {} }))).toMatchObject({ status: 502 })
  expect(model.asked).toHaveLength(8)

  backend.settings.assistantKey = null
  expect(await ask(['Hello.'])).toMatchObject({
    status: 503,
    error: { message: expect.stringContaining('Whoever runs this platform') },
  })
  // Put back because the settings are shared with whatever runs after this on the same backend.
  backend.settings.assistantKey = 'test-key'
})
