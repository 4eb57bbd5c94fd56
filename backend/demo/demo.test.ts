/*
 * Checks the seeded demo data as a whole, on one test backend that is filled once and shared by
 * all tests. Some tests sign in through the client, as an app would, to see what a person can
 * reach; others query the database directly to compare figures that were written by different
 * parts of the seeding. A change to the seeding that updates one side of such a pair and not the
 * other fails here.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { seedDemo } from './demo.ts'
import {
  DEMO_PEOPLE,
  DEMO_STORE,
  type DemoPerson,
  KNOWN_CUSTOMER,
  KNOWN_GIFT_CARD,
  KNOWN_GOODS,
  RIVAL_STORE,
} from './known.ts'

let backend: TestBackend

// Seeding is slow and the tests don't change the shop's data, so it happens once. A test that did
// change it would affect those after it.
beforeAll(async () => {
  backend = await openTestBackend()
  await seedDemo(backend)
})
afterAll(() => backend.close())

/**
 * Gives each caller a client of its own, so that one person's session doesn't replace another's
 * within the tests.
 */
async function signedIn(who: DemoPerson) {
  const client = backend.client()
  const { error } = await client.auth.signInWithPassword({
    email: DEMO_PEOPLE[who].email,
    password: backend.settings.demoPassword,
  })
  // The client hands back a failed sign-in as a value; throwing it here shows the real cause
  // instead of a puzzling empty result later.
  if (error) throw error
  return client
}

// Pairs each person with the exact stores they belong to. The operator and the shopper can sign in
// but have no store, hence the empty lists.
test.each<[DemoPerson, string[]]>([
  ['owner', [DEMO_STORE.name]],
  ['admin', [DEMO_STORE.name]],
  ['manager', [DEMO_STORE.name]],
  ['marketing', [DEMO_STORE.name]],
  ['developer', [DEMO_STORE.name]],
  ['cashier', [DEMO_STORE.name]],
  ['staff', [DEMO_STORE.name]],
  ['rival', [RIVAL_STORE.name]],
  ['operator', []],
  ['shopper', []],
])('%s signs in and works in %j', async (who, stores) => {
  const client = await signedIn(who)
  // The id comes from the session and not from the seeding, so this also proves that the sign-in
  // led to a known user.
  const { data: session } = await client.auth.getUser()
  const { data } = await client
    .from('user_stores')
    .select('stores(store_name, setup_complete)')
    .eq('user_id', session.user?.id ?? '')
    .throwOnError()
  // An extra membership fails as much as a missing one, and so does a store whose setup isn't
  // complete.
  expect(data).toEqual(stores.map((store_name) => ({ stores: { store_name, setup_complete: true } })))
})

/** Each answers a row for every figure that disagrees with another. */
const DISAGREEMENTS = {
  'stock and the books': `
    select a.store_id, a.balance, goods.worth from chart_of_accounts a join (
      select v.store_id, sum(t.stock * v.cost_price) as worth from inventory_tracking t join product_variants v on v.id = t.variant_id group by 1
    ) goods using (store_id) where a.account_code = '1201' and a.balance <> goods.worth`,
  'coded units and what was sold': `
    select v.sku, units.sold, lines.sold from product_variants v
    join lateral (select count(*) as sold from barcode_inventory u where u.variant_id = v.id and u.status <> 'available') units on true
    join lateral (select (select coalesce(sum(i.quantity), 0) from sale_items i where i.inventory_id = v.id)
      + (select coalesce(sum(i.quantity), 0) from online_order_items i join online_orders o on o.id = i.order_id
         where i.variant_id = v.id and o.payment_status = 'paid')
      - (select coalesce(sum(r.quantity_returned), 0) from return_items r where r.inventory_id = v.id and r.restocked) as sold) lines on true
    where v.tracking_mode = 'barcode' and units.sold <> lines.sold`,
  'debits and credits of an entry': `
    select e.entry_number from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id
    group by e.id having sum(l.debit_amount) <> sum(l.credit_amount) or sum(l.debit_amount) <> e.total_debit`,
  'the two sides of the trial balance': `
    select store_id from trial_balance group by store_id having sum(debit_balance) <> sum(credit_balance)`,
  'purchases and their entries': `
    with purchases as (
      select id::text, total as paid, 'SALE' as kind from sales
      union all select id::text, total_amount, 'ONLINE_ORDER' from online_orders where payment_status = 'paid'
    )
    select p.id from purchases p
    left join journal_entries e on e.reference_id = p.id and e.reference_type = p.kind
    left join journal_entries c on c.reference_id = p.id and c.reference_type = p.kind || '_COGS'
    where e.id is null or c.id is null or p.paid <> (select coalesce(sum(l.debit_amount), 0) from journal_entry_lines l
      join chart_of_accounts a on a.id = l.account_id and a.account_code in ('1001', '1002') where l.journal_entry_id = e.id)`,
  'gift cards, store credits and invoices with what the books say is owed': `
    select a.account_code, a.balance, owed.total from chart_of_accounts a join (
      select store_id, '2003' as account_code, sum(balance) as total from gift_cards group by 1
      union all select store_id, '2300', sum(balance) from store_credits group by 1
      union all select store_id, '1101', sum(credit_used) from b2b_buyer_accounts group by 1
      union all select store_id, '1101', sum(balance) from collections c where status <> 'written_off'
        and not exists (select from collection_items i where i.collection_id = c.id) group by 1
    ) owed using (store_id, account_code) where a.balance <> owed.total`,
  'gift cards and the sales that they paid for': `
    select g.code from gift_cards g left join lateral (
      select sum((u ->> 'amount_used')::numeric) as used, count(*) as uses from sales s, jsonb_array_elements(s.used_gift_cards) u
      where u ->> 'id' = g.id::text) s on true
    where g.value - g.balance <> coalesce(s.used, 0) or g.redemption_count <> s.uses`,
  'customers and their purchases': `
    select c.name from customers c
    join lateral (select count(*) as times from sales where customer_id = c.id) s on true
    join lateral (select count(*) as times from online_orders where customer_id = c.id and payment_status = 'paid') o on true
    where c.total_purchases <> s.times + o.times`,
  'sale prices and what the goods cost': `
    select sku from inventory_view where online_sale_price <= cost_price`,
  'time and the shop: something lies in the future': `
    select id from sales where created_at > now() union all select id from online_orders where greatest(created_at, paid_at) > now()
    union all select id from journal_entries where created_at > now() union all select id from returns where created_at > now()`,
}

// Each query compares two independent records of the same fact and selects only mismatches. For
// coded goods, for example, 3 units sold in the shop plus 2 in paid online orders minus 1
// restocked return must leave 4 units that aren't available. Left joins and coalesce keep records
// without a counterpart in view, such as a gift card that no sale has used, which must still have
// its full balance.
test.each(Object.entries(DISAGREEMENTS))('agree: %s', async (_, sql) => {
  // An empty list means agreement; otherwise the failure prints the offending rows, which shows
  // where to look.
  expect(await backend.database.query(sql)).toEqual([])
})

test('the shop has what every page wants to show', async () => {
  // Large counts are compared within the query and come back as true or false, so the seeding may
  // vary a little: 1501 sales pass, 1500 don't. Products and return states are exact. A product
  // counts only with a picture, so a failed upload lowers the 150.
  const [found] = await backend.database.query(
    `select (select count(*) from products p where p.store_id = s.id and p.image is not null) as products,
       (select count(*) from sales where store_id = s.id) > 1500 as sales,
       (select count(*) from online_orders where store_id = s.id) > 300 as orders,
       (select count(*) from inventory_tracking where store_id = s.id and stock = 0) between 1 and 40 as sold_out,
       (select count(distinct status) from returns where store_id = s.id) as return_states,
       (select storefront_domain from cms_settings where store_id = s.id) as product_links
     from stores s where store_code = $1`,
    [DEMO_STORE.code],
  )
  // The link domain must follow the settings of this backend, not a fixed address.
  expect(found).toEqual({
    products: 150,
    sales: true,
    orders: true,
    sold_out: true,
    return_states: 4,
    product_links: backend.settings.storefrontUrl,
  })
})

test('what tests count on is there', async () => {
  // A good that is missing, isn't the default variant or has 5 or fewer in stock drops out of the
  // result and makes the list too short.
  const goods = await backend.database.query<{ name: string; sku: string; price: number }>(
    'select name, sku, price from inventory_view where sku = any ($1) and stock > 5 and is_default order by price',
    [Object.values(KNOWN_GOODS).map(({ sku }) => sku)],
  )
  // The rows come sorted by price, so KNOWN_GOODS has to list its goods from cheapest to dearest:
  // 1250, 1390, 9800. A new price that changes this order means moving the entry too.
  expect(goods).toEqual(Object.values(KNOWN_GOODS))
  // The inner join finds the card only if it belongs to a customer, and the comparison then
  // requires that it is hers and still holds all 5000. Any seeded sale paid with it would break
  // this.
  const [card] = await backend.database.query(
    'select c.name, c.email, g.balance from gift_cards g join customers c on c.id = g.customer_id where code = $1',
    [KNOWN_GIFT_CARD.code],
  )
  expect(card).toEqual({ ...KNOWN_CUSTOMER, balance: KNOWN_GIFT_CARD.value })
})

test('the second store sees nothing of the first', async () => {
  const client = await signedIn('rival')
  // The id is read past the client, directly from the database, because the rival shouldn't be
  // able to look it up.
  const [store] = await backend.database.query<{ id: string }>(
    'select id from stores where store_code = $1',
    [DEMO_STORE.code],
  )
  // The names stay literal types, not plain strings, so that a typed client can check them.
  const tables = [
    'products',
    'sales',
    'customers',
    'online_orders',
    'journal_entries',
    'gift_cards',
    'expenses',
  ] as const
  for (const table of tables) {
    // Asks for the exact count without fetching rows. The filter names the first store, so the
    // rival's own rows don't count.
    const { count } = await client
      .from(table)
      .select('*', { count: 'exact', head: true })
      .eq('store_id', store?.id ?? '')
      .throwOnError()
    // Comparing the name along with the count makes a failure say which table leaks, as in sales
    // with 12 instead of 0.
    expect([table, count]).toEqual([table, 0])
  }
})
