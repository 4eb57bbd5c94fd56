/*
 * Gives two stores a trading past and leaves the result in the database. Each run puts the
 * catalogue and customers in first, then lets Trade play through the days in memory, sharing one
 * random generator, one stockroom and one set of books. Only afterwards are stock, sales and
 * ledger entries written, so that later steps can still change what they share. The customer
 * figures are then worked out in SQL from the rows just written, and the settings and
 * notifications come last.
 */
import type { Queries, Row } from '../server/database/database.ts'
import { Books } from './books.ts'
import { type Customer, customerRow, inviteCustomers } from './customers.ts'
import { DEMO_PEOPLE, KNOWN_CUSTOMER } from './known.ts'
import { type Offers, planOffers, writeOffers } from './offers.ts'
import { postOpeningBalances, writeExpenses, writeInvoices } from './office.ts'
import type { People } from './people.ts'
import { Random } from './random.ts'
import { planReturns } from './returns.ts'
import { insertRows } from './rows.ts'
import { insertCatalogue, type Shelves } from './shelves.ts'
import { shopTime } from './shop-time.ts'
import { Stockroom } from './stockroom.ts'
import { openOnlineStore } from './storefront.ts'
import { TAX_PERCENT, Trade } from './trade.ts'
import { seedNotifications, writeReviewsAndMessages } from './voices.ts'

/** The figures that a store keeps with each customer. */
async function sumUpCustomers(inside: Queries, store: string): Promise<void> {
  // Paid online orders count beside till sales; pending and failed ones do not. The insert into
  // customer_stores runs although the final update never reads from it, because PostgreSQL always
  // completes a data-changing WITH part. Customers without a purchase have no row in figures and
  // stay as they were. The tier follows the sum spent: 60,000 gives gold, 59,999 silver and 19,999
  // regular.
  await inside.query(
    `with bought as (
       select customer_id, total as amount, created_at from sales where store_id = $1 and customer_id is not null
       union all
       select customer_id, total_amount, created_at from online_orders where store_id = $1 and payment_status = 'paid'
     ), figures as (
       select customer_id, count(*)::integer as purchases, sum(amount) as spent, max(created_at) as latest from bought group by customer_id
     ), linked as (
       insert into customer_stores (customer_id, store_id, affiliation_date, total_purchases, total_spent, last_purchase_date, preferred_store)
       select c.id, $1, c.join_date, f.purchases, f.spent, f.latest, true from figures f join customers c on c.id = f.customer_id
     )
     update customers c set total_purchases = f.purchases, transaction_count = f.purchases, last_purchase = f.latest,
       days_since_last_purchase = extract(day from now() - f.latest),
       tier = case when f.spent >= 60000 then 'gold' when f.spent >= 20000 then 'silver' else 'regular' end
     from figures f where f.customer_id = c.id`,
    [store],
  )
}

/** The person who buys online is a customer of the shop under the same id. */
async function welcomeShopper(
  inside: Queries,
  store: string,
  user: string,
  customer: Customer,
): Promise<void> {
  // The row starts with zero totals and the update below fills them from online_orders, so the
  // orders must already be in the table.
  const { id, name, email, phone } = customer
  await insertRows(inside, 'marketplace_customers', [
    {
      id,
      user_id: user,
      store_id: store,
      email,
      full_name: name,
      phone,
      verified_email: true,
      total_orders: 0,
      total_spent: 0,
      lifetime_value: 0,
      average_order_value: 0,
      created_at: customer.joined,
    },
  ])
  // An aggregate without group by returns a row even when there are no orders, with a count of 0
  // and a null sum. The test on f.orders keeps that row from replacing the zeros with nulls and
  // from dividing by zero. Orders of every payment status count here, unlike in sumUpCustomers.
  await inside.query(
    `update marketplace_customers m set total_orders = f.orders, total_spent = f.spent, lifetime_value = f.spent,
       average_order_value = round(f.spent / f.orders, 2), last_order_date = f.latest
     from (select count(*)::integer as orders, sum(total_amount) as spent, max(created_at) as latest
       from online_orders where customer_id = $1) f where m.id = $1 and f.orders > 0`,
    [id],
  )
  // The id comes from a generator of its own, so this row takes no draw from the one that the shop
  // shares.
  await insertRows(
    inside,
    'marketplace_customer_addresses',
    [
      {
        customer_id: id,
        full_name: name,
        phone,
        address_line1: customer.address.replace(', Nairobi', ''),
        city: 'Nairobi',
        postal_code: '00100',
        country: 'Kenya',
        label: 'Home',
        is_default: true,
        is_billing: true,
      },
    ].map((row) => ({ id: new Random('home').uuid(), created_at: customer.joined, ...row })),
  )
}

/**
 * Runs the larger shop from catalogue to notifications and returns its shelves. The order matters:
 * trading and the planning of returns happen in memory before the first stock or sales row is
 * written, and the SQL summaries need those rows.
 */
export async function runFirstShop(inside: Queries, store: string, people: People): Promise<Shelves> {
  const random = new Random('first shop')
  const shelves = await insertCatalogue(inside, store, 'kettle-and-crane')
  // Days count backwards, so from 90 until 0 makes the shopper eligible on each day of the run.
  // The 9 visits are a weight against the other customers, not a fixed number of purchases.
  const shopper: Customer = {
    id: random.uuid(),
    name: DEMO_PEOPLE.shopper.name,
    email: DEMO_PEOPLE.shopper.email,
    phone: '+254 712 000 345',
    address: '27 Kilimani, Nairobi',
    joined: shopTime(140, 20),
    visits: 9,
    from: 90,
    until: 0,
  }
  const customers = [...inviteCustomers(random, KNOWN_CUSTOMER.name), shopper]
  await insertRows(
    inside,
    'customers',
    customers.map((customer) => customerRow(store, customer)),
  )
  // Trade changes these same offer objects while it runs, counting uses and lowering gift card
  // balances. They are therefore planned before it and written after it.
  const offers = planOffers(random, customers)
  const books = new Books(store, random)
  const stockroom = new Stockroom(store, random, shelves.articles, books)
  postOpeningBalances(books)
  // The limits are running totals out of 100: the cashier gets 64 per cent of the sales, the
  // manager the next 27 and the owner the last 9. A new seller must keep them rising.
  const seller = (who: 'cashier' | 'manager' | 'owner', upTo: number) => ({
    id: people[who],
    name: DEMO_PEOPLE[who].name,
    role: who,
    upTo,
  })
  const shop = {
    store,
    random,
    articles: shelves.articles,
    customers,
    offers,
    stockroom,
    books,
    sellers: [seller('cashier', 64), seller('manager', 91), seller('owner', 100)],
    pace: 1,
    ordersPerDay: 6,
  }
  const trade = new Trade(shop)
  trade.run()
  // Returns are planned while stock and baskets are still in memory, because stockroom.write and
  // trade.write read the counts as they stand at that moment. The function that comes back writes
  // the rows for the returns themselves, after the sales.
  const writeReturns = planReturns(shop, trade.purchases)
  await stockroom.write(inside)
  await trade.write(inside)
  await writeReturns(inside)
  await writeOffers(inside, store, offers, shelves, random, books)
  await writeExpenses(inside, store, random, books)
  await writeInvoices(inside, store, random, books, shelves.articles)
  // The expenses, invoices and offers above also receive the books, so the ledger is written after
  // them. An entry posted later would not be part of this write.
  await books.write(inside)

  // The amounts in these descriptions repeat the limits in the query of sumUpCustomers and must
  // change with them.
  await insertRows(
    inside,
    'customer_tiers',
    (
      [
        ['Gold', 'Spent 60,000 or more', '#D4A017'],
        ['Silver', 'Spent 20,000 or more', '#94A3B8'],
        ['Regular', 'Everyone else who has bought', '#B45309'],
      ] as const
    ).map(
      ([name, description, color], n): Row => ({
        id: random.uuid(),
        store_id: store,
        name,
        description,
        color,
        sort_order: n + 1,
        is_active: true,
      }),
    ),
  )
  // Reads the sales and online_orders tables, so it has to follow trade.write.
  await sumUpCustomers(inside, store)
  await welcomeShopper(inside, store, people.shopper, shopper)
  await openOnlineStore(inside, store, people.marketing, random, shelves)
  const kinds = new Map(shelves.products.map(({ id, picture }) => [id, picture.kind]))
  await writeReviewsAndMessages(inside, store, random, trade.purchases, kinds)
  await setUp(inside, store)
  await seedNotifications(inside, store)
  return shelves
}

/**
 * Lets Trade run without any offers and without special cases. The empty lists match nothing, and
 * since no subtotal reaches an infinite threshold, the reward stays 0 and the empty id is not
 * used.
 */
const NO_OFFERS: Offers = {
  promotions: [],
  campaigns: [],
  giftCards: [],
  thanks: { id: '', name: '', threshold: Number.POSITIVE_INFINITY, reward: 0 },
}

/** A smaller business, which must never show up in the first one. */
export async function runSecondShop(inside: Queries, store: string, people: People): Promise<Shelves> {
  const random = new Random('second shop')
  const shelves = await insertCatalogue(inside, store, 'coral-and-cane')
  const customers = inviteCustomers(random, 'Mwanaisha Said', 0.15)
  await insertRows(
    inside,
    'customers',
    customers.map((customer) => customerRow(store, customer)),
  )
  const books = new Books(store, random)
  const stockroom = new Stockroom(store, random, shelves.articles, books)
  // With 0.6 orders a day many days round to none: 0.6 × 1.12 × 0.7 is 0.47, which gives 0, while
  // a factor of 1.4 gives 0.94 and so 1. Being below 1, it also leaves out the two fresh orders
  // that end a run. The single seller has the whole share, so the limit of 1 is as good as 100.
  const trade = new Trade({
    store,
    random,
    articles: shelves.articles,
    customers,
    offers: NO_OFFERS,
    stockroom,
    books,
    sellers: [{ id: people.rival, name: DEMO_PEOPLE.rival.name, role: 'owner', upTo: 1 }],
    pace: 0.12,
    ordersPerDay: 0.6,
  })
  trade.run()
  await stockroom.write(inside)
  await trade.write(inside)
  await books.write(inside)
  await sumUpCustomers(inside, store)
  await setUp(inside, store)
  await seedNotifications(inside, store)
  return shelves
}

/**
 * Changes settings by update only, so the rows in tax_settings and payment_settings must exist
 * beforehand; without them nothing is stored and no error is raised. The tax rate is the same
 * constant that Trade uses to work out the tax in each sale.
 */
async function setUp(inside: Queries, store: string): Promise<void> {
  await inside.query(
    `update tax_settings set default_country = 'Kenya', default_tax_rate = $2, prices_include_tax = true where store_id = $1`,
    [store, TAX_PERCENT],
  )
  await inside.query(
    `update payment_settings set cash = true, cash_instore = true, mpesa_c2b_instore = true, mpesa_business_number = '555014'
     where store_id = $1`,
    [store],
  )
  // Replaces the whole settings value instead of merging into it, so keys set earlier are lost.
  await inside.query(`update stores set settings = $2::text::jsonb where id = $1`, [
    store,
    JSON.stringify({ returns_enabled: true, returns_window_days: 30 }),
  ])
}
