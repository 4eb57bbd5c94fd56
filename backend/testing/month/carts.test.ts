/*
 * Sells random carts through the checkout services, works out the expected figures a second time
 * with plain sums, and then brings the goods back until the customer has all the money again. One
 * stall serves all carts of a seed, so its offers, campaign budgets and books carry on from cart
 * to cart. For each cart the tax rules are set first, then the sale is made, then everything is
 * returned, since each step needs the figures of the one before. The books before the sale and
 * after the last return must agree. In these sums amounts are cents, prices tenths of a cent and
 * rates tenths of a percent.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { Random } from '../../demo/random.ts'
import { actAs, openTestApp } from '../app-client.ts'
import { openShop } from '../shops.ts'
import {
  amountOf,
  type CartLine,
  cutOf,
  isEarned,
  type Offer,
  type Size,
  share,
  sum,
  type Tax,
  taxOf,
} from './sums.ts'

// Vitest lifts this call above the imports, so the catalog module is already replaced when the
// services load, and a refresh does nothing here.
vi.mock('@/services/products/product-catalog', () => ({ refreshProductCatalog: async () => {} }))

const backend = await openTestApp()
afterAll(() => backend.close())
/**
 * Static imports would be evaluated before `openTestApp` has run. Awaiting these puts their
 * loading after the backend is open.
 */
const { openCheckout } = await import('./checkout.ts')
const { pickPayment } = await import('@/services/checkout/till-payments')
const { runPostingTick } = await import('@/services/accounting/posting-queue')
const { createReturn } = await import('@/features/returns/new-return-service')
const { approveReturnItems, processExchange, processReturn } = await import(
  '@/features/returns/return-decisions-service'
)
const { createGiftCard } = await import('@/services/marketing/gift-cards-service')

const CARTS = 6
const RUNNING = { status: 'active', start_date: '2020-01-01', end_date: '2999-12-31' }
/**
 * Takes numbers and numeric strings alike: '12.34' becomes 1234. Null becomes 0, which the sums
 * over no rows rely on, while undefined becomes NaN and so fails a comparison with a number.
 */
const cents = (amount: unknown) => Math.round(Number(amount) * 100)
const money = (amount: number) => (amount / 100).toFixed(2)

/** A store with goods in several sizes and every kind of offer, at prices and rates that the seed decides. */
async function openStall(random: Random) {
  const shop = await openShop(backend, 'Stall')
  // The store's id is put in front, so it is $1 in each statement and the caller's own values
  // start at $2.
  const query = <Row>(sql: string, ...values: unknown[]) =>
    backend.database.query<Row>(sql, [shop.id, ...values])
  await query(`select app.provision_store($1, 'retail')`)
  await query(`update stores set currency = 'KES', settings = '{"returns_enabled": true}' where id = $1`)
  actAs(backend, shop.token)

  // `price` is in tenths of a cent and `cost` in cents, hence the two conversions: a price of
  // 12340 and a cost of 1234 are both stored as 12.34. The stock of 1000 cannot run out over six
  // carts that take at most four units and a free one.
  async function addSize(productId: string, name: string, price: number): Promise<Size> {
    const size = { productId, variantId: crypto.randomUUID(), price, cost: random.between(0, 2000) }
    await query(
      `with variant as (insert into product_variants (id, store_id, product_id, name, sku, price, cost_price)
         values ($2, $1, $3, $4, $2::uuid::text, $5, $6))
       insert into inventory_tracking (store_id, variant_id, stock) values ($1, $2, 1000)`,
      size.variantId,
      productId,
      name,
      price / 1000,
      money(size.cost),
    )
    return size
  }
  async function addProduct(name: string, prices: number[]): Promise<Size[]> {
    const id = crypto.randomUUID()
    await query('insert into products (id, store_id, name) values ($2, $1, $3)', id, name)
    const sizes: Size[] = []
    // The sizes are added one after another, because the name counts those already there and the
    // cost is drawn on the way. In parallel the names would clash.
    for (const price of prices) sizes.push(await addSize(id, `Size ${sizes.length + 1}`, price))
    return sizes
  }
  // Some in whole cents, some finer.
  const price = () => random.between(1, 6000) * (random.chance(0.7) ? 10 : 7)
  const goods: Size[] = []
  for (const name of ['Tea', 'Honey', 'Soap'])
    goods.push(...(await addProduct(name, [price(), price(), price()])))
  // A set keeps the order of insertion, so the nine sizes shrink to three product ids in the order
  // of the names above.
  const [tea = '', honey = '', soap = ''] = new Set(goods.map(({ productId }) => productId))

  const offers: Offer[] = []
  // `value` is the text that the store keeps, while `offer` holds the same figure in the units of
  // the sums. Product lists that are not given become null columns. The returned id is what `sell`
  // later matches with the till's offers.
  async function promote(offer: Omit<Offer, 'id'> & Record<string, unknown>, value: string, products = {}) {
    const [row] = await query<{ id: string }>(
      `insert into promotions (store_id, name, type, value, min_purchase, status, start_date, end_date,
         bundle_products, bogo_required_products, bogo_free_products)
       select $1, $2, $2, $3, $4, status, start_date, end_date, bundle, required, free
       from jsonb_to_record($5::text::jsonb) r (status text, start_date date, end_date date, bundle jsonb, required jsonb, free jsonb)
       returning id`,
      offer.type,
      value,
      money(offer.minimum),
      JSON.stringify({ ...RUNNING, ...products }),
    )
    offers.push({ ...offer, id: row?.id ?? '' } as Offer)
  }
  const minimum = () => random.pick([0, 0, 1500, 5000])
  // A rate of 333 is 33.3%, which comes out in whole cents only on multiples of 10.00, so rounding
  // is put to the test in nearly every cart that earns it.
  for (const rate of [random.between(1, 500), 333])
    await promote({ type: 'discount', minimum: minimum(), rate }, `${rate / 10}%`)
  const amount = random.between(1, 900)
  await promote({ type: 'fixed', minimum: minimum(), amount }, money(amount))
  const saving = random.between(1, 700)
  const entry = (productId: string, quantity = 1) => ({ productId, quantity, discountedPrice: '' })
  await promote({ type: 'bundle', minimum: 0, saving, products: [tea, honey] }, `Save $${money(saving)}`, {
    bundle: [entry(tea), entry(honey)],
  })
  await promote({ type: 'bogo', minimum: 0, product: soap, needed: 2 }, 'Get $1.00 free', {
    required: [entry(soap, 2)],
    free: [entry(soap)],
  })

  // `left` follows the campaign's remaining budget in cents. `sell` lowers it after the payment,
  // since it decides whether the next cart is offered the campaign.
  const campaigns: (Offer & { left: number })[] = []
  for (const [type, figure] of [
    ['percentage', random.between(1, 400)],
    ['fixed_amount', random.between(1, 500)],
  ] as const) {
    const id = crypto.randomUUID()
    const left = random.between(500, 5000)
    const isRate = type === 'percentage'
    await query(
      `insert into campaigns (id, store_id, name, type, discount_type, discount_value, budget, status, start_date, end_date)
       values ($2, $1, $3, 'seasonal', $3, $4, $5, 'active', '2020-01-01', '2999-12-31')`,
      id,
      type,
      isRate ? figure / 10 : money(figure),
      money(left),
    )
    // Recast in the shape of a promotion, so that `cutOf` can work out both kinds of offer.
    const rule = isRate
      ? { type: 'discount' as const, rate: figure }
      : { type: 'fixed' as const, amount: figure }
    campaigns.push({ id, minimum: 0, left, ...rule })
  }
  const reward = { threshold: 4000, amount: random.between(1, 600) }
  await query(
    `insert into gift_card_automation_rules (store_id, name, threshold, reward) values ($1, 'Loyal', $2, $3)`,
    money(reward.threshold),
    money(reward.amount),
  )

  // Draws new rules for one cart. They hold until that cart and its exchanges have come back,
  // because the test calls this again only for the next cart.
  async function setTax(): Promise<Tax> {
    const tax = {
      rate: random.pick([0, 75, 160, 360]),
      isInside: random.chance(0.5),
      isPerLine: random.chance(0.5),
    }
    await query(
      `update tax_settings set default_tax_rate = $2, prices_include_tax = $3, tax_rounding_method = $4 where store_id = $1`,
      tax.rate / 10,
      tax.isInside,
      tax.isPerLine ? 'round_per_line' : 'round_total',
    )
    return tax
  }

  /** Debits less credits in cents, by account. */
  async function ledger() {
    // The posting ticks come before the reading, because whatever still waits in the queue would
    // be missing from the journal lines.
    for (let tick = 0; tick < 3; tick++) await runPostingTick()
    const rows = await query<{ code: string; amount: number }>(
      `select a.account_code as code, sum(l.debit_amount - l.credit_amount) as amount
       from journal_entry_lines l join chart_of_accounts a on a.id = l.account_id where a.store_id = $1 group by 1`,
    )
    return Object.fromEntries(rows.map(({ code, amount }) => [code, cents(amount)]))
  }
  return { shop, query, goods, addProduct, offers, campaigns, reward, setTax, ledger }
}

type Stall = Awaited<ReturnType<typeof openStall>>
type Ledger = Record<string, number>

/** What changed between two states of the books. */
const moved = (before: Ledger, after: Ledger) =>
  Object.fromEntries(
    Object.entries(after)
      .map(([code, amount]) => [code, amount - (before[code] ?? 0)] as const)
      .filter(([, amount]) => amount !== 0),
  )

/** The customer pays to the store's own number, in one to three parts, and the cashier picks them. The largest is named. */
async function payByPhone({ shop, query }: Stall, random: Random, checkoutKey: string, total: number) {
  // Two random cuts between 0 and the total split it into up to three parts. With a total of 1000
  // and cuts at 300 and 700, the parts are 300, 400 and 300.
  const cuts = [0, total, random.between(0, total), random.between(0, total)].sort((a, b) => a - b)
  // A difference of 0 turns into an empty array, which `flatMap` drops, so equal cuts just give
  // fewer parts. Sorting downwards puts the largest first, where `sell` takes it as the main
  // payment.
  const parts = cuts.flatMap((cut, at) => cut - (cuts[at - 1] ?? 0) || []).sort((a, b) => b - a)
  const payments: { id: string; transaction_id: string; amount: number }[] = []
  for (const amount of parts) {
    const transaction = crypto.randomUUID()
    await query('select app.confirm_c2b_payment($1, $2, $3, null)', money(amount), transaction)
    const [payment] = await query<{ id: string }>(
      'select id from pending_c2b_payments where store_id = $1 and transaction_id = $2',
      transaction,
    )
    const id = payment?.id ?? ''
    // Each part is picked under the checkout's key. That is the tie between the smaller parts and
    // the sale, as `pay` is handed the largest alone.
    await pickPayment(shop.id, { paymentId: id, checkoutKey })
    payments.push({ id, transaction_id: transaction, amount })
  }
  return payments
}

/** Sells a cart, and holds the till's figures, the books and the offers' own figures against the sums. */
async function sell(stall: Stall, random: Random, tax: Tax) {
  const { shop, query, goods, offers, campaigns, reward } = stall
  // The set drops a size that is picked twice, so a cart has one to five lines and no size on two
  // of them.
  const picked = new Set(Array.from({ length: random.between(1, 5) }, () => random.pick(goods)))
  const lines: CartLine[] = [...picked].map((size) => ({ size, quantity: random.between(1, 4) }))
  const subtotal = sum(lines.map(amountOf))
  const limits = random.pick([
    {},
    {},
    { max_redemptions: 1 },
    { maximum_usage_percentage: random.between(10, 90) },
  ])
  const card = random.chance(0.5)
    ? await createGiftCard({
        store_id: shop.id,
        code: crypto.randomUUID(),
        value: random.between(1, 9000) / 100,
        ...limits,
      })
    : null

  // Read after the gift card is made, so that issuing the card is not counted among the movements
  // of this sale.
  const before = await stall.ledger()
  const withOffers = random.chance(0.85)
  const asCart = lines.map(({ size, quantity }) => ({ variantId: size.variantId, quantity }))
  const { checkoutKey, totals, freeItems, pay } = await openCheckout(shop.id, asCart, {
    withOffers,
    giftCard: card,
  })

  // The order of the offers is the one in which the till shows them.
  const earned = withOffers ? offers.filter((offer) => isEarned(offer, lines)) : []
  // The ids are compared without their order. The till's order is then taken over for the sums,
  // because a cut depends on what the earlier ones have left.
  const shown = totals.promotionDiscounts.map(({ promotion }) => promotion.id)
  expect([...shown].sort()).toEqual(earned.map(({ id }) => id).sort())
  // A campaign is offered while its budget covers its figure, in money, and the discount on the full price.
  const wanted = (one: Offer) =>
    one.type === 'discount'
      ? Math.max(one.rate * 10, cutOf(one, lines, subtotal))
      : cutOf(one, lines, Infinity)
  // A rate of 200 counts as 20.00 here. On a cart of 50.00 the discount is 10.00, yet the budget
  // has to cover the larger figure, so a campaign with 15.00 left is not expected.
  const covered = withOffers ? campaigns.filter((one) => wanted(one) <= one.left) : []
  const running = totals.campaignDiscounts.map(({ campaign }) => campaign.id)
  expect([...running].sort()).toEqual(covered.map(({ id }) => id).sort())

  let left = subtotal
  const take = (cut: number) => {
    left -= cut
    return cut
  }
  // A map keeps its order of insertion, so its values can be compared as a list with the till's
  // discounts: promotions first, then campaigns.
  const cuts = new Map<string, number>()
  for (const id of [...shown, ...running]) {
    const offer = [...earned, ...covered].find((one) => one.id === id)
    if (offer) cuts.set(id, take(cutOf(offer, lines, left)))
  }
  // The threshold is held against the full subtotal, but the reward cannot exceed what the cuts
  // have left. A subtotal of 4500 with 300 left and a reward of 500 gives 300.
  const rewarded = withOffers && subtotal >= reward.threshold ? take(Math.min(left, reward.amount)) : 0
  const taxed = taxOf(lines, left, tax)
  // With 10000 left and a rate of 160, tax on top makes 11600 to pay. Where prices include the
  // tax, the amount stays 10000 and the tax is a part of it.
  const goodsPaid = left + (tax.isInside ? 0 : taxed)
  // A card worth 5000 with a limit of 40 percent pays 2000 at most. It is applied after tax, so it
  // changes what remains to be paid and not the tax itself.
  const most = card ? share(cents(card.value), card.maximum_usage_percentage || 100, 100) : 0
  const byCard = Math.min(goodsPaid, most)
  const total = goodsPaid - byCard

  expect({
    subtotal: cents(totals.subtotal),
    cuts: [...totals.promotionDiscounts, ...totals.campaignDiscounts].map(({ discount }) => cents(discount)),
    reward: cents(totals.automationDiscount),
    tax: cents(totals.tax),
    card: cents(totals.giftCardDiscount),
    total: cents(totals.total),
  }).toEqual({ subtotal, cuts: [...cuts.values()], reward: rewarded, tax: taxed, card: byCard, total })

  const gift = earned.find((offer) => offer.type === 'bogo')
  const soaps = lines.filter(({ size }) => gift?.type === 'bogo' && size.productId === gift.product)
  // The free unit is expected in the cheapest size of the product in this cart. `filter` has made
  // a new array, so sorting it leaves the order of `lines` alone.
  const cheapest = soaps.sort((a, b) => a.size.price - b.size.price)[0]?.size
  expect(freeItems.map(({ variant_id }) => variant_id)).toEqual(cheapest ? [cheapest.variantId] : [])

  const figures = async () => {
    const rows = await query<{ id: string; given: number }>(
      `select id, total_discount_given as given from promotions where store_id = $1
       union all select id, budget_spent from campaigns where store_id = $1`,
    )
    return Object.fromEntries(rows.map(({ id, given }) => [id, cents(given ?? 0)]))
  }
  const earlier = await figures()
  // A total of 0 cannot be split into payments, so a cart that the gift card covers in full goes
  // through as cash.
  const payments = total > 0 && random.chance(0.5) ? await payByPhone(stall, random, checkoutKey, total) : []
  const [main = null] = payments
  const { saleId } = await pay(main ? 'mpesa_c2b' : 'cash', main)
  for (const one of covered) one.left -= cuts.get(one.id) ?? 0
  // The promotion's own figure counts the free unit at its price, though no money was taken off
  // the total. This must come after the totals are compared, and the discount account below leaves
  // it out again.
  if (gift && cheapest) cuts.set(gift.id, share(cheapest.price, 1, 10))
  expect(moved(earlier, await figures())).toEqual(Object.fromEntries([...cuts].filter(([, cut]) => cut > 0)))

  const cost = sum(lines.map(({ size, quantity }) => size.cost * quantity)) + (cheapest?.cost ?? 0)
  // Debits are positive and credits negative, and together they come to nothing. For goods of
  // 10000, a cut of 1000 and 1440 tax on top: 10440 received, less 1440 tax, less 10000 revenue,
  // plus 1000 discount is 0. Tax inside the prices is taken out of revenue. The cost of the free
  // unit leaves the stock as well.
  const posted = {
    [main ? 1002 : 1001]: total,
    1201: -cost,
    2003: byCard,
    2101: -taxed,
    4001: (tax.isInside ? taxed : 0) - subtotal,
    4003: sum([...cuts].map(([id, cut]) => (id === gift?.id ? 0 : cut))) + rewarded,
    5001: cost,
  }
  expect(moved(before, await stall.ledger())).toEqual(
    Object.fromEntries(Object.entries(posted).filter(([, amount]) => amount !== 0)),
  )
  // Some have expired when the goods come back.
  if (random.chance(0.2)) await query(`update gift_cards set expiry_date = '2020-01-01' where store_id = $1`)
  const bundle = earned.find((offer) => offer.type === 'bundle')
  const bundled = lines.filter(
    ({ size }) => bundle?.type === 'bundle' && bundle.products.includes(size.productId),
  )
  const bundleAmount = sum(bundled.map(amountOf))
  // If the bundle's goods came to 5000 and it saved 500, each of them is worth 0.9 of its price on
  // return. Without an earned bundle nothing is saved and all goods keep their full worth.
  const saved = Math.min(bundleAmount, cuts.get(bundle?.id ?? '') ?? 0)
  /** What a bundle saves is taken off its own goods, and all else off the whole cart. */
  const worthOf = (product: string) =>
    bundled.some(({ size }) => size.productId === product) ? 1 - saved / bundleAmount : 1
  return { before, payments, saleId, goodsPaid, taxed, subtotal, saved, worthOf, free: cheapest }
}

/**
 * Goods given in exchange are treated as a sale of their own, which has neither a reading of the
 * books nor phone payments.
 */
type Sale = Omit<Awaited<ReturnType<typeof sell>>, 'before' | 'payments'>

/** Brings all of a sale back, a few units at a time, some of them in exchange for goods that come back later. */
async function bringAllBack(stall: Stall, random: Random, sale: Sale): Promise<void> {
  const { shop, query } = stall
  const { goodsPaid, taxed, subtotal, saved, worthOf, free } = sale
  // Ids are random on each run, so sorting by them would let the same seed pick different goods.
  // Prices and quantities come from the seed and keep the order repeatable.
  const lines = await query<{ id: string; product: string; isFree: boolean; left: number; price: number }>(
    `select i.id, v.product_id as product, i.subtotal = 0 and i.price = 0 as "isFree", i.quantity::int as left,
       i.subtotal / i.quantity as price
     from sale_items i join product_variants v on v.id = i.inventory_id
     where i.store_id = $1 and i.sale_id = $2 order by i.price, i.quantity, v.price`,
    sale.saleId,
  )
  // Paid units of the free item's product that were exchanged. They still count as kept beside the
  // free unit, while refunded ones do not.
  let swapped = 0
  /** What the customer may keep of the money: the share of what they still have. A free unit is free beside two paid ones. */
  function worthKept(): number {
    const paid = lines.filter(({ isFree }) => !isFree)
    const amount = sum(paid.map(({ left, price, product }) => left * price * 100 * worthOf(product)))
    const beside =
      swapped + sum(paid.filter(({ product }) => product === free?.productId).map(({ left }) => left))
    // A free unit that is still with the customer beside fewer than two paid ones counts as kept
    // at its full price, which lowers what is due back.
    const isForfeited = beside < 2 && lines.some(({ isFree, left }) => isFree && left > 0)
    const forfeited = free && isForfeited ? free.price / 10 : 0
    // Spreads what was paid over the goods by worth. If 9000 was paid for goods of 10000 and goods
    // of 4000 are kept, 3600 stays with the store. The 1 prevents a division by zero when the
    // bundle saved the whole subtotal.
    return (goodsPaid * (amount + forfeited)) / (subtotal - saved || 1)
  }

  const returned = { value: 0, tax: 0 }
  const exchanged: Sale[] = []
  while (lines.some(({ left }) => left > 0)) {
    const line = random.pick(lines.filter(({ left }) => left > 0))
    const units = random.between(1, line.left)
    // Of some returns, staff decide on one line only: the others stay with the customer.
    const undecided = random.chance(0.3) ? lines.filter((one) => one !== line && one.left > 0) : []
    const returnId = await createReturn(shop.id, {
      idempotency_key: crypto.randomUUID(),
      original_sale_id: sale.saleId,
      return_type: 'partial_refund',
      reason_code: 'other',
      items: [line, ...undecided].map((one) => ({
        original_sale_item_id: one.id,
        quantity_returned: one === line ? units : one.left,
        condition: 'sellable',
        media: [],
      })),
    })
    // Lowered before `worthKept` is called, which has to see what remains after this return. The
    // undecided lines keep their count, since nothing of them is approved.
    line.left -= units
    const [approved] = await query<{ ids: string[] }>(
      `select array_agg(i.id) as ids from return_items i join returns r on r.id = i.return_id
       where r.store_id = $1 and r.id = $2 and i.source_item_id = $3 and i.quantity_returned > 0`,
      returnId,
      line.id,
    )
    await approveReturnItems(shop.id, returnId, approved?.ids ?? [])
    // An exchange takes nothing off for a free unit.
    const isExchange = random.chance(0.3)
    // Items without a quantity can carry an amount too. They are summed for a refund and left out
    // for an exchange.
    const [items] = await query<{ value: number; tax: number; added: number }>(
      `select sum(i.return_amount) as value, sum(i.tax_amount) as tax, sum(i.added_tax) as added
       from return_items i join returns r on r.id = i.return_id
       where r.store_id = $1 and r.id = $2 and i.item_status = 'approved' and (i.quantity_returned > 0 or not $3)`,
      returnId,
      isExchange,
    )
    const [value, tax, added] = [cents(items?.value), cents(items?.tax), cents(items?.added)]
    // Goods worth no more than the added tax leave no price for a swap, so they are refunded
    // instead.
    const isSwapped = isExchange && value > added
    if (isSwapped && !line.isFree && line.product === free?.productId) swapped += units
    // Single units carry the odd cents of the whole.
    const fair = Math.max(0, goodsPaid - worthKept() - returned.value)
    // The fair amount is taken from the running total, so a rounding difference in one return is
    // made up in a later one. Up to 5 cents are allowed on the way and none at the end.
    expect(Math.abs(value - fair), `${value} returned of ${fair}`).toBeLessThanOrEqual(5)
    returned.value += value
    returned.tax += tax

    if (isSwapped) {
      // The swap is priced so that its added tax brings it back to the value returned: 1160 with
      // 160 added tax gives a price of 1000 cents, or 10000 in tenths.
      const [swap] = await stall.addProduct('Swap', [(value - added) * 10])
      const goods = [{ variant_id: swap?.variantId ?? '', quantity: 1 }]
      const { sale_id: saleId } = await processExchange(shop.id, returnId, goods)
      exchanged.push({
        saleId,
        goodsPaid: value,
        taxed: tax,
        subtotal: value - added,
        saved: 0,
        worthOf: () => 1,
        free: undefined,
      })
    } else await processReturn(shop.id, returnId, 'refund')
  }
  expect(returned, 'all that came back').toEqual({ value: goodsPaid, tax: taxed })
  // An exchanged item may be exchanged again when it comes back, so this calls itself until a
  // round ends in refunds alone.
  for (const one of exchanged) await bringAllBack(stall, random, one)
}

/**
 * SEEDS=4,17 runs just those two seeds, which repeats a failure by the seed in its title.
 */
const seeds = process.env.SEEDS?.split(',') ?? ['1', '9', '20']

test.each(seeds)(
  'any cart adds up to the cent, and comes back to nothing: seed %s',
  async (seed) => {
    for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
    const random = new Random(seed)
    const stall = await openStall(random)
    for (let cart = 0; cart < CARTS; cart++) {
      const sale = await sell(stall, random, await stall.setTax())
      await bringAllBack(stall, random, sale)
      const sent = await stall.query<{ reference: string; amount: number }>(
        'select reference, sum(amount) as amount from refunds where store_id = $1 and reference = any ($2) group by 1',
        sale.payments.map(({ transaction_id }) => transaction_id),
      )
      // The refunds are added up by transaction, so a payment may go back in several steps but
      // must reach its exact amount. A cash sale has no payments, and both sides are empty.
      expect(
        Object.fromEntries(sent.map(({ reference, amount }) => [reference, cents(amount)])),
        'each payment gives back what it brought',
      ).toEqual(Object.fromEntries(sale.payments.map((paid) => [paid.transaction_id, paid.amount])))
      const books = await stall.ledger()
      const [cards] = await stall.query<{ left: number }>(
        'select sum(balance) as left from gift_cards where store_id = $1',
      )
      // The account has a credit balance, so its sign is turned. Subtracting from 0 avoids a
      // negative zero, which `toBe` does not accept as 0.
      expect(cents(cards?.left), 'left on the gift cards').toBe(0 - (books[2003] ?? 0))
      const rest = moved(sale.before, books)
      // Revenue, discounts and returns cancel each other out over their accounts.
      const { 4001: sales = 0, 4003: discounts = 0, 4004: returns = 0, ...others } = rest
      // Any other account that has moved stays in `others` as an extra key and fails the
      // comparison, so cash, stock, tax and gift cards must each be back where they were.
      expect({ revenue: sales + discounts + returns, ...others }, `cart ${cart}`).toEqual({ revenue: 0 })
    }
  },
  300_000,
)
