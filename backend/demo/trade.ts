/*
 * Plays through the past days of a shop and records each till sale and online order. The days run
 * from the oldest to today and the visits within a day by the clock, because stock, offers and
 * gift card balances carry over from one purchase to the next. Each visit fills a basket from the
 * stockroom, works out the price and posts it to the books, while the rows pile up in memory.
 * Nothing reaches the database until the final write, which leaves room to mark returned goods in
 * between.
 */
import type { Queries, Row } from '../server/database/database.ts'
import { type Books, cashOrBank, cents } from './books.ts'
import type { Customer } from './customers.ts'
import { isOn, type Offer, type Offers } from './offers.ts'
import { addUp, type Random } from './random.ts'
import { insertRows } from './rows.ts'
import type { Article } from './shelves.ts'
import { shopTime, shopWeekday } from './shop-time.ts'
import type { Stockroom } from './stockroom.ts'

/**
 * The loop in run() counts from 90 down to 0 with both ends included, so it covers 91 calendar
 * days.
 */
export const DAYS = 90
export const TAX_PERCENT = 16

/**
 * One line of a purchase. The codes are empty for goods without them, and the line id becomes the
 * id of the stored row. The returned count starts at 0 and is read only when the sales are
 * written, so it can still change until then.
 */
export interface Basket {
  article: Article
  quantity: number
  codes: string[]
  lineId: string
  returned: number
}

/** A finished purchase, for what comes after it: returns, reviews, messages. */
export interface Purchase {
  id: string
  channel: 'pos' | 'online'
  number: string
  at: Date
  customer: Customer | null
  basket: Basket[]
  paidBy: string
  /**
   * What was left to pay after discounts and gift card, with shipping included for online orders.
   */
  total: number
}

export interface Shop {
  store: string
  random: Random
  articles: Article[]
  customers: Customer[]
  offers: Offers
  stockroom: Stockroom
  books: Books
  /** The cashiers, each with the cumulative share of the sales. */
  sellers: { id: string; name: string; role: string; upTo: number }[]
  /** Against a shop that is busy all day. */
  pace: number
  ordersPerDay: number
}

/** Sales on an ordinary Sunday, Monday, and so on. */
const WEEK = [15, 18, 20, 22, 25, 31, 38]
/** How busy each hour is, from seven in the morning. */
const HOURS = [4, 9, 8, 6, 5, 7, 8, 5, 4, 5, 8, 9, 5]

/**
 * Prices include the tax, so it is taken out of the amount and not added: 1,160 contains 160,
 * because 1,160 × 16 / 116 is 160.
 */
export const taxWithin = (amount: number): number => cents((amount * TAX_PERCENT) / (100 + TAX_PERCENT))

const amountSpent = (basket: Basket[]): number =>
  basket.reduce((sum, { article, quantity }) => sum + article.price * quantity, 0)

const costOf = (basket: Basket[]): number =>
  basket.reduce((sum, { article, quantity }) => sum + article.cost * quantity, 0)

/** Takes the offer's part off the amount and counts it. */
function discount(offers: Offer[], daysAgo: number, amount: number): { offer: Offer; given: number } | null {
  // The first offer that applies wins, so offers do not add up and their order in the list
  // decides.
  const offer = offers.find((one) => isOn(one, daysAgo, amount))
  if (!offer) return null
  const discountAmount = cents((amount * offer.percent) / 100)
  // Changes the shared offer object, whose totals are written after the run. For 2,000 at 10 per
  // cent it gains one use, 200 given and 1,800 in revenue.
  offer.uses += 1
  offer.given = cents(offer.given + discountAmount)
  offer.revenue = cents(offer.revenue + amount - discountAmount)
  return { offer, given: discountAmount }
}

/** The days behind the shop: who bought what when, in the shop and online. */
export class Trade {
  readonly purchases: Purchase[] = []
  private readonly sales: Row[] = []
  private readonly orders: Row[] = []
  private readonly orderLines: Row[] = []
  private readonly demand: number[]

  constructor(private readonly shop: Shop) {
    // Running totals in the order of the articles, as pickBySum expects: demands of 3, 5 and 2
    // become 3, 8 and 10. The list of articles must not be reordered afterwards.
    this.demand = addUp(shop.articles.map((article) => article.demand))
  }

  /**
   * Plays the whole period once. It changes the stockroom, the books and the offers on the way, so
   * a second call would add a second history on top.
   */
  run(): void {
    const { random, stockroom, pace, ordersPerDay } = this.shop
    // The opening stock arrives the day before trading starts, so the first customer finds full
    // shelves.
    stockroom.deliver(shopTime(DAYS + 1, 8), DAYS + 1)
    // Taken once, so that a long run measures all visits against the same moment.
    const now = new Date()
    for (let daysAgo = DAYS; daysAgo >= 0; daysAgo--) {
      const weekday = shopWeekday(daysAgo)
      const truck = shopTime(daysAgo, 6, 40)
      // Trucks come on Tuesdays and Fridays. The comparison matters only today, when 6:40 may
      // still lie ahead.
      if ((weekday === 2 || weekday === 5) && truck < now) stockroom.deliver(truck, daysAgo)
      // Trade grows steadily from 0.87 on the oldest day to 1.12 today.
      const growth = 1.12 - (daysAgo / DAYS) * 0.25
      // On a Saturday with growth 1.12, pace 1 and a middling draw of 0.5 this gives 38 × 1.12 ×
      // 1.0, which is 42.56 and so 43 sales.
      const busy = Math.round((WEEK[weekday] ?? 0) * pace * growth * (0.8 + random.next() * 0.4))
      const orders = Math.round(ordersPerDay * growth * (0.5 + random.next()))
      const hours = HOURS.map((_, n) => n + 7)
      // Till sales follow the opening hours, while online orders can fall in any hour. All are
      // sorted by time together, because both draw on the same stock.
      const visits = [
        ...Array.from({ length: busy }, () => ({
          hour: random.pickBySum(hours, addUp(HOURS)),
          online: false,
        })),
        ...Array.from({ length: orders }, () => ({ hour: random.between(0, 23), online: true })),
      ]
        .map(({ hour, online }) => ({
          at: shopTime(daysAgo, hour, random.between(0, 59), random.between(0, 59)),
          online,
        }))
        .sort((a, b) => a.at.getTime() - b.at.getTime())
      for (const { at, online } of visits) {
        // The visits are sorted, so everything after the first one in the future can be dropped as
        // well.
        if (at > now) break
        if (online) this.order(at, daysAgo)
        else this.sell(at, daysAgo)
      }
    }
    // There is always a new order.
    for (const minutes of ordersPerDay > 1 ? [74, 19] : [])
      this.order(new Date(now.getTime() - minutes * 60000), 0)
  }

  /**
   * Fills a basket and takes the goods out of stock at once, so the next visitor sees what is
   * left. The result can be smaller than planned, or empty when little is in stock, and callers
   * have to check for that.
   */
  private fillBasket(at: Date, online: boolean): Basket[] {
    const { random, articles, stockroom } = this.shop
    const basket: Basket[] = []
    // Running totals again: in the shop 46 per cent want one line and 31 per cent two, whereas
    // online only 25 per cent stop at one.
    const lines = random.pickBySum([1, 2, 3, 4], online ? [25, 58, 84, 100] : [46, 77, 92, 100])
    // The limit of 12 attempts ends the search when the shelves are nearly bare; without it the
    // loop might never finish.
    for (let attempts = 0; basket.length < lines && attempts < 12; attempts++) {
      const article = random.pickBySum(articles, this.demand)
      // Goods under 700 are bought one to three at a time. From 700 to below 2,000 there are two
      // in 14 per cent of cases, and above that one.
      const quantity =
        article.price < 700 ? random.between(1, 3) : random.chance(article.price < 2000 ? 0.14 : 0) ? 2 : 1
      // Keeps each article to one line, and asks for the stock first because take() throws when
      // there is too little.
      if (basket.some((line) => line.article === article) || !stockroom.has(article, quantity)) continue
      basket.push({
        article,
        quantity,
        codes: stockroom.take(article, quantity, at),
        lineId: random.uuid(),
        returned: 0,
      })
    }
    return basket
  }

  /**
   * Picks among the customers who were active on that day, weighted by their visits. Days count
   * backwards, so from is the larger number: a customer from 60 until 10 can come 30 days ago but
   * not 5. Returns null when nobody was active.
   */
  private whoComes(customers: Customer[], daysAgo: number): Customer | null {
    const activeCustomers = customers.filter(({ from, until }) => daysAgo <= from && daysAgo >= until)
    return activeCustomers.length
      ? this.shop.random.pickBySum(activeCustomers, addUp(activeCustomers.map(({ visits }) => visits)))
      : null
  }

  /** Posts the revenue and the cost of a purchase as the shop's own posting does. */
  private postSale(
    at: Date,
    kind: 'SALE' | 'ONLINE_ORDER',
    sale: {
      id: string
      method: string
      paid: number
      given: number
      card: number
      revenue: number
      tax: number
      cost: number
    },
  ): void {
    const { books } = this.shop
    const details = [
      sale.tax ? ` (Tax: ${sale.tax.toFixed(2)})` : '',
      sale.given ? ` (Discount: ${sale.given.toFixed(2)})` : '',
      sale.card ? ` (Gift Card: ${sale.card.toFixed(2)})` : '',
    ].join('')
    // The entry balances only if paid, given and card together equal revenue plus tax. With goods
    // for 2,000 and a discount of 200, the customer pays 1,800 with 248.28 tax in it. Revenue is
    // booked as 1,751.72, so both sides come to 2,000. Callers must work out the revenue before
    // the discount is taken off.
    books.post(
      at,
      'JE',
      kind,
      sale.id,
      `${kind === 'SALE' ? 'Sale transaction' : 'Online order'} ${sale.id}${details}`,
      [
        [cashOrBank(sale.method), sale.paid, 0, `Sale payment via ${sale.method}`],
        ['4003', sale.given, 0, 'Discount given on sale'],
        ['2003', sale.card, 0, 'Gift card applied to sale'],
        ['4001', 0, sale.revenue, 'Sales revenue'],
        ['2101', 0, sale.tax, 'Sales tax collected'],
      ],
    )
    const label = `Cost of Goods Sold for ${kind === 'SALE' ? 'Sale' : 'Online Order'}`
    // Moves the cost of the goods out of the inventory account that the deliveries were posted to.
    books.post(at, 'COGS', `${kind}_COGS`, sale.id, `${label} ${sale.id}`, [
      ['5001', sale.cost, 0, 'Cost of goods sold'],
      ['1201', 0, sale.cost, 'Inventory reduction'],
    ])
  }

  /**
   * Records one till sale: basket, customer, reductions, payment, row and ledger entry. An empty
   * basket leaves no trace.
   */
  private sell(at: Date, daysAgo: number): void {
    const { random, store, customers, offers, sellers } = this.shop
    const basket = this.fillBasket(at, false)
    if (!basket.length) return
    const id = random.uuid()
    // Somewhat more than half of the buyers stay anonymous, and so does a sale on a day without
    // active customers.
    const customer = random.chance(0.46) ? this.whoComes(customers, daysAgo) : null
    const subtotal = amountSpent(basket)
    const promotion = discount(offers.promotions, daysAgo, subtotal)
    // Measured on the full price of the goods, before any promotion, and added to the promotion
    // instead of replacing it.
    const reward = subtotal >= offers.thanks.threshold ? offers.thanks.reward : 0
    const discountAmount = cents((promotion?.given ?? 0) + reward)
    const beforeCard = cents(subtotal - discountAmount)
    // A card must be issued before the day of the sale and belong to this very customer object;
    // for anonymous buyers both sides are null. The draw comes last, so it happens only for cards
    // that pass the other tests.
    const card = offers.giftCards.find(
      (one) =>
        one.balance > 0 &&
        one.issuedDaysAgo > daysAgo &&
        one.customer === customer &&
        one.code.startsWith('KC-') &&
        random.chance(customer ? 0.5 : 0.02),
    )
    // The smaller of the two, so neither the balance nor the total drops below zero. A card with
    // 500 on a purchase of 1,800 gives 500 and leaves 1,300 to pay.
    const fromCard = card ? Math.min(card.balance, beforeCard) : 0
    if (card)
      Object.assign(card, { balance: cents(card.balance - fromCard), uses: card.uses + 1, lastUsed: at })

    const total = cents(beforeCard - fromCard)
    // Based on the amount before the gift card, because the card is a way of paying and does not
    // lower the price.
    const tax = taxWithin(beforeCard)
    const method = random.pickBySum(['mpesa_c2b', 'cash', 'paystack'], [58, 86, 100])
    // Cash is handed over in steps of 500: for 1,300 the customer gives 1,500 and gets 200 back.
    // The figure is used only when the method is cash.
    const cashReceived = Math.ceil(total / 500) * 500
    const seller = random.pickBySum(
      sellers,
      sellers.map(({ upTo }) => upTo),
    )
    const cost = costOf(basket)
    // The earned share is what remains of the full price after reductions and tax. For 2,000 with
    // 200 off it is (1,800 − 248.28) / 2,000, or about 0.776. The gift card part is added back,
    // since it was earned too.
    this.sales.push({
      id,
      store_id: store,
      customer_id: customer?.id ?? null,
      created_by: seller.id,
      processed_by_name: seller.name,
      user_store_role: seller.role,
      total,
      subtotal_before_tax: cents(subtotal - tax),
      tax_amount: tax,
      total_cogs: cost,
      earned_share: (total + fromCard - tax) / subtotal,
      payment_method: method,
      payment_provider: method,
      payment_reference: method === 'cash' ? null : random.text('ABCDEFGHJKLMNPQRSTUVWXYZ0123456789', 10),
      paystack_channel: method === 'paystack' ? 'card' : null,
      change: method === 'cash' ? cents(cashReceived - total) : 0,
      discount_total: discountAmount,
      gift_card_amount: fromCard,
      automation_reward: reward,
      discount_breakdown: {
        subtotal,
        promotions_total: promotion?.given ?? 0,
        campaigns_total: 0,
        automation_total: reward,
        gift_cards_total: fromCard,
        total_discounts: cents(discountAmount + fromCard),
        final_total: total,
      },
      applied_promotions: promotion
        ? [{ id: promotion.offer.id, name: promotion.offer.name, type: 'discount' }]
        : [],
      applied_automation_rules: reward ? [{ id: offers.thanks.id, name: offers.thanks.name, reward }] : [],
      used_gift_cards: card ? [{ id: card.id, code: card.code, amount_used: fromCard }] : null,
      applied_campaigns: [],
      accounting_status: 'complete',
      accounting_completed_at: at,
      created_at: at,
    })
    // The basket is shared and not copied, so a returned count set on it later shows up when
    // write() builds the lines. Till sales have no order number.
    this.purchases.push({ id, channel: 'pos', number: '', at, customer, basket, paidBy: method, total })
    const revenue = cents(subtotal - tax)
    this.postSale(at, 'SALE', {
      id,
      method,
      paid: total,
      given: discountAmount,
      card: fromCard,
      revenue,
      tax,
      cost,
    })
  }

  private order(at: Date, daysAgo: number): void {
    const { random, store, customers, offers } = this.shop
    const basket = this.fillBasket(at, true)
    if (!basket.length) return
    const customer = this.whoComes(customers, daysAgo)
    if (!customer) return
    const id = random.uuid()
    // Takes six digits from the time in milliseconds and leaves out the last three: a time ending
    // in 456789012 gives 456789. Three random characters follow, as the digits alone repeat.
    const number = `ORD${String(at.getTime()).slice(-9, -3)}${random.text('ABCDEFGHJKLMNPQRSTUVWXYZ0123456789', 3)}`
    const subtotal = amountSpent(basket)
    const campaign = discount(offers.campaigns, daysAgo, subtotal)
    const discountAmount = campaign?.given ?? 0
    // Free from 6,000, measured before the discount. As 350 stands in the list twice, it comes up
    // more often than the other fees.
    const shipping = subtotal >= 6000 ? 0 : random.pick([200, 350, 350, 500])
    const total = cents(subtotal - discountAmount + shipping)
    // The tax is taken from the total with shipping, so the fee counts as taxed like the goods.
    const tax = taxWithin(total)

    const hours = (Date.now() - at.getTime()) / 3600000
    const method = random.pickBySum(['mpesa', 'card', 'cash'], [54, 80, 100])
    const hasFailed = method !== 'cash' && random.chance(0.04)
    // Counts how many stages the age of the order has passed, each delayed by up to 12 hours.
    // After 30 hours, with delays of 5, 5, 12 and 0, the limits are 7, 14, 38 and 70, so two are
    // passed and the order is processing.
    const reached = [2, 9, 26, 70].filter((needed) => hours > needed + random.between(0, 12)).length
    const status = hasFailed
      ? 'cancelled'
      : ['pending', 'confirmed', 'processing', 'shipped', 'delivered'][reached]
    // Cash is paid on delivery, so such an order stays unpaid until then. Other methods count as
    // paid at once unless they failed.
    const paid = !hasFailed && (method !== 'cash' || status === 'delivered')
    // These offsets stay within the limits above: shipping takes at most 26 hours and delivery at
    // most 69. An order marked as shipped or delivered therefore has no date in the future.
    const shippedAt = new Date(at.getTime() + random.between(21, 26) * 3600000)
    const deliveredAt = new Date(at.getTime() + random.between(44, 69) * 3600000)
    // One minute after the order, but never later than now, for orders placed seconds ago.
    const paidAt = method === 'cash' ? deliveredAt : new Date(Math.min(Date.now(), at.getTime() + 60000))
    // Goods leave the stock once they are paid for, together with their entry in the books.
    if (!paid)
      for (const { article, quantity, codes } of basket)
        this.shop.stockroom.putBack(article, quantity, codes, at)

    const address = {
      name: customer.name,
      line1: customer.address.replace(', Nairobi', ''),
      city: 'Nairobi',
      country: 'Kenya',
    }
    // Unpaid and cancelled orders are stored as well. The stock_taken flag equals paid, in step
    // with the goods put back above.
    this.orders.push({
      id,
      store_id: store,
      customer_id: customer.id,
      order_number: number,
      customer_name: customer.name,
      customer_email: customer.email,
      customer_phone: customer.phone,
      subtotal,
      discount_amount: discountAmount,
      shipping_amount: shipping,
      tax_amount: tax,
      total_amount: total,
      payment_method: method,
      payment_status: paid ? 'paid' : hasFailed ? 'failed' : 'pending',
      payment_reference:
        paid && method !== 'cash' ? random.text('ABCDEFGHJKLMNPQRSTUVWXYZ0123456789', 10) : null,
      paid_at: paid ? paidAt : null,
      stock_taken: paid,
      order_status: status,
      tracking_number: reached > 2 && !hasFailed ? `KC${random.between(100000, 999999)}` : null,
      shipped_at: reached > 2 && !hasFailed ? shippedAt : null,
      delivered_at: reached > 3 && !hasFailed ? deliveredAt : null,
      shipping_address: { ...address, phone: customer.phone },
      billing_address: address,
      attribution: {
        discount_breakdown: {
          campaign_discount: discountAmount,
          promotion_discount: 0,
          gift_card_discount: 0,
        },
      },
      accounting_status: paid ? 'complete' : 'pending',
      accounting_completed_at: paid ? paidAt : null,
      order_date: at,
      created_at: at,
      updated_at: at,
    })
    // Written for every stored order, paid or not.
    for (const { article, quantity, lineId } of basket) {
      this.orderLines.push({
        id: lineId,
        store_id: store,
        order_id: id,
        variant_id: article.id,
        product_id: article.productId,
        quantity,
        product_name: article.name,
        product_sku: article.sku,
        unit_price: article.price,
        total_price: article.price * quantity,
        category_name: article.category,
        created_at: at,
      })
    }
    // Without payment there is no purchase and no ledger entry, so whatever reads the purchases
    // later sees paid orders only.
    if (!paid) return
    this.purchases.push({ id, channel: 'online', number, at, customer, basket, paidBy: method, total })
    // Shipping counts as revenue. Goods for 4,000 with 350 shipping and no discount make 4,350, of
    // which 600 is tax and 3,750 revenue.
    const revenue = cents(subtotal + shipping - tax)
    const cost = costOf(basket)
    this.postSale(paidAt, 'ONLINE_ORDER', {
      id,
      method,
      paid: total,
      given: discountAmount,
      card: 0,
      revenue,
      tax,
      cost,
    })
  }

  /**
   * Stores everything gathered by run(). It belongs after the planning of returns, because the
   * returned counts are read from the baskets here, and sales and orders go in before their lines.
   */
  async write(inside: Queries): Promise<void> {
    await insertRows(inside, 'sales', this.sales)
    // Only till sales are taken from the purchases; online lines were collected by order(), which
    // also keeps those of unpaid orders.
    const lines = this.purchases
      .filter(({ channel }) => channel === 'pos')
      .flatMap(({ id, at, basket }) =>
        basket.map(({ article, quantity, codes, lineId, returned }) => ({
          id: lineId,
          sale_id: id,
          inventory_id: article.id,
          quantity,
          quantity_returned: returned,
          price: article.price,
          codes: codes.length ? codes : null,
          created_at: at,
        })),
      )
    // All lines travel as one JSON parameter, and the joins add names, images and cost prices from
    // the catalogue. They are inner joins, so a line whose variant is not in the database would be
    // dropped silently. Null fields are stripped from the stored item, which leaves out the codes
    // of uncoded goods and a variant name of "Default".
    await inside.query(
      `insert into sale_items (id, store_id, sale_id, inventory_id, quantity, quantity_returned, price, subtotal, tracking_mode, created_at, items)
       select l.id, v.store_id, l.sale_id, v.id, l.quantity, l.quantity_returned, l.price, l.price * l.quantity, v.tracking_mode, l.created_at,
         jsonb_strip_nulls(jsonb_build_object('id', p.id, 'product_id', p.id, 'variant_id', v.id, 'name', p.name,
           'variant_name', nullif(v.name, 'Default'), 'sku', v.sku, 'price', l.price, 'cost_price', v.cost_price, 'quantity', l.quantity,
           'image', p.image, 'scannedBarcodes', l.codes))
       from jsonb_to_recordset($1::text::jsonb) l (id uuid, sale_id uuid, inventory_id uuid, quantity numeric, quantity_returned numeric,
         price numeric, codes jsonb, created_at timestamptz)
       join product_variants v on v.id = l.inventory_id join products p on p.id = v.product_id`,
      [JSON.stringify(lines)],
    )
    await insertRows(inside, 'online_orders', this.orders)
    await insertRows(inside, 'online_order_items', this.orderLines)
  }
}
