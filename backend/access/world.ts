import { randomUUID } from 'node:crypto'
import { seedDemo } from '../demo/demo.ts'
import {
  AGENCY_CLIENT_STORE,
  DEMO_PEOPLE,
  DEMO_STORE,
  type DemoPerson,
  KNOWN_GIFT_CARD,
  KNOWN_GOODS,
  WHOLESALE_STORE,
} from '../demo/known.ts'
import type { Row } from '../server/database/database.ts'
import { storeSecret } from '../server/vault.ts'
import { openAgency } from '../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { addOperator } from '../testing/operators.ts'
import { StoreRows, tablesOf } from '../testing/rows.ts'
import { addShopper } from '../testing/shoppers.ts'
import { addEmployee, openShop, type Shop, sessionToken } from '../testing/shops.ts'

/**
 * A name added here widens `Intruder`, and `tokens` in `openWorld` then fails to compile until it
 * has a token for it.
 */
export const INTRUDERS = [
  'visitor',
  'shopper',
  'rival',
  'cashier',
  'rivalAgency',
  'uncheckedOperator',
  'uncheckedAgent',
] as const
export type Intruder = (typeof INTRUDERS)[number]

/** The demo's people, whose rows the intruders aim at. */
export type Keeper = 'owner' | 'supplier' | 'agency' | 'client' | 'operator' | 'builder' | 'customer'

/**
 * A request can be filled in twice from this: with `targets` to reach for others' rows, or with
 * `own` and `ownRows` to use what the rivals may rightly touch.
 */
export interface World {
  backend: TestBackend
  tokens: Record<Intruder | Keeper, string>
  /** What `@name` stands for in a request: a row of the table of that name, `@store` or `@agency`. */
  targets: Record<string, string>
  /** The rivals' own `@store` and `@agency`. */
  own: Record<string, string>
  /** The rivals' own row in each table of a store or an agency. */
  ownRows: Record<string, string>
  /** Every id that was there before the intruders came. */
  victimIds: Set<string>
}

/**
 * Rows under this id belong to the platform itself, and `keepOnly` spares them.
 */
const PLATFORM = '00000000-0000-0000-0000-000000000001'
/**
 * Gives a subquery in brackets, not an id, so it can stand inside the larger statements below. The
 * code goes in unescaped, which suits the demo's fixed codes.
 */
const storeCoded = ({ code }: { code: string }) => `(select id from stores where store_code = '${code}')`
const CLIENT = storeCoded(AGENCY_CLIENT_STORE)
/**
 * The `limit 1` matters: a store can buy from several suppliers, and a subquery used as a value
 * fails on more than one row.
 */
const BUYER_ACCOUNT = `(select id from b2b_buyer_accounts where buyer_store_id = ${storeCoded(DEMO_STORE)} limit 1)`

/** Where not any row of a table will do. */
const NAMED_TARGETS = {
  app: 'select client_id from mv_connect_clients where applicant_user_id is not null',
  buyerAccount: `select ${BUYER_ACCOUNT}`,
  buyerOrder: `update b2b_invoices set online_order_id = coalesce(online_order_id, (select id from online_orders where store_id = b2b_invoices.store_id limit 1))
    where id = (select id from b2b_invoices where buyer_account_id = ${BUYER_ACCOUNT} limit 1) returning online_order_id`,
  cartLine: 'select id from shopping_carts where customer_id in (select id from marketplace_customers)',
  clientRequest: `insert into agency_b2b_conversion_requests (store_id, vendor_type) values (${CLIENT}, 'supplier') returning id`,
  clientStore: `select ${CLIENT}`,
  clientTicket: `select ticket_number from support_tickets where store_id = ${CLIENT}`,
  clientWorkflow: `select id from automation_workflows where store_id = ${CLIENT}`,
  giftCard: `select id from gift_cards where code = '${KNOWN_GIFT_CARD.code}'`,
  keyPair: 'select pair_id from api_keys where store_id is not null',
  agencyMember: 'select user_id from agency_members',
  agencyApp: 'select client_id from mv_connect_clients order by agency_id nulls last',
  agencyTicket: 'select ticket_number from support_tickets where agency_id is not null',
  unclaimedPayment: 'select id from pending_c2b_payments where outcome is null',
  ticket: `select ticket_number from support_tickets where store_id = ${storeCoded(DEMO_STORE)}`,
  product_variants: `select id from product_variants where sku = '${KNOWN_GOODS.coffee.sku}'`,
  products: `select product_id from product_variants where sku = '${KNOWN_GOODS.coffee.sku}'`,
  returnNumber: `select return_number from returns where store_id = ${storeCoded(DEMO_STORE)}`,
  shopperOrder: 'select o.id from marketplace_customers m, app.shopper_orders(m.id) o',
  wholesaler: `select ${storeCoded(WHOLESALE_STORE)}`,
}

/**
 * Matches lowercase ids, the way Postgres prints them, anywhere in a text, so it works on JSON and
 * on array output alike. A text without any gives an empty list rather than null.
 */
export const idsIn = (text: string) => text.match(/[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g) ?? []

/**
 * Gives a demo person a token whose session is already recorded as an operator's or an agency
 * member's, where they are one.
 */
async function signIn(backend: TestBackend, person: DemoPerson) {
  const { database } = backend
  const [user] = await database.query<Row>('select * from users where email = $1', [
    DEMO_PEOPLE[person].email,
  ])
  // Chosen here so that the token and the session rows below carry the same id.
  const session = randomUUID()
  const token = await sessionToken(backend, String(user?.id), 3600, session)
  // One statement covers every kind of person. The first insert takes effect just for a super
  // admin and the second just for agency members, so a plain shopper gets neither row. Postgres
  // runs the insert in the `with` part even though nothing reads from it.
  await database.query(
    `with operator as (insert into app.operator_sessions (session_id, user_id) select $1, id from users where id = $2 and is_super_admin)
     insert into app.agency_sessions (session_id, agency_id) select $1, agency_id from agency_members where user_id = $2`,
    [session, user?.id],
  )
  return { user: user ?? {}, token }
}

/** One row of every table: the demo store's where it has one, and a made-up one where the table is empty. */
async function findTargets({ database }: TestBackend, owner: Row) {
  const tables = await tablesOf(database)
  const [store = {}] = await database.query<Row>('select * from stores where store_code = $1', [
    DEMO_STORE.code,
  ])
  // These two are set first, and `??=` below keeps them, so made-up rows hang on the demo store
  // and its owner and not on whichever row comes first.
  const knownRows: Record<string, Row> = { stores: store, users: owner }
  for (const { name, columns } of tables) {
    // True sorts before false under `desc`, so a row of the demo store wins over the others, and
    // rows without a store come last.
    const order = columns.some((column) => column.name === 'store_id')
      ? `store_id = '${store.id}' desc nulls last,`
      : ''
    // `ctid`, the row's physical place, breaks ties and works for tables without an `id`.
    const [row] = await database.query<Row>(`select * from ${name} order by ${order} ctid limit 1`)
    if (row) knownRows[name] ??= row
  }
  const rows = new StoreRows(database, tables, knownRows)
  const targets: Record<string, string> = { store: String(store.id), agency: String(knownRows.agencies?.id) }
  const victimIds = new Set<string>()
  for (const { name, columns } of tables) {
    const row = await rows.row(name)
    // The row is still asked for above, so the table is filled, but without an `id` it cannot be a
    // target.
    if (!columns.some((column) => column.name === 'id')) continue
    targets[name] = String(row.id)
    // Gathers all ids of the table, not just the target's, so that a leak of any other row can be
    // recognised too. An empty table gives null.
    const [all] = await database.query<{ ids: string }>(`select array_agg(id)::text as ids from ${name}`)
    for (const id of idsIn(all?.ids ?? '')) victimIds.add(id)
  }
  const [wholesaler = {}] = await database.query<Row>(
    `select * from stores where id = ${storeCoded(WHOLESALE_STORE)}`,
  )
  // Must come before the loop below, whose `buyerOrder` query looks for an online order in the
  // invoice's own store.
  await new StoreRows(database, tables, { stores: wholesaler, users: owner }).row('online_orders')
  // These overwrite the general targets of the same name: `products`, for instance, becomes the
  // coffee's product instead of the first one found.
  for (const [name, sql] of Object.entries(NAMED_TARGETS)) {
    const [row] = await database.query<Row>(sql)
    // Takes the first column whatever it is called, as the queries return ids, ticket numbers and
    // client ids.
    const [value] = Object.values(row ?? {})
    // Stops here, with the name, since a missing target would otherwise turn into the text
    // `undefined` and requests would miss for the wrong reason.
    if (!value) throw new Error(`The demo has no ${name}`)
    targets[name] = String(value)
  }
  return { targets, victimIds }
}

/** An owner of the agency who has not entered the sign-in code. */
async function addUncheckedAgent(backend: TestBackend, agencyId?: string) {
  // Their role is a full `owner`, so what sets them apart from a member who went through `signIn`
  // is that no row is added to `app.agency_sessions`.
  const [member] = await backend.database.query<{ id: string }>(
    `with person as (insert into users (email, name) values ('unchecked@agency.test', 'Unchecked') returning id)
     insert into agency_members (agency_id, user_id, role) select $1, id, 'owner' from person returning user_id as id`,
    [agencyId],
  )
  return sessionToken(backend, String(member?.id))
}

/**
 * Gives the rivals a row of their own in the tables that belong to a store or an agency.
 */
async function addOwnRows({ database }: TestBackend, rival: Shop, agencyId: string) {
  const tables = await tablesOf(database)
  const rowOf = async (table: string, id: string) =>
    (await database.query<Row>(`select * from ${table} where id = $1`, [id]))[0] ?? {}
  // With these three as known rows, what is made for the other tables hangs on the rivals and not
  // on the demo.
  const rows = new StoreRows(database, tables, {
    agencies: await rowOf('agencies', agencyId),
    stores: await rowOf('stores', rival.id),
    users: await rowOf('users', rival.ownerId),
  })
  const ownRows: Record<string, string> = {}
  for (const { name, columns } of tables) {
    // The pattern is anchored at both ends, so `store_id` counts but `buyer_store_id` does not.
    const isOwned = columns.some((column) => /^(store|agency)_id$/.test(column.name))
    // A membership would change who the rival is.
    if (isOwned && name !== 'agency_members') ownRows[name] = String((await rows.row(name)).id)
  }
  return ownRows
}

/** Deletes the rows of all other stores and agencies, but for the platform's own. */
export async function keepOnly(database: TestBackend['database'], ownIds: World['own']) {
  const tables = await tablesOf(database)
  // A table with both columns gets two deletions, so a row must pass both to stay: one of the kept
  // store but of another agency goes. A null stays, because `not in` is then null and not true.
  const deletions = tables.flatMap(({ name, columns }) =>
    (['store', 'agency'] as const)
      .filter((owner) => columns.some((column) => column.name === `${owner}_id`))
      .map((owner) => `delete from ${name} where ${owner}_id not in ('${ownIds[owner]}', '${PLATFORM}');`),
  )
  // In the `replica` role Postgres skips foreign key checks and ordinary triggers, so the order of
  // the tables does not matter. Nothing cascades either, so rows that pointed to a deleted one are
  // left as they are. The role is set back for the session's later work.
  await database.script(
    `set session_replication_role = replica; ${deletions.join('\n')} set session_replication_role = default`,
  )
}

/** Switches on and fills in what the demo leaves out, so that each request reaches its guard. */
async function equip(backend: TestBackend, targets: World['targets']) {
  // Needs the finished `targets`, as it changes the demo store and the very return that requests
  // will name.
  const { database } = backend
  const { store } = targets
  // Several of these updates have no `where` and touch the whole table, which suits a throwaway
  // database. They run before the rivals are opened, so the rivals' later rows keep their own
  // values. The media jobs each point to their own id as the product.
  await database.script(`
    update deployment_config set feature_overrides = '{"advertising.enabled": true, "storefront.marketplace_enabled": true}';
    update stores set feed_token = 'feed-token' where id = '${store}';
    update merchant_ingestion_sources set feed_url = 'http://127.0.0.1:9/feed';
    update agency_domains set kind = 'custom';
    update sourcing_escrows set quote_id = null;
    update returns set status = 'pending' where id = '${targets.returns}';
    update media_generation_jobs set request = jsonb_build_object('target', jsonb_build_object('product_id', id));
    update product_variants set price = 0 where sku = '${KNOWN_GOODS.mug.sku}';`)
  // The name becomes part of a column name, which a query parameter cannot stand for, so this list
  // has to stay fixed text.
  for (const name of ['paystack_secret_key', 'stripe_webhook_secret']) {
    // The settings hold the id of a stored secret, not the secret, so the secret is stored first
    // and its id written here.
    await database.query(`update payment_settings set ${name}_vault_id = $2 where store_id = $1`, [
      store,
      await storeSecret(backend, `${name}_${store}`, 'secret'),
    ])
  }
}

/** The demo with a row in every table, and seven callers who have no business with most of it. */
export async function openWorld(): Promise<World> {
  const backend = await openTestBackend()
  const { database } = backend
  await seedDemo(backend)
  const signedIn = (person: DemoPerson) => signIn(backend, person)
  const owner = await signedIn('owner')
  // Has to run before any intruder is added, or their own ids would count as victims' and reading
  // their own rows would look like a leak.
  const { targets, victimIds } = await findTargets(backend, owner.user)
  await equip(backend, targets)

  // The rival is a full owner of another store, so a request of theirs is turned away for whose
  // row it is, not for a lack of role.
  const rival = await openShop(backend, 'Rival')
  await database.query(`select app.provision_store($1, 'retail')`, [rival.id])
  const rivalAgency = await openAgency(backend)
  const shopper = await addShopper(backend)
  // Gives the newcomer a profile, so that they are a shopper in the store's eyes too;
  // `throwOnError` stops the setup if that fails.
  await backend.client(shopper.token).rpc('get_or_create_shopper_profile').throwOnError()
  // This is the demo store and not the rival's: the cashier works for the victim, and so tests
  // what staff may not do in their own shop.
  const store = { id: String(targets.store), ownerId: String(owner.user.id), token: owner.token }
  // `shopper` is the newcomer, while `customer` is the demo's own shopper, whose orders and cart
  // are among the targets. A visitor has no session and sends the public `anon` key.
  const tokens = {
    visitor: backend.keys.anon,
    shopper: shopper.token,
    rival: rival.token,
    cashier: await addEmployee(backend, store, 'cashier'),
    rivalAgency: rivalAgency.owner.token,
    uncheckedOperator: (await addOperator(backend, ['all'], { verified: false })).token,
    uncheckedAgent: await addUncheckedAgent(backend, targets.agency),
    owner: owner.token,
    supplier: (await signedIn('supplier')).token,
    agency: (await signedIn('agency')).token,
    client: (await signedIn('client')).token,
    operator: (await signedIn('operator')).token,
    builder: (await signedIn('builder')).token,
    customer: (await signedIn('shopper')).token,
  }
  const ownIds = { store: rival.id, wholesaler: rival.id, clientStore: rival.id, agency: rivalAgency.id }
  const ownRows = await addOwnRows(backend, rival, rivalAgency.id)
  return { backend, tokens, targets, own: ownIds, ownRows, victimIds }
}
