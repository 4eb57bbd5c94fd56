/*
 * Checks, against one test backend and one shop, what people in different roles may change or see
 * and what the activity log records of it. The setup opens the shop, signs in one client per
 * standard role and seeds rows whose ids are kept for the tests. Most calls then go through those
 * clients, as the app's would, while direct database queries prepare rows or read the log. Vitest
 * runs the tests in the order written and nothing is reset between them, so a later test sees what
 * earlier ones changed. Seeded names and amounts return in later expectations and have to be
 * changed together with them.
 */
import { strFromU8, unzipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { addOperator } from '../testing/operators.ts'
import { addEmployee, openShop, type Shop } from '../testing/shops.ts'

type Client = ReturnType<TestBackend['client']>
/**
 * The order matters: the permission tests collect roles in this order and compare them with this
 * list filtered. The constant tuple also gives the Role type, so a role added here needs no second
 * declaration.
 */
const ROLES = ['owner', 'admin', 'manager', 'marketing', 'developer', 'cashier', 'staff'] as const
type Role = (typeof ROLES)[number]

let backend: TestBackend
let shop: Shop
/**
 * Empty until beforeAll fills them, hence the casts. Code that runs while the module loads must
 * not read tokens, clients or ids. The functions in ACTIONS may mention them because they are
 * called only once a test runs.
 */
const tokens = {} as Record<Role, string>
const clients = {} as Record<Role, Client>
const ids = {} as Record<
  | 'customer'
  | 'orderer'
  | 'receivable'
  | 'expense'
  | 'card'
  | 'bank'
  | 'tier'
  | 'campaign'
  | 'promotion'
  | 'variant'
  | 'sale'
  | 'order',
  string
>

/**
 * Runs a statement as the database's own connection and answers with the id of its first row, or
 * '' when none came back. The shop's id is always $1, so the values passed in start at $2. Since
 * "returning id" is appended to the text, the statement must end where such a clause can follow;
 * an update works as well as an insert.
 */
const insert = async (sql: string, ...values: unknown[]) =>
  (await backend.database.query<{ id: string }>(`${sql} returning id`, [shop.id, ...values]))[0]?.id ?? ''

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  // Accounts 1001 and 1002 and the expense category 'Rent & Lease' are used further down but no
  // statement here inserts them, so they have to exist once the shop is set up.
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // The owner comes with the shop and uses its token; the other six roles each get an employee of
  // their own. Roles that tests invent later, such as 'web', are not in these records.
  for (const role of ROLES) {
    tokens[role] = role === 'owner' ? shop.token : await addEmployee(backend, shop, role)
    clients[role] = backend.client(tokens[role])
  }

  // Dated a day back so that it does not count as a customer just added. The cashier is refused a
  // change to this one, yet may save again a customer it has added a moment ago, as the till's
  // test shows.
  ids.customer = await insert(
    `insert into customers (store_id, name, created_at) values ($1, 'Amina', now() - interval '1 day')`,
  )
  ids.orderer = await insert(
    `insert into customers (store_id, name, created_at) values ($1, 'Buyer', now() - interval '1 day')`,
  )
  // The wholesale account belongs to Amina ($2), while Buyer ($3) is the person who orders on it.
  // Changing Buyer's email is therefore a separate action below, refused to marketing although
  // marketing may change Amina. The first insert sits in a with clause so that its new id can feed
  // the second.
  await insert(
    `with account as (insert into b2b_buyer_accounts (store_id, customer_id) values ($1, $2) returning id)
     insert into b2b_buyer_users (store_id, buyer_account_id, customer_id, role) select $1, id, $3, 'buyer' from account`,
    ids.customer,
    ids.orderer,
  )
  // The reference and the amount come back in the activity log's test as the label 'INV-00007' and
  // the summary '$18,200.00'.
  ids.receivable = await insert(
    `insert into collections (store_id, customer_id, reference_number, amount, due_date) values ($1, $2, 'INV-00007', 18200, current_date)`,
    ids.customer,
  )
  ids.expense = await insert(
    `insert into expenses (store_id, date, description, amount) values ($1, current_date, 'Rent', 500)`,
  )
  ids.card = await insert(
    `insert into gift_cards (store_id, code, value, balance) values ($1, 'GIFT', 20, 20)`,
  )
  // Account number 111 is the old value that the activity log's test expects. The permission test
  // for bank details rewrites only the method's name, with the same text, so the number is still
  // there when that test runs.
  ids.bank = await insert(
    `insert into invoice_payment_settings (store_id, method_name, method_type, instructions, account_details, display_order, qr_code_data)
     values ($1, 'Bank transfer', 'bank_transfer', '', '{"bank": "Equity", "account_number": "111"}', 1, '')`,
  )
  ids.tier = await insert(`insert into customer_tiers (store_id, name, sort_order) values ($1, 'Gold', 1)`)
  ids.campaign = await insert(
    `insert into campaigns (store_id, name, start_date, end_date) values ($1, 'Sale', current_date, current_date)`,
  )
  ids.promotion = await insert(`insert into promotions (store_id, name) values ($1, 'Ten off')`)
  const product = await insert(`insert into products (store_id, name) values ($1, 'Mug')`)
  // The cost of 60 is what the test of costs searches for in the answers. The same 60 is stored in
  // the sale, its line and its journal entry below; a different figure in one of them would lower
  // the count for every role that sees costs.
  ids.variant = await insert(
    `insert into product_variants (store_id, product_id, sku, name, price, cost_price, is_default, created_at)
     values ($1, $2, 'MUG', 'Default', 100, 60, true, now() - interval '1 day')`,
    product,
  )
  ids.order = await insert(
    `insert into online_orders (store_id, order_number, total_amount, subtotal) values ($1, 'WEB-1', 100, 100)`,
  )
  await insert(
    `insert into delivery_pricing_tiers (store_id, tier_name, delivery_fee) values ($1, 'Near', 1)`,
  )
  // Total and cost differ, 100 against 60, so finding 60 in an answer shows the cost and not the
  // price.
  ids.sale = await insert(
    `insert into sales (store_id, total, total_cogs, payment_method) values ($1, 100, 60, 'cash')`,
  )
  await insert(
    `insert into sale_items (store_id, sale_id, quantity, price, subtotal, items)
     values ($1, $2, 1, 100, 100, '{"name": "Mug", "cost_price": 60}')`,
    ids.sale,
  )
  // Tied to the sale by reference_id, which is how the test of costs finds this entry again.
  await insert(
    `insert into journal_entries (store_id, reference_type, reference_id, entry_date, entry_number, total_debit)
     values ($1, 'SALE_COGS', $2, current_date, 'COGS-1', 60)`,
    ids.sale,
  )
})
afterAll(() => backend.close())

/** Refused, or no row was there for this person to change. */
const refused = ({ error, data }: { error: { code: string } | null; data: unknown }) =>
  error ? error.code === '42501' : Array.isArray(data) && data.length === 0

/**
 * Shorthand for the roles in many of the rows below. The order inside an allowed list does not
 * matter, since the test filters ROLES by it.
 */
const money: Role[] = ['owner', 'admin', 'manager']
/**
 * Each row holds the words for the test's title, the roles that may do it and the attempt itself.
 * Updates and inserts on tables end in select, because a change that row rules filter out gives no
 * error, only an empty list; without select the data would be null and the attempt would pass for
 * allowed. Some calls name a random id: any error other than 42501, such as one for a missing row,
 * still counts as having been let through.
 */
const ACTIONS: [
  action: string,
  allowed: Role[],
  act: (client: Client) => PromiseLike<Parameters<typeof refused>[0]>,
][] = [
  [
    'change bank details',
    ['owner', 'admin'],
    (client) =>
      client
        .from('invoice_payment_settings')
        .update({ method_name: 'Bank transfer' })
        .eq('id', ids.bank)
        .select('id'),
  ],
  [
    'change what invoices say',
    ['owner', 'admin'],
    (client) =>
      client.rpc('upsert_store_settings', {
        p_table: 'invoice_settings',
        p_store_id: shop.id,
        p_settings: { terms: 'Pay' },
      }),
  ],
  [
    "choose the store's alerts",
    ['owner', 'admin'],
    (client) =>
      client
        .from('merchant_notification_prefs')
        .upsert({ store_id: shop.id, event_key: 'order_received', email_enabled: false })
        .select('event_key'),
  ],
  [
    'say how long customers can return',
    ['owner', 'admin', 'manager'],
    (client) => client.rpc('set_returns_window_days', { p_store_id: shop.id, p_days: 30 }),
  ],
  [
    'edit what is owed',
    money,
    (client) =>
      client.rpc('save_collection', {
        p_store_id: shop.id,
        p_collection_id: ids.receivable,
        p_items: [],
        p_values: { customer_id: ids.customer, amount: 18200, due_date: '2030-01-01' },
      }),
  ],
  [
    'write off a debt',
    money,
    (client) =>
      client.rpc('write_off_collection', { p_store_id: shop.id, p_collection_id: crypto.randomUUID() }),
  ],
  [
    'delete a debt',
    money,
    (client) =>
      client.rpc('soft_delete_row', {
        p_store_id: shop.id,
        p_table: 'collections',
        p_id: crypto.randomUUID(),
      }),
  ],
  [
    'edit an expense',
    money,
    (client) => client.from('expenses').update({ notes: 'Paid late' }).eq('id', ids.expense).select('id'),
  ],
  [
    'issue a gift card',
    [...money, 'marketing'],
    (client) =>
      client.rpc('issue_gift_card', { p_store_id: shop.id, p_card: { code: crypto.randomUUID(), value: 5 } }),
  ],
  [
    'redirect a gift card',
    [...money, 'marketing'],
    (client) =>
      client.rpc('update_gift_card', {
        p_store_id: shop.id,
        p_gift_card_id: ids.card,
        p_changes: { issued_to: 'Me' },
      }),
  ],
  [
    'change a customer',
    [...money, 'marketing'],
    (client) => client.from('customers').update({ address: 'Elsewhere' }).eq('id', ids.customer).select('id'),
  ],
  [
    'take the address from somebody who orders wholesale, and with it their spending limit',
    money,
    (client) =>
      client
        .from('customers')
        .update({ email: `${crypto.randomUUID()}@example.test` })
        .eq('id', ids.orderer)
        .select('id'),
  ],
  [
    'change a tier',
    [...money, 'marketing'],
    (client) => client.from('customer_tiers').update({ name: 'Gold' }).eq('id', ids.tier).select('id'),
  ],
  [
    'change a campaign',
    ['owner', 'admin', 'marketing'],
    (client) => client.from('campaigns').update({ name: 'Sale' }).eq('id', ids.campaign).select('id'),
  ],
  [
    'change a promotion',
    ['owner', 'admin', 'marketing'],
    (client) => client.from('promotions').update({ name: 'Ten off' }).eq('id', ids.promotion).select('id'),
  ],
  [
    'change an order',
    ['owner', 'admin', 'manager'],
    (client) =>
      client.rpc('update_online_order', {
        p_store_id: shop.id,
        p_order_id: ids.order,
        p_changes: {},
      }),
  ],
  [
    'refund a part of an order',
    money,
    (client) =>
      client.rpc('refund_order_in_part', {
        p_store_id: shop.id,
        p_order_id: ids.order,
        p_refund_id: crypto.randomUUID(),
        p_amount: 1,
      }),
  ],
  [
    'say that a refund was sent',
    [...money, 'cashier'],
    (client) => client.rpc('mark_refund_sent', { p_store_id: shop.id, p_refund_id: crypto.randomUUID() }),
  ],
  [
    'close the online store',
    ['owner', 'admin', 'manager'],
    (client) => client.from('stores').update({ closure_message: 'Back soon' }).eq('id', shop.id).select('id'),
  ],
  [
    'change a delivery price',
    ['owner', 'admin', 'manager'],
    (client) =>
      client.from('delivery_pricing_tiers').update({ delivery_fee: 1 }).eq('store_id', shop.id).select('id'),
  ],
  [
    'write to customers',
    [...money, 'marketing'],
    (client) =>
      client
        .from('ecommerce_message_threads')
        .insert({ store_id: shop.id, customer_email: 'a@example.test' })
        .select('id'),
  ],
  [
    'change a collection of products',
    [...money, 'marketing'],
    (client) =>
      client
        .from('product_collections')
        .insert({ store_id: shop.id, name: crypto.randomUUID(), slug: crypto.randomUUID() })
        .select('id'),
  ],
  [
    'change a pricing rule',
    ['owner', 'admin'],
    (client) =>
      client.rpc('save_pricing_rule', { p_store_id: shop.id, p_rule_id: crypto.randomUUID(), p_changes: {} }),
  ],
  [
    'add a customer',
    [...money, 'marketing', 'cashier'],
    (client) => client.from('customers').insert({ store_id: shop.id, name: 'New' }).select('id'),
  ],
]

// Every role tries the action, also those expected to fail, so a right granted too widely fails
// the test just as a missing one does.
test.each(ACTIONS)('who may %s', async (_, allowed, act) => {
  const could: Role[] = []
  // One role after another, so that the list fills in the order of ROLES. For 'say that a refund
  // was sent' it must end as owner, admin, manager, cashier, although the row names them through
  // the money list.
  for (const role of ROLES) if (!refused(await act(clients[role]))) could.push(role)
  expect(could).toEqual(ROLES.filter((role) => allowed.includes(role)))
})

test('who runs the online store changes how a product is shown there, and nothing else of it', async () => {
  // The role holds the two online store permissions and none for products or stock. It has to be
  // stored before addEmployee can give it to somebody by name.
  await backend.database.query(
    `insert into roles (store_id, name, label, permissions) values ($1, 'web', 'Web', '["view_ecommerce", "manage_ecommerce"]')`,
    [shop.id],
  )
  const client = backend.client(await addEmployee(backend, shop, 'web'))
  // Mug is the one product seeded, so the first row is the one wanted. The default only keeps the
  // destructuring valid for an empty result.
  const [{ id } = { id: '' }] = await backend.database.query<{ id: string }>(
    `select id from products where store_id = $1`,
    [shop.id],
  )
  const products = { p_store_id: shop.id, p_product_ids: [id] }
  // The call answers with the ids of the products it changed, so a list holding just this id shows
  // that the change went through.
  const { data } = await client.rpc('set_website_products', { ...products, p_online: true, p_featured: true })
  expect(data).toEqual([id])
  // Gives the error code of an update on the product, or undefined when there was no error. Two
  // columns of the same row are tried: the search title goes through, while taking the product out
  // of use is refused with 42501.
  const change = async (values: { seo_title: string } | { is_active: boolean }) =>
    (await client.from('products').update(values).eq('id', id).select('id')).error?.code
  expect(await change({ seo_title: 'A mug' })).toBeUndefined()
  expect(await change({ is_active: false })).toBe('42501')
  // Marketing may change campaigns and promotions, yet neither it nor the developer may put
  // products on the website or take them off.
  for (const role of ['marketing', 'developer'] as const)
    expect(
      (await clients[role].rpc('set_website_products', { ...products, p_online: false })).error?.code,
    ).toBe('42501')
})

test('who may not open a page writes nothing behind it', async () => {
  // Sales are the only thing this role may view. It holds manage_customers and manage_expenses
  // without the matching view permissions, which is the case under test: a right to manage must
  // not work where the page itself is closed.
  await backend.database.query(
    `insert into roles (store_id, name, label, permissions) values
       ($1, 'floor', 'Floor', '["view_sales", "create_sales", "manage_sales", "manage_customers", "manage_expenses"]')`,
    [shop.id],
  )
  const client = backend.client(await addEmployee(backend, shop, 'floor'))
  // Made past the permission checks, so that the delete, the order line and the custom field have
  // a real order to aim at. A refusal then cannot come from a missing row.
  const order = await insert(
    `insert into online_orders (store_id, order_number, total_amount, subtotal) values ($1, 'WEB-2', 100, 100)`,
  )
  const store = { store_id: shop.id }
  const line = { product_name: 'Mug', quantity: 1, unit_price: 1, total_price: 1 }
  // Writes a custom field called 'note' on any kind of record. It is tried on an order and on an
  // expense, since such fields are another way to write behind a closed page.
  const setField = (p_entity_type: string, p_entity_id: string) =>
    client.rpc('custom_field_value_set', {
      ...{ p_store_id: shop.id, p_entity_type, p_entity_id },
      ...{ p_field_name: 'note', p_value: 'Mine', p_value_json: null },
    })
  // The attempts may run together because none should change anything. The update and the delete
  // ask for ids back, so that touching no row shows as an empty list; the plain inserts count as
  // refused only through error 42501.
  const written = await Promise.all([
    client.from('online_orders').insert({ ...store, order_number: 'WEB-3', total_amount: 1, subtotal: 1 }),
    client.from('online_orders').delete().eq('id', order).select('id'),
    client.from('online_order_items').insert({ ...store, ...line, order_id: order }),
    client
      .from('store_closure_exceptions')
      .insert({ ...store, exception_date: '2030-01-31', exception_type: 'closed' }),
    client.from('stores').update({ closure_message: 'Closed' }).eq('id', shop.id).select('id'),
    client.from('ecommerce_message_threads').insert({ ...store, customer_email: 'a@example.test' }),
    client.from('expenses').insert({ ...store, date: '2026-01-31', description: 'Taxi', amount: 5 }),
    setField('online_orders', order),
    setField('expenses', ids.expense),
  ])
  // Comparing position by position shows in a failure which attempt got through, where a single
  // yes or no would not.
  expect(written.map(refused)).toEqual(written.map(() => true))
})

test('costs are seen by those who manage stock or read reports', async () => {
  // Asks the catalogue endpoint for the cost column. Without a layout JSON.stringify drops that
  // key, so the request goes out as if it had never been named.
  const catalogue = (role: Role, layout?: string) =>
    backend.fetch('http://merovant.test/catalog-cache', {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'x-auth-token': tokens[role] },
      body: JSON.stringify({ storeId: shop.id, resource: 'products', layout, columns: ['cost_price'] }),
    })
  // Counts in how many of eight places a role can read the cost: six table or view queries and two
  // forms of the catalogue. Errors are not thrown, since a refused query leaves data null, which
  // becomes the text 'null' and counts as not seen.
  const seen = async (role: Role) => {
    const client = clients[role]
    const rows = await Promise.all([
      client.from('product_variants').select('cost_price').eq('id', ids.variant).single(),
      client.from('inventory_view').select('cost_price').eq('variant_id', ids.variant).single(),
      client.from('products').select('product_variants(cost_price)').eq('store_id', shop.id).single(),
      client.from('sales').select('total_cogs').eq('id', ids.sale).maybeSingle(),
      client.from('sale_items').select('items').eq('sale_id', ids.sale).maybeSingle(),
      client.from('journal_entries').select('total_debit').eq('reference_id', ids.sale).single(),
    ])
    const lists = [await catalogue(role), await catalogue(role, 'columns')]
    const answers = [
      ...rows.map(({ data }) => JSON.stringify(data)),
      ...(await Promise.all(lists.map((list) => list.text()))),
    ]
    // Looks for 60 straight after the name of a cost field. The optional bracket also accepts a
    // column given as a list: {"cost_price":60} and "cost_price":[60] both match,
    // {"cost_price":null} does not.
    return answers.filter((text) => /(cost_price|total_cogs|total_debit)":\[?60/.test(text)).length
  }
  const counts = await Promise.all(ROLES.map(async (role) => [role, await seen(role)]))
  // Nothing in between is allowed: a role reads the cost in all eight places or in none. A 7 or a
  // 1 means that one path disagrees with the others.
  expect(Object.fromEntries(counts)).toEqual({
    ...{ owner: 8, admin: 8, manager: 8, marketing: 8 },
    ...{ developer: 0, cashier: 0, staff: 0 },
  })
})

test('balances are seen by those who keep the books, and customers by those whose pages name them', async () => {
  await backend.database.query(
    `insert into roles (store_id, name, label, permissions)
     values ($1, 'warehouse', 'Warehouse', '["view_inventory", "manage_inventory"]'),
       ($1, 'bookkeeper', 'Bookkeeper', '["view_accounting"]')`,
    [shop.id],
  )
  // An update passed through the insert helper, which works because only "returning id" is added
  // to it. The odd figure 777 cannot be mistaken for a balance that came about otherwise.
  await insert(`update chart_of_accounts set balance = 777 where store_id = $1 and account_code = '1002'`)
  // The customer now belongs to the shop both by its own store_id and by this row, so the
  // warehouse's count of 0 has to hold against both.
  await backend.database.query('insert into customer_stores (store_id, customer_id) values ($1, $2)', [
    shop.id,
    ids.customer,
  ])
  const warehouse = backend.client(await addEmployee(backend, shop, 'warehouse'))
  // Gives the bank account's balance and the number of customers found. The account row itself
  // must be readable by everybody asked, since single() with throwOnError fails when it is
  // missing; only the balance may be null. The customer is read as a list because none is a valid
  // answer.
  const seenBy = async (client: Client) => {
    const bank = client.from('chart_of_accounts').select('account_name, balance').eq('account_code', '1002')
    const customer = client.from('customers').select('name').eq('id', ids.customer)
    const { balance } = (await bank.single().throwOnError()).data
    return [balance, (await customer.throwOnError()).data.length]
  }
  expect(await seenBy(clients.admin)).toEqual([777, 1])
  expect(await seenBy(clients.cashier)).toEqual([null, 1])
  expect(await seenBy(warehouse)).toEqual([null, 0])

  // What a store notes of its customers in fields of its own is on their page alone.
  const bookkeeper = backend.client(await addEmployee(backend, shop, 'bookkeeper'))
  // The bookkeeper reads the balance and the customer's name, but the next check refuses the same
  // person the custom fields kept on customers.
  expect(await seenBy(bookkeeper)).toEqual([777, 1])
  const notes = { p_store_id: shop.id, p_entity_type: 'customers' }
  const refusalOf = async (client: Client) =>
    (await client.rpc('custom_field_values_of_kind', notes)).error?.code
  expect(await Promise.all([warehouse, bookkeeper].map(refusalOf))).toEqual(['42501', '42501'])
  // All seven standard roles may read those fields, staff included, so the refusals above come
  // from the permissions of the two roles made here.
  const standardRefusals = await Promise.all(ROLES.map((role) => refusalOf(clients[role])))
  expect(standardRefusals).toEqual(ROLES.map(() => undefined))
})

test('a till that saves its new customer again after a lost response adds one customer', async () => {
  // The id is chosen by the client and stays the same for both saves, which is what makes the
  // second one find the first. The round with 0700 adds the row; the round with 0711 updates it,
  // and reading 0711 back shows that the repeat was neither refused nor ignored.
  const customer = { id: crypto.randomUUID(), store_id: shop.id, name: 'Juma' }
  for (const phone of ['0700', '0711']) {
    const { data } = await clients.cashier
      .from('customers')
      .upsert({ ...customer, phone })
      .select('phone')
      .single()
    expect(data).toEqual({ phone })
  }
})

test('a till gives no customer a tier, which sets prices', async () => {
  const customer = { id: crypto.randomUUID(), store_id: shop.id, name: 'Friend', email: 'friend@example.com' }
  const { cashier, manager } = clients
  // This refused insert must leave nothing behind, because the next one uses the same id and would
  // otherwise collide with it.
  expect((await cashier.from('customers').insert({ ...customer, tier: 'Gold' })).error?.message).toMatch(
    'tier',
  )
  // The cashier sends a creation date in the year 2000, and the stored year must be later. The
  // date matters because a customer just added is treated differently from an older one.
  const added = await cashier
    .from('customers')
    .insert({ ...customer, created_at: '2000-01-01' })
    .select('created_at')
    .single()
    .throwOnError()
  expect(new Date(added.data.created_at).getFullYear()).toBeGreaterThan(2000)

  const tier = (client: typeof cashier, name: string) =>
    client.from('customers').update({ tier: name }).eq('id', customer.id).select('tier')
  // The cashier gets an error that names the tier, not an empty list. The manager then makes the
  // very same change to the same customer, so it is the role that decides.
  expect((await tier(cashier, 'Gold')).error?.message).toMatch('tier')
  expect((await tier(manager, 'Gold')).data).toEqual([{ tier: 'Gold' }])
})

test('who sells may not turn a cash sale into one paid by a payment that came for another', async () => {
  const owner = backend.client(shop.token)
  const [payment, sale] = [crypto.randomUUID(), crypto.randomUUID()]
  // One statement stores a cash sale of 20 and a Stripe payment of 20 that is tied to no sale. The
  // amounts agree, so a mismatch cannot be the reason for the refusal.
  await backend.database.query(
    `with sale as (insert into sales (store_id, id, total, payment_method) values ($1, $3, 20, 'cash'))
     insert into app.payments (id, store_id, provider, reference, amount, currency, charged, paid_at)
     values ($2, $1, 'stripe', 'cs_late', 20, 'USD', 20, now())`,
    [shop.id, payment, sale],
  )
  const tie = { p_store_id: shop.id, p_payment_id: payment, p_outcome: 'tied', p_sale_id: sale }
  const cashier = backend.client(await addEmployee(backend, shop, 'cashier'))
  // The cashier has to try first, while the payment is still open; after the owner has tied it, a
  // failure would say nothing about the role.
  expect((await cashier.rpc('resolve_payment', tie)).error?.message).toMatch('Your role does not allow')
  await owner.rpc('resolve_payment', tie).throwOnError()
  // Exactly one entry is expected for the sale, the owner's, so neither the direct insert nor the
  // cashier's attempt may show up. The actor is only checked for being there, which keeps a
  // generated address out of the expectation.
  const logged = await backend.database.query(
    `select actor_email is not null as "isNamed", summary, changed from audit_log where entity_id = $1`,
    [sale],
  )
  const changed = {
    payment_method: { from: 'cash', to: 'stripe' },
    payment_reference: { from: null, to: 'cs_late' },
  }
  expect(logged).toEqual([{ isNamed: true, summary: '$20.00', changed }])
})

test('the activity log tells who changed what about money and stock, in words', async () => {
  const { admin: client } = clients
  const store = { p_store_id: shop.id }
  // This must stay the first change: its entry with 'account_number' marks where the query at the
  // end begins to read. Each later call is awaited in turn, because the expected entries follow
  // the order of time.
  await client
    .from('invoice_payment_settings')
    .update({ account_details: { bank: 'Equity', account_number: '222' } })
    .eq('id', ids.bank)
    .throwOnError()
  await client.rpc('write_off_collection', { ...store, p_collection_id: ids.receivable }).throwOnError()
  // The update needs the category's id, while the log is expected to show its name, 'Rent &
  // Lease'.
  const { data: category } = await client
    .from('expense_categories')
    .select('id')
    .eq('name', 'Rent & Lease')
    .single()
    .throwOnError()
  await client
    .from('expenses')
    .update({ amount: 700, category_id: category.id })
    .eq('id', ids.expense)
    .throwOnError()
  // The entry is labelled with the person the card was issued to, not with its code.
  await client
    .rpc('issue_gift_card', { ...store, p_card: { code: 'LOGGED', value: 50, issued_to: 'Amina' } })
    .throwOnError()
  await client
    .rpc('change_variant_stock', { ...store, p_variant_id: ids.variant, p_changes: { stock: 19 } })
    .throwOnError()
  await client
    .from('chart_of_accounts')
    .update({ account_name: 'Till' })
    .eq('account_code', '1001')
    .throwOnError()
  const accounts = await client
    .from('chart_of_accounts')
    .select('id')
    .in('account_code', ['1001', '1002'])
    .throwOnError()
  const [cash, bank] = accounts.data.map(({ id }) => id)
  // Credit and debit are both 300, so the entry balances, and the log sums it up as '$300.00'.
  // Posting it adds no entry of its own for the two accounts; the only account entry expected is
  // the renaming.
  await client
    .rpc('create_journal_entry', {
      ...store,
      p_header: {
        entry_number: 'JE-1',
        entry_date: '2026-01-31',
        description: 'Cash banked',
        reference_type: 'MANUAL',
      },
      p_lines: [
        { account_id: cash, credit_amount: 300 },
        { account_id: bank, debit_amount: 300 },
      ],
    })
    .throwOnError()
  const half = { store_id: shop.id, name: 'Half price', type: 'percentage', value: '50', status: 'active' }
  const { data: offer } = await client.from('promotions').insert(half).select('id').single().throwOnError()
  // The row is removed softly, yet the log has to call it 'promotions.delete', as a person would.
  await client.rpc('soft_delete_row', { ...store, p_table: 'promotions', p_id: offer.id }).throwOnError()

  // The admin has already left entries while the permissions were tested. Starting at the latest
  // change of an account number skips those, and the pattern on the address leaves out everybody
  // else. In jsonb the question mark asks whether a key exists.
  const entries = await backend.database.query(
    `select action, entity_label as label, summary, changed from audit_log
     where store_id = $1 and actor_email like 'admin-%' and occurred_at >= (
       select max(occurred_at) from audit_log where store_id = $1 and changed ? 'account_number')
     order by occurred_at`,
    [shop.id],
  )
  // Amounts are formatted in the summary but stay plain numbers in the changes: the expense shows
  // '$700.00' beside 500 to 700. Inserts and deletes list no changed fields.
  expect(entries).toEqual([
    {
      action: 'invoice_payment_settings.update',
      label: 'Bank transfer',
      summary: null,
      changed: { account_number: { from: '111', to: '222' } },
    },
    {
      action: 'collections.update',
      label: 'INV-00007',
      summary: '$18,200.00',
      changed: { status: { from: 'pending', to: 'written_off' } },
    },
    {
      action: 'expenses.update',
      label: 'Rent',
      summary: '$700.00',
      changed: { amount: { from: 500, to: 700 }, category: { from: null, to: 'Rent & Lease' } },
    },
    { action: 'gift_cards.insert', label: 'Amina', summary: '$50.00', changed: null },
    {
      action: 'inventory_tracking.update',
      label: 'Mug (MUG)',
      summary: null,
      changed: { stock: { from: 0, to: 19 } },
    },
    {
      action: 'chart_of_accounts.update',
      label: 'Till',
      summary: null,
      changed: { account_name: { from: 'Cash on Hand', to: 'Till' } },
    },
    { action: 'journal_entries.insert', label: 'Cash banked', summary: '$300.00', changed: null },
    { action: 'promotions.insert', label: 'Half price', summary: null, changed: null },
    { action: 'promotions.delete', label: 'Half price', summary: null, changed: null },
  ])
})

test("the store's people see what an operator did, and not the operator's address", async () => {
  const operator = await addOperator(backend)
  // The operator acts in the shop with a token of its own, not as one of its employees. The card's
  // holder, Otieno, appears nowhere else, so that name finds the entry afterwards.
  await backend
    .client(operator.token)
    .rpc('issue_gift_card', {
      p_store_id: shop.id,
      p_card: { code: 'SORRY', value: 50, issued_to: 'Otieno' },
    })
    .setHeader('x-store-context', '*')
    .throwOnError()
  const log = clients.owner.from('audit_log').select('actor_type, actor_email').eq('entity_label', 'Otieno')
  // Nothing is sent until the await below, so the filter added there belongs to the same request
  // and the limit applies to the rows made by 'Support'.
  const entry = clients.owner.from('journal_entries').select('created_by').order('created_at').limit(1)
  expect((await log.throwOnError()).data).toEqual([{ actor_type: 'super_admin', actor_email: 'Support' }])
  expect((await entry.eq('created_by', 'Support').throwOnError()).data).toHaveLength(1)
  // The export is a second way out for the address. The function answers with a link to a zip
  // archive, which is fetched and unpacked in memory; every file in it is searched as text and
  // none may contain the operator's email.
  const link = await clients.owner.functions.invoke('export-store-data', { body: { store_id: shop.id } })
  const files = unzipSync(new Uint8Array(await (await backend.fetch(link.data.download_url)).arrayBuffer()))
  expect(Object.values(files).filter((file) => strFromU8(file).includes(operator.email))).toEqual([])
})
