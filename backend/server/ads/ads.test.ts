import { afterAll, expect, onTestFinished, test } from 'vitest'
import { addAgencyMember, openAgency, openClientShop } from '../../testing/agencies.ts'
import { openTestApp } from '../../testing/app-client.ts'
import { connectorOf, routeToStandIn } from '../../testing/connectors.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { openScriptedModel, toolResultsOf } from '../../testing/language-model.ts'
import { tokenIssuer } from '../../testing/oauth.ts'
import { addOperator } from '../../testing/operators.ts'
import { addPastSale, addProduct } from '../../testing/past-sales.ts'
import { addEmployee, openShop, type Shop } from '../../testing/shops.ts'
import { openStandIn } from '../../testing/stand-in.ts'
import { sha256 } from '../sha256.ts'
import { storeSecret } from '../vault.ts'
import { adsSweep, digestJob } from './ads.jobs.ts'
import { buildAdCampaign } from './campaign-builder.ts'
import type { GoogleRow } from './google-types.ts'

const backend = await openTestApp()
backend.settings.googleAdsDeveloperToken = 'SECRET-developer'
afterAll(() => backend.close())

/**
 * Runs the sweep on both sides of the move, so the rules can act at the present time and again
 * after the interval. An expected value has to hold after both passes.
 */
async function later(interval: string, options: { mayFail?: boolean } = {}) {
  await runJobs(backend, { schedules: [adsSweep], ...options })
  await moveClock(backend, interval)
  await runJobs(backend, { schedules: [adsSweep], ...options })
}

const disconnectedAlerts = ({ id }: Shop) =>
  backend.database.query(
    `select record_id from transactional_notification_logs
     where store_id = $1 and trigger_key = 'integration_disconnected'`,
    [id],
  )

/**
 * Opens a shop, or takes the given one, with a single variant that costs 1, sells for 5 and is out
 * of stock. Tests that need a running ad therefore call `restock` before the first sweep, or the
 * stock rule pauses it.
 */
async function openStore(platform: 'google' | 'meta', given?: Shop) {
  const shop = given ?? (await openShop(backend, 'Tea'))
  const [variant] = await addProduct(backend, shop.id, {
    name: 'Tea',
    category: 'Tea',
    variants: [{ name: 'Tin', price: 5, cost: 1, stock: 0 }],
  })
  if (!variant) throw new Error('no variant')
  // The Google link ends in the first 8 digits of the variant's id and the Meta link in the
  // product's whole id, so both kinds of page key are put to use.
  const link = `https://shop.example/product/${platform === 'google' ? `tea-${variant.id.slice(0, 8)}?a=1` : variant.productId}`
  const account = {
    ad: 'ENABLED',
    campaign: 'ENABLED',
    budget: 10,
    spent: 5,
    bid: 1,
    currency: 'USD',
    trial: [] as GoogleRow[],
    losesAnswers: false,
  }
  // The Google API counts money in millionths and sends them as strings, so a budget of 10 is
  // '10000000'. The mutations below divide by the same number.
  const micros = (amount: number) => String(Math.round(amount * 1e6))
  function rowsOf(query: string): GoogleRow[] {
    const campaign = { resourceName: 'c/1', name: 'Spring', status: account.campaign }
    if (query.includes('FROM customer'))
      return [{ customer: { currencyCode: account.currency, status: 'ENABLED' } }]
    if (query.includes('FROM search_term_view')) return []
    // The space at the end keeps the query for `ad_group_ad` out of this branch; that one is
    // answered further down.
    if (query.includes('FROM ad_group ')) {
      const adGroup = {
        resourceName: 'g/1',
        campaign: 'c/1',
        status: 'ENABLED',
        cpcBidMicros: micros(account.bid),
      }
      return [{ campaign: { biddingStrategyType: 'MANUAL_CPC' }, adGroup }]
    }
    if (query.includes('FROM ad_group_ad'))
      return [
        { campaign, adGroupAd: { resourceName: 'a/1', status: account.ad, ad: { finalUrls: [link] } } },
        ...account.trial,
      ]
    // Any other query is taken to ask for campaigns. A value of 9000 against the usual spend of 5
    // is a return of 1800, so the rule that raises budgets has its reason.
    const campaignBudget = { resourceName: 'b/1', amountMicros: micros(account.budget) }
    return [
      { campaign, campaignBudget, metrics: { costMicros: micros(account.spent), conversionsValue: 9000 } },
    ]
  }
  const issuer = tokenIssuer()
  const standIn = await openStandIn({
    'GET /v6/latest/KES': () => ({ rates: { USD: 0.01 } }),
    'POST /token': issuer.grant,
    'POST /v25/customers/1234567890/:method': ({ json }, { method }) => {
      // Searches and mutations arrive at the same route; a body with a `query` is a search.
      const { query, operations } = Object(json)
      if (query) return [{ results: rowsOf(query) }]
      // Only the first operation of a request is applied, so a batch would leave the rest without
      // effect here.
      const { status, amountMicros, cpcBidMicros } = operations[0].update
      if (method === 'adGroups:mutate') account.bid = cpcBidMicros / 1e6
      if (method === 'adGroupAds:mutate') account.ad = status
      if (method === 'campaigns:mutate') account.campaign = status
      if (method === 'campaignBudgets:mutate') account.budget = amountMicros / 1e6
      // The change is already applied at this point, so with `losesAnswers` a write counts
      // although its caller sees a 504.
      return account.losesAnswers ? new Response(null, { status: 504 }) : {}
    },
    'POST /v24.0/oauth/access_token': () => ({ access_token: 'SECRET-meta' }),
    'GET /v24.0/me/adaccounts': () => ({ data: [{ id: 'act_1', name: 'Tea', currency: 'USD' }] }),
    'POST /v24.0/act_1/adspixels': () => ({ id: '77' }),
    'GET /v24.0/act_1/ads': () => ({
      data: [
        {
          id: '5',
          campaign_id: '1',
          status: account.ad === 'ENABLED' ? 'ACTIVE' : 'PAUSED',
          creative: { link_url: link },
        },
      ],
    }),
    'POST /v24.0/5': ({ form }) => Object.assign(account, { ad: form.status }),
    'ALL *': () => ({}),
  })
  routeToStandIn(backend, ['google_ads', 'google_token', 'google_data_manager', 'meta'], standIn)
  backend.settings.client.exchangeRatesUrl = standIn.url
  const connector = connectorOf(backend, shop, `${platform}-ads`)
  const call = (action: string, fields = {}, token?: string) =>
    connector.call(action, { storeId: shop.id, ...fields }, token)
  onTestFinished(async () => {
    await call('disconnect', { target: 'ads' })
    await standIn.close()
  })
  // Goes the way of a browser: it takes the state out of the sign-in address and returns it with a
  // code. The state still has its prefix, which the first test looks at.
  async function connect(target = 'ads') {
    const state = new URL((await call('authorize_url', { target })).url).searchParams.get('state')
    expect(await call('exchange', { target, code: 'code', state })).toEqual({ ok: true })
    return state
  }
  // The terms come first, because the sign-in answers with a 409 until they are accepted.
  await call('accept_aup')
  const state = await connect()
  if (platform === 'google') await call('set_customer', { customerId: '123-456-7890' })
  else await call('select_account', { ad_account_id: 'act_1' })
  const [customer] = await backend.database.query<{ id: string }>(
    `insert into customers (store_id, name, email) values ($1, 'Ann', 'Ann@Example.com') returning id`,
    [shop.id],
  )
  async function sell() {
    // The time comes from the app's clock, which `later` has moved; by the real clock, a sale
    // would lie in the past of the jobs.
    const [clock] = await backend.database.query<{ at: string }>('select app.now()::text as at')
    if (variant && clock)
      await addPastSale(backend, shop.id, { at: clock.at, variant, customerId: customer?.id })
  }
  async function notices() {
    // Distinct, so the length of the result counts the sorts of notice and not the messages sent.
    const rows = await backend.database.query<{ trigger_key: string }>(
      `select distinct trigger_key from transactional_notification_logs where store_id = $1 and trigger_key like 'ads%'`,
      [shop.id],
    )
    return rows.map((row) => row.trigger_key)
  }
  const restock = () =>
    backend.database.query('update inventory_tracking set stock = 50 where store_id = $1', [shop.id])
  return { shop, account, standIn, state, call, connect, sell, notices, restock }
}

const HASHED_EMAIL = sha256('ann@example.com')

test('a sign-in counts once, and a cashier changes nothing', async () => {
  const { shop, call, state } = await openStore('google')
  expect(state).toMatch(/^ads:/)
  // `openStore` has redeemed this state already, so a second use must fail.
  expect(await call('exchange', { target: 'ads', code: 'code', state })).toMatchObject({
    error: { code: 'invalid_state' },
  })
  const cashier = await addEmployee(backend, shop, 'cashier')
  expect(await call('save_autonomous', { config: {} }, cashier)).toMatchObject({
    error: { code: 'forbidden' },
  })
})

test('a campaign for slow stock is drafted from what has not sold first', async () => {
  const shop = await openShop(backend, 'Mugs')
  for (const name of ['Seller', 'Shelf-warmer']) {
    const [variant] = await addProduct(backend, shop.id, { name, variants: [{ name, price: 5, cost: 1 }] })
    // Only one of the two products sells, which is what the order in the prompt is checked
    // against.
    if (variant && name === 'Seller')
      await addPastSale(backend, shop.id, { at: new Date().toISOString(), variant, online: {} })
  }
  const model = await openScriptedModel(backend)
  onTestFinished(model.close)
  model.script('Nothing to advertise.')
  const body = { store_id: shop.id, goal: 'sell_aging_inventory', description: 'Mugs' }
  const request = new Request('http://localhost/', {
    method: 'POST',
    headers: { 'x-auth-token': shop.token, 'x-store-id': shop.id },
    body: JSON.stringify(body),
  })
  // The scripted model answers in words instead of a draft, and its words come back as the error.
  // That is enough here, as the test is about the prompt.
  await expect(buildAdCampaign(backend, request)).rejects.toThrow('Nothing to advertise.')
  // Besides the order of the two names, `[^}]*` makes sure that the count of one sale stands in
  // the seller's own entry.
  expect(String(model.asked[0]?.messages[0]?.content)).toMatch(/Shelf-warmer.*Seller[^}]*"sold_in_30_days":1/)
})

test('a draft that fails the screening is written again, and becomes an experiment that a version wins', async () => {
  const { shop, account, standIn, call } = await openStore('google')
  const model = await openScriptedModel(backend)
  onTestFinished(model.close)
  const draftOf = (headline: string) => ({
    campaign: { name: 'Spring', type: 'SEARCH', daily_budget_usd: 10 },
    goal_alignment: 'Sells tea.',
    variants: ['A', 'B'].map((label) => ({
      label,
      headlines: [headline, label],
      descriptions: ['Loose leaf.'],
    })),
    notes: '',
  })
  // The first draft contains a phrase that `policyFaultOf` forbids, so the model has to be asked
  // again and the second draft is the one returned.
  model.script({ draft_campaign: draftOf('Miracle cure') }, { draft_campaign: draftOf('Fresh tea') })
  const request = new Request('http://localhost/', {
    method: 'POST',
    headers: { 'x-auth-token': shop.token, 'x-store-id': shop.id },
    body: JSON.stringify({ store_id: shop.id, goal: 'grow_revenue', description: 'Tea' }),
  })
  const draft = draftOf('Fresh tea')
  expect(await (await buildAdCampaign(backend, request)).json()).toMatchObject({ draft })

  await call('save_experiment', {
    experiment: { name: 'Spring', variants: draft.variants, min_sample: 100, confidence_target: 0.95 },
  })
  const { experiments } = await call('list_experiments')
  // The account shows no trial ads yet, so neither version has the 100 that `min_sample` asks for.
  expect(await call('conclude_experiment', { experiment_id: experiments[0].id })).toMatchObject({
    reason: 'min_sample_not_met',
  })

  // Gives each version an ad with its headlines, 1000 impressions and the given number of sales,
  // then asks for a conclusion.
  function concludeWith(...sales: number[]) {
    account.trial = draft.variants.map(({ label, headlines }, index) => ({
      adGroupAd: {
        resourceName: label,
        status: 'ENABLED',
        ad: { responsiveSearchAd: { headlines: headlines.map((text) => ({ text })) } },
      },
      metrics: { impressions: '1000', conversions: sales[index] },
    }))
    return call('conclude_experiment', { experiment_id: experiments[0].id })
  }
  // In a usual test of two proportions, 20 against 30 sales in 1000 impressions each gives a z of
  // about 1.4, short of 95% confidence. 20 against 40 gives about 2.6, which is enough.
  expect(await concludeWith(20, 30)).toMatchObject({ reason: 'not_significant' })
  expect(await concludeWith(20, 40)).toMatchObject({ promoted: true })
  // The one mutation pauses the losing version. As the list holds nothing else, the two attempts
  // without a winner wrote nothing.
  expect(standIn.requests.filter(({ path }) => path.endsWith(':mutate'))).toMatchObject([
    { json: { operations: [{ updateMask: 'status', update: { resourceName: 'A', status: 'PAUSED' } }] } },
  ])
  expect((await call('list_experiments')).experiments).toMatchObject([
    { status: 'promoted', winner_variant_id: experiments[0].variants[1].id },
  ])
})

test('the runner follows the stock, holds a raise above the threshold and keeps the cap', async () => {
  const { account, call, notices, restock } = await openStore('google')
  await call('save_autonomous', { config: { enabled: true, approval_threshold_usd: 12 } })
  await later('1 hour')
  // The variant is out of stock, so its ad is paused. The budget stays as well, since
  // `scaleBudgets` raises nothing before there is a cap.
  expect(account).toMatchObject({ ad: 'PAUSED', budget: 10 })

  await restock()
  // Saves the cap alone. The threshold of 12 from the first call stays in force, as the held raise
  // below shows.
  await call('save_autonomous', { config: { max_monthly_spend_usd: 1000 } })
  await later('1 hour')
  // A raise of 10% takes 10 to 11, which is below the threshold and so made at once.
  expect(account).toMatchObject({ ad: 'ENABLED', budget: 11 })
  await later('25 hours')
  // The next raise would be to 12.1, above the threshold of 12, so it is held and the budget
  // stays.
  expect(account.budget).toBe(11)
  expect(await notices()).toContain('ads_change_held')

  await call('save_autonomous', { config: { approval_threshold_usd: null } })
  // Both amounts lie below the cap of 1000. The 23 USD left here are a little more than two daily
  // budgets of 11, and the campaign runs on; the 20 left below are less, and it is paused.
  account.spent = 977
  await later('25 hours')
  expect(account).toMatchObject({ campaign: 'ENABLED', budget: 11 })
  account.spent = 980
  await later('1 hour')
  expect(account.campaign).toBe('PAUSED')
  // One each for routine actions, changed budgets, paused campaigns and held changes. The stock
  // pause and the resume share the first.
  expect(await notices()).toHaveLength(4)
})

// Each statement switches one level off with false and on again with true, so the same steps serve
// all four.
test.each([
  ['product', 'update products set is_online_enabled = $2 where store_id = $1'],
  ['category', 'update categories set active = $2 where store_id = $1'],
  ['whole store', 'update stores set online_store_enabled = $2 where id = $1'],
  ['suspended store', 'update stores set is_active = $2 where id = $1'],
])('an ad rests while its %s is off the online store', async (_, switchTo) => {
  const { shop, account, call, restock } = await openStore('google')
  await restock()
  await call('save_autonomous', { config: { enabled: true, max_monthly_spend_usd: 1000 } })
  await backend.database.query(switchTo, [shop.id, false])
  await later('1 hour')
  expect(account.ad).toBe('PAUSED')
  await backend.database.query(switchTo, [shop.id, true])
  await later('1 hour')
  // The ad comes back only because its pause was logged as `stock_pause`; `resumeAd` leaves other
  // pauses as they are.
  expect(account.ad).toBe('ENABLED')
})

test('a closed store’s campaigns are raised no more, and still stop at the cap', async () => {
  const { shop, account, call, restock } = await openStore('google')
  await restock()
  await call('save_autonomous', { config: { enabled: true, max_monthly_spend_usd: 1000 } })
  const setActive = (isActive: boolean) =>
    backend.database.query('update stores set is_active = $2 where id = $1', [shop.id, isActive])
  // The hourly sweep still queues the rules of an inactive store, though no longer its
  // conversions, so the cap can be kept below.
  await setActive(false)
  await later('1 hour')
  expect(account).toMatchObject({ campaign: 'ENABLED', budget: 10 })
  account.spent = 990
  // Only 10 of the 1000 USD are left by now, so the campaign has to stop although the store is
  // closed.
  await later('25 hours')
  expect(account).toMatchObject({ campaign: 'PAUSED', budget: 10 })
  // Opened again before the clean-up calls `disconnect` for this store.
  await setActive(true)
})

test('a rule raises no budget before there is a cap, which counts in the currency of the account', async () => {
  const { account, call, restock } = await openStore('google')
  await restock()
  // At 0.01 USD a shilling, the budget is 10 USD a day and the spend 1 USD.
  Object.assign(account, { currency: 'KES', budget: 1000, spent: 100 })
  await call('save_rule', { rule: { name: 'Raise', template_key: 'raise_budget_on_roas', enabled: true } })
  await later('1 hour')
  await later('25 hours')
  expect(account.budget).toBe(1000)
  // 100 shillings are a dollar.
  await call('save_autonomous', { config: { max_monthly_spend_usd: 400 } })
  await later('1 hour')
  // 1100 shillings are 11 USD a day, or 341 in a month of 31 days, which the cap of 400 leaves
  // room for.
  expect(account.budget).toBe(1100)
  // 39,000 shillings are 390 USD, so 10 are left under the cap and no further raise is made.
  account.spent = 39_000
  await later('25 hours')
  expect(account.budget).toBe(1100)
})

test('a budget is raised no further than the cap lasts for a whole month', async () => {
  const { account, call, restock } = await openStore('google')
  await restock()
  await call('save_autonomous', { config: { enabled: true, max_monthly_spend_usd: 1000 } })
  // The first raise gives 29.7 a day, or 920.7 over 31 days. A second would give 32.67 and
  // 1012.77, beyond the cap of 1000, so the budget is the same after both rounds.
  account.budget = 27
  for (const budget of [29.7, 29.7]) {
    await later('25 hours')
    expect(account).toMatchObject({ campaign: 'ENABLED', budget })
  }
})

test('a budget whose raise was made without an answer is raised once a day all the same', async () => {
  const { account, call, restock } = await openStore('google')
  await restock()
  await call('save_autonomous', { config: { max_monthly_spend_usd: 1000 } })
  await call('save_rule', { rule: { name: 'Raise', template_key: 'raise_budget_on_roas', enabled: true } })
  account.losesAnswers = true
  // Each write takes effect and is answered with a 504. If it weren't logged as unanswered, the
  // next sweeps would raise 11 to 12.1 and then 13.31.
  for (const _ of ['first', 'second', 'third']) await later('1 hour', { mayFail: true })
  expect(account.budget).toBe(11)
})

// All of these come with status 403, so the last row shows that the error in the body decides
// whether the merchant is told, not the status.
test.each([
  ['google', { code: 403, status: 'PERMISSION_DENIED' }, 1],
  [
    'google',
    {
      code: 403,
      details: [{ errors: [{ errorCode: { authorizationError: 'DEVELOPER_TOKEN_PROHIBITED' } }] }],
    },
    1,
  ],
  ['meta', { code: 200 }, 1],
  ['meta', { code: 4 }, 0],
] as const)(
  'a store whose %s account refuses its rules with %j is told so %i times a day',
  async (platform, error, times) => {
    const { shop, standIn } = await openStore(platform)
    // Forty failures are meant to outlast both sweeps with their retries, so that no request gets
    // through in between.
    standIn.failNext(Response.json({ error }, { status: 403 }), 40)
    for (const _ of ['first', 'second']) await later('1 hour', { mayFail: true })
    // An empty array is expected where `times` is 0. Where it is 1, two failing sweeps must still
    // give a single alert.
    expect(await disconnectedAlerts(shop)).toEqual(Array(times).fill({ record_id: `${platform}-ads` }))
  },
)

test.each([
  { authorizationError: 'DEVELOPER_TOKEN_NOT_APPROVED' },
  { authenticationError: 'ORGANIZATION_NOT_APPROVED' },
])('operators are told once a day that Google refuses the platform with %j', async (errorCode) => {
  const operator = await addOperator(backend, ['platform_config'])
  const { standIn } = await openStore('google')
  // The limit of one mail a day is kept in this table, which outlives a single case; without the
  // delete the second case would get no mail.
  await backend.database.query(`delete from auth.attempts where what = 'refused Google Ads token'`)
  const error = { details: [{ errors: [{ errorCode }] }] }
  standIn.failNext(Response.json({ error }, { status: 403 }), 40)
  for (const _ of ['first', 'second']) await later('1 hour', { mayFail: true })
  // The mailbox holds the mails of earlier tests too, so only those to this new operator are
  // counted.
  expect(backend.mails.filter(({ to }) => to === operator.email)).toMatchObject([
    {
      subject: 'Google Ads refuses the platform',
      text: expect.stringContaining(Object.values(errorCode).join()),
    },
  ])
})

test('a campaign without products goes by the margin of all sales, whatever gift cards paid of them', async () => {
  const { shop, account, call, sell } = await openStore('google')
  // A paused ad leaves the campaign without products to judge, so the margin of the store's sales
  // has to stand in.
  account.ad = 'PAUSED'
  await sell()
  // The sale is worth 5, of which a gift card paid 4. A cost of 4 leaves 20% and the campaign runs
  // on; 4.5 leaves 10% and it is paused. Counted without the gift card, the first would be a loss
  // already.
  const costs = (cost: number) =>
    backend.database.query(
      'update sales set total = 1, gift_card_amount = 4, total_cogs = $2 where store_id = $1',
      [shop.id, cost],
    )
  await call('save_rule', { rule: { name: 'Margin', template_key: 'pause_low_margin', enabled: true } })
  await costs(4)
  await later('1 hour')
  expect(account.campaign).toBe('ENABLED')
  await costs(4.5)
  await later('1 hour')
  expect(account.campaign).toBe('PAUSED')
})

test('a store that sells online goes by the margin of its orders', async () => {
  const { shop, account, call } = await openStore('google')
  account.ad = 'PAUSED'
  // The mug leaves 20% at a cost of 4, while the tea of `openStore` leaves 80%. The mug is the one
  // ordered online, so its margin decides.
  const [variant] = await addProduct(backend, shop.id, {
    name: 'Mug',
    variants: [{ name: 'Big', price: 5, cost: 4 }],
  })
  const [clock] = await backend.database.query<{ at: string }>('select app.now()::text as at')
  if (variant && clock) await addPastSale(backend, shop.id, { at: clock.at, variant, online: {} })
  await call('save_rule', { rule: { name: 'Margin', template_key: 'pause_low_margin', enabled: true } })
  await later('1 hour')
  expect(account.campaign).toBe('ENABLED')
  // Only the variant's cost changes, not the order, and the margin falls to 10%. The pause shows
  // that the cost is read anew at each run.
  await backend.database.query('update product_variants set cost_price = 4.5 where id = $1', [variant?.id])
  await later('1 hour')
  expect(account.campaign).toBe('PAUSED')
})

test('a product on sale online goes by the margin that its sale price leaves', async () => {
  const { shop, account, call, restock } = await openStore('google')
  await restock()
  await call('save_rule', { rule: { name: 'Margin', template_key: 'pause_low_margin', enabled: true } })
  await later('1 hour')
  expect(account.campaign).toBe('ENABLED')
  // 78% off brings the price from 5 down to 1.10. With a cost of 1 that leaves about 9%, where the
  // full price left 80%.
  await backend.database.query(
    `insert into pricing_rules (store_id, name, rule_type, discount_value, applies_to)
     values ($1, 'Clearance', 'percentage', 78, 'all')`,
    [shop.id],
  )
  await later('1 hour')
  expect(account.campaign).toBe('PAUSED')
})

test('a merchant approves or turns down what was held, within the cap', async () => {
  const { account, call, restock } = await openStore('google')
  await restock()
  // The raise from 10 to 11 lies above the threshold of 10, so it is held although the cap has
  // room for it.
  await call('save_autonomous', {
    config: { enabled: true, max_monthly_spend_usd: 1000, approval_threshold_usd: 10 },
  })
  const held = async () => (await call('list_held_changes')).changes
  await later('1 hour')
  const [first] = await held()
  expect(first).toMatchObject({ summary: 'Spring, from 10 to 11 USD a day' })
  account.spent = 990
  // An approval is judged against the present spend: with 990 of 1000 gone, what was fine when it
  // was held is refused.
  expect(await call('decide_held_change', { id: first.id, approve: true })).toMatchObject({
    error: { message: 'This would now go beyond your monthly cap or a hard limit.' },
  })
  // The held change was worked out from a budget of 10. With 40 in the account it would be a cut
  // to 11, so it is turned away and the 40 stays.
  Object.assign(account, { spent: 5, budget: 40 })
  expect(await call('decide_held_change', { id: first.id, approve: true })).toMatchObject({
    error: { message: 'The budget is 40 by now, so this change no longer applies.' },
  })
  expect(account.budget).toBe(40)
  account.budget = 10
  // The failed approvals left the change held, so it can still be approved once the account is
  // back where it was.
  expect(await call('decide_held_change', { id: first.id, approve: true })).toEqual({ ok: true })
  expect(account.budget).toBe(11)
  expect(await held()).toEqual([])

  await later('25 hours')
  const [second] = await held()
  expect(await call('decide_held_change', { id: second.id, approve: false })).toEqual({ ok: true })
  // This is past the 24 hours of other changes but within the 7 days that `lastChange` keeps a
  // declined one recent, so nothing new is proposed.
  await later('25 hours')
  expect([account.budget, await held()]).toEqual([11, []])
  expect(await call('decide_held_change', { id: second.id, approve: true })).toMatchObject({
    error: { code: 'not_found' },
  })
})

test('the assistant reads the account with its limits and changes, for those who may see it', async () => {
  const { shop, call, restock } = await openStore('google')
  await restock()
  await call('save_autonomous', { config: { enabled: true, max_monthly_spend_usd: 1000 } })
  await later('1 hour')
  const model = await openScriptedModel(backend)
  onTestFinished(model.close)
  // Returns the tool results that the model was given at its last turn, not its answer, which is
  // scripted and would prove nothing.
  const ask = async (token: string) => {
    model.script({ read_advertising: { platform: 'google' } }, 'One budget was raised.')
    await backend.fetch('http://merovant.test/v1/assistant/ask', {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'x-auth-token': token },
      body: JSON.stringify({ question: 'What did the rules change?', store_id: shop.id }),
    })
    return JSON.stringify(toolResultsOf(model.asked.at(-1)))
  }
  const answer = await ask(shop.token)
  expect(answer).toContain('Spring, from 10 to 11 USD a day')
  expect(answer).toMatch(/spentThisMonth.*max_monthly_spend_usd/)
  // The cashier asks the same question and the model calls the same tool, so the difference comes
  // from the permissions checked behind it.
  expect(await ask(await addEmployee(backend, shop, 'cashier'))).not.toContain('Spring')
})

test('limits in USD hold for an account in another currency', async () => {
  const { account, call, restock } = await openStore('google')
  await restock()
  // 1005 shillings become 1105.5 and round to 1106, or 11.06 USD, below the threshold of 12.
  // Compared without conversion, the raise would be held and the spend of 2000 would be over the
  // cap of 500.
  Object.assign(account, { currency: 'KES', budget: 1005, spent: 2000 })
  await call('save_autonomous', {
    config: { enabled: true, max_monthly_spend_usd: 500, approval_threshold_usd: 12 },
  })
  await later('1 hour')
  expect(account).toMatchObject({ campaign: 'ENABLED', budget: 1106 })
  // 48,000 shillings are 480 USD, which leaves 20 of the cap, less than two days at 11.06.
  account.spent = 48_000
  await later('1 hour')
  expect(account.campaign).toBe('PAUSED')
})

test('an agency’s client advertises on the agency’s credentials, or not at all', async () => {
  const agency = await openAgency(backend)
  const shop = await openClientShop(backend, agency)
  const secrets = {
    oauth_client_secret: await storeSecret(backend, 'agency_client', 'SECRET-client'),
    developer_token: await storeSecret(backend, 'agency_developer', 'SECRET-of-agency'),
  }
  await backend.database.query(
    `insert into agency_integrations values ($1, 'google_ads', '{"oauth_client_id": "studio"}', $2::text::jsonb, true)`,
    [agency.id, JSON.stringify(secrets)],
  )
  const { standIn, call, connect } = await openStore('google', shop)
  // The platform has a developer token of its own, set at the top, so this shows that the agency's
  // takes its place.
  expect(standIn.requests.at(-1)?.headers['developer-token']).toBe('SECRET-of-agency')
  const colleague = await addAgencyMember(backend, agency, 'admin')
  const error = {
    details: [{ errors: [{ errorCode: { authorizationError: 'DEVELOPER_TOKEN_PROHIBITED' } }] }],
  }
  standIn.failNext(Response.json({ error }, { status: 403 }), 2)
  for (const _ of ['first', 'second'])
    expect((await call('listCampaigns')).error.message).toMatch(/not available here/)
  await runJobs(backend)
  // Two refusals, yet the owner and the other admin each get just one mail.
  for (const { email } of [agency.owner, colleague])
    expect(backend.mails.filter(({ to }) => to === email).map(({ subject }) => subject)).toEqual([
      'Google Ads refuses your agency',
    ])
  await connect('dm')
  // The connections stay while the agency's credentials are withdrawn, which is the case that the
  // calls after this look at.
  await backend.database.query('update agency_integrations set enabled = false where agency_id = $1', [
    agency.id,
  ])
  expect((await call('listCampaigns')).error.message).toMatch(/not offered/)
  // Nothing keeps its monthly cap any more.
  await later('1 hour', { mayFail: true })
  // The rules can't run without credentials, and the job passes that on to the merchant as a lost
  // connection.
  expect(await disconnectedAlerts(shop)).toEqual([{ record_id: 'google-ads' }])
  const { data: hidden } = await backend
    .client(shop.token)
    .rpc('store_hidden_providers', { p_store_id: shop.id })
  expect(hidden).toContain('meta_ads')
  // Still connected, so the tab stays for disconnecting.
  expect(hidden).not.toContain('google_ads')
})

test('a sale is uploaded to Google once, hashed, also after a failure', async () => {
  const { shop, standIn, call, connect, sell } = await openStore('google')
  // Uploads to Google go through a second connection, separate from the one for `ads`.
  await connect('dm')
  await sell()
  // Only the first sale becomes an exchange; the one sold after it stays an ordinary sale. That is
  // why one upload is expected below and not two.
  await backend.database.query(`update sales set payment_method = 'exchange' where store_id = $1`, [shop.id])
  await sell()
  const upload = () => call('flush_conversions', { jobShape: 'store_sales', productDestinationId: '9' })
  standIn.failNext('down')
  expect(await upload()).toHaveProperty('error')
  // The failed upload didn't mark the sale as sent, so the next one takes it and the one after
  // finds nothing.
  expect([await upload(), await upload()]).toEqual([{ uploaded: 1 }, { uploaded: 0 }])
  expect(standIn.requests.at(-1)?.json).toMatchObject({
    events: [{ userData: { userIdentifiers: [{ emailAddress: HASHED_EMAIL }] } }],
  })
})

test('Meta gets a pixel, its sales once, and the same rules', async () => {
  const { shop, account, standIn, call, sell } = await openStore('meta')
  expect(await call('list_accounts')).toMatchObject({ ad_account_id: 'act_1', pixel_id: '77' })
  // The account chosen earlier is still given while Meta refuses the list, so the page can show it
  // with no others to choose from. A dropped connection below has the same result.
  standIn.failNext(Response.json({ error: { code: 200 } }, { status: 403 }), 2)
  expect(await call('list_accounts')).toMatchObject({ ad_account_id: 'act_1', accounts: [] })
  standIn.failNext('drop', 2)
  expect(await call('list_accounts')).toMatchObject({ ad_account_id: 'act_1', accounts: [] })
  await call('save_rule', { rule: { name: 'Stock', template_key: 'pause_low_stock', enabled: true } })
  await sell()
  await later('1 hour')
  await later('1 hour')
  expect(account.ad).toBe('PAUSED')
  // The country is what makes `0712 345 678` into 254712345678, the form whose hash is expected
  // below.
  await backend.database.query(`update stores set country = 'Kenya' where id = $1`, [shop.id])
  // The second number is too short to identify anyone, so its sale must lead to no event.
  for (const phone of ['0712 345 678', '1']) {
    await backend.database.query('update customers set email = null, phone = $2 where store_id = $1', [
      shop.id,
      phone,
    ])
    await sell()
    await later('1 hour')
  }
  // An online order with both contacts and no customer record. Only its email is expected in the
  // upload, and the phone is left out.
  await backend.database.query(
    `insert into online_orders (store_id, created_at, order_number, total_amount, payment_status, customer_email, customer_phone)
     values ($1, app.now(), 'ABROAD', 5, 'paid', 'ann@example.com', '0712 345 678')`,
    [shop.id],
  )
  await later('1 hour')
  const bought = (action_source: string, em: string[], ph: string[]) => ({
    json: { data: [{ action_source, user_data: { em, ph } }] },
  })
  // Four sales and three events: the one with the phone number `1` is missing. Two sweeps ran
  // after the first sale, so this also shows that a sale isn't sent twice.
  expect(standIn.requests.filter(({ path }) => path.endsWith('/77/events'))).toMatchObject([
    bought('physical_store', [HASHED_EMAIL], []),
    bought('physical_store', [], [sha256('254712345678')]),
    bought('other', [HASHED_EMAIL], []),
  ])
})

test('a custom automation changes a budget and a bid within the limits, and the digest is mailed', async () => {
  const { shop, account, call, restock } = await openStore('google')
  await restock()
  // A raise of 50% takes the budget from 10 to 15, a step of 5 and so within the 6 allowed for a
  // single write.
  await call('save_autonomous', {
    config: { max_monthly_spend_usd: 5000, constraints: { maxSingleWriteUsd: 6 } },
  })
  // Asks for the same bid change twice in one run, to see that the second is dropped.
  const code = `export default ({ data }) => ({ changes: [{ type: 'change_budget', id: data.campaigns[0].id, percent: 50 },
    ...[10, 10].map((percent) => ({ type: 'change_bid', id: data.groups[0].id, percent }))] })`
  const extension = {
    name: 'Boost',
    kind: 'automation',
    tier: 'function',
    execution: 'hosted',
    trigger_event: 'ads.review',
    enabled: true,
    code,
  }
  expect(
    await connectorOf(backend, shop, 'extensions-manage').call('create', { storeId: shop.id, extension }),
  ).not.toHaveProperty('error')
  await later('1 hour')
  // Made twice, the change would have given 1.21.
  expect(account.bid).toBe(1.1)
  // Queued by hand, since `later` runs only `adsSweep` and the digests have a sweep of their own.
  await digestJob.enqueue(backend.database, { storeId: shop.id, provider: 'google' })
  await later('25 hours')
  // A day later the automation asks for 50% again, but the step from 15 to 22.5 is more than the 6
  // allowed.
  expect(account.budget).toBe(15)
  expect(backend.mails.map(({ subject }) => subject)).toContain('Your Google Ads digest')
})
