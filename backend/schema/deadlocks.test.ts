/*
 * Lets many kinds of store work run at the same time on a real database server, and expects that
 * no deadlock occurs and that errors are limited to orderly refusals. `openStore` sets up a store
 * with goods, units, a gift card, a customer and a wholesale order. The first test keeps a table
 * of named actions, from which ten workers draw at random, and afterwards looks at the errors, at
 * which actions got through, at the listings and at the server's own count of deadlocks. The
 * second test races two writes on one order and looks at the books. Both are skipped unless a
 * server is configured.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Json } from '@/foundation/backend/database'
import { Random } from '../demo/random.ts'
import { stockSweep } from '../server/shopify/shopify.jobs.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { runJobs } from '../testing/jobs.ts'
import { openSellingShop } from '../testing/shoppers.ts'

// The embedded database runs one transaction at a time.
const hasServer = Boolean(process.env.TEST_DATABASE_URL)

/**
 * One generator serves all the workers, so which of them gets which number depends on when replies
 * arrive. Together with `random()` in the queries this means that a failed run can't be counted on
 * to repeat itself step by step.
 */
const random = new Random('deadlocks')
/**
 * Gives each item a random key and sorts a new list by it, so the list passed in keeps its order.
 * Mixed order is the point of many actions here: two calls that name the same rows in opposite
 * order would block each other if a procedure took its locks in the order given.
 */
const shuffle = <T>(list: readonly T[]) =>
  list
    .map((one) => ({ one, place: random.next() }))
    .sort((a, b) => a.place - b.place)
    .map(({ one }) => one)

let backend: TestBackend
beforeAll(async () => {
  if (hasServer) backend = await openTestBackend()
})
// Without a server nothing was opened, hence the `?.`.
afterAll(() => backend?.close())

/**
 * The row type is only a claim to the compiler and converts nothing. By default it calls each
 * column a string, so callers that calculate convert first.
 */
const sql = <T = Record<string, string>>(text: string, ...values: unknown[]) =>
  backend.database.query<T>(text, values)

/**
 * Leaves a store ready for all the actions, with ids the actions can use directly. It needs
 * `backend`, so it can only be called from within a test.
 */
async function openStore() {
  const shop = await openSellingShop(backend)
  await sql(`select app.provision_store($1, 'retail')`, shop.id)
  await sql(
    `update stores set settings = '{"returns_enabled": true}', marketplace_status = 'active',
       listing_status = 'approved' where id = $1`,
    shop.id,
  )
  // Makes four products with two variants each, eight in all, at a price of 10 and a cost of 4.
  // Both variants of Thing 4 are tracked by barcode and the other six by quantity. SKUs are the
  // product's name with the number behind it, such as 'Thing 12'. The `stock` part runs although
  // the final select doesn't read it, as Postgres carries out writes in a `with` regardless.
  const goods = await sql<{ product: string; variant: string; mode: string; sku: string; name: string }>(
    `with product as (
       insert into products (store_id, name, is_online_enabled)
       select $1, 'Thing ' || n, true from generate_series(1, 4) n returning id, name
     ), variant as (
       insert into product_variants (store_id, product_id, sku, name, price, cost_price, is_default, tracking_mode)
       select $1, id, name || n, n, 10, 4, n = 1, case when name = 'Thing 4' then 'barcode' else 'quantity' end
       from product, generate_series(1, 2) n returning *
     ), stock as (
       insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 100000 from variant
     )
     select product_id as product, id as variant, tracking_mode as mode, sku, name from variant`,
    shop.id,
  )
  // Gives each of the two coded variants 400 units, with codes made from the SKU and a number, so
  // the codes of one variant can't meet those of the other.
  await sql(
    `insert into barcode_inventory (store_id, variant_id, barcode)
     select store_id, id, sku || n from product_variants, generate_series(1, 400) n
     where store_id = $1 and tracking_mode = 'barcode'`,
    shop.id,
  )
  const [card] = await sql(
    `insert into gift_cards (store_id, code, value, balance, status, maximum_usage_percentage)
     values ($1, 'GIFT', 100000, 100000, 'active', 50) returning id`,
    shop.id,
  )
  const [customer] = await sql(
    `insert into customers (store_id, name) values ($1, 'Buyer') returning id`,
    shop.id,
  )
  // Orders 10000 of each variant. 'ship wholesale' sends one each of two variants at a time, so
  // even if all 500 turns went to it, no line would be used up.
  const [order] = await sql(
    `with account as (
       insert into b2b_buyer_accounts (store_id, customer_id, payment_terms, credit_limit)
       values ($1, $2, 'net30', 1000000) returning id)
     insert into b2b_purchase_orders (store_id, buyer_account_id, po_number, payment_terms, total, line_items)
     select $1, id, 'PO-1', 'net30', 1000, $3::text::jsonb from account returning id`,
    shop.id,
    customer?.id,
    JSON.stringify(goods.map(({ variant }) => ({ variant_id: variant, quantity: 10000, unit_price: 10 }))),
  )
  const owner = backend.client(shop.token)
  await owner.rpc('b2b_confirm_purchase_order', { p_purchase_order_id: order?.id ?? '' }).throwOnError()
  return { ...shop, owner, goods, card: card?.id, customer: customer?.id, wholesaleOrder: order?.id ?? '' }
}

/**
 * Payments that have come in and are not yet matched to anything. Other code builds on this exact
 * text: `anyOne` adds an `order by` behind it, and 'settle an invoice' replaces its opening
 * `select id`, so it has to start that way and end in its conditions.
 */
const UNCLAIMED = `select id from pending_c2b_payments where store_id = $1 and status = 'confirmed' and outcome is null`

type Store = Awaited<ReturnType<typeof openStore>>

test.runIf(hasServer)('what happens at the same time in a store never deadlocks', async () => {
  await sql(`update deployment_config set mode = 'marketplace'`)
  // Two stores, because an online checkout may hold goods from both and so touch rows of both in
  // one transaction.
  const stores = [await openStore(), await openStore()]
  // Every change of stock that is shared also writes the store's one waiting job.
  await sql(
    `with source as (
       insert into merchant_ingestion_sources (store_id, name, source_type) values ($1, 'Shop', 'shopify_pull') returning *)
     insert into app.shopify_stock (variant_id, store_id, source_id, inventory_item_id, agreed)
     select v.id, v.store_id, source.id, v.id, 0 from source join product_variants v using (store_id)`,
    stores[0]?.id,
  )
  const shoppers = await sql(
    `with person as (
       insert into users (email, name) select gen_random_uuid() || '@shopper.test', 'Shopper' from generate_series(1, 2)
       returning id, email)
     insert into marketplace_customers (user_id, email, full_name) select id, email, 'Shopper' from person returning id`,
  )
  // Far fewer keys than checkouts, so that several workers send the same key, at the same time and
  // with different contents.
  const keys = Array.from({ length: 4 }, () => random.uuid())
  // Picks different variants, one piece of each. With a count of 0 the list is empty, and there
  // are never more than the store's eight.
  const some = (store: Store, count = 2) =>
    shuffle(store.goods)
      .slice(0, count)
      .map(({ variant }) => ({ variant_id: variant, quantity: 1 }))
  // The text must end where an `order by` can follow, and must return a column called `id`. The
  // result is undefined when nothing matches, which callers take as nothing to do. The row isn't
  // reserved: another worker may pick it too, or change it before it is used.
  const anyOne = async (text: string, ...values: unknown[]) => {
    const [row] = await sql(`${text} order by random() limit 1`, ...values)
    return row?.id
  }

  // Opens a return and approves it, leaving the last step to the caller: `settle` refunds it,
  // 'exchange' swaps it. Gives null when the store has no suitable purchase yet.
  const returned = async (store: Store, isOnline: boolean, most = 3) => {
    // A return belongs to one purchase. The inner select draws one at random, and the outer one
    // takes up to `most` of that purchase's lines, so all of them share the `purchase` read from
    // the first.
    const lines = await sql(
      `with line as (${
        isOnline
          ? `select i.id, i.order_id as purchase from online_order_items i join online_orders o on o.id = i.order_id
             where o.store_id = $1 and o.payment_status = 'paid' and o.order_status <> 'cancelled'`
          : `select id, sale_id as purchase from sale_items
             where store_id = $1 and coalesce(quantity_returned, 0) < quantity`
      }) select * from line where purchase = (select purchase from line order by random() limit 1) limit $2`,
      store.id,
      most,
    )
    const [line] = lines
    if (!line) return null
    const { data } = await store.owner
      .rpc('create_return', {
        p_store_id: store.id,
        p_channel: isOnline ? 'online' : 'pos',
        ...(isOnline ? { p_online_order_id: line.purchase } : { p_sale_id: line.purchase }),
        p_return_type: 'partial_refund',
        p_reason_code: 'other',
        p_items: lines.map(({ id = '' }) => ({ source_item_id: id, quantity: 1, condition: 'sellable' })),
      })
      .throwOnError()
    await store.owner.rpc('approve_return', { p_store_id: store.id, p_return_id: data ?? '' }).throwOnError()
    return data
  }
  const settle = async (store: Store, isOnline: boolean) => {
    const p_return_id = await returned(store, isOnline)
    if (!p_return_id) return
    await store.owner
      .rpc('process_return', {
        p_store_id: store.id,
        p_return_id,
        p_process_type: 'refund',
      })
      .throwOnError()
  }
  // The condition goes into the query's text; its default of 'true' keeps the `and` before it
  // valid when any order will do.
  const move = async (store: Store, changes: Record<string, string>, where = 'true') => {
    const id = await anyOne(`select id from online_orders where store_id = $1 and ${where}`, store.id)
    if (!id) return
    await store.owner
      .rpc('update_online_order', { p_store_id: store.id, p_order_id: id, p_changes: changes })
      .throwOnError()
  }

  // The keys are what failures are reported under and what the check at the end looks for. An
  // action that finds nothing to work on returns early and counts as done, so early turns, before
  // there are sales or payments, do no harm. The pricing rule takes the store's id as its own, so
  // repeated turns name the same rule for that store.
  const actions: Record<string, (store: Store) => PromiseLike<unknown>> = {
    sell: (store) => {
      // Half of the sales go on the gift card with nothing left to pay, and the others are paid in
      // cash: three items at 10 make 30. Spreading false adds nothing, so cash sales carry no card
      // field.
      const withCard = random.chance(0.5)
      const p_payload = {
        checkout_key: random.uuid(),
        items: some(store, 3).map((item) => ({ ...item, price: 10 })),
        total: withCard ? 0 : 30,
        ...(withCard && { gift_card_id: store.card ?? null }),
        payment_method: 'cash',
        payment_provider: 'cash',
      }
      return store.owner.rpc('create_pos_sale', { p_store_id: store.id, p_payload }).throwOnError()
    },
    'sell a unit that an order was given': async (store) => {
      // Looks for a unit that counts as sold because an order still pending or confirmed was given
      // it. Scanning that unit at the till makes the sale and the order compete for it.
      const [unit] = await sql(
        `select u.barcode, u.variant_id as variant from online_orders o join barcode_inventory u on u.id = any (o.stock_unit_ids)
         where o.store_id = $1 and o.order_status in ('pending', 'confirmed') and u.status = 'sold' order by random() limit 1`,
        store.id,
      )
      if (!unit) return
      // Leaves the unit's own variant out, so that it appears on one line only. Two or three other
      // lines remain.
      const others = some(store, 3).filter((item) => item.variant_id !== unit.variant)
      const items = [
        { variant_id: unit.variant, quantity: 1, scanned_barcodes: [unit.barcode] },
        ...others,
      ].map((item) => ({ ...item, price: 10 }))
      // The lines are mixed once more, as the scanned unit would otherwise always come first.
      const p_payload = {
        checkout_key: random.uuid(),
        items: shuffle(items) as Json[],
        total: 0,
        gift_card_id: store.card ?? null,
        payment_method: 'cash',
        payment_provider: 'cash',
      }
      await store.owner.rpc('create_pos_sale', { p_store_id: store.id, p_payload }).throwOnError()
    },
    'pay to the store’s number': (store) =>
      sql('select app.confirm_c2b_payment($1, 30, $2, null)', store.id, random.uuid()),
    'sell for a payment': async (store) => {
      // Payments come in at 30, which is what three items at 10 add up to. Two workers can find
      // the same payment here; the one that is too late has to be refused in an orderly way.
      const id = await anyOne(UNCLAIMED, store.id)
      if (!id) return
      const p_payload = {
        checkout_key: random.uuid(),
        items: some(store, 3).map((item) => ({ ...item, price: 10 })),
        total: 30,
        payment_method: 'mpesa_c2b',
        payment_provider: 'mpesa_c2b',
        c2b_payment_id: id,
      }
      await store.owner.rpc('create_pos_sale', { p_store_id: store.id, p_payload }).throwOnError()
    },
    'find the sale of a payment': async (store) => {
      const payment = await anyOne(UNCLAIMED, store.id)
      // Cash sales of 30 are those that 'sell' makes without the card, and they equal the amount
      // of a payment.
      const sale = await anyOne(
        `select id from sales where store_id = $1 and payment_method = 'cash' and total = 30`,
        store.id,
      )
      if (!payment || !sale) return
      await store.owner
        .rpc('resolve_payment', {
          p_store_id: store.id,
          p_payment_id: payment,
          p_outcome: 'tied',
          p_sale_id: sale,
        })
        .throwOnError()
    },
    'place an online order': () =>
      sql(
        'select app.place_checkout($1, $2::text::jsonb, $3, $4, $5)',
        random.pick(keys),
        JSON.stringify({
          items: shuffle(stores.flatMap((one) => some(one, random.between(0, 2)))),
          contact: {
            fullName: 'W',
            email: `${random.uuid()}@buyer.test`,
            phone: '0712',
            address: '',
            city: '',
            country: 'Kenya',
          },
          fulfillment_method: 'pickup',
          payment_method: 'card',
        }),
        random.chance(0.3) ? null : random.pick(shoppers).id,
        random.uuid(),
        random.uuid(),
      ),
    'pay for it': async () => {
      // Draws an open payment together with the amount of its checkout. The amount is passed on
      // times 100, so 20 is reported as 2000.
      const [payment] = await sql(
        `select p.reference, c.amount from app.checkout_payments p join app.shop_checkouts c on c.id = p.checkout_id
         where p.status = 'open' order by random() limit 1`,
      )
      if (payment)
        await sql(
          `select app.apply_checkout_payment($1, $2, 'KES')`,
          payment.reference,
          Number(payment.amount) * 100,
        )
    },
    'let it lapse': async () => {
      // May hit a checkout that another worker is paying for at that moment.
      const id = await anyOne(`select id from app.shop_checkouts where status = 'open'`)
      if (id) await sql('select app.release_checkout($1)', id)
    },
    'cancel an order': (store) => move(store, { order_status: 'cancelled' }),
    'refund an order': (store) => move(store, { payment_status: 'refunded' }, `payment_status = 'paid'`),
    'take back a sale': (store) => settle(store, false),
    'take back an order': (store) => settle(store, true),
    exchange: async (store) => {
      // One line comes back and one variant goes out in its place, for an online order in about
      // four of ten cases.
      const p_return_id = await returned(store, random.chance(0.4), 1)
      if (!p_return_id) return
      await store.owner
        .rpc('process_exchange', { p_store_id: store.id, p_return_id, p_replacements: some(store, 1) })
        .throwOnError()
    },
    'receive goods': (store) =>
      store.owner
        .rpc('write_product_rows', {
          p_store_id: store.id,
          p_rows: shuffle(store.goods.filter(({ mode }) => mode === 'quantity'))
            .slice(0, 4)
            .map(({ product, variant }) => ({
              product: { id: product },
              variants: [{ id: variant, stock_change: 1, cost_price: random.between(3, 5) }],
            })),
        })
        .throwOnError(),
    'count a shelf': (store) =>
      store.owner
        .rpc('change_variant_stock', {
          p_store_id: store.id,
          p_variant_id: random.pick(store.goods).variant,
          p_changes: { stock_change: 2 },
        })
        .throwOnError(),
    'sell out, and restock': async (store) => {
      // Leaves coded variants out, whose stock is the number of their available units and can't
      // simply be set.
      const goods = store.goods.filter(({ mode }) => mode === 'quantity')
      // Here stock is set outright, where other actions add to it. The goods are mixed anew for
      // each of the two passes, so the three that are restocked need not be the three that were
      // emptied: a variant can stay at 0 until a later turn.
      for (const stock of [0, 100000])
        await store.owner
          .rpc('write_product_rows', {
            p_store_id: store.id,
            p_rows: shuffle(goods)
              .slice(0, 3)
              .map(({ product, variant }) => ({
                product: { id: product },
                variants: [{ id: variant, stock }],
              })),
          })
          .throwOnError()
    },
    'change what a rule gives': (store) =>
      store.owner
        .rpc('save_pricing_rule', {
          p_store_id: store.id,
          p_rule_id: store.id,
          p_changes: { name: 'Rule', rule_type: 'percentage', discount_value: random.between(1, 50) },
          p_conditions: [],
        })
        .throwOnError(),
    'switch a category': (store) =>
      sql(
        'update categories set active = not active where id = (select min(id::text) from categories where store_id = $1)::uuid',
        store.id,
      ),
    'ship wholesale': (store) =>
      store.owner
        .rpc('b2b_record_fulfillment', {
          p_purchase_order_id: store.wholesaleOrder,
          p_line_items: some(store, 2),
        })
        .throwOnError(),
    'compare all stock with Shopify': async () => {
      // Runs the queued jobs alongside the other work. Jobs may fail here without failing the
      // test; a deadlock inside one would still show in the server's count at the end.
      await stockSweep.enqueue(backend.database, {})
      await runJobs(backend, { mayFail: true })
    },
    'top a gift card up': (store) =>
      store.owner
        .rpc('update_gift_card', {
          p_store_id: store.id,
          p_gift_card_id: store.card ?? '',
          p_changes: { value: 100000 + random.between(1, 100) },
        })
        .throwOnError(),
    'remove a unit': async (store) => {
      // Another worker may sell the unit between this query and the delete.
      const id = await anyOne(
        `select id from barcode_inventory where store_id = $1 and status = 'available'`,
        store.id,
      )
      await store.owner
        .from('barcode_inventory')
        .delete()
        .eq('id', id ?? '')
        .throwOnError()
    },
    'retire and restore a product': async (store) => {
      // Two separate calls, so for a moment other workers meet the product as deleted.
      const row = { p_table: 'products', p_store_id: store.id, p_id: random.pick(store.goods).product }
      await store.owner.rpc('soft_delete_row', row).throwOnError()
      await store.owner.rpc('restore_row', row).throwOnError()
    },
    'remove a size, and add it again': async (store) => {
      const { product, variant, sku, name } = random.pick(
        store.goods.filter(({ mode }) => mode === 'quantity'),
      )
      // The variants that are to stay. With two to a product this is the one other size.
      const others = store.goods.filter((one) => one.product === product && one.variant !== variant)
      // Passes over a unique violation only; any other error is thrown and reaches the worker that
      // ran the action.
      const save = async (p_product: object, p_variants: object[]) => {
        const { error } = await store.owner.rpc('update_product_with_variants', {
          p_store_id: store.id,
          p_product: { id: product, ...p_product },
          p_variants: p_variants as Json,
        })
        // A colleague may have added it again first.
        if (error && error.code !== '23505') throw error
      }
      // Sends the product without the chosen size, which is how that size is removed.
      await save(
        { has_variants: true },
        others.map((other) => ({ id: other.variant })),
      )
      // Sends the size with its old SKU and name but no id. `store.goods` isn't renewed, so it
      // goes on listing the id from the set-up.
      await save({}, [{ sku, name, price: 10, cost_price: 4, stock: 100000 }])
    },
    'settle an invoice': async (store) => {
      // Writes an invoice of 30 with three lines of 10. The statement returns a row for each line,
      // all with the same invoice id, so the first one will do.
      const [invoice] = await sql(
        `with invoice as (
           insert into collections (store_id, customer_id, amount, due_date) values ($1, $2, 30, '2030-01-01') returning *)
         insert into collection_items (store_id, collection_id, is_product, variant_id, description, quantity, unit_price)
         select $1, id, true, variant::uuid, 'x', 1, 10
         from invoice, jsonb_array_elements_text($3::text::jsonb) variant returning collection_id as id`,
        store.id,
        store.customer,
        JSON.stringify(some(store, 3).map((item) => item.variant_id)),
      )
      // Reads the payment's transaction number under the name `id`, because that is the column
      // `anyOne` returns. Without a waiting payment the reference is sent as null.
      const number = await anyOne(UNCLAIMED.replace('select id', 'select transaction_id as id'), store.id)
      await store.owner
        .rpc('pay_invoice_as_sale', {
          p_store_id: store.id,
          p_collection_id: invoice?.id ?? '',
          p_payload: { payment_method: 'mpesa', payment_reference: number ?? null },
        })
        .throwOnError()
    },
    'post what a sale cost, while cost prices change': async (store) => {
      // The descending order puts 5001 first. The lines below then debit 1 to the first account
      // and credit 1 to the second, so the entry balances.
      const accounts = await sql(
        `select id from chart_of_accounts where store_id = $1 and account_code in ('5001', '1201') order by account_code desc`,
        store.id,
      )
      const { product, variant } = random.pick(store.goods)
      const sale = await anyOne('select id from sales where store_id = $1', store.id)
      // The two calls run side by side, so that the posting and the change of cost overlap. Only
      // the second throws by itself; the error of the first is looked at afterwards, since one
      // kind of it is acceptable.
      const [posted] = await Promise.all([
        store.owner.rpc('create_journal_entry', {
          p_store_id: store.id,
          p_header: { entry_number: random.uuid(), reference_type: 'SALE_COGS', reference_id: sale ?? null },
          p_lines: accounts.map(({ id = '' }, at) => ({
            account_id: id,
            debit_amount: at ? 0 : 1,
            credit_amount: at,
          })),
        }),
        store.owner
          .rpc('update_product_with_variants', {
            p_store_id: store.id,
            p_product: { id: product },
            p_variants: [{ id: variant, cost_price: random.pick([3, 4, 5]) }],
          })
          .throwOnError(),
      ])
      // Another page may have posted it first.
      if (posted.error && posted.error.code !== '23505') throw posted.error
    },
    'write in the books': async (store) => {
      // Takes four of the eight accounts in random order. Even positions are debited 1 and odd
      // ones credited 1, two of each, so an entry balances as long as the number of lines is even.
      // The changing order makes entries reach the same accounts by different ways.
      const accounts = await sql(
        `select id from chart_of_accounts where store_id = $1
           and account_code in ('1001', '1105', '1201', '2003', '2101', '4001', '4004', '5001') order by random() limit 4`,
        store.id,
      )
      await store.owner
        .rpc('create_journal_entry', {
          p_store_id: store.id,
          p_header: {
            entry_number: random.uuid(),
            entry_date: '2026-01-01',
            reference_type: 'MANUAL',
            description: 'x',
          },
          p_lines: accounts.map(({ id = '' }, at) => ({
            account_id: id,
            debit_amount: at % 2 ? 0 : 1,
            credit_amount: at % 2 ? 1 : 0,
          })),
        })
        .throwOnError()
    },
  }

  // Sets, so a message that comes back many times is listed once.
  const done = new Set<string>()
  const failures = new Set<string>()
  const names = Object.keys(actions)
  await Promise.all(
    Array.from({ length: 10 }, async () => {
      // A worker waits for each action before it draws the next, so up to ten run at once. Ten
      // times 50 makes 500 turns, which gives each of the 27 actions between 18 and 19 on average.
      for (let round = 0; round < 50; round++) {
        const name = random.pick(names)
        // Handles a refusal on the spot, as a rejected promise would end `Promise.all` while other
        // workers were still busy. P0001 and P0002 are the codes for an exception raised by a
        // procedure and for no data found. Anything else is kept as a failure, including a
        // deadlock, which Postgres reports as 40P01, and errors without a code.
        await actions[name]?.(random.pick(stores)).then(
          () => done.add(name),
          // Two may want the same return, order or last unit: those are refused with a reason.
          ({ code, message }) => /^P000[12]$/.test(code) || failures.add(`${name}: ${message}`),
        )
      }
    }),
  )
  expect([...failures]).toEqual([])
  // Each action must have got through at least once. One that was refused at every turn is missing
  // from `done`, and shows here even though its refusals were passed over above.
  expect([...done].sort()).toEqual(names.sort())
  // Shoppers find what is on sale, whichever transaction was the last.
  expect(
    await sql(
      `select variant_id, in_stock, final_price from marketplace_products_view where store_id = any ($1)
      except select variant_id, in_stock, round(price / (1 - r.discount_value / 100), 1)
      from app.listings l left join pricing_rules r on r.id = l.store_id`,
      stores.map(({ id }) => id),
    ),
  ).toEqual([])
  // Also counts those that a procedure caught.
  const [{ deadlocks } = {}] = await sql<{ deadlocks: number }>(
    'select deadlocks::int from pg_stat_database where datname = current_database()',
  )
  // The server counts per database and adds up over time, so this covers the set-up and the jobs
  // as well as the actions.
  expect(deadlocks).toBe(0)
})

test.runIf(hasServer)(
  'a refund that is noted while its order counts as paid again moves no money',
  async () => {
    const { id, owner } = await openStore()
    const orders = await sql(
      `insert into online_orders (store_id, order_number, total_amount, payment_method)
     select $1, gen_random_uuid(), 40, 'cash' from generate_series(1, 10) returning id`,
      id,
    )
    // Used twice for each order: first to have it paid, then to say so again while the refund is
    // being noted.
    const move = (p_order_id = '') =>
      owner
        .rpc('update_online_order', { p_store_id: id, p_order_id, p_changes: { payment_status: 'paid' } })
        .throwOnError()
    for (const order of orders) {
      // The caller chooses the refund's id, so the same id can be used to report it as sent.
      const [p_order_id = '', p_refund_id] = [order.id, random.uuid()]
      await move(p_order_id)
      // Refunds 15 of the 40, and must be finished before the race starts, as both sides of it
      // build on this refund. In the race the call that notes the refund has no `throwOnError`, so
      // its refusal comes back as a result that is ignored, while the other call must succeed.
      await owner
        .rpc('refund_order_in_part', { p_store_id: id, p_order_id, p_refund_id, p_amount: 15 })
        .throwOnError()
      // It may come too late, and is refused then.
      await Promise.all([
        owner.rpc('mark_refund_sent', { p_store_id: id, p_refund_id, p_by_transfer: true }),
        move(p_order_id),
      ])
    }
    // Asks only for accounts whose balance isn't zero, so the list must be empty whichever call
    // came first in each of the ten rounds. Amounts that cancel each other out would not show.
    expect(
      await sql(
        `select balance from chart_of_accounts where store_id = $1 and account_code in ('1001', '1002') and balance <> 0`,
        id,
      ),
    ).toEqual([])
  },
)
