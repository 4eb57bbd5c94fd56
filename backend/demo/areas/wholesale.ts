/*
 * Builds a wholesaler and plays out its dealings with four buyers. The store, its goods and the
 * opening ledger entry come first, in one transaction; then come the buyer accounts, and then the
 * trades, each taken as far as its stage says and moved back in time. Requests for quotes, a
 * catalogue, buyer users and one direct order come last. Account ids are kept in the order of the
 * buyers and used by position, so that order ties the steps together.
 */
import type { Queries } from '../../server/database/database.ts'
import { asUser, type Demo } from '../demo-context.ts'
import { DEMO_PEOPLE, DEMO_STORE, WHOLESALE_STORE } from '../known.ts'

/** Name, SKU, cost, wholesale price and pack size. */
const GOODS = [
  ['Kraft Coffee Bag 250 g', 'BAG-250', 14, 24, 50],
  ['Kraft Coffee Bag 1 kg', 'BAG-1000', 27, 46, 50],
  ['Compostable Cup 8 oz', 'CUP-08', 6, 11, 100],
  ['Compostable Cup 12 oz', 'CUP-12', 8, 14, 100],
  ['Fibre Lid', 'LID-90', 3, 6, 100],
  ['Tea Tin 100 g', 'TIN-100', 68, 115, 10],
].map(([name, sku, cost, price, pack]) => ({ name, sku, cost, price, pack }))

/**
 * TRADES points to these by index, and the first three are later unpacked by position, so a new
 * buyer belongs at the end.
 */
const BUYERS = [
  {
    name: DEMO_STORE.name,
    email: DEMO_PEOPLE.owner.email,
    address: '14 Ngong Lane, Nairobi',
    terms: 'net30',
    credit: 400_000,
  },
  {
    name: 'Naivasha Lake Hotel',
    email: 'stores@naivashalake.test',
    address: 'Moi South Lake Road, Naivasha',
    terms: 'net60',
    credit: 250_000,
  },
  {
    name: 'Tatu Bakeries',
    email: 'buying@tatubakeries.test',
    address: 'Unit 4, Tatu Industrial Park, Ruiru',
    terms: 'net15',
    credit: 90_000,
  },
  {
    name: 'Mlima Coffee Carts',
    email: 'hello@mlimacarts.test',
    address: '8 Kimathi Way, Nyeri',
    terms: 'prepaid',
    credit: 0,
  },
]

/** Each trade's buyer, how many days ago it began, and how far it has come. */
const TRADES = [
  [0, 48, 'paid'],
  [2, 27, 'shipped'],
  [1, 21, 'part paid'],
  [0, 12, 'shipped'],
  [1, 6, 'part shipped'],
  [2, 3, 'confirmed'],
  [1, 1, 'accepted'],
  [3, 1, 'quoted'],
  [0, 0, 'quoted'],
] as const

/**
 * Returns the id of the statement's first row, so the SQL must name its result column id. No row
 * at all is an error that quotes the SQL but not the values.
 */
async function idOf(inside: Queries, sql: string, values: unknown[]): Promise<string> {
  const [row] = await inside.query<{ id: string }>(sql, values)
  if (!row) throw new Error(`No row from: ${sql}`)
  return row.id
}

async function openWholesaler(inside: Queries, owner: string): Promise<string> {
  const store = await idOf(
    inside,
    `insert into stores (store_name, store_code, owner_id, b2b_enabled, vendor_type, wholesale_only, online_store_enabled,
       city, country, currency, timezone, created_at)
     values ($1, $2, $3, true, 'wholesaler', true, false, 'Nakuru', 'Kenya', 'KES', 'Africa/Nairobi', now() - interval '2 years')
     returning id`,
    [WHOLESALE_STORE.name, WHOLESALE_STORE.code, owner],
  )
  // The price list must exist before the goods go in, because their insert reads the store's list
  // as a single value and would fail if there were two.
  const statements = [
    `insert into store_currencies (store_id, currency_code, currency_name, currency_symbol, is_default)
     values ($1, 'KES', 'Kenyan Shilling', 'KSh', true)`,
    `select app.provision_store($1, 'retail')`,
    `insert into b2b_price_lists (store_id, name, currency, is_default) values ($1, 'Standard wholesale', 'KES', true)`,
  ]
  for (const sql of statements) await inside.query(sql, [store])
  // The ids are generated in the first step so that products, variants, stock and price lines can
  // share them. The 250 g bag at 24 gets a retail price of round(33.6) = 34, a minimum order of 2
  // packs = 100, and a price of 21.6 from 1000 units.
  await inside.query(
    `with goods as (select gen_random_uuid() as product, gen_random_uuid() as variant, *
       from jsonb_to_recordset($2::text::jsonb) g (name text, sku text, cost numeric, price numeric, pack integer)),
     made as (insert into products (id, store_id, name, is_online_enabled) select product, $1, name, false from goods),
     variants as (insert into product_variants (id, store_id, product_id, sku, name, is_default, price, cost_price)
       select variant, $1, product, sku, 'Default', true, round(price * 1.4), cost from goods),
     stocked as (insert into inventory_tracking (variant_id, store_id, stock, threshold) select variant, $1, 20000, 2000 from goods)
     insert into b2b_price_list_items (store_id, price_list_id, variant_id, unit_price, moq, pack_size, tier_breaks)
     select $1, (select id from b2b_price_lists where store_id = $1), variant, price, pack * 2, pack,
       jsonb_build_array(jsonb_build_object('min_qty', 1000, 'price', price * 0.9)) from goods`,
    [store, JSON.stringify(GOODS)],
  )
  // The 20000 repeats the stock inserted above; change both together, or the ledger's opening
  // value no longer equals stock times cost.
  await inside.query(
    `select app.post_transfer($1, 'MANUAL', null, 'OPEN', 'opening stock', 'Opening stock',
       (select sum(cost_price) * 20000 from product_variants where store_id = $1), '{1201,Opening stock}', '{3001,Opening stock}')`,
    [store],
  )
  return store
}

const addCustomer = (
  inside: Queries,
  store: string,
  { name, email, address = null }: { name: string; email: string; address?: string | null },
) =>
  idOf(
    inside,
    'insert into customers (store_id, name, email, address) values ($1, $2, $3, $4) returning id',
    [store, name, email, address],
  )

/** Some of the goods, with the quantities and prices of trade `n`. */
async function linesOf(inside: Queries, store: string, n: number) {
  // The offset slides a window of three over the goods by rising price. With six goods, the
  // largest offset, 3, still finds three lines.
  const lines = await inside.query<{ variant_id: string; unit_price: number }>(
    `select variant_id, unit_price::float8 from b2b_price_list_items where store_id = $1 order by unit_price offset $2 limit 3`,
    [store, n % 4],
  )
  // Quantities stay between 200 and 500: trade 3 gives 500, 200 and 300. That meets each minimum
  // of two packs and divides evenly by each pack size.
  return lines.map((line, place) => ({ ...line, quantity: 100 * (2 + ((n + place) % 4)) }))
}

/**
 * Each step needs the id returned by the one before, and the stage decides where to stop: quoted
 * after the quote, accepted after the order, confirmed after the invoice. The other stages add a
 * delivery, which for part shipped leaves out the first line.
 */
async function trade(
  inside: Queries,
  store: string,
  account: string,
  n: number,
  stage: string,
): Promise<void> {
  const lines = await linesOf(inside, store, n)
  const quote = await idOf(
    inside,
    `insert into b2b_quotes (store_id, buyer_account_id, status, line_items, valid_until)
     values ($1, $2, 'sent', $3::text::jsonb, current_date + 14) returning id`,
    [store, account, JSON.stringify(lines)],
  )
  if (stage === 'quoted') return
  const order = await idOf(inside, `select b2b_accept_quote($1) ->> 'purchase_order_id' as id`, [quote])
  if (stage === 'accepted') return
  const invoice = await idOf(inside, `select b2b_confirm_purchase_order($1) ->> 'invoice_id' as id`, [order])
  if (stage === 'confirmed') return
  const shipped = stage === 'part shipped' ? lines.slice(1) : lines
  await inside.query('select b2b_record_fulfillment($1, $2::text::jsonb)', [order, JSON.stringify(shipped)])
  if (!stage.endsWith('paid')) return
  // Both paid and part paid get here; the first divides the invoice amount by 1, the second by 2.
  await inside.query('select b2b_record_payment(id, amount / $2) from b2b_invoices where id = $1', [
    invoice,
    stage === 'paid' ? 1 : 2,
  ])
}

/** A packaging wholesaler with its buyers, the first demo store among them. */
export default async function addWholesaler(demo: Demo): Promise<void> {
  const { database } = demo.backend
  const store = await database.transaction((inside) => openWholesaler(inside, demo.people.supplier))
  const accounts: string[] = []
  for (const { terms, credit, ...customer } of BUYERS) {
    accounts.push(
      await idOf(
        database,
        `insert into b2b_buyer_accounts (store_id, customer_id, payment_terms, credit_limit) values ($1, $2, $3, $4) returning id`,
        [store, await addCustomer(database, store, customer), terms, credit],
      ),
    )
  }
  for (const [n, [buyer, daysAgo, stage]] of TRADES.entries()) {
    await asUser(demo, demo.people.supplier, store, (inside) =>
      trade(inside, store, accounts[buyer] ?? '', n, stage),
    )
    // Rows from the last 12 hours are this trade's, because earlier trades have already moved back
    // by at least a day. A trade of 0 days must therefore stay last, or the next one would shift
    // its rows too. The first pass also takes the opening stock entry back 48 days. Due, validity
    // and entry dates move by the same number of days.
    for (const table of ['b2b_quotes', 'b2b_purchase_orders', 'b2b_invoices', 'journal_entries']) {
      await database.query(
        `update ${table} set created_at = created_at - make_interval(days => $2)
           ${table === 'b2b_invoices' ? ', due_date = due_date - $2::integer' : ''}
           ${table === 'b2b_quotes' ? ', valid_until = valid_until - $2::integer' : ''}
           ${table === 'journal_entries' ? ', entry_date = entry_date - $2::integer' : ''}
         where store_id = $1 and created_at > now() - interval '12 hours'`,
        [store, daysAgo],
      )
    }
  }
  // Has to follow the loop, which is still moving entry and due dates until its last pass.
  await database.query('select app.rebuild_ledger_days($1), app.age_wholesale($1)', [store])

  const [firstStore, hotel, bakery] = accounts
  for (const [n, account] of [hotel, bakery].entries()) {
    const lines = (await linesOf(database, store, n)).map(({ variant_id, quantity }) => ({
      variant_id,
      quantity,
    }))
    await database.query(
      'insert into b2b_rfqs (store_id, buyer_account_id, line_items) values ($1, $2, $3::text::jsonb)',
      [store, account, JSON.stringify(lines)],
    )
  }
  // The pattern matches the start of the SKU, here CUP-08, CUP-12 and LID-90, so a new cup or lid
  // joins the catalogue by its SKU alone.
  await database.query(
    `with catalog as (insert into b2b_catalogs (store_id, name, description)
       values ($1, 'Takeaway range', 'Cups and lids for counters') returning id),
     items as (insert into b2b_catalog_items (store_id, catalog_id, variant_id)
       select $1, catalog.id, v.id from catalog, product_variants v where v.store_id = $1 and v.sku ~ '^(CUP|LID)')
     insert into b2b_catalog_assignments (store_id, catalog_id, buyer_account_id) select $1, id, $2 from catalog`,
    [store, bakery],
  )

  // The first store's manager orders above her limit, which leaves an approval for its administrator.
  for (const [who, role, limit] of [
    ['admin', 'approver', null],
    ['manager', 'buyer', 500_000],
  ] as const) {
    await database.query(
      'insert into b2b_buyer_users (store_id, buyer_account_id, customer_id, role, spend_limit_cents) values ($1, $2, $3, $4, $5)',
      [store, firstStore, await addCustomer(database, store, DEMO_PEOPLE[who]), role, limit],
    )
  }
  // Offset 2 picks the goods at 14, 24 and 46, in quantities of 400, 500 and 200. That makes 5,600
  // + 12,000 + 9,200 = 26,800, well over the manager's limit of 500,000 cents, which is 5,000.
  const items = JSON.stringify(await linesOf(database, store, 2))
  await asUser(demo, demo.people.manager, demo.stores.first, (inside) =>
    inside.query(`select b2b_create_direct_order($1, $2::text::jsonb, 'demo')`, [firstStore, items]),
  )
}
