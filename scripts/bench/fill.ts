import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { DEMO_PEOPLE } from '../../backend/demo/known.ts'
import type { Database } from '../../backend/server/database/database.ts'
import { openEmbedded } from '../../backend/server/database/embedded.ts'
import { startServer } from '../server-process.ts'

const NAME = 'Long Corridor'
const OPENING = `
with store as (
  insert into stores (store_name, store_code, owner_id, country, currency, timezone)
  select $1, 'LONG01', id, 'Kenya', 'KES', 'Africa/Nairobi' from users where email = $2 returning id
)
insert into store_currencies (store_id, currency_code, currency_name, currency_symbol, is_default)
select id, 'KES', 'Kenyan Shilling', 'KSh', true from store returning store_id`

/** Each refers to the store as $1. The books stay empty: the sales count as posted, so that no page begins to post them. */
const ROWS = [
  `insert into products (store_id, category_id, name, brand, description, created_at)
   select $1, shelves.ids[1 + n % cardinality(shelves.ids)], (array['Blue', 'Red', 'Small', 'Large', 'Plain', 'Fine'])[1 + n % 6] || ' '
     || (array['Basket', 'Bowl', 'Brush', 'Cup', 'Jar', 'Lamp', 'Mat', 'Pan', 'Plate', 'Tin', 'Tray'])[1 + n % 11] || ' ' || n,
     'Maker ' || n % 200, repeat('Made to be used every day. ', 1 + n % 5), now() - n * interval '30 minutes'
   from generate_series(1, 20000) n, (select array_agg(id order by name) as ids from categories where store_id = $1) shelves`,
  `insert into product_variants (store_id, product_id, sku, name, price, cost_price, is_default, barcode)
   select $1, id, 'L-' || n, 'Default', 50 + n % 977 * 5, 30 + n % 977 * 3, true, (6000000000000 + n)::text
   from (select id, row_number() over (order by created_at) as n from products where store_id = $1) p`,
  `insert into inventory_tracking (store_id, variant_id, stock, threshold)
   select $1, id, abs(hashtext(sku)::bigint) % 200, 5 from product_variants where store_id = $1`,
  `insert into customers (store_id, name, email, join_date)
   select $1, 'Customer ' || n, 'customer' || n || '@example.com', now() - n * interval '2 hours' from generate_series(1, 5000) n`,
  `create temporary table sold on commit drop as
   select gen_random_uuid() as id, n, now() - n * interval '315 seconds' as at, 1 + n % 3 as lines from generate_series(1, 100000) n`,
  `create temporary table sold_lines on commit drop as
   with goods as (select array_agg(id order by sku) as ids, array_agg(price order by sku) as prices from product_variants where store_id = $1)
   select s.id as sale_id, s.at, ids[which] as variant_id, prices[which] as price, 1 + (n + line) % 2 as quantity
   from sold s, generate_series(1, s.lines) line, goods, lateral (select 1 + (n::bigint * 7919 + line * 104729) % cardinality(ids) as which) one`,
  `insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal, created_at)
   select $1, sale_id, variant_id, quantity, price, price * quantity, at from sold_lines`,
  `insert into sales (id, store_id, customer_id, created_by, total, subtotal_before_tax, tax_amount, payment_method, payment_provider, accounting_status, created_at)
   select s.id, $1, case when n % 2 = 0 then buyers.ids[1 + n % 5000] end, o.owner_id, l.total, l.total, 0,
     (array['cash', 'mpesa_c2b', 'paystack'])[1 + n % 3], 'manual', 'complete', s.at
   from sold s join (select sale_id, sum(price * quantity) as total from sold_lines group by 1) l on l.sale_id = s.id
   cross join (select array_agg(id) as ids from customers where store_id = $1) buyers
   cross join (select owner_id from stores where id = $1) o`,
]

async function fill(database: Database): Promise<void> {
  const [{ store_id: store } = { store_id: '' }] = await database.query<{ store_id: string }>(OPENING, [
    NAME,
    DEMO_PEOPLE.owner.email,
  ])
  await database.query(`select app.provision_store($1, 'retail')`, [store])
  await database.transaction(async (inside) => {
    // Every reference is to a row of these same statements, and looking each up takes longer than storing it.
    await inside.query(`select set_config('session_replication_role', 'replica', true)`)
    for (const rows of ROWS) await inside.query(rows, rows.includes('$1') ? [store] : [])
  })
  await database.script('analyze')
}

/** Adds a store with 20,000 products and 100,000 sales to the demo. It can be looked at where DATA_DIR names a folder. */
export async function fillStore(): Promise<string[]> {
  const kept = process.env.DATA_DIR
  const folder = kept ? resolve(kept) : mkdtempSync(join(tmpdir(), 'merovant-bench-'))
  try {
    await (await startServer(folder)).stop()
    const database = await openEmbedded(join(folder, 'database'))
    try {
      const [full] = await database.query('select from stores where store_name = $1', [NAME])
      if (full) return [`"${NAME}" is full already`]
      const began = performance.now()
      await fill(database)
      const seconds = ((performance.now() - began) / 1000).toFixed(1)
      return [
        `20,000 products and 100,000 sales stored: ${seconds} s`,
        kept
          ? `They are in "${NAME}", which ${DEMO_PEOPLE.owner.email} owns: DATA_DIR=${kept} npm start`
          : 'Name a folder in DATA_DIR to keep them.',
      ]
    } finally {
      await database.close()
    }
  } finally {
    if (!kept) rmSync(folder, { recursive: true, force: true })
  }
}
