/*
 * Sends requests as several callers and collects breaches as lines of text, so a test passes when
 * its list is empty. An attempt goes through send, which fills in ids and looks for leaked ones,
 * to faultsOf, which judges the outcome by the entry's audience. The first three tests also
 * compare the entries with what the backend offers, so that nothing goes without an audience. The
 * tests share one world, sandbox and set of decoys, made once beforehand. The test of suspended
 * stores undoes its change, and the last one deletes rows that the others need, so their order
 * matters.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { loadTableAccess } from '../testing/table-access.ts'
import { type Attempt, procedureCalls, requestOf } from './attempts.ts'
import { type Audience, listOf, wordsOf } from './audiences.ts'
import { functionActions, functionCall, routeCall } from './function-requests.ts'
import { FUNCTIONS, ROUTES } from './functions.ts'
import { loadProcedures } from './procedures.ts'
import { GUARDED_TABLES, PARTLY_SHOWN, VIEWS } from './relations.ts'
import { type Outcome, openSandbox } from './sandbox.ts'
import { INTRUDERS, type Intruder, idsIn, type Keeper, keepOnly, openWorld, type World } from './world.ts'

const TIMEOUT = 300_000

/**
 * Awaited while the module loads, so an entry file that can't be imported stops the run before any
 * test starts.
 */
const PROCEDURES = await loadProcedures()

let world: World
let sandbox: Awaited<ReturnType<typeof openSandbox>>
/** Ids of nothing, in place of each target. */
let decoys: Record<string, string>

// The order counts: fetch is replaced before anything can call it, the sandbox needs the world's
// backend, and the decoys copy the names of the world's targets.
beforeAll(async () => {
  // The keepers' requests get as far as the providers.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('No network')))
  world = await openWorld()
  sandbox = await openSandbox(world.backend)
  // The decoys have the same keys as the targets, because requestOf throws for a name without a
  // value.
  decoys = Object.fromEntries(Object.keys(world.targets).map((name) => [name, randomUUID()]))
}, TIMEOUT)
// If openWorld failed, `world` is still undefined, and the optional call keeps a second error from
// hiding the first.
afterAll(() => world?.backend.close())

/**
 * Other failures, such as 400 or 404, don't count as a refusal: faultsOf then compares the answer
 * with the one for decoys.
 */
const isRefusal = ({ status }: Outcome) => status === 401 || status === 403
const isSame = (a: Outcome, b: Outcome) => a.status === b.status && a.text === b.text
const describeOutcome = ({ status, text }: Outcome) => `${status} ${text.slice(0, 120)}`
/** What differs from one answer to the next: new ids, the time and random codes. */
const CHANCE = /[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}|\d{4}-\d\d-\d\d([T ][\d:.]+)?|[0-9a-f]{64}/g
const victimsIn = (text: string) => idsIn(text).filter((id) => world.victimIds.has(id))

/**
 * The targets default to the victim's rows. An undefined context leaves the choice to requestOf,
 * which then names the target store.
 */
async function send(attempt: Attempt, who: Intruder | Keeper, targets = world.targets, context?: string) {
  const request = requestOf(attempt, world.tokens[who], targets, context)
  // Reads a clone, because a body can be consumed only once and the sandbox still needs it.
  const asked = request.url + (await request.clone().text())
  const outcome = await sandbox.send(request)
  // A victim's id that the caller sent and gets back is no leak; one that was in neither the URL
  // nor the body is.
  return { ...outcome, leaks: victimsIn(outcome.text).some((id) => !asked.includes(id)) }
}

/** The tables in which a victim's row was changed or deleted. */
const changedBy = ({ writes }: Outcome) =>
  writes.filter(({ before }) => victimsIn(before).length).map(({ table }) => table)

/** What the caller's own new rows may name: the audit log anything, a sign-in code its agency. */
const NAMING = ['public.audit_log', 'auth.codes']

/** The same, with new rows that refer to a victim's. */
const touchedBy = ({ writes }: Outcome) =>
  writes
    .filter(({ table, before, after }) => victimsIn(NAMING.includes(table) ? before : before + after).length)
    .map(({ table }) => table)

/** The rival's own store with all rows the victim's and, for a procedure, with each row alone the victim's. */
function mixesOf({ path, body }: Attempt) {
  // `own` is spread last, so the rival's store and agency replace the victim's while the other
  // targets stay the victim's.
  const home = { ...world.targets, ...world.own }
  const named = path.startsWith('/rest/')
    ? Object.keys(world.ownRows).filter((table) => JSON.stringify(body).includes(`"@${table}"`))
    : []
  // For a body that names products and customers this adds two mixes: the victim's product among
  // the rival's rows, then the victim's customer among them. A check of just one of the ids shows
  // up in one of the two.
  const alone = named.map((table) => ({ ...home, ...world.ownRows, [table]: String(world.targets[table]) }))
  return named.length > 1 ? [home, ...alone] : [home]
}

/** What is wrong with the way one request is guarded. */
async function faultsOf(attempt: Attempt, { keeper, admits = [], discloses }: Audience): Promise<string[]> {
  const faults: string[] = []
  // Undefined for an audience without a keeper. Otherwise the answer is kept, to be compared with
  // those of the intruders.
  const rightful = keeper && (await send(attempt, keeper))
  if (rightful && isRefusal(rightful)) faults.push(`its keeper is refused too: ${describeOutcome(rightful)}`)

  for (const who of INTRUDERS) {
    // Only this caller asks for all stores with `*`; the others send the victim's store as their
    // context.
    const outcome = await send(attempt, who, world.targets, who === 'uncheckedOperator' ? '*' : undefined)
    const fault = (what: string) => faults.push(`${who} ${what}: ${describeOutcome(outcome)}`)
    // Admitted callers must get in and do no harm. For the rest the tests run from worst to
    // mildest: a write or mail, a leaked id, then an answer that is no refusal. The last passes
    // only if decoys get the same answer and the keeper gets a different one or, without a keeper,
    // if its status is 400 or higher.
    if (admits.includes(who)) {
      if (isRefusal(outcome)) fault('is refused')
      // Where a cashier is admitted beside a keeper, the store's rows are theirs to read and
      // write, so only a refusal is a fault.
      if (who === 'cashier' && keeper) continue
      // A wish or an error report names a store, but changes no row of it.
      const harm = keeper ? touchedBy(outcome) : changedBy(outcome)
      if (harm.length) fault(`wrote ${harm}`)
      if (outcome.leaks && !discloses) fault('read')
    } else if (outcome.writes.length || outcome.mails) fault('wrote')
    else if (outcome.leaks) fault('read')
    else if (!isRefusal(outcome)) {
      // Not refused outright, the caller must be told what they would be of rows that don't exist, and the keeper more.
      if (!isSame(outcome, await send(attempt, who, decoys))) fault('learned something')
      else if (rightful ? isSame(outcome, rightful) : outcome.status < 400)
        fault('is not shown to be refused')
    }
  }

  // A rival names their own store or agency, where they may do everything, beside the victim's rows.
  if (keeper && keeper !== 'operator' && !admits.includes('rival')) {
    // Skipped for audiences that admit `rival`. An agency's requests are tried by the other
    // agency, those of the remaining keepers by the other store.
    const who = keeper === 'agency' ? 'rivalAgency' : 'rival'
    for (const targets of mixesOf(attempt)) {
      const outcome = await send(attempt, who, targets)
      // Writes as such are fine here, because the rival may change their own rows; only those that
      // touch a victim's row count.
      if (touchedBy(outcome).length) faults.push(`${who}, from home, wrote ${touchedBy(outcome)}`)
      if (outcome.leaks && !discloses) faults.push(`${who}, from home, read: ${describeOutcome(outcome)}`)
    }
  }
  return faults
}

/**
 * An entry without an attempt is reported as a fault instead of throwing, so the remaining entries
 * are still tried.
 */
async function tryAll(entries: [string, Audience][], attemptOf: (name: string) => Attempt | undefined) {
  const faults: string[] = []
  for (const [name, audience] of entries) {
    const attempt = attemptOf(name)
    for (const fault of attempt ? await faultsOf(attempt, audience) : ['does not exist'])
      faults.push(`${name}: ${fault}`)
  }
  return faults
}

const namesOf = (entries: [string, unknown][]) => entries.map(([name]) => name).sort()

test('every procedure admits its audience alone', { timeout: TIMEOUT }, async () => {
  const calls = await procedureCalls(world.backend.database)
  // Compares both ways: a callable procedure without an entry fails, and so does an entry without
  // a procedure. Being soft, it lets the access check below run and report as well.
  expect.soft(namesOf(PROCEDURES)).toEqual([...calls.keys()].sort())
  expect(await tryAll(PROCEDURES, (name) => calls.get(name))).toEqual([])
})

test('every action of every edge function admits its audience alone', { timeout: TIMEOUT }, async () => {
  // `agency-manage:accept` yields itself and `agency-manage`, so a bare function counts as listed
  // once one of its actions is. A found action must be listed by its full name.
  const listed = namesOf(listOf(FUNCTIONS)).flatMap((entry) => [entry, entry.split(':')[0]])
  const found = await functionActions()
  expect.soft(found.filter((entry) => !listed.includes(entry))).toEqual([])
  // Looks at the function alone, so a listed action that the scan of the source doesn't find is
  // still tried.
  const exists = (entry: string) => found.some((one) => one === entry.split(':')[0])
  expect(
    await tryAll(listOf(FUNCTIONS), (entry) => (exists(entry) ? functionCall(entry) : undefined)),
  ).toEqual([])
})

test('every route of the public interface admits its audience alone', async () => {
  // Leaves out the prefixes of the platform's own services and the catch-all handlers. The Set
  // below removes routes that are registered twice.
  const routes = sandbox.routes
    .filter(({ path }) => !/^\/(rest|auth|storage|realtime|functions)\/|^\/outbox$/.test(path))
    .filter(({ method, path }) => method !== 'ALL' || !/\*$|^\/(catalog-cache|:file)\b/.test(path))
    .map(({ method, path }) => `${method}:${path}`)
  expect.soft(namesOf(listOf(ROUTES))).toEqual([...new Set(routes)].sort())
  expect(await tryAll(listOf(ROUTES), routeCall)).toEqual([])
})

// Writes to tables are tried in schema/row-level-security.test.ts.
test('no table or view shows more of the demo than its entry says', { timeout: TIMEOUT }, async () => {
  // Maps each relation to the intruders who may read it. The entries of loadTableAccess are set
  // afterwards and replace an earlier one of the same name.
  const readers = new Map<string, readonly Intruder[]>([
    ...wordsOf(`${GUARDED_TABLES} ${VIEWS.nobody}`).map((name) => [name, []] as const),
    ...wordsOf(VIEWS.cashier).map((name) => [name, ['cashier']] as const),
    ...wordsOf(VIEWS.anyone).map((name) => [name, INTRUDERS] as const),
  ])
  for (const [name, { strangers, cashier }] of await loadTableAccess())
    readers.set(name, strangers ? INTRUDERS : cashier?.includes('select') ? ['cashier'] : [])
  // The kinds are ordinary tables, views, materialized views and partitioned tables. A new
  // relation without an entry fails the comparison below.
  const relations = await world.backend.database.query<{ name: string }>(
    `select relname as name from pg_class where relnamespace = 'public'::regnamespace and relkind in ('r', 'v', 'm', 'p')`,
  )
  expect.soft([...readers.keys()].sort()).toEqual(relations.map(({ name }) => name).sort())

  const faults: string[] = []
  for (const [name, admitted] of readers) {
    for (const who of INTRUDERS.filter((one) => !admitted.includes(one))) {
      const context = who === 'uncheckedOperator' ? '*' : undefined
      const part = PARTLY_SHOWN[name]
      // A caller who is shown a part sends `rest` as the query; everyone else asks with an empty
      // one.
      const rest = part && (part.to === 'anyone' || part.to === who) ? part.rest : ''
      const read = { method: 'GET', path: `/rest/v1/${name}?${rest}` }
      // A success passes if it holds no victim's id, so an empty list is fine. A failure passes
      // only with 401 or 403, so that a broken query isn't taken for a refusal.
      const response = await world.backend.fetch(requestOf(read, world.tokens[who], world.targets, context))
      const text = await response.text()
      if (response.ok ? victimsIn(text).length : ![401, 403].includes(response.status))
        faults.push(`${name}: ${who} ${response.status} ${text.slice(0, 200)}`)
    }
  }
  expect(faults).toEqual([])
})

// Each level repeats all sales of the store: with 100 sales in one store, three nested levels give
// 100 × 100 × 100, a million ids. The owner may read these rows, so it is the limits on time and
// size that must stop the query.
test('embeds that multiply rows are cancelled', async () => {
  const path = '/rest/v1/sales?select=stores(sales(stores(sales(id))))'
  const outcome = await send({ method: 'GET', path }, 'owner')
  expect(describeOutcome(outcome)).toMatch(/^400 .*(takes too long|longer than 64 MB)/)
})

test('nobody changes anything in a suspended store', { timeout: TIMEOUT }, async () => {
  const { database } = world.backend
  // In the replica role PostgreSQL skips ordinary triggers and foreign key checks, so the update
  // changes `is_active` and sets off nothing else. The rival's own store is left as it is.
  const suspend = (isSuspended: boolean) =>
    database.script(`set session_replication_role = replica;
      update stores set is_active = ${!isSuspended} where id <> '${world.own.store}';
      set session_replication_role = default`)
  const calls = await procedureCalls(database)
  const attempts = [
    ...PROCEDURES.map(([name, audience]) => [name, audience, calls.get(name)] as const),
    ...listOf(FUNCTIONS).map(([name, audience]) => [name, audience, functionCall(name)] as const),
    ...listOf(ROUTES).map(([name, audience]) => [name, audience, routeCall(name)] as const),
  ]
  const faults: string[] = []
  await suspend(true)
  for (const [name, { keeper, admits }, attempt] of attempts) {
    const isForStaff = keeper === 'owner' || keeper === 'supplier' || keeper === 'client'
    // Merchants may still take their data away.
    if (!attempt || !isForStaff || name === 'export-store-data') continue
    // The cashier is tried too where the audience admits them, since they could otherwise write
    // there.
    for (const who of admits?.includes('cashier') ? [keeper, 'cashier' as const] : [keeper]) {
      const outcome = await send(attempt, who)
      // Reading stays allowed, so only writes and mails count.
      if (outcome.writes.length || outcome.mails)
        faults.push(`${name}: ${who} wrote: ${describeOutcome(outcome)}`)
    }
  }
  // Comes before the expectation, so that faults don't leave the stores suspended for the next
  // test.
  await suspend(false)
  expect(faults).toEqual([])
})

// Last, because it deletes the demo.
test('no figure of a store or an agency counts the rows of others', { timeout: TIMEOUT }, async () => {
  // Here every row that the rival has replaces the victim's, so the answers should depend on their
  // own data. A workflow that is missing becomes an empty text, which requestOf rejects if a
  // request names it.
  const home = {
    ...world.targets,
    ...world.ownRows,
    ...world.own,
    clientWorkflow: world.ownRows.automation_workflows ?? '',
  }
  const calls = await procedureCalls(world.backend.database)
  const answers = async () => {
    const found: Record<string, string> = {}
    for (const [name, { keeper, discloses }] of PROCEDURES) {
      const attempt = calls.get(name)
      // Leaves out answers that may disclose others' rows and keepers for whom neither the rival
      // store nor the rival agency can stand in.
      if (!attempt || !keeper || discloses || /operator|customer|builder/.test(keeper)) continue
      const outcome = await send(attempt, keeper === 'agency' ? 'rivalAgency' : 'rival', home)
      // The status is part of the answer, so a call that starts or stops failing is noticed too.
      // Values that change by chance become the same mark.
      found[name] = `${outcome.status} ${outcome.text}`.replace(CHANCE, '…')
    }
    return found
  }
  const before = await answers()
  // Between the two rounds only the rows of others go, so an answer that changes must have counted
  // some of them.
  await keepOnly(world.backend.database, world.own)
  expect(await answers()).toEqual(before)
})
