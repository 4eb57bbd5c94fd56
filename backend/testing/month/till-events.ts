/*
 * Drives a small till through random events and keeps its own account of what should result.
 * Opening it sets up a shop with three products in two sizes and three offers. `happen` then runs
 * one random event at a time, which calls the backend and, unless refused, updates the sizes,
 * purchases and takings held in the closure. `bringAllBack` finally returns all that was sold, so
 * that a caller can compare what was paid with what was paid back. Own amounts are whole cents,
 * and are converted on the way to and from the backend.
 */
import { randomUUID } from 'node:crypto'
import { setStoreContext } from '@/foundation/backend/backend-client'
import { runPostingTick } from '@/services/accounting/posting-queue'
import type { Random } from '../../demo/random.ts'
import { actAs } from '../app-client.ts'
import type { TestBackend } from '../backend.ts'
import { openShop } from '../shops.ts'
import { sum } from './sums.ts'

/** Amounts are in cents. */
export interface Size {
  /**
   * The product's id, shared by its sizes. Its place in `products` also selects the tax rate and
   * names the product in the log.
   */
  product: string
  name: string
  /**
   * Empty until `putOnSale` has the id from the backend, and written anew when a removed size is
   * added again.
   */
  variant: string
  price: number
  cost: number
  /** How many are on the shelf. */
  stock: number
  /**
   * A removed size stays in the list with this off and a stock of 0, so that it can come back.
   */
  isForSale: boolean
  /**
   * Each unit has a barcode of its own, so its stock can't simply be set to a number.
   */
  isCoded: boolean
}

/** What a customer has paid, gift cards included, and what of it they have got back. */
export interface Purchase {
  /**
   * Fixed at the sale. Together with `paidBack` it shows whether a customer ever gets back more
   * than they gave, over all returns and exchanges.
   */
  paid: number
  tax: number
  paidBack: number
  /**
   * Grows with the tax of each approved item, whatever form the refund takes.
   */
  taxBack: number
}

/**
 * Takes numbers and numeric strings. Rounding is needed because 1.15 * 100 gives
 * 114.99999999999999, which must become 115. Null counts as 0.
 */
export const cents = (amount: unknown) => Math.round(Number(amount) * 100)
const money = (amount: number) => amount / 100

/** The rates of the tax service, by product. */
const RATES = [0, 0.08, 0.16]
/**
 * Dates wide enough that an offer never starts or ends during a run.
 */
const OFFER = { status: 'active', start_date: '2020-01-01', end_date: '2999-12-31' }

/** A till, and all that can happen to what it sells. What the backend refuses is logged and changes nothing. */
export async function openTillEvents(backend: TestBackend, random: Random) {
  const shop = await openShop(backend, 'Stall')
  const store = { p_store_id: shop.id }
  const owner = backend.client(shop.token)
  // Puts the shop's id first, so a statement's own values start at `$2`.
  const query = <Row>(sql: string, ...values: unknown[]) =>
    backend.database.query<Row>(sql, [shop.id, ...values])
  const log: string[] = []
  const products: string[] = []
  const sizes: Size[] = []
  const purchases: Purchase[] = []
  /** By sale. What was given in exchange was paid for with the first sale. */
  const paidWith = new Map<string, Purchase>()
  // Money that really moved, in cents. Gift cards and store credit are not in it, and refunds can
  // make either figure negative.
  const takings = { cash: 0, bank: 0 }

  await query(`select app.provision_store($1, 'retail')`)
  await query(`update stores set currency = 'KES', settings = '{"returns_enabled": true}' where id = $1`)
  await query('insert into integration_settings (store_id, avalara_enabled) values ($1, true)')
  const [customer] = await query<{ id: string }>(
    `insert into customers (store_id, name) values ($1, 'Wanjiru') returning id`,
  )

  // A coded size sends one fresh code for each unit instead of a number: a stock of 4 gives four
  // codes, and 0 an empty list.
  const asVariant = ({ product, name, price, cost, stock, isCoded }: Size) => ({
    name,
    sku: `${products.indexOf(product)} ${name}`,
    price: money(price),
    cost_price: money(cost),
    ...(isCoded
      ? { tracking_mode: 'barcode', scanned_barcodes: Array.from({ length: stock }, () => randomUUID()) }
      : { stock }),
  })
  // Price and cost are drawn apart, so a size may cost more than it sells for.
  const newPrices = () => ({ price: random.between(100, 5000), cost: random.between(50, 2000) })

  for (const name of ['Tea', 'Honey', 'Soap']) {
    const product = randomUUID()
    products.push(product)
    await query('insert into products (id, store_id, name) values ($2, $1, $3)', product, name)
    // Drawn once for both sizes, which therefore start at one price. Later events change a single
    // size and let them drift apart.
    const prices = newPrices()
    for (const size of ['Small', 'Large'])
      sizes.push({
        ...prices,
        product,
        name: size,
        variant: '',
        stock: random.between(5, 30),
        isForSale: true,
        isCoded: size === 'Large' && name === 'Honey',
      })
    // The two sizes just pushed. They need their variant ids before anything can be sold.
    await putOnSale(sizes.slice(-2))
  }
  // Relies on the order of the names above. The same objects then describe the goods in the
  // offers.
  const [tea, honey, soap] = products.map((productId) => ({
    productId,
    quantity: 1,
    discountedPrice: '',
  }))
  // Each offer is laid over a common base and read as a row of the table, so a field in the list
  // must be named like its column. The answer gives only ids and types, which is all that a sale
  // needs.
  const promotions = await query<{ id: string; type: string }>(
    `insert into promotions
     select (jsonb_populate_record(null::promotions, jsonb_build_object('id', gen_random_uuid(), 'store_id', $1::uuid,
       'environment', 'production', 'created_at', now(), 'name', 'Offer') || offer)).*
     from jsonb_array_elements($2::text::jsonb) offer returning id, type`,
    JSON.stringify([
      { ...OFFER, type: 'discount', value: '7.5%' },
      { ...OFFER, type: 'bundle', value: 'Save $1.11', bundle_products: [tea, honey] },
      {
        ...OFFER,
        type: 'bogo',
        value: 'Get $1.00 free',
        bogo_required_products: [{ ...soap, quantity: 2 }],
        bogo_free_products: [soap],
      },
    ]),
  )

  // Tells a refusal from a failure. `P0001` is what a plain `raise exception` gives in PL/pgSQL
  // and `P0002` means no data found: both are logged and answered with null, upon which callers
  // leave their own account as it was. Any other error is thrown and ends the run.
  async function attempt<Data>(
    request: PromiseLike<{ data: Data; error: { code?: string; message: string } | null }>,
  ) {
    const { data, error } = await request
    if (error && !['P0001', 'P0002'].includes(error.code ?? '')) throw new Error(error.message)
    if (error) log.push(`  refused: ${error.message}`)
    return error ? null : data
  }

  function save(product: string, variants: object[], changes = {}) {
    // The round trip through JSON drops fields that are undefined, so they are not sent at all.
    const p_variants = JSON.parse(JSON.stringify(variants))
    const p_product = { id: product, ...changes }
    return attempt(owner.rpc('update_product_with_variants', { ...store, p_product, p_variants }))
  }

  async function putOnSale(added: Size[]) {
    const answer = await save(added[0]?.product ?? '', added.map(asVariant))
    // The ids come back in the order of the variants sent, so they are matched by position.
    for (const [index, size] of added.entries())
      Object.assign(size, { isForSale: true, variant: answer?.variant_ids[index] })
  }

  const forSale = () => sizes.filter(({ isForSale }) => isForSale)
  /** Mostly the first one, as it takes several events in a row to go wrong. */
  const anyOf = <Item>(list: Item[]) =>
    list.length === 0 || random.chance(0.6) ? list[0] : random.pick(list)

  /** What the tax service says, which taxes each product at its own rate. */
  async function quoteTax(lines: { size: Size; quantity: number }[], subtotal: number) {
    // One sum for each product, as two sizes of it may be in the cart. Each line is rounded before
    // it is added.
    const taxes: Record<string, number> = {}
    for (const { size, quantity } of lines) {
      const rate = RATES[products.indexOf(size.product)] ?? 0
      // For the third product, 3 units at 1250 cents and a rate of 0.16 give 600 cents.
      taxes[size.product] = (taxes[size.product] ?? 0) + Math.round(size.price * quantity * rate)
    }
    const tax = money(sum(Object.values(taxes)))
    // The tax of each product travels in cents and is divided by 100 in the statement, while the
    // total and the subtotal are converted before they are sent.
    await query(
      `insert into app.tax_quotes (store_id, document, digest, tax_amount, item_codes, subtotal, item_taxes)
       select $1, '{}', gen_random_uuid(), $2, array_agg(key), $3, jsonb_object_agg(key, value::numeric / 100)
       from jsonb_each_text($4::text::jsonb)`,
      tax,
      money(subtotal),
      JSON.stringify(taxes),
    )
    return tax
  }

  // Takes an amount in shillings, not cents. A fresh transaction id finds the payment again, and
  // its column is renamed so that the row can be spread straight into the payload of a sale.
  async function receiveMpesa(amount: number) {
    const transaction = randomUUID()
    await query('select app.confirm_c2b_payment($1, $2, $3, null)', amount, transaction)
    const [payment] = await query<{ c2b_payment_id: string }>(
      'select id as c2b_payment_id from pending_c2b_payments where store_id = $1 and transaction_id = $2',
      transaction,
    )
    return payment
  }

  async function sell() {
    // The set drops a size that was picked twice, so a cart has one to three lines and no variant
    // in two of them.
    const picked = new Set([anyOf(forSale()), random.pick(forSale()), random.pick(forSale())])
    // Sizes without stock fall out, and no line asks for more than the shelf holds.
    const lines = [...picked].flatMap((size) =>
      size?.stock ? [{ size, quantity: Math.min(size.stock, random.between(1, 3)) }] : [],
    )
    if (!lines.length) return
    // Half of the sales go without offers. In the others each offer is left out now and then, so
    // that they also meet in pairs or alone.
    const offers = random.chance(0.5) ? promotions.filter(() => random.chance(0.7)) : []
    const soaps = lines.filter(({ size }) => size.product === soap?.productId)
    // More than one soap in the cart, over both sizes, matches the two that the offer requires.
    const isGiven = offers.some(({ type }) => type === 'bogo') && sum(soaps.map((line) => line.quantity)) > 1
    // The free one must be in stock on top of those bought: with 3 on the shelf and 3 in the cart
    // there is none to give, with 4 there is. Without a gift the offer is still sent.
    const gift = isGiven ? soaps.find(({ size, quantity }) => size.stock > quantity)?.size : undefined
    const cards = await query<{ id: string }>(
      'select id from gift_cards where store_id = $1 and balance > 0 and deleted_at is null',
    )
    // The part that the quote of the totals and the sale itself have in common. Both must describe
    // the same cart under the same checkout key, or the total sent wouldn't fit.
    const cart = {
      checkout_key: randomUUID(),
      items: lines.map(({ size, quantity }) => ({
        variant_id: size.variant,
        quantity,
        price: money(size.price),
      })),
      gift_card_id: cards.length && random.chance(0.5) ? random.pick(cards).id : null,
    }
    // Null stands for the shop's own tax settings. A quote of 0 is still a quote, which is why the
    // payload tests against null and not for a true value.
    const quote = random.chance(0.4)
      ? await quoteTax(lines, sum(lines.map(({ size, quantity }) => size.price * quantity)))
      : null
    const p_input = { ...cart, promotion_ids: offers.map(({ id }) => id), avalara_tax_amount: quote }
    // An error here isn't a refusal that the till has to live with, so it is thrown and not passed
    // to `attempt`.
    const { data: totals } = await owner.rpc('compute_checkout_totals', { ...store, p_input }).throwOnError()
    // Nothing can be sent by phone when a gift card or an offer has brought the total to 0, so
    // that sale is always in cash.
    const method = totals.total && random.chance(0.5) ? 'mpesa_c2b' : 'cash'
    const p_payload = {
      ...cart,
      total: totals.total,
      applied_promotions: offers,
      free_items: gift ? [{ variant_id: gift.variant, quantity: 1 }] : [],
      customer_id: random.chance(0.6) ? (customer?.id ?? null) : null,
      payment_method: method,
      payment_provider: method,
      ...(method === 'mpesa_c2b' && (await receiveMpesa(totals.total))),
      ...(quote !== null && { tax_source: 'automatic', tax_amount: totals.tax }),
    }
    const sale = await attempt(owner.rpc('create_pos_sale', { ...store, p_payload }))
    // A refused sale leaves stock, takings and purchases untouched.
    if (!sale) return
    for (const { size, quantity } of lines) size.stock -= quantity
    if (gift) gift.stock -= 1
    takings[method === 'cash' ? 'cash' : 'bank'] += cents(totals.total)
    // With a total of 12.50 and 5.00 from a gift card, the purchase holds 1750 cents while the
    // takings rise by 1250.
    const paid = cents(totals.total) + cents(totals.gift_card_discount)
    const purchase = { paid, tax: cents(totals.tax), paidBack: 0, taxBack: 0 }
    paidWith.set(sale.sale_id, purchase)
    // `push` answers the new length, so one less is the purchase's index, by which `settle` names
    // it in the log.
    log.push(`  purchase ${purchases.push(purchase) - 1} of ${paid}, tax ${purchase.tax}`)
  }

  /** Records the return of some goods of a sale, or of all that is left. */
  async function bringBack(sale = anyOf([...paidWith.keys()].reverse()), isAll = false) {
    // Without a given sale the newest is the likeliest, since the ids are reversed and `anyOf`
    // favours the first.
    if (!sale) return null
    // Leaves out lines that have come back in full. The order rests on amounts and not on random
    // ids, so that a repeated seed meets like lines in like places.
    const lines = await query<{ id: string; left: number }>(
      `select id, (quantity - coalesce(quantity_returned, 0))::int as left from sale_items
       where store_id = $1 and sale_id = $2 and quantity > coalesce(quantity_returned, 0) order by price, quantity, own_tax`,
      sale,
    )
    // Null also tells `bringAllBack` that it is done with this sale.
    if (!lines.length) return null
    // The first line is always taken, so a return is never empty. With `isAll` every line comes
    // back with all its units, and only the condition is left to chance.
    return attempt(
      owner.rpc('create_return', {
        ...store,
        p_channel: 'pos',
        p_sale_id: sale,
        p_return_type: 'partial_refund',
        p_reason_code: 'other',
        p_items: lines
          .filter((_, index) => isAll || index === 0 || random.chance(0.5))
          .map(({ id, left }) => ({
            source_item_id: id,
            quantity: isAll ? left : random.between(1, left),
            condition: random.chance(0.8) ? 'sellable' : 'damaged',
          })),
      }),
    )
  }

  interface Item {
    id: string
    sale: string
    /**
     * Holds the same id as a size's `variant`, by which the two are matched.
     */
    variant: string
    units: number
    condition: string
    /**
     * In shillings as the backend keeps it, so it goes through `cents` before it is added to a
     * purchase.
     */
    tax: number
    isApproved: boolean
  }
  // Asked again after each change instead of being kept, because the approval decides which items
  // count.
  const itemsOf = (returnId: string) =>
    query<Item>(
      `select i.id, original_sale_id as sale, inventory_id as variant, quantity_returned::int as units, condition,
         tax_amount as tax, item_status = 'approved' as "isApproved"
       from return_items i join returns r on r.id = i.return_id where store_id = $1 and r.id = $2
       order by i.unit_price, i.quantity_returned`,
      returnId,
    )

  /** Approves some of a return's items, or all, and gives the customer something for them. */
  async function settle(
    returnId: string,
    how = random.pick(['refund', 'refund', 'store_credit', 'exchange']),
  ) {
    const target = { ...store, p_return_id: returnId }
    const goods = (await itemsOf(returnId)).filter(({ units }) => units > 0)
    // A return belongs to one sale, so its first item is enough to find the purchase.
    const purchase = paidWith.get(goods[0]?.sale ?? '')
    // At least one item is approved whenever there is any. The others may stay behind, and are
    // then neither refunded nor put on the shelf.
    const p_item_ids = goods.filter((_, index) => index === 0 || random.chance(0.7)).map(({ id }) => id)
    if (!purchase || !(await attempt(owner.rpc('approve_return_items', { ...target, p_item_ids })))) return
    // Looks among removed sizes too. It finds nothing when no size carries the item's variant id
    // any more.
    const sizeOf = ({ variant }: Item) => sizes.find((size) => size.variant === variant)

    if (how === 'exchange') {
      // Each approved item is swapped for as many units of a size of the same product that is on
      // sale, perhaps the very same one. An item without such a size gets no replacement.
      const given = (await itemsOf(returnId)).flatMap((item) => {
        const others = forSale().filter(({ product }) => product === sizeOf(item)?.product)
        return item.isApproved && item.units && others.length
          ? [{ size: random.pick(others), quantity: item.units }]
          : []
      })
      const p_replacements = given.map(({ size, quantity }) => ({ variant_id: size.variant, quantity }))
      const sale = await attempt(owner.rpc('process_exchange', { ...target, p_replacements }))
      if (!sale) return
      // The new sale points to the purchase that was paid for in the first place. When the swapped
      // goods come back in turn, the refund is therefore counted against that payment, even after
      // several exchanges.
      paidWith.set(sale.sale_id, purchase)
      for (const { size, quantity } of given) size.stock -= quantity
    } else {
      const refund = await attempt(owner.rpc('process_return', { ...target, p_process_type: how }))
      if (!refund) return
      // Counts the whole value given back, be it in cash, on a card or as store credit.
      purchase.paidBack += cents(refund.refund_amount)
      purchase.taxBack += sum(
        (await itemsOf(returnId)).map((item) => (item.isApproved ? cents(item.tax) : 0)),
      )
      // Cash leaves the drawer for a refund alone, never for store credit. What has to be sent
      // leaves the bank, so the two together can be less than the refund when a gift card took
      // part.
      if (how === 'refund') takings.cash -= cents(refund.cash_refund)
      takings.bank -= cents(refund.to_send)
    }
    log.push(`  ${how} for purchase ${purchases.indexOf(purchase)}`)
    // Runs after an exchange as well as a refund. Goods go back on the shelf only when they were
    // approved, are sellable and their size is still on sale.
    for (const item of await itemsOf(returnId)) {
      const size = sizeOf(item)
      if (size?.isForSale && item.isApproved && item.condition === 'sellable') size.stock += item.units
    }
  }

  // Oldest first, so that a return left waiting by an earlier event is the next to be settled.
  const openReturns = () =>
    query<{ id: string }>(
      `select id from returns where store_id = $1 and status in ('pending', 'approved') order by created_at`,
    )

  async function settleReturn() {
    const [waiting] = await openReturns()
    if (waiting) await settle(waiting.id)
  }

  async function bringBackAndSettle() {
    const returnId = await bringBack()
    if (returnId) await settle(returnId)
  }

  async function writeBooks() {
    // The posting works through the app's own client and not through `owner`, so that client needs
    // the user and the store set first.
    actAs(backend, shop.token)
    await setStoreContext(shop.id)
    // Ticks go on until every sale of the store is complete, since one tick may not reach them
    // all.
    const isWaiting = `select id from sales where store_id = $1 and accounting_status <> 'complete'`
    while ((await query(isWaiting)).length) await runPostingTick()
  }

  // Wraps an event so that it gets a size that fits, and logs which one. When none fits, the event
  // passes without effect.
  const onSize =
    (event: (size: Size) => Promise<unknown>, fits = forSale) =>
    async () => {
      const size = anyOf(fits())
      if (!size) return
      log.push(`  ${products.indexOf(size.product)} ${size.name}`)
      await event(size)
    }

  // One name is drawn from this table, so a function listed under two names comes up twice as
  // often. That keeps enough sales and returns among the rarer events.
  const events: Record<string, () => PromiseLike<unknown>> = {
    'a sale': sell,
    'another sale': sell,
    'goods come back': bringBackAndSettle,
    'more goods come back': bringBackAndSettle,
    'goods come back and wait': bringBack,
    'the first return that waits is settled': settleReturn,
    'a gift card is issued': () =>
      owner
        .rpc('issue_gift_card', { ...store, p_card: { code: randomUUID(), value: random.between(1, 90) } })
        .throwOnError(),
    'store credit goes onto a card': async () => {
      const [credit] = await query<{ id: string }>(
        'select id from store_credits where store_id = $1 and balance > 0',
      )
      if (credit)
        await owner.rpc('put_store_credit_on_gift_card', { ...store, p_credit_id: credit.id }).throwOnError()
    },
    'a size is removed': onSize(async (size) => {
      // The last size of a product is never removed, so each product keeps at least one on sale.
      const rest = forSale().filter((one) => one.product === size.product && one !== size)
      if (!rest.length) return
      // The size goes by being left out of a list sent with `has_variants`. The price change below
      // names a single size too, but without that flag.
      await save(
        size.product,
        rest.map(({ variant }) => ({ id: variant })),
        { has_variants: true },
      )
      Object.assign(size, { isForSale: false, stock: 0 })
    }),
    'a size is added again': onSize(
      async (size) => {
        // Assigning `false` changes nothing, so in half of the cases the size returns at its old
        // price. The stock may be 0.
        Object.assign(size, { stock: random.between(0, 20) }, random.chance(0.5) && newPrices())
        await putOnSale([size])
      },
      () => sizes.filter(({ isForSale }) => !isForSale),
    ),
    'a product is deleted for a while': onSize(async ({ product }) => {
      const row = { ...store, p_table: 'products', p_id: product }
      await owner.rpc('soft_delete_row', row).throwOnError()
      // One thing happens while the product is gone, so that returns and postings also meet goods
      // that are deleted. The product is restored before the event ends.
      await random.pick([settleReturn, bringBackAndSettle, writeBooks])()
      await owner.rpc('restore_row', row).throwOnError()
    }),
    'stock is counted': onSize(async (size) => {
      if (size.isCoded) return
      // Never below zero: a stock of 1 with a difference of -3 becomes 0. The backend is given the
      // new count and not the difference.
      size.stock = Math.max(0, size.stock + random.between(-3, 4))
      const p_changes = { stock: size.stock }
      await owner
        .rpc('change_variant_stock', { ...store, p_variant_id: size.variant, p_changes })
        .throwOnError()
    }),
    'prices change': onSize(async (size) => {
      Object.assign(size, newPrices())
      // Names the one size that changes. Past purchases keep what was paid at the old price.
      await save(size.product, [{ id: size.variant, price: money(size.price), cost_price: money(size.cost) }])
    }),
    'the tax changes': () =>
      query(
        `update tax_settings set default_tax_rate = $2, prices_include_tax = $3, tax_rounding_method = $4
         where store_id = $1`,
        random.pick([0, 7.5, 16]),
        random.chance(0.5),
        random.pick(['round_per_line', 'round_total']),
      ),
    'the books are written': writeBooks,
  }

  async function happen() {
    const [name, event] = random.pick(Object.entries(events))
    // Written before the event runs, so that the indented lines it logs stand below its name, even
    // when it fails.
    log.push(name)
    await event()
  }

  async function bringAllBack() {
    log.push('everything comes back')
    // Returns that still wait are settled first. Then each sale is returned in full, again and
    // again, because `settle` may approve only some of the items, until `bringBack` answers null.
    // Everything is settled as a refund, since an exchange would send out new goods.
    for (const { id } of await openReturns()) await settle(id, 'refund')
    // Sales in the map that exchanges add on the way are visited too.
    for (const sale of paidWith.keys())
      for (let returnId = await bringBack(sale, true); returnId; returnId = await bringBack(sale, true))
        await settle(returnId, 'refund')
  }

  // `purchases`, `takings` and `log` are the live objects that events go on changing, so a caller
  // reads them when the events are over.
  return { query, log, forSale, purchases, takings, happen, writeBooks, bringAllBack }
}
