/*
 * Runs the promotion, campaign and gift card services against a test backend, with two shops
 * opened once for all tests. Nothing here clears the rows between tests, so later ones look for
 * their own ids, names or codes, or compare a balance with an earlier reading. `actAs` decides who
 * makes the calls, and each test starts as the first shop. Direct SQL sets up what the tests don't
 * send through the services, such as a spent budget or a partly used card, and the services are
 * then asked for their answer.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { NewRow } from '@/foundation/backend/records'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import type { GiftCardFields } from './gift-cards-service.ts'

let backend: TestBackend
let shop: Shop
let rival: Shop
/**
 * `typeof import` borrows only the types; the modules themselves arrive in `beforeAll`.
 */
let promotions: typeof import('./promotions-service.ts')
let campaigns: typeof import('./campaigns-service.ts')
let budgets: typeof import('./campaign-budgets.ts')
let cards: typeof import('./gift-cards-service.ts')
let deletion: typeof import('./gift-card-deletion.ts')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // The country is what the cases on `target_countries` are judged by, and UTC makes the store's
  // day the same as the one that `day` works out.
  await backend.database.query(`update stores set country = 'Kenya', timezone = 'UTC' where id = $1`, [
    shop.id,
  ])
  // Loaded once the test app is open. A static import would run these modules before any of the
  // setup above.
  promotions = await import('./promotions-service.ts')
  campaigns = await import('./campaigns-service.ts')
  budgets = await import('./campaign-budgets.ts')
  cards = await import('./gift-cards-service.ts')
  deletion = await import('./gift-card-deletion.ts')
})
afterAll(() => backend.close())
beforeEach(() => {
  // Some tests end as the rival or a cashier, so the caller is set anew each time.
  actAs(backend, shop.token)
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

/**
 * The calendar day in UTC, counted from today: -1 is yesterday.
 */
const day = (offset: number) => new Date(Date.now() + offset * 86_400_000).toISOString().slice(0, 10)
/**
 * Ends today, so whatever uses it also relies on the last day still counting.
 */
const RUNNING = { status: 'active', start_date: day(-1), end_date: day(0) }

describe('promotions', () => {
  // A running deal of 10% without a minimum; `fields` is spread last and so overrides any of it.
  const create = (fields: Partial<NewRow<'promotions'>>) =>
    promotions.createPromotion(
      { id: newId(), name: 'Deal', type: 'discount', value: '10%', min_purchase: 0, ...RUNNING, ...fields },
      shop.id,
    )

  test('are found by what the cart comes to and by their exact name', async () => {
    const large = await create({ name: 'Large', min_purchase: 50 })
    const small = await create({ name: 'Small', min_purchase: 10 })
    // Three that must not be offered at 50: one that starts tomorrow, one that isn't active, and
    // one whose minimum is null rather than 0.
    await create({ name: 'Later', start_date: day(1), end_date: day(2) })
    await create({ name: 'Off', status: 'scheduled' })
    await create({ name: 'Unset', min_purchase: null })
    const offersFor = async (subtotal: number) =>
      (await promotions.getActivePromotionsForSubtotal(subtotal, shop.id)).map(({ name }) => name)
    expect(await offersFor(50)).toEqual(['Large', 'Small'])
    // A cent below the minimum of 50 loses the large offer, while 50 itself was enough.
    expect(await offersFor(49.99)).toEqual(['Small'])

    const named = async (name: string) => (await promotions.findActivePromotionByName(name, shop.id))?.id
    expect(await named('Large')).toBe(large.id)
    expect(await named('large')).toBeUndefined()
    expect(await named('Later')).toBeUndefined()
    // Now two promotions are called Large. Although this one ended yesterday, the name settles on
    // neither until it is deleted, after which it finds the first again.
    await promotions.updatePromotion(small.id, { name: 'Large', end_date: day(-1) }, shop.id)
    expect(await named('Large')).toBeUndefined()
    await promotions.deletePromotion(small.id, shop.id)
    expect(await named('Large')).toBe(large.id)
    await expect(promotions.deletePromotion(small.id, shop.id)).rejects.toThrow(
      'may already have been removed',
    )
    // The shop's id belongs to no promotion, so the update has no row to change and must throw
    // instead of passing quietly.
    await expect(promotions.updatePromotion(shop.id, { name: 'x' }, shop.id)).rejects.toThrow(
      'Failed to update promotion:',
    )
  })

  // Fixed ids, since the table of cases is built before `beforeAll` runs and can't wait for ids
  // from the database. `n` must be a single digit to give a valid UUID.
  const product = (n: number) => `00000000-0000-4000-a000-00000000000${n}`
  const entry = (n: number, quantity: number, discountedPrice = '0') => ({
    productId: product(n),
    quantity,
    discountedPrice,
  })
  // A window that opens and closes at the same minute is expected to hold no hour, so the case
  // needn't know when it runs.
  const hours = { has_time_restrictions: true, start_time: '00:00', end_time: '00:00' }
  // A number is the discount expected, a pattern the reason for a refusal. The cart holds two each
  // of two products at 10, 40 in all: 15% gives 6, the default 10% gives 4, and larger discounts
  // stop at 40. The bundle costs 8 + 7 = 15 instead of 20, and the cart completes it twice, so it
  // saves 10.
  test.each<[string, Partial<NewRow<'promotions'>>, number | RegExp]>([
    ['a percentage', { value: '15%' }, 6],
    ['a percentage above 100', { value: '500' }, 40],
    ['an amount', { type: 'fixed', value: '7.25' }, 7.25],
    ['an amount above the total', { type: 'fixed', value: '1,000.00' }, 40],
    [
      'a bundle, as often as it is complete',
      { type: 'bundle', value: 'Save $5', bundle_products: [entry(1, 1, '8'), entry(2, 1, '7')] },
      10,
    ],
    [
      'an incomplete bundle',
      { type: 'bundle', value: 'Save $5', bundle_products: [entry(2, 3, '1')] },
      /lacks products/,
    ],
    [
      'a gift, which is a line of its own',
      { type: 'bogo', value: 'Get $1 free', bogo_required_products: [entry(1, 2)] },
      0,
    ],
    [
      'a gift whose condition is not met',
      { type: 'bogo', value: '', bogo_required_products: [entry(1, 3)] },
      /lacks products/,
    ],
    ['a value that is no number', { value: 'much' }, /no readable value/],
    ['a minimum above the total', { min_purchase: 40.01 }, /below the minimum/],
    ['the present hour outside its window', hours, /at this hour/],
    ['a window that lacks an end, and so holds all day', { ...hours, start_time: null }, 4],
    ['the store in one of its countries', { target_countries: ['UG', 'KE'] }, 4],
    ['the store elsewhere', { target_countries: ['UG'] }, /other countries/],
    ['a day past its end', { end_date: day(-1) }, /does not run today/],
  ])('%s', async (_, fields, expected) => {
    // Runs before each case, so the products exist from the second one on. The variants are
    // inserted from what `returning` yields, which is empty on a conflict, so no product gets a
    // second variant.
    await backend.database.query(
      `with p as (insert into products (id, store_id, name) values ($2, $1, 'One'), ($3, $1, 'Two') on conflict (id) do nothing returning id)
       insert into product_variants (store_id, product_id, sku, price) select $1, id, id, 10 from p`,
      [shop.id, product(1), product(2)],
    )
    const { id } = await create(fields)
    const cart = [1, 2].map((n) => ({ product_id: product(n), quantity: 2, price: 10 }))
    const answer = await promotions.computePromotionDiscount(id, shop.id, cart)
    if (typeof expected === 'number')
      expect(answer).toMatchObject({ eligible: true, discount: expected, reason: '' })
    else
      expect(answer).toMatchObject({ eligible: false, discount: 0, reason: expect.stringMatching(expected) })
  })
})

test('a BOGO goes on after its product’s price is cut, and gives nothing for a smaller size', async () => {
  const [{ id: product_id } = { id: '' }] = await backend.database.query<{ id: string }>(
    `insert into products (store_id, name) values ($1, 'Teapot') returning id`,
    [shop.id],
  )
  // The comparison with 'LARGE' makes that size the default variant, and the other not.
  const size = async (sku: string, price: number) => {
    const [variant] = await backend.database.query<{ id: string }>(
      `insert into product_variants (store_id, product_id, sku, price, is_default) values ($1, $2, $3, $4, $3 = 'LARGE') returning id`,
      [shop.id, product_id, sku, price],
    )
    return variant?.id
  }
  const [large, small] = [await size('LARGE', 30), await size('SMALL', 4)]
  // The minimum of 30 is the large size's price at this moment.
  const { id } = await promotions.createPromotion(
    {
      id: newId(),
      name: 'Free mug',
      type: 'bogo',
      value: 'Get $5 free',
      min_purchase: 30,
      bogo_required_products: [{ productId: product_id, quantity: 1 }],
      ...RUNNING,
    },
    shop.id,
  )
  // Takes the product below the stored minimum of 30; the offer must still hold at the new price.
  await backend.database.query('update product_variants set price = 24 where id = $1', [large])
  // An offer has to be both listed for the subtotal and granted to the cart. The line is sent with
  // a price of 0 and the large size still qualifies, so the verdict can't come from the price in
  // the cart.
  const isGivenFor = async (variant_id = '') => {
    const cart = [{ product_id, variant_id, quantity: 1, price: 0 }]
    const offered = await promotions.getActivePromotionsForSubtotal(24, shop.id)
    return (
      offered.some((offer) => offer.id === id) &&
      (await promotions.computePromotionDiscount(id, shop.id, cart)).eligible
    )
  }
  // Both sizes share the product id that the offer asks for, so matching by product alone would
  // wrongly let the small one in.
  expect([await isGivenFor(large), await isGivenFor(small)]).toEqual([true, false])
})

describe('campaigns', () => {
  const create = (fields: Partial<NewRow<'campaigns'>> = {}) =>
    campaigns.createCampaign({ id: newId(), name: 'Week', budget: 150, ...RUNNING, ...fields }, shop.id)

  test('give a discount where they apply and while their budget bears it', async () => {
    // The discount equals the whole budget of 150: it is offered while nothing is spent, and would
    // not be with any less left.
    const week = await create({ discount_value: 150 })
    await create({ name: 'Spent', budget: 4 })
    await create({ name: 'Web', applies_to: 'online' })
    // An ended campaign of the same name must neither be offered nor keep the running one from
    // being found.
    await create({ name: 'Week', status: 'ended' })
    const offers = async () =>
      (await campaigns.getActiveCampaignsForChannel(shop.id, 'pos')).map(({ name }) => name)
    expect(await offers()).toEqual(['Week'])
    expect((await campaigns.findActiveCampaignByName('Week', shop.id, 'pos'))?.id).toBe(week.id)
    expect(await campaigns.findActiveCampaignByName('Web', shop.id, 'pos')).toBeNull()

    // Leaves 100 of the 150, too little for the discount of 150 but enough for a request of
    // exactly 100.
    await backend.database.query('update campaigns set budget_spent = 50 where id = $1', [week.id])
    expect(await offers()).toEqual([])
    const check = async (amount: number) =>
      (await campaigns.validateCampaignBudget(week.id, amount, shop.id)).message
    expect(await check(100)).toBe('Budget available')
    expect(await check(101)).toBe('Insufficient budget. Available: 100, Requested: 101')
    // In floating point 150 - 149.9 comes out just below 0.1, so a bare comparison would refuse an
    // amount that fits exactly.
    await backend.database.query('update campaigns set budget_spent = 149.9 where id = $1', [week.id])
    expect(await check(0.1)).toBe('Budget available')
    await backend.database.query('update campaigns set budget_spent = 50 where id = $1', [week.id])
    // A shop's id stands in for an unknown campaign, which is answered with a message and not an
    // exception.
    expect((await campaigns.validateCampaignBudget(shop.id, 1, shop.id)).message).toBe('Campaign not found')
  })

  test('count each offer, from several tills at once', async () => {
    const one = await create({ name: 'Counted' })
    const cashier = await addEmployee(backend, shop, 'cashier')
    actAs(backend, cashier)
    // All three calls start before any is awaited, so a count that is read and then written back
    // could lose some. The rival's id belongs to no campaign and must not make the call fail.
    const counts = [1, 2, 3].map(() => campaigns.trackCampaignReach([one.id, rival.id], shop.id))
    expect(await Promise.all(counts)).toEqual([true, true, true])
    actAs(backend, rival.token)
    // The rival may not count for another shop's campaign; the reach of 3 below shows that nothing
    // was added.
    expect(await campaigns.trackCampaignReach([one.id], shop.id)).toBe(false)
    actAs(backend, shop.token)
    const all = await campaigns.getCampaigns(shop.id)
    expect(all.find(({ id }) => id === one.id)?.reach).toBe(3)
  })

  test('move a prepaid budget between the bank and prepaid expenses', async () => {
    const { id } = await create({ name: 'Prepaid' })
    // The cast to `float8` is there so that the balance can be compared as a plain number.
    const balance = async (code: string) =>
      (
        await backend.database.query<{ balance: number }>(
          'select balance::float8 from chart_of_accounts where store_id = $1 and account_code = $2',
          [shop.id, code],
        )
      )[0]?.balance
    expect(await budgets.allocateCampaignBudget(id, 150, shop.id)).toBe(true)
    const setBudget = (budget: number) =>
      backend.database.query('update campaigns set budget = $2 where id = $1', [id, budget])
    // The budget goes up before the allocation, because only what the campaign's budget accounts
    // for is posted: 150 and 50 make the 200 expected below.
    await setBudget(200)
    expect(await budgets.allocateCampaignBudget(id, 50, shop.id, true)).toBe(true)
    // Nothing is posted that the campaign's budget doesn't account for.
    await budgets.allocateCampaignBudget(id, 50_000, shop.id, true)
    // With the budget still at 200 there is nothing to give back, so this must leave the balance
    // alone too.
    await budgets.reduceCampaignBudget(id, 50_000, shop.id)
    expect(await balance('1401')).toBe(200)
    // From 200 to 120 frees 80, which the reduction returns. What stays in the one account, 120,
    // is what the other is short of.
    await setBudget(120)
    expect(await budgets.reduceCampaignBudget(id, 80, shop.id)).toBe(true)
    expect([await balance('1401'), await balance('1002')]).toEqual([120, -120])
    actAs(backend, rival.token)
    // Even when naming its own store, the rival can't move money for a campaign of the other shop.
    expect(await budgets.allocateCampaignBudget(id, 1, rival.id)).toBe(false)
    expect(await budgets.reduceCampaignBudget(id, 1, rival.id)).toBe(false)
  })
})

test('an offer and a gift card are good until the last day ends at the store', async () => {
  // Its clocks are ahead of or behind those of UTC by more than half a day, whatever the hour is.
  for (const [zone, hours] of [
    ['Pacific/Kiritimati', 14],
    ['Etc/GMT+12', -12],
  ] as const) {
    // Shifting the present by the zone's offset before cutting off the time gives the store's
    // calendar day: at 12:00 UTC, 14 hours ahead is already tomorrow. The sign in `Etc/GMT+12` is
    // reversed by convention, so that zone is 12 hours behind.
    const there = (days: number) =>
      new Date(Date.now() + (hours + 24 * days) * 3_600_000).toISOString().slice(0, 10)
    // A store for each zone, so the shared shop keeps the UTC that other tests count on.
    const store = await openShop(backend, zone)
    await backend.database.query('update stores set timezone = $2 where id = $1', [store.id, zone])
    // One JSON object serves as both promotion and gift card, as `jsonb_populate_record` ignores
    // keys that the row type lacks. `with ordinality` numbers the days, 1 for the store's
    // yesterday and 2 for its today, and only the first may be refused.
    const refusals = await backend.database.query<{ days: number; offer: string; card: string }>(
      `select days, (app.judge_promotion(jsonb_populate_record(null::promotions, offer), '{}', 10)).refusal as offer,
         (app.judge_gift_card(jsonb_populate_record(null::gift_cards, offer), '{}', 10)).refusal as card
       from unnest($2::date[]) with ordinality last (day, days), lateral (select jsonb_build_object('id', $1::uuid, 'store_id', $1::uuid,
         'status', 'active', 'type', 'fixed', 'value', '5', 'balance', 5, 'start_date', '2020-01-01', 'end_date', day, 'expiry_date', day)) o (offer)`,
      [store.id, `{${there(-1)},${there(0)}}`],
    )
    expect(refusals).toEqual([
      { days: 1, offer: 'This promotion does not run today.', card: 'This gift card has expired.' },
      { days: 2, offer: null, card: null },
    ])
  }
})

describe('gift cards', () => {
  // Gives each card a code of its own within the shop.
  let count = 0
  // The service takes no balance and issues the card with its full value, so another balance is
  // written by SQL afterwards. The card returned was read before that and still has the balance it
  // was issued with.
  const issue = async ({ balance = 40, ...fields }: GiftCardFields & { balance?: number } = {}) => {
    count += 1
    const card = await cards.createGiftCard({
      store_id: shop.id,
      code: `card ${count}`,
      value: 40,
      ...fields,
    })
    await backend.database.query('update gift_cards set balance = $2 where id = $1', [card.id, balance])
    return card
  }

  test('are taken by their code while they are good', async () => {
    const usable = async (fields: Parameters<typeof issue>[0]) => {
      const { code } = await issue(fields)
      return (await cards.getRedeemableGiftCardByCode(code, shop.id)) !== null
    }
    expect(await usable({})).toBe(true)
    // The pair around today's date shows that the last day is included.
    expect(await usable({ expiry_date: day(0) })).toBe(true)
    expect(await usable({ expiry_date: day(-1) })).toBe(false)
    expect(await usable({ balance: 0 })).toBe(false)
    expect(await usable({ status: 'inactive' })).toBe(false)
  })

  test('are found however their letters are typed, unless two cards differ in nothing else', async () => {
    const found = async (code: string) => (await cards.getRedeemableGiftCardByCode(code, shop.id))?.code
    await issue({ code: 'GC_A1' })
    expect(await found('gc_a1')).toBe('GC_A1')
    // A star matches letters in the query, so these codes are turned away by the comparison made
    // after it: five stars are as long as GC_A1 but aren't it. The dash shows that only upper and
    // lower case are forgiven.
    for (const code of ['gc-a1', 'gc*', '*****']) expect(await found(code)).toBeUndefined()
    // Two cards now differ in case alone. Typed exactly, a code still finds its card; 'gc_a1' is
    // neither, and picking one would be a guess.
    await issue({ code: 'Gc_a1' })
    expect(await found('Gc_a1')).toBe('Gc_a1')
    expect(await found('gc_a1')).toBeUndefined()
  })

  test('say why they cannot come back when another card has their code by now', async () => {
    const { id, code } = await issue()
    await deletion.deleteGiftCard(id, shop.id)
    // Works because a deleted card no longer holds its code, which is also what later blocks its
    // return.
    await cards.createGiftCard({ store_id: shop.id, code, value: 40 })
    await expect(deletion.restoreGiftCard(id, shop.id)).rejects.toThrow('Another gift card has this code')
  })

  test('leave the books with their balance when they are deleted, and come back with it', async () => {
    const [customer] = await backend.database.query<{ id: string }>(
      `insert into customers (store_id, name) values ($1, 'Ada') returning id`,
      [shop.id],
    )
    // The cards are issued out of their expected order, so the order of issue can't pass for
    // sorting.
    const card = await issue({ customer_id: customer?.id, expiry_date: day(9), balance: 30 })
    await issue({ customer_id: customer?.id, expiry_date: day(8), balance: 20 })
    await issue({ customer_id: customer?.id, expiry_date: day(9), balance: 35 })
    await issue({ customer_id: customer?.id, expiry_date: day(-1) })
    // Store credit comes on such a card.
    await issue({ customer_id: customer?.id })
    const offered = async () =>
      (await cards.getActiveGiftCardsForCustomer(customer?.id ?? '', shop.id)).map(({ balance }) => balance)
    // What the shop owes on gift cards by its books, or 0 without such an account.
    const owed = async () =>
      (
        await backend.database.query<{ balance: number }>(
          `select balance::float8 from chart_of_accounts where store_id = $1 and account_code = '2003'`,
          [shop.id],
        )
      )[0]?.balance ?? 0
    // Earlier tests issued cards in this shop too, so the checks below compare with this figure
    // instead of a fixed sum.
    const before = await owed()
    // The card that ends in 8 days comes first, then the two that end in 9 with the fuller one
    // ahead, and the undated one last. The card that expired yesterday is absent.
    expect(await offered()).toEqual([20, 35, 30, 40])
    expect((await cards.getGiftCards(shop.id))[0]).toMatchObject({
      customers: { name: 'Ada' },
      stores: { id: shop.id },
    })

    await deletion.deleteGiftCard(card.id, shop.id)
    // Both sides must move together: the card with 30 leaves the offers, and the debt falls by the
    // same 30.
    expect([await offered(), await owed()]).toEqual([[20, 35, 40], before - 30])
    expect(await cards.getGiftCardById(card.id, shop.id)).toBeNull()
    await expect(deletion.deleteGiftCard(card.id, shop.id)).rejects.toThrow('may already have been removed')
    await deletion.restoreGiftCard(card.id, shop.id)
    expect([await offered(), await owed()]).toEqual([[20, 35, 30, 40], before])
    // A second restore finds nothing to bring back and must say so, just as the second deletion
    // did.
    await expect(deletion.restoreGiftCard(card.id, shop.id)).rejects.toThrow('may already be back')
  })
})
