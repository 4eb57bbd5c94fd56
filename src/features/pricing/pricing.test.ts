/*
 * Runs the pricing services, forms and preview against a test backend with a real database. Most
 * tests open a shop of their own with one kettle at 100 and a Gold customer, add rules through the
 * service, and compare the price from the storefront's SQL function with an expected number.
 * Several also work out the same price with the preview code, so the two implementations can't
 * drift apart. The signed-in person is shared state: `actAs` decides whose rights the following
 * service calls have.
 */
import { QueryClient } from '@tanstack/react-query'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addProduct } from '../../../backend/testing/past-sales.ts'
import { addEmployee, openShop } from '../../../backend/testing/shops.ts'
import type { PricingRule } from '../../services/pricing/pricing-rules.ts'
import type { RuleChanges } from '../../services/pricing/pricing-service.ts'
import { readTypedRate } from './currencies/typed-rate.ts'
import { NO_CONTEXT, priceUnder, rulesFor, winnerOf } from './products/price-preview.ts'
import { mergedRuleChanges, ruleChanges, ruleFields, ruleSchema } from './rules/rule-form.ts'

let backend: TestBackend
let service: typeof import('../../services/pricing/pricing-service.ts').PricingService
/**
 * Numbers the shops so that each gets a different name in the shared database.
 */
let shops = 0

beforeAll(async () => {
  backend = await openTestApp()
  // Loaded after the test app is open. The `typeof import` above is a type and loads nothing by
  // itself.
  service = (await import('../../services/pricing/pricing-service.ts')).PricingService
})
afterAll(() => backend.close())

/**
 * Builds one condition per tier name. Several conditions of the same type are alternatives, while
 * different types must all hold.
 */
const tier = (...values: string[]) => values.map((value) => ({ condition_type: 'customer_tier', value }))

/** A shop with a kettle at 100 and a Gold customer. */
async function openPricedShop() {
  // Opening a shop also signs in as its owner. A test that opens a second one has to call `actAs`
  // again before it works on the first.
  const shop = await openShop(backend, `Priced ${++shops}`)
  actAs(backend, shop.token)
  const [kettle] = await addProduct(backend, shop.id, {
    name: 'Kettle',
    variants: [{ name: 'One', price: 100, cost: 40 }],
  })
  // The tier is stored in lower case, whereas the rules below say "Gold", so these tests also rely
  // on tiers matching regardless of case.
  const [gold] = await backend.database.query<{ id: string }>(
    `insert into customers (store_id, name, tier) values ($1, 'Ada', 'gold') returning id`,
    [shop.id],
  )
  // Adds a 10% rule unless told otherwise. The given fields are spread last and replace the
  // defaults.
  const add = (rule: RuleChanges) =>
    service.createRule(shop.id, {
      id: newId(),
      name: 'Rule',
      rule_type: 'percentage',
      discount_value: 10,
      ...rule,
    })
  // Asks the storefront's own function. Without a shopper it gives a visitor's price. The shop
  // sells one product, so the first row is the kettle.
  const priceFor = async (shopper?: string, currency?: string) => {
    const [row] = await backend.database.query<{ price: number }>(
      'select price::float8 from app.storefront_prices($1, null, $2, $3)',
      [shop.id, shopper ?? null, currency ?? null],
    )
    return row?.price
  }
  return { shop, kettle: { id: kettle?.productId ?? '', category_id: null }, gold: gold?.id, add, priceFor }
}

// Each row has the rules in order of creation, the price for Gold and the price for a visitor.
// Among rules of equal priority, the newest for each audience counts, and the cheapest of those
// wins. So 30% for Gold, 15% for all and a newer 10% for Gold give 85: the 10% replaces the 30%,
// and the 15% beats it. A better priority decides before price, which is why Gold pays 90 where
// visitors pay 80. A markup that wins leaves the price at 100 and still keeps the 10% rule behind
// it from applying.
test.each<[string, RuleChanges[], number, number]>([
  ['a tier', [{ conditions: tier('Gold') }], 90, 100],
  ['either of two tiers', [{ conditions: tier('Gold', 'Silver') }], 90, 100],
  ['another tier', [{ conditions: tier('Silver') }], 100, 100],
  [
    'a tier of one segment',
    [{ conditions: [...tier('Gold'), { condition_type: 'customer_segment', value: 'Champions' }] }],
    100,
    100,
  ],
  ['a finished rule', [{ end_date: '2020-01-01' }], 100, 100],
  ['no hour of the day', [{ has_time_restrictions: true, start_time: '23:59', end_time: '00:00' }], 100, 100],
  ['a region', [{ conditions: [{ condition_type: 'location_region', value: 'Kenya' }] }], 100, 100],
  ['the lowest priority number', [{ priority: 1 }, { priority: 2, discount_value: 50 }], 90, 90],
  ['the newest of equals', [{}, { discount_value: 20 }], 80, 80],
  ['a newer sale for everybody', [{ conditions: tier('Gold') }, { discount_value: 5 }], 90, 95],
  ['a newer rule for a tier', [{ discount_value: 20 }, { conditions: tier('Gold') }], 80, 80],
  [
    'a newer rule for a tier that replaces an older one',
    [{ discount_value: 30, conditions: tier('Gold') }, { discount_value: 15 }, { conditions: tier('gold') }],
    85,
    85,
  ],
  [
    'a dearer tier of its own priority',
    [{ discount_value: 20 }, { conditions: tier('Gold'), priority: 2 }],
    90,
    80,
  ],
  ['an amount above the price', [{ rule_type: 'fixed_amount', discount_value: 250 }], 0, 0],
  ['a set price', [{ rule_type: 'fixed_price', discount_value: 70 }], 70, 70],
  ['a markup', [{ rule_type: 'markup', priority: 1 }, { priority: 2 }], 100, 100],
  ['a paused rule', [{ is_active: false }], 100, 100],
  ['another currency', [{ currency_code: 'JPY' }], 100, 100],
  ['another category', [{ applies_to: 'category', target_ids: [crypto.randomUUID()] }], 100, 100],
])('the storefront and the preview agree on %s', async (_, rules, goldPrice, visitorPrice) => {
  const { shop, kettle, gold, add, priceFor } = await openPricedShop()
  // Added one after another, because age decides between rules of equal priority.
  for (const rule of rules) await add(rule)
  const stored = await service.getRules(shop.id)
  const preview = (customerTier: string) => {
    // Narrows the stored rules to those that apply to this shopper, with a USD store in UTC.
    // `winnerOf` then picks one of them for the kettle.
    const inForce = rulesFor(stored, { ...NO_CONTEXT, customerTier }, 'USD', 'UTC')
    // Also handed to `winnerOf`, which needs prices to choose between equal rules for different
    // audiences.
    const price = (rule?: PricingRule) => priceUnder({ price: 100, online_sale_price: null }, rule)
    return price(winnerOf(inForce, kettle, price))
  }
  // The preview and the storefront are held against the same pair, so it shows when either one
  // departs from it.
  expect([preview('Gold'), preview('All')]).toEqual([goldPrice, visitorPrice])
  expect([await priceFor(gold), await priceFor()]).toEqual([goldPrice, visitorPrice])
})

test('a renamed tier keeps its members and its rules, and takes no other tier’s name', async () => {
  const { shop, gold, add, priceFor } = await openPricedShop()
  await add({ conditions: tier('Gold') })
  const tiers = () => backend.client(shop.token).from('customer_tiers')
  await tiers()
    .insert(['Gold', 'Silver'].map((name, sort_order) => ({ store_id: shop.id, name, sort_order })))
    .throwOnError()
  const rename = (name: string) => tiers().update({ name }).eq('name', 'Gold')
  // "silver" is refused although the other tier is written "Silver": names that differ just in
  // case count as the same.
  expect((await rename('silver')).error?.message).toMatch('Another tier')
  await rename('VIP').throwOnError()
  expect([await priceFor(gold), await priceFor()]).toEqual([90, 100])
  // The rename reaches both places where the name is stored as text: the rule's condition becomes
  // "VIP" and the customer's tier "vip".
  const [rule] = await service.getRules(shop.id)
  expect(rule?.conditions).toMatchObject([{ value: 'VIP' }])
  expect(await backend.database.query('select tier from customers where id = $1', [gold])).toEqual([
    { tier: 'vip' },
  ])

  // The members and rules that a deleted tier leaves behind don't become another tier's.
  await tiers().delete().eq('name', 'VIP').throwOnError()
  // Gives Silver a member, so that renaming it to VIP would mix Eve with Ada, who still carries
  // the deleted tier.
  await backend.database.query(`insert into customers (store_id, name, tier) values ($1, 'Eve', 'silver')`, [
    shop.id,
  ])
  const takeOver = () => tiers().update({ name: 'VIP' }).eq('name', 'Silver')
  expect((await takeOver()).error?.message).toMatch('have the tier "VIP" already')
  // With Eve gone, Silver has no members to mix with Ada, and the same rename goes through. Ada
  // then gets the 10% of the VIP rule.
  await backend.database.query('delete from customers where tier = $1 and store_id = $2', ['silver', shop.id])
  await takeOver().throwOnError()
  expect(await priceFor(gold)).toBe(90)
})

test("the preview starts from a product's online price and keeps a lower sale price", async () => {
  const { shop, kettle, add, priceFor } = await openPricedShop()
  await backend.database.query(
    'update products set online_price = 80, online_sale_price = 75 where id = $1',
    [kettle.id],
  )
  const { backendClient } = await import('../../foundation/backend/backend-client.ts')
  // The catalogue is read through the app's own client, which needs the session of this shop's
  // owner.
  await backendClient.auth.setSession({ access_token: shop.token, refresh_token: 'unused' })
  const { pricingCatalogueQuery } = await import('./pricing-queries.ts')
  const { products } = await new QueryClient().fetchQuery(pricingCatalogueQuery(shop.id))
  const shown = (rule?: PricingRule) => products.map((product) => priceUnder(product, rule))
  // Without a rule, the sale price of 75 beats the online price of 80, and the shop price of 100
  // plays no part.
  expect([shown(), await priceFor()]).toEqual([[75], 75])
  // Discounts come off the online price of 80. 5% gives 76, which is above the sale price, so 75
  // stays; 10% gives 72, which is below it and wins.
  for (const [discount_value, price] of [
    [5, 75],
    [10, 72],
  ]) {
    // The rule of the first round stays in force, but the newer one of equal priority replaces it.
    const rule = await add({ discount_value })
    expect([shown(rule), await priceFor()]).toEqual([[price], price])
  }
})

test("dates and hours are the store's, and amounts are in the rule's currency", async () => {
  const { shop, add, priceFor } = await openPricedShop()
  // This zone is 14 hours ahead of UTC, so the hour there is never the hour in UTC, and a rule
  // read in the wrong zone shows in the price.
  await backend.database.query(`update stores set timezone = 'Pacific/Kiritimati' where id = $1`, [shop.id])
  // EUR has a fixed rate of 0.5, and GBP has no rate at all.
  await backend.database.query(
    `insert into store_currencies (store_id, currency_code, exchange_rate, is_auto_conversion)
     values ($1, 'EUR', 0.5, false), ($1, 'GBP', null, false)`,
    [shop.id],
  )
  // Builds a daily time range that starts with the current hour of the given zone.
  const hoursAround = (timeZone: string) => {
    const hour = Number(new Date().toLocaleString('en-GB', { timeZone, hour: '2-digit' }))
    const end = String(hour + 1).padStart(2, '0')
    return {
      has_time_restrictions: true,
      start_time: `${String(hour).padStart(2, '0')}:00`,
      end_time: `${end}:59`,
    }
  }
  // These three have the best priority but must not apply: one is open by UTC's clock and not by
  // the store's, one has ended and one hasn't begun. Any of them would turn the price into 90.
  await add({ priority: 1, ...hoursAround('UTC') })
  await add({ priority: 1, end_date: '2020-01-01' })
  await add({ priority: 1, start_date: '2999-01-01' })
  // At a rate of 0.5, 15 EUR are worth 30 in the base currency, so the kettle costs 70 for a
  // shopper who pays in EUR.
  await add({ priority: 2, rule_type: 'fixed_amount', discount_value: 15, currency_code: 'EUR' })
  // Nobody knows what this is worth.
  await add({ priority: 2, rule_type: 'fixed_amount', discount_value: 15, currency_code: 'GBP' })
  await add({ priority: 3, discount_value: 5, ...hoursAround('Pacific/Kiritimati') })
  const prices = [await priceFor(), await priceFor(undefined, 'EUR'), await priceFor(undefined, 'GBP')]
  // Without a currency, the EUR rule doesn't apply and the 5% rule gives 95. With EUR it is 70.
  // With GBP the amount can't be converted, so its rule is passed over and the 5% rule gives 95
  // again.
  expect(prices).toEqual([95, 70, 95])
})

test('a shopper gets a tier only through a verified address, which no client can forge', async () => {
  const { shop, gold, add, priceFor } = await openPricedShop()
  await add({ conditions: tier('Gold') })
  await backend.database.query(`update customers set email = 'ada@example.com' where id = $1`, [gold])
  const { backendClient } = await import('../../foundation/backend/backend-client.ts')
  // The address on the shopper's account, whether it is verified, and the price. Just the verified
  // address of the Gold customer earns 90, in any case of letters.
  const cases: [string, boolean, number][] = [
    ['ADA@example.com', true, 90],
    ['ada@example.com', false, 100],
    ['eve@example.com', true, 100],
  ]
  for (const [email, verified, price] of cases) {
    const person = await openShop(backend, `Shopper ${++shops}`)
    const forged = { email: 'ada@example.com', verified_email: true }
    const accountsOf = (token: string) => {
      // Signs in as the owner of the token first, so the request that follows runs with that
      // person's rights.
      actAs(backend, token)
      return backendClient.from('marketplace_customers')
    }
    // The result isn't checked, since the insert may be refused or lose its flag. What counts is
    // that no verified row exists afterwards.
    await accountsOf(person.token).insert({
      id: newId(),
      ...forged,
      user_id: person.ownerId,
      full_name: 'Eve',
    })
    expect(
      await backend.database.query(
        'delete from marketplace_customers where user_id = $1 and verified_email returning id',
        [person.ownerId],
      ),
    ).toEqual([])
    const id = crypto.randomUUID()
    // Written straight to the database, which stands for an account whose verification the server
    // itself has recorded.
    await backend.database.query(
      `insert into marketplace_customers (id, store_id, user_id, email, full_name, verified_email)
       values ($1, $2, $3, $4, 'Shopper', $5)`,
      [id, shop.id, person.ownerId, email, verified],
    )
    // The shopper and the shop's owner each try to change the address and the flag. If the address
    // could be changed, the third case would cost 90; if the flag could, the second would.
    for (const token of [person.token, shop.token]) {
      await accountsOf(token).update({ email: forged.email }).eq('id', id)
      await accountsOf(token).update({ verified_email: true }).eq('id', id)
    }
    // The address is the message, so a failure names its case.
    expect(await priceFor(id), email).toBe(price)
  }
})

test("a segment's rule prices that segment's customers only", async () => {
  const { shop, kettle, gold, add, priceFor } = await openPricedShop()
  // One sale puts the customer into a segment. The test reads which one from the backend, so it
  // doesn't depend on how segments are worked out.
  await backend.database.query(
    `insert into sales (store_id, customer_id, total, payment_method) values ($1, $2, 10, 'cash')`,
    [shop.id, gold],
  )
  const [own] = await backend.database.query<{ rfm_segment: string }>(
    'select rfm_segment from app.customer_rfm($1)',
    [shop.id],
  )
  const segment = (value = '') => [{ condition_type: 'customer_segment', value }]
  // Has the better priority and half off: a match by mistake would make the price 50.
  await add({ priority: 1, discount_value: 50, conditions: segment('Another') })
  await add({ priority: 2, conditions: segment(own?.rfm_segment) })
  expect([await priceFor(gold), await priceFor()]).toEqual([90, 100])

  // Nobody pays more for what they have become.
  const preview = async () => {
    const rules = await service.getRules(shop.id)
    const context = { ...NO_CONTEXT, customerTier: 'Gold', rfmSegment: own?.rfm_segment ?? '' }
    const price = (rule?: PricingRule) => priceUnder({ price: 100, online_sale_price: null }, rule)
    return price(winnerOf(rulesFor(rules, context, 'USD', 'UTC'), kettle, price))
  }
  // The rules pile up at priority 2, next to the 10% for the segment. After 20% for the tier, the
  // price is 80. 15% for the segment would be 85, so 80 stays. 25% for the segment replaces the
  // 15% and gives 75. 5% for the tier replaces its 20%, and the segment's 75 still wins.
  for (const [conditions, discount_value, expected] of [
    [tier('Gold'), 20, 80],
    [segment(own?.rfm_segment), 15, 80],
    [segment(own?.rfm_segment), 25, 75],
    [tier('Gold'), 5, 75],
  ] as const) {
    await add({ priority: 2, conditions: [...conditions], discount_value })
    expect([await priceFor(gold), await preview()]).toEqual([expected, expected])
  }
})

// Each row has the changed fields and the fields that must be refused. Hours need both ends, and
// the end must come after the start on the same day. Days alone are enough, and a start time
// doesn't count while `hasTimes` is off.
test.each([
  [{ startDate: '2026-03-02', endDate: '2026-03-01' }, ['endDate']],
  [{ hasTimes: true, startTime: '17:00' }, ['endTime']],
  [{ hasTimes: true, startTime: '22:00', endTime: '02:00' }, ['endTime']],
  [{ hasTimes: true, days: ['friday'] }, []],
  [{ startTime: '22:00', endDate: '2026-03-01' }, []],
])('the window of a rule with %j', (changes, refused) => {
  // Starts from the fields of a new rule and fills in a discount, so that the window is all that
  // can be refused.
  const { error } = ruleSchema.safeParse({ ...ruleFields({}), value: 10, ...changes })
  expect(error?.issues.flatMap(({ path }) => path) ?? []).toEqual(refused)
})

test('a typed rate is stored only above 0', async () => {
  const { shop } = await openPricedShop()
  const { storeCurrencyService } = await import('../../foundation/money/store-currency-service.ts')
  const add = (rate: number) =>
    storeCurrencyService.createStoreCurrency(shop.id, {
      currency_code: 'EUR',
      exchange_rate: rate,
      manual_rate_override: rate,
    })
  // The same call with 0.9 has to succeed afterwards; that shows the rate was the reason for the
  // refusals.
  for (const rate of [0, -1]) await expect(add(rate)).rejects.toThrow()
  await add(0.9)
})

// A single separator followed by exactly three digits is refused with both readings spelled out.
// With two kinds of separator, the last marks the decimals: "3.750,5" is 3750.5. Four digits after
// the point, as in "1.0850", leave no doubt either.
test.each([
  ['0,92', 0.92],
  ['0.00024', 0.00024],
  ['3.750,5', 3750.5],
  ['1.0850', 1.085],
  ['1380', 1380],
  ['1.380', 'Type 1.3800 or 1380'],
  ['1,085', 'Type 1.0850 or 1085'],
  ['0', 'Enter a rate above 0'],
])('a rate typed as “%s” is read as %s', (text, read) => {
  const typed = readTypedRate(text)
  // `error` is undefined for a rate that could be read, so one column can hold either the number
  // or the message.
  expect(typed.error ?? typed.rate).toBe(read)
})

test('refreshing rates counts only currencies that follow the market', async () => {
  const { shop } = await openPricedShop()
  const { storeCurrencyService } = await import('../../foundation/money/store-currency-service.ts')
  const { refreshRates } = await import('./currencies/currency-service.ts')
  const base = (await storeCurrencyService.getStoreBaseCurrency(shop.id)) ?? ''
  // Replaces the market's answer with one that knows the base currency and EUR but not XAU.
  vi.spyOn(storeCurrencyService, 'getLatestExchangeRates').mockResolvedValue({ [base]: 1, EUR: 0.5 })
  // The new shop has no currency that follows the market, so there is nothing to count yet.
  expect(await refreshRates(shop.id)).toEqual({ automatic: 0, updated: 0 })
  for (const currency_code of ['EUR', 'XAU'])
    await storeCurrencyService.createStoreCurrency(shop.id, { currency_code })
  // Both added currencies have no rate of their own and follow the market, but just EUR gets a
  // rate from it.
  expect(await refreshRates(shop.id)).toEqual({ automatic: 2, updated: 1 })
})

test('an override wins over a store-wide rule until it is removed', async () => {
  const { shop, kettle, add, priceFor } = await openPricedShop()
  const wide = await add({ priority: 5 })
  const { id } = await add({
    priority: 1,
    discount_value: 25,
    applies_to: 'product',
    target_ids: [kettle.id],
  })
  // 25% at priority 1 gives 75. With that rule switched off, the store-wide 10% gives 90, and once
  // that is deleted too, the base price of 100 is back.
  expect(await priceFor()).toBe(75)
  await service.updateRule(shop.id, { id, is_active: false })
  expect(await priceFor()).toBe(90)
  await service.deleteRule(shop.id, wide.id)
  expect(await priceFor()).toBe(100)
  // Deleting a rule that is already gone must fail, so that the caller doesn't report a success.
  await expect(service.deleteRule(shop.id, wide.id)).rejects.toThrow('could not be deleted')
})

test('a refused save changes neither the rule nor its conditions', async () => {
  const { shop, add } = await openPricedShop()
  const { id } = await add({ conditions: tier('Gold') })
  const conditions = [{ condition_type: 'weather', value: 'rain' }]
  // The discount is valid but the condition type is not. Had the two been saved separately, the
  // rule would be left at 50%.
  await expect(service.updateRule(shop.id, { id, discount_value: 50, conditions })).rejects.toThrow()
  // Opening this shop signs in as its owner, who must not reach the rule of the first shop even
  // with its id.
  const other = await openPricedShop()
  await expect(service.updateRule(other.shop.id, { id, name: 'Mine' })).rejects.toThrow('Rule not found')
  // A cashier of the right shop may not change the rule either.
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  await expect(service.updateRule(shop.id, { id, discount_value: 99 })).rejects.toThrow()

  actAs(backend, shop.token)
  // Changing the name returns the whole rule, which shows that none of the three refused saves
  // left a trace: still 10% and still for Gold.
  expect(await service.updateRule(shop.id, { id, name: 'New' })).toMatchObject({
    discount_value: 10,
    conditions: tier('Gold'),
  })
  // An empty list removes the conditions, whereas leaving the field out, as above, keeps them.
  expect((await service.updateRule(shop.id, { id, conditions: [] })).conditions).toEqual([])
})

test('an edit of a rule writes the discount alone, so that a rule paused in another window stays paused', async () => {
  const { add } = await openPricedShop()
  const hours = {
    has_time_restrictions: true,
    start_time: '09:00',
    end_time: '17:00',
    apply_to_days: ['monday'],
  }
  const rule = await add({ conditions: tier('Gold'), priority: 3, description: '', ...hours })
  // Takes the stored rule through the form as the editor would and changes the amount alone.
  const values = { ...ruleSchema.parse(ruleFields({ rule })), value: 20 }
  // Type, amount and currency are written together because an amount means nothing without the
  // other two. Priority, hours, conditions and the active flag are absent, so saving can't undo
  // somebody else's change to them.
  expect(ruleChanges(values, { rule })).toEqual({
    rule_type: 'percentage',
    discount_value: 20,
    currency_code: null,
  })
})

test('two people who change whom a rule is for are asked whose choice stays', async () => {
  const { shop, add } = await openPricedShop()
  const rule = await add({ conditions: tier('Gold') })
  // Another person saves after `rule` was read, so that copy is now out of date.
  await service.updateRule(shop.id, { id: rule.id, conditions: tier('Silver') })
  // The callback reads the rule as it is stored now, so that it can be compared with the copy the
  // edit began from.
  const merge = (changes: object) =>
    mergedRuleChanges(changes, rule, () => service.getRuleWithConditions(shop.id, rule.id))
  // Both edits touch the conditions, so this one is refused. The name was not changed by the other
  // person, and that edit passes unaltered.
  await expect(merge({ conditions: [] })).rejects.toThrow('Somebody else has changed this')
  expect(await merge({ name: 'Winter' })).toEqual({ name: 'Winter' })
})
