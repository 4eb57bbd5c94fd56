import { mkdir } from 'node:fs/promises'
import type { Queries } from '../../backend/server/database.ts'
import { lockFolder } from '../../backend/server/lock.ts'
import { openDatabase } from '../../backend/server/open-database.ts'
import { readSettings } from '../../backend/server/settings.ts'

const OWNER = 'owner@demo.test'
const CODE = 'BIGBIG'
const PRODUCTS = 20_000
const SALES = 100_000
const CUSTOMERS = 5_000

/** Every row follows from its number, so that two runs on two machines compare. */
const GOODS = `
insert into customers (store_id, name, email, phone, join_date)
  select $1::uuid, 'Customer ' || n, 'customer' || n || '@bench.test', '+2547' || lpad(n::text, 8, '0'), now() - n % 700 * interval '1 day'
  from generate_series(1, ${CUSTOMERS}) n;
insert into products (store_id, category_id, name, brand, description)
  select $1::uuid, c.ids[1 + n % cardinality(c.ids)], (array['Plain', 'Fine', 'Large', 'Small', 'Soft', 'Strong'])[1 + n % 6] || ' ' ||
    (array['cup', 'lamp', 'shirt', 'soap', 'rope', 'tea', 'bag'])[1 + n % 7] || ' ' || n, 'Brand ' || n % 40, repeat('A few words about it. ', 5)
  from generate_series(1, ${PRODUCTS}) n, (select array_agg(id order by name) as ids from categories where store_id = $1::uuid) c;
insert into product_variants (store_id, product_id, sku, name, is_default, price, cost_price, barcode)
  select store_id, id, 'BIG-' || n, 'Default', true, 50 + n * 37 % 9000, 30 + n * 37 % 9000 * 0.6, lpad(n::text, 12, '4')
  from (select *, row_number() over (order by name) as n from products where store_id = $1::uuid) p;
insert into inventory_tracking (variant_id, store_id, stock, threshold)
  select id, store_id, price::integer % 90, 5 from product_variants where store_id = $1::uuid;
create temp table shelf on commit drop as
  select row_number() over (order by v.sku) as n, v.id, v.product_id, v.sku, v.price, v.cost_price, p.name
  from product_variants v join products p on p.id = v.product_id where v.store_id = $1::uuid;
create temp table basket on commit drop as
  select sale, 1 + (sale * 7919 + line * 104729) % ${PRODUCTS} as article, 1 + (sale + line) % 2 as quantity
  from generate_series(1, ${SALES}) sale, generate_series(1, 1 + sale % 3) line;
create temp table receipt on commit drop as
  select sale, gen_random_uuid() as id, now() - sale * (interval '365 days' / ${SALES}) as at, sum(quantity * price) as total, sum(quantity * cost_price) as cost
  from basket join shelf on n = article group by sale;
insert into sales (id, store_id, customer_id, created_by, total, subtotal_before_tax, tax_amount, total_cogs, payment_method, accounting_status, created_at)
  select r.id, s.id, c.ids[1 + r.sale % ${CUSTOMERS * 2}], s.owner_id, r.total, r.total - round(r.total * 16 / 116, 2), round(r.total * 16 / 116, 2), r.cost,
    (array['cash', 'mpesa_c2b', 'paystack'])[1 + r.sale % 3], 'complete', r.at
  from receipt r, stores s, (select array_agg(id order by email) as ids from customers where store_id = $1::uuid) c where s.id = $1::uuid;
insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal, items, created_at)
  select $1::uuid, r.id, s.id, b.quantity, s.price, s.price * b.quantity, jsonb_build_object('id', s.product_id, 'product_id', s.product_id,
    'variant_id', s.id, 'name', s.name, 'sku', s.sku, 'price', s.price, 'cost_price', s.cost_price, 'quantity', b.quantity), r.at
  from basket b join receipt r using (sale) join shelf s on s.n = b.article`

async function openStore(inside: Queries): Promise<string> {
  const [store] = await inside.query<{ id: string }>(
    `insert into stores (store_name, store_code, owner_id, country, currency, setup_complete)
     select 'Big Store', $1, id, 'KE', 'KES', true from users where email = $2 returning id`,
    [CODE, OWNER],
  )
  if (!store) throw new Error(`There is no ${OWNER} to own the store: begin with the demo shop.`)
  await inside.query('select provision_store_defaults($1, null, $2, $3)', [store.id, 'retail', 'KE'])
  return store.id
}

/** Gives the demo owner a further store with much in it, in the data folder that npm start uses. */
export async function fillStore(): Promise<string[]> {
  const settings = readSettings(process.env)
  await mkdir(settings.dataDir, { recursive: true })
  const unlock = await lockFolder(settings.dataDir)
  if (!unlock) throw new Error('Stop the program before you fill its data folder.')
  const { database, fresh } = await openDatabase(settings, console.log)
  try {
    if (fresh) throw new Error('The data folder is new: run npm start once, so that it has the demo shop.')
    const [filled] = await database.query('select from stores where store_code = $1', [CODE])
    if (filled) return ['Big Store is there already.']
    const began = performance.now()
    await database.transaction(async (inside) => {
      const store = await openStore(inside)
      // The rows fit together as they are made; checking each would take minutes.
      await inside.query('set local session_replication_role = replica')
      for (const statement of GOODS.split(';')) {
        await inside.query(statement, statement.includes('$1') ? [store] : [])
      }
    })
    await database.script('vacuum analyze')
    const seconds = ((performance.now() - began) / 1000).toFixed(0)
    return [`Big Store of ${OWNER}: ${PRODUCTS} products and ${SALES} sales in ${seconds} s`]
  } finally {
    await database.close()
    await unlock()
  }
}
