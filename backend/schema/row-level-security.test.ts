/*
 * Signs in as several kinds of caller on a seeded test database and really attempts the four acts
 * on one shop's rows, rolling each attempt back. The setup stores two shops and their people, then
 * works out from the grants which tables are open. The helper that tries one act feeds another
 * that runs through open tables and acts, and the tests compare its lists with those derived from
 * the declared access. Some tests ask the PostgreSQL catalogue instead, for grants without
 * policies, views, foreign keys and secret columns.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { asCaller, type Caller, type Queries, type Row } from '../server/database/database.ts'
import { openTestDatabase, type TestDatabase } from '../testing/database.ts'
import { insertion, StoreRows, type Table, tablesOf } from '../testing/rows.ts'
import { type Access, type Act, loadTableAccess } from '../testing/table-access.ts'

// Tries every table that is open to clients, and compares the result with the lists in ./access.
const EXPECTED = await loadTableAccess()
const ACTS: Act[] = ['select', 'insert', 'update', 'delete']

/**
 * Keeps the order of EXPECTED. The tests compare arrays with toEqual, which minds the order, so
 * the entries have to come in the order in which open is sorted.
 */
const tablesWhere = (holds: (access: Access) => unknown) =>
  EXPECTED.filter(([, access]) => holds(access)).map(([table]) => table)
/**
 * The callback's answer counts by its truthiness, so an optional list that a table leaves out
 * reads as a no.
 */
const expected = (may: (access: Access, act: Act) => unknown) =>
  Object.fromEntries(ACTS.map((act) => [act, tablesWhere((access) => may(access, act))]))
/**
 * The value 'anywhere' means readable without naming a store. Another truthy value of strangers
 * opens the table for reading once the shop is the context, as the tests below expect.
 */
const isPublic = ({ strangers }: Access, act: Act) => act === 'select' && strangers === 'anywhere'

let opened: TestDatabase
let open: Table[]
let rows: StoreRows
let shop: string
let owner: Caller
let cashier: Caller
let rival: Caller
let shopper: Caller
let rivalAgency: Caller
let uncheckedOperator: Caller
const visitor: Caller = { role: 'anon', userId: null, sessionId: null, claims: { role: 'anon' } }

/**
 * A class of its own tells the deliberate rollback from an error that the database raised.
 */
class Undo extends Error {}

/** Whether the caller gets at the shop's row of a table; whatever was done is undone. */
async function reaches(caller: Caller, context: string | null, table: Table, act: Act): Promise<boolean> {
  const target = await rows.row(table.name)
  const draft = act === 'insert' ? await rows.draft(table.name) : {}
  // A key of two columns gives "a" = $1 and "b" = $2. The values in key below follow the same
  // order of columns.
  const here = `from ${table.name} where ${table.primary.map((column, at) => `"${column}" = $${at + 1}`).join(' and ')}`
  const key = table.primary.map((column) => target[column])
  let reached = false
  // An update or delete that the policies keep from a row raises no error but skips it. So this
  // looks at whether the shop's row changed instead of waiting for a refusal.
  const change = async (inside: Queries) => {
    const become = (role: string) => inside.query(`select set_config('role', $1, true)`, [role])
    // xmin is the transaction that wrote this version of the row. An update changes it even when
    // the values stay the same, and after a delete there is no row, which gives undefined.
    const version = async () =>
      (await inside.query<Row>(`select xmin::text as version ${here}`, key))[0]?.version
    // The version is read as the session's own user, since the caller's select policies could hide
    // the row and make a change look like none.
    await become('none')
    const before = await version()
    // Rights to update may be granted column by column, so this looks for one that the caller
    // holds. Without any it falls back to a key column, and the update is then refused for lack of
    // the right. A delete makes no use of the column.
    const [free] = await inside.query<{ column: string }>(
      `select one as column from unnest($1::text[]) one where has_column_privilege($2, $3, one, 'update') limit 1`,
      [table.columns.map((column) => column.name), caller.role, table.name],
    )
    const column = free?.column ?? table.primary[0]
    await become(caller.role)
    // Without a where clause the statement hits whatever rows the policies leave open to the
    // caller. Comparing the version of the shop's row then tells whether that one was among them.
    await inside.query(
      act === 'delete' ? `delete from ${table.name}` : `update ${table.name} set "${column}" = "${column}"`,
    )
    await become('none')
    return before !== (await version())
  }
  try {
    await asCaller(opened.database, caller, context, async (inside) => {
      // A select succeeds if the row is visible. A refused insert throws, so a query that returns
      // at all counts as reached.
      if (act === 'select') reached = (await inside.query(`select 1 ${here}`, key)).length > 0
      else if (act === 'insert') reached = Boolean(await inside.query(...insertion(table.name, draft)))
      else reached = await change(inside)
      // Thrown after a success too, so that the next attempt finds the row as it was.
      throw new Undo()
    })
  } catch (error) {
    // Otherwise the code decides. 42501 is PostgreSQL's insufficient_privilege, raised for a
    // missing grant and for a new row that breaks a policy. A duplicate key, 23505, comes out as
    // reached.
    if (error instanceof Undo) return reached
    // Refused for any other reason, the caller had passed the row-level security policies.
    return (error as { code?: string }).code !== '42501'
  }
  return reached
}

/** Heads a failure, which lists tables. */
const DECLARED = 'tables that this caller reaches, beside those that backend/schema/access/ names'

/**
 * Tries one act after another and fills the lists in the order of open, hence sorted by table
 * name.
 */
async function reached(caller: Caller, context: string | null): Promise<Record<Act, string[]>> {
  const tables: Record<Act, string[]> = { select: [], insert: [], update: [], delete: [] }
  for (const table of open) {
    for (const act of ACTS) if (await reaches(caller, context, table, act)) tables[act].push(table.name)
  }
  return tables
}

beforeAll(async () => {
  opened = await openTestDatabase()
  const { database } = opened
  // Inserts as the database's own connection, not as a caller, and stops the setup with the
  // statement's text if no row comes back.
  const store = async (sql: string, values: unknown[]) => {
    const [row] = await database.query<Row & { id: string }>(`${sql} returning *`, values)
    if (!row) throw new Error(sql)
    return row
  }
  const person = (name: string) => store('insert into users (email, name) values ($1, $1)', [name])
  const caller = ({ id }: { id: string }): Caller => ({
    role: 'authenticated',
    userId: id,
    sessionId: null,
    claims: { sub: id, role: 'authenticated' },
  })
  const shopOf = (code: string, { id }: { id: string }) =>
    store('insert into stores (store_name, store_code, owner_id) values ($1, $1, $2)', [code, id])

  const [mine, till, theirs] = [await person('owner'), await person('cashier'), await person('rival')]
  const place = await shopOf('SHOP01', mine)
  await shopOf('RIVAL1', theirs)
  shop = place.id
  owner = caller(mine)
  cashier = caller(till)
  rival = caller(theirs)
  shopper = caller(await person('shopper'))
  await store(
    `insert into marketplace_customers (user_id, email, full_name) values ($1, 'shopper', 'Shopper')`,
    [shopper.userId],
  )
  // Marked as a super admin but without a session, so nothing shows that a second step of signing
  // in was passed.
  uncheckedOperator = caller(
    await store(`insert into users (email, name, is_super_admin) values ($1, $1, true)`, ['operator']),
  )
  const agent = caller(await person('agent'))
  const agency = await store(`insert into agencies (name, slug, status) values ($1, $1, 'active')`, ['rival'])
  await store(`insert into agency_members (agency_id, user_id, role) values ($1, $2, 'owner')`, [
    agency.id,
    agent.userId,
  ])
  await store('insert into auth.accounts (id) values ($1)', [agent.userId])
  const session = await store(`insert into auth.sessions (user_id, method) values ($1, 'password')`, [
    agent.userId,
  ])
  await store('insert into app.agency_sessions (session_id, agency_id) values ($1, $2)', [
    session.id,
    agency.id,
  ])
  // The one caller here with a session. The id stands both in sessionId and in the claims, and
  // app.agency_sessions ties it to the agency.
  rivalAgency = { ...agent, sessionId: session.id, claims: { ...agent.claims, session_id: session.id } }
  await database.query(`select app.provision_store($1, 'retail')`, [shop])
  await store(`insert into user_stores (user_id, store_id, role) values ($1, $2, 'cashier')`, [till.id, shop])

  const tables = await tablesOf(database)
  const [configuration] = await database.query<Row>('select * from deployment_config')
  // Hands over the rows that exist already, so the shop's rows hang on this store and this owner.
  rows = new StoreRows(database, tables, {
    stores: place,
    users: mine,
    deployment_config: configuration ?? {},
  })
  // Finds the ordinary tables on which either client role holds some right, be it on a single
  // column. Delete is asked for separately because PostgreSQL grants it on whole tables alone.
  const granted = await database.query<{ name: string }>(
    `select c.relname as name from pg_class c, unnest('{anon,authenticated}'::text[]) client
     where c.relnamespace = 'public'::regnamespace and c.relkind = 'r'
       and (has_any_column_privilege(client, c.oid, 'select, insert, update') or has_table_privilege(client, c.oid, 'delete'))`,
  )
  // Compares with < and not by locale, so the order is the same on any machine.
  open = tables
    .filter((table) => granted.some((one) => one.name === table.name))
    .sort((a, b) => (a.name < b.name ? -1 : 1))
})
afterAll(() => opened.close())

test('a table is closed to clients or says for each right who has it', async () => {
  // Lists each grant that has no policy for the same role and act. The policy must name the role
  // itself; one for public does not count. Its polcmd is '*' or the letter of the act: r, a, w or
  // d.
  const unruled = await opened.database.query(
    `select c.relname, client, act from pg_class c, unnest('{anon,authenticated}'::text[]) client, unnest('{select,insert,update,delete}'::text[]) act
     where c.relnamespace = 'public'::regnamespace and c.relkind = 'r'
       and (has_table_privilege(client, c.oid, act) or act <> 'delete' and has_any_column_privilege(client, c.oid, act))
       and not (c.relrowsecurity and exists (select from pg_policy p where p.polrelid = c.oid and client::regrole = any (p.polroles)
         and p.polcmd in ('*', case act when 'select' then 'r' when 'insert' then 'a' when 'update' then 'w' else 'd' end)))`,
  )
  expect(unruled).toEqual([])
  // Looks at tables without any client grant as well, so a later grant can't open one that has no
  // row-level security.
  const unguarded = await opened.database.query(
    `select relname from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r' and not relrowsecurity`,
  )
  expect(unguarded).toEqual([])
})

test('a view that clients read shows them no more than its tables do', async () => {
  // With security_invoker a view applies the rights and policies of its reader, otherwise those of
  // its owner. A view without options has null reloptions, which coalesce turns into false so that
  // it is listed. The text must match: security_invoker=on would be listed too.
  const wide = await opened.database.query(
    `select c.relname from pg_class c where c.relnamespace = 'public'::regnamespace and c.relkind = 'v'
     and (has_table_privilege('anon', c.oid, 'select') or has_table_privilege('authenticated', c.oid, 'select'))
     and not coalesce('security_invoker=true' = any (c.reloptions), false)`,
  )
  expect(wide).toEqual([])
})

test('what a store writes refers to no row of another store', async () => {
  // A foreign key on an id alone accepts a row of any store. Where both tables have a store_id and
  // clients can write the column, the key must hold more than one column, as a pair with store_id
  // does.
  const loose = await opened.database.query<{ name: string }>(
    `select k.conname as name from pg_constraint k
     where k.contype = 'f' and cardinality(k.conkey) = 1 and k.confrelid <> 'users'::regclass
       and has_column_privilege('authenticated', k.conrelid, k.conkey[1], 'insert, update')
       and (select count(*) from pg_attribute where attrelid in (k.conrelid, k.confrelid) and attname = 'store_id') = 2
       and k.confrelid <> 'customers'::regclass`,
  )
  // People work in several stores, and customers buy in several.
  expect(loose).toEqual([])
})

test('no client reads a secret or a reference to one', async () => {
  // Goes by column names, so a secret under a name outside the pattern goes unnoticed. Both sides
  // are sorted again in JavaScript, which keeps the database's collation out of the comparison.
  const readable = await opened.database.query<{ place: string }>(
    `select c.relname || '.' || a.attname as place from pg_class c join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
     where c.relnamespace = 'public'::regnamespace and a.attname ~ '(secret|vault_id|token|password|private_key|_hash)'
       and (has_column_privilege('anon', c.oid, a.attnum, 'select') or has_column_privilege('authenticated', c.oid, a.attnum, 'select'))
     order by 1`,
  )
  // The store's own people read these; others see the store through another view.
  expect(readable.map((one) => one.place).sort()).toEqual(
    EXPECTED.flatMap(([table, { readableSecrets = [] }]) =>
      readableSecrets.map((column) => `${table}.${column}`),
    ).sort(),
  )
  const strangers = await asCaller(opened.database, rival, null, (inside) =>
    inside.query(`select store_name, owner_id, feed_token, storage_bytes from seen.stores where id = $1`, [
      shop,
    ]),
  )
  // The rival does find the row and its name, while the other three columns come back as null.
  expect(strangers).toEqual([{ store_name: 'SHOP01', owner_id: null, feed_token: null, storage_bytes: null }])
})

// The callers are functions because this table is built before beforeAll has filled the variables.
test.each([
  ['a visitor', () => visitor],
  ['the owner of another store', () => rival],
  ['a shopper', () => shopper],
  ['another agency', () => rivalAgency],
])('%s gets at nothing of a store but its public side', async (_, who) => {
  const isOffered = (access: Access) => access.agencies && who() === rivalAgency
  expect(await reached(who(), null), DECLARED).toEqual(
    expected((access, act) => isPublic(access, act) || (act === 'select' && isOffered(access))),
  )
  // Naming the shop as context opens more tables for reading, but still none for writing.
  expect(await reached(who(), shop), DECLARED).toEqual(
    expected((access, act) => act === 'select' && (access.strangers || isOffered(access))),
  )
})

test('an operator without the code gets no more with the all-stores mark than a visitor', async () => {
  // The mark '*' has to bring this caller exactly what a visitor gets with no context at all.
  expect(await reached(uncheckedOperator, '*'), DECLARED).toEqual(expected(isPublic))
  expect(await reached(uncheckedOperator, shop), DECLARED).toEqual(
    expected(({ strangers }, act) => act === 'select' && strangers),
  )
})

test('a cashier does what the till needs and no more', async () => {
  expect(await reached(cashier, shop), DECLARED).toEqual(
    expected((access, act) => access.cashier?.includes(act)),
  )
})

test('an owner reads every table that is open to anyone of a store', async () => {
  const { select } = await reached(owner, shop)
  // Starts from the tables with client grants, so a new table that the owner can't read fails here
  // until it is declared hidden.
  const missing = open.map((table) => table.name).filter((name) => !select.includes(name))
  expect(missing).toEqual(tablesWhere((access) => access.hiddenFromOwner))
})

test('the all-stores mark leaves someone who is no operator the own account and stores', async () => {
  expect(await reached(owner, '*'), DECLARED).toEqual(
    expected((access, act) => isPublic(access, act) || access.own?.includes(act)),
  )
})
