/*
 * Tests that bringing a database to a newer schema keeps its rows in place where possible, and
 * falls back to copying them where not. `update` runs `ensureSchema` and turns its copying hook
 * into a result: null for an update in place, otherwise the reason. The first test fills the full
 * schema with rows, ages it with `AGE` and checks what the update restores or derives. The table
 * of small cases goes through an older and a newer script of one table. The last test reads the
 * server's sources, since an update in place may leave columns in another order than the script
 * has them.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { openTestDatabase } from '../../testing/database.ts'
import { openShop } from '../../testing/shops.ts'
import type { Database } from './database.ts'
import { ensureSchema, markComplete } from './schema.ts'

/** Updates the database, and returns why all rows were copied, if they were. */
async function update(database: Database, script?: string): Promise<string | null> {
  // Stays null unless the hook below runs, so null means that no copy was begun, not merely that
  // no reason was given.
  let reason: string | null = null
  await ensureSchema(database, script, {
    beforeCopying: async (given) => {
      reason = given
      return database
    },
  })
  return reason
}

/** What an older version may have lacked, had besides, or had in another form. */
const AGE = `
drop table ledger_days cascade;
alter table sales drop column earned_share cascade;
alter table online_orders drop column paid_to_platform cascade;
alter table refunds drop column charged cascade, drop column charged_currency cascade;
alter table customers alter created_at drop default, add older_column text, alter name drop not null;
drop index customers_store_id_name_idx;
drop trigger recheck_channels on users;
drop policy "members read" on customers;
create policy "all read" on customers using (true);
grant select on app.secrets to anon;
revoke select on customers from authenticated;
revoke execute on function create_pos_sale(uuid, jsonb) from authenticated;
drop function app.online_price(numeric, numeric, numeric) cascade;
create function app.online_price(price numeric) returns numeric language sql as 'select price';
create or replace function app.touch() returns trigger language plpgsql as 'begin return new; end';
create function older_procedure() returns void language sql as '';
create view older_view as select id from sales;
update app.standard_roles set description = 'Sells' where name = 'cashier';
update roles set description = 'Sells' where name = 'cashier';
alter table app.restorable drop column action, add older_column text not null default 'x';
update app.installation set schema_hash = 'older';`

// The order matters: the rows go in under the present schema, then `AGE` takes away columns,
// rights and functions, and the update has to bring them back around those rows.
test('an update changes what differs, and leaves the rows where they are', async () => {
  const backend = await openTestBackend()
  const { database } = backend
  await markComplete(database)
  const shop = await openShop(backend, 'Ada')
  await database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // The numbers make the expected `earned_share` recognisable: 116 less 16 tax is 100, against
  // items of 50, which gives 2.
  await database.query(
    `with customer as (insert into customers (store_id, name) values ($1, 'Ben') returning id),
       sale as (insert into sales (store_id, customer_id, total, tax_amount, payment_method) select $1, id, 116, 16, 'cash' from customer returning id)
     insert into sale_items (store_id, sale_id, quantity, price, subtotal) select $1, id, 1, 50, 50 from sale`,
    [shop.id],
  )
  // The second only names the payment of the first.
  await database.query(
    `with checkout as (insert into app.shop_checkouts (request_key, request, amount, currency, status)
         values (gen_random_uuid(), '{}', 5, 'KES', 'paid') returning id),
       orders as (insert into online_orders
           (store_id, order_number, total_amount, payment_reference, payment_status, order_status)
         values ($1, 'W1', 5, 'MKT-1', 'paid', 'cancelled'), ($1, 'W2', 5, 'MKT-1', 'paid', 'cancelled'),
           ($1, 'W3', 7, 'MKT-1', 'failed', 'cancelled')
         returning id, order_number),
       payment as (insert into app.checkout_payments (reference, checkout_id, status)
         select 'MKT-1', id, 'applied' from checkout)
     insert into app.checkout_orders (order_id, checkout_id, position)
     select orders.id, checkout.id, 1 from orders, checkout where order_number <> 'W2'`,
    [shop.id],
  )
  // Two refunds of 55 each, half of the 110 paid, one unsent and one sent. Half of the 99 charged
  // is 49.50, and the result lists that once: the refund already sent gets no charged amount.
  await database.query(
    `with payment as (insert into app.payments (store_id, provider, reference, amount, currency, charged, receipt, paid_at)
       values ($1, 'stripe', 'cs_1', 110, 'EUR', 99, 'pi_1', now()) returning *)
     insert into refunds (store_id, amount, provider, reference, sent_at)
     select store_id, 55, provider, receipt, sent_at from payment, (values (null), (now())) refund (sent_at)`,
    [shop.id],
  )
  // The second feed gave them under known names besides.
  await database.query(
    `with source as (insert into merchant_ingestion_sources (store_id, name) values ($1, 'Old'), ($1, 'Full') returning id, name)
     insert into app.imported_values (record_id, source_id, fields)
     select gen_random_uuid(), id, '{"custom:bestand": "12", "custom:sell_price": "9", "custom:ek_netto": "3,20", "custom:web_price": "8", "custom:reorder_level": "2"}'::jsonb from source
     union all select gen_random_uuid(), id, '{"stock": 12, "price": 9, "cost_price": 3, "online_price": 8, "threshold": 2}' from source where name = 'Full'`,
    [shop.id],
  )
  // Words were searched with their accents.
  await database.query(
    `with product as (insert into products (store_id, name) values ($1, 'Água') returning id)
     insert into app.listing_words (product_id, names, words, listed, stocked, featured, since)
     select id, 'água:1A', 'água', 1, 1, 0, now() from product`,
    [shop.id],
  )
  // PostgreSQL gives a table a new `relfilenode` whenever it rewrites or recreates it, so an
  // unchanged number shows that the rows were not moved.
  const files = () =>
    database.query(
      `select relname, relfilenode from pg_class where relkind = 'r' and relname in ('sales', 'customers') order by 1`,
    )
  // Taken before `AGE`, which therefore must not rewrite `sales` or `customers` itself. Dropping a
  // column or a default, or adding a column without a default, changes the catalogue alone.
  const before = await files()
  await database.script(AGE)

  expect(await update(database)).toBeNull()
  expect(await files()).toEqual(before)
  // One row gathers all the checks. W2 is absent from `paid_to_platform` because it has no row in
  // `app.checkout_orders`, so the amounts owed are the 5 of W1 and the 7 of W3, without a second
  // 5. `Old` had values under custom names alone and gets its fields marked as the merchant's,
  // while `Full` also had the known names and stays null. `role_follows` would be null, not true,
  // if the store had no cashier.
  expect(
    await database.query(`select c.name, s.earned_share,
        (select description from roles where name = 'cashier' and store_id = s.store_id) <> 'Sells' as role_follows,
        exists (select from app.restorable where table_name = 'products') as is_restorable,
        to_regclass('ledger_days') is not null as has_table, to_regclass('older_view') is null as lost_view,
        has_table_privilege('authenticated', 'customers', 'select') as is_open,
        has_table_privilege('anon', 'app.secrets', 'select') as leaks,
        array(select order_number from online_orders where paid_to_platform order by 1) as paid_to_platform,
        array(select amount from refunds where by_platform and sent_at is null order by 1) as owed_to_shoppers,
        array(select charged || ' ' || charged_currency from refunds where charged is not null) as to_send_by_card,
        exists (select from app.jobs where name = 'listings.refresh' and payload -> 'changesWords' = 'true') as indexes_words,
        (select json_object_agg(name, field_ownership) from merchant_ingestion_sources) as own_fields
      from customers c join sales s on s.customer_id = c.id`),
  ).toEqual([
    {
      name: 'Ben',
      earned_share: 2,
      role_follows: true,
      is_restorable: true,
      has_table: true,
      lost_view: true,
      is_open: true,
      leaks: false,
      paid_to_platform: ['W1', 'W3'],
      owed_to_shoppers: [5, 7],
      to_send_by_card: ['49.50 EUR'],
      indexes_words: true,
      own_fields: {
        Old: {
          stock: 'merchant',
          price: 'merchant',
          cost_price: 'merchant',
          threshold: 'merchant',
          online_price: 'merchant',
        },
        Full: null,
      },
    },
  ])
  await backend.close()
})

/**
 * `columns` follows directly after the key, so it must begin with a comma or be empty. The `app`
 * schema has to exist because the update keeps its own record in `app.installation`.
 */
const small = (columns: string, rest = '') => `create schema app;
create table gifts (id int primary key${columns});
${rest}`

// `copies` is a pattern for the reason, or null where no copy may happen. In the last two cases an
// update in place would put `label` after `note`. That harms nobody until `give` inserts without
// naming columns: 'Pen' would land in `note` and '"Blue"' in `label`.
test.each([
  { change: 'a value that has no place', from: ', note text', to: '', copies: /note/ },
  { change: 'another type', from: ', note text', to: ', note jsonb', copies: /note/ },
  { change: 'a column amid the others', from: ', note text', to: ', label text, note text', copies: null },
  {
    change: 'the same, with a procedure that counts on their order',
    from: ', note text',
    to: ', label text, note text',
    rest: `create function give() returns void language sql as $$ insert into gifts values (2, 'Pen', '"Blue"') $$;`,
    copies: /give/,
  },
])('$change', async ({ from, to, rest, copies }) => {
  const { database, close } = await openTestDatabase('none')
  await ensureSchema(database, small(from))
  await markComplete(database)
  // The inner quotes make the text valid JSON, so that it can still be read as `jsonb` in the case
  // that changes the type.
  await database.query(`insert into gifts values (1, '"Red"')`)
  const reason = await update(database, small(to, rest))
  // `toMatch` also fails on null, so this proves that a copy took place, not just what its reason
  // was.
  if (copies) expect(reason).toMatch(copies)
  else expect(reason).toBeNull()
  // After the copy the columns stand as in the script, so the unnamed insert must fill `label`
  // with 'Pen'.
  if (rest) await database.query('select give()')
  // `note` is missing from the first case's new table, so just the key is asked for there.
  const order = to.includes('label') ? 'id, label, note' : 'id'
  expect(await database.query(`select ${order} from gifts order by id`)).toMatchObject([
    { id: 1 },
    ...(rest ? [{ label: 'Pen' }] : []),
  ])
  await close()
})

// `checkOrder` looks at the functions in the schema, not at the SQL that the server sends, which
// this test covers instead.
test('the server names the columns that it fills, since their order may differ', () => {
  const files = readdirSync('backend', { recursive: true, encoding: 'utf8' })
  // Finds a table name followed directly by `values` or `select`, even on the next line; a column
  // list in between prevents the match. Tests are left out.
  const unnamed = files
    .filter((file) => /^(server|functions)\/.*(?<!\.test)\.ts$/.test(file))
    .flatMap(
      (file) =>
        readFileSync(`backend/${file}`, 'utf8').match(/insert into [\w.]+\s+(values|select)\b/gi) ?? [],
    )
  // The comparison is exact: a further unnamed insert fails the test, and so does a second copy of
  // this one.
  expect(unnamed).toEqual(['insert into app.installation values'])
})
