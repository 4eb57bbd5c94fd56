import {
  type Blueprint,
  CATALOGUE,
  columnsOf,
  HASHES,
  type NewPart,
  type Part,
  rowsOf,
  withFullNames,
} from './blueprint.ts'
import { DatabaseAway } from './connections.ts'
import type { Database, Queries, Transaction } from './database.ts'

interface PresentPart extends Part {
  undo: string | null
  /** A question whether data would be lost with it. */
  loses: string | null
}

/** Why the rows must be copied. */
class NotInPlace extends Error {}

const ROUNDS = 6

interface Difference {
  gone: PresentPart[]
  missing: NewPart[]
}

/** `madeIds` are those that were made from the blueprint just now. */
async function compare(inside: Queries, blueprint: Blueprint, madeIds: Set<string>): Promise<Difference> {
  const schemas = `{${blueprint.schemas}}`
  const present = await inside.query<Pick<Part, 'id' | 'hash'>>(
    `${CATALOGUE} select id, md5(definition) as hash from found`,
    [schemas],
  )
  const newPartsById = new Map(blueprint.parts.map((part) => [part.id, part]))
  const presentHashes = new Map(present.map(({ id, hash }) => [id, hash]))
  // A function is replaced without being dropped, since others depend on it.
  const isReplaced = (id: string) => id.startsWith('function ') && newPartsById.has(id)
  // Nothing more is asked of the rest: writing out how to undo everything takes as long as the comparison.
  const others = present.filter(
    ({ id, hash }) => newPartsById.get(id)?.hash !== hash && (madeIds.has(id) || !isReplaced(id)),
  )
  const otherParts = others.length
    ? await inside.query<PresentPart>(
        `${CATALOGUE} select id, ${HASHES}, undo, loses from found where (select $2::text::jsonb) ? id
         order by oid::bigint desc nulls first, rank desc`,
        [schemas, JSON.stringify(Object.fromEntries(others.map(({ id }) => [id, true])))],
      )
    : []
  const otherPartsById = new Map(otherParts.map((part) => [part.id, part]))
  // A condition that PostgreSQL has written out and read again may have other brackets, and mean the same.
  const isSame = ({ id, hash, unbracketed }: Part) =>
    presentHashes.get(id) === hash || (madeIds.has(id) && otherPartsById.get(id)?.unbracketed === unbracketed)
  const missing = blueprint.parts.filter((part) => !isSame(part))
  const missingIds = new Set(missing.map(({ id }) => id))
  return {
    gone: otherParts.filter(({ id }) => !newPartsById.has(id) || (missingIds.has(id) && !isReplaced(id))),
    missing,
  }
}

/** Of a column. */
const tableOf = (id: string) => /^column (\w+\.\w+)\./.exec(id)?.[1]

const isLater = ({ id }: Part) => /^(grant|comment) on /.test(id)

/** One step towards the wanted schema; returns what it has made. What falls with a dropped object is missing in the next round. */
async function approach(inside: Transaction, { gone, missing }: Difference): Promise<string[]> {
  const structural = [...gone, ...missing].some((part) => !isLater(part))
  const inTurn = (part: Part) => isLater(part) !== structural
  const toUndo = gone.filter(inTurn)
  const toMake = missing.filter(inTurn)
  for (const { id, undo, loses } of toUndo) {
    if (!undo) throw new NotInPlace(`the ${id} has changed`)
    const [answer] = loses ? await inside.query<{ loses: boolean }>(loses) : []
    if (answer?.loses) throw new NotInPlace(`the ${id} holds data that the new version keeps elsewhere`)
  }
  const statements = [...toUndo.map(({ undo }) => undo), ...toMake.map(({ make }) => make)]
  const unmakeable = toMake.find(({ make }) => make === null)
  if (unmakeable) throw new NotInPlace(`the ${unmakeable.id} is new`)
  await inside.script(statements.map((statement) => `${statement?.replace(/;\s*$/, '')};`).join('\n'))
  return toMake.map(({ id }) => id)
}

/** Puts the script's own rows in place of a table's. Keys from and to it are added back, and so checked, afterwards. */
async function replaceRows(inside: Transaction, table: string, rows: string): Promise<void> {
  const keys = await inside.query<{ undo: string }>(
    `select format('alter table %s drop constraint %I', conrelid::regclass, conname) as undo from pg_constraint
     where contype = 'f' and $1::text::regclass in (conrelid, confrelid)`,
    [table],
  )
  const columns = await inside.query<{ name: string; counts: string | null }>(
    `select quote_ident(attname) as name, case when attidentity <> '' then
         format('select setval(pg_get_serial_sequence(%L, %L), max(%I)) from %s', $1::text, attname, attname, $1::text) end as counts
     from pg_attribute where attrelid = $1::text::regclass and attnum > 0 and not attisdropped and attgenerated = ''`,
    [table],
  )
  const names = columns.map(({ name }) => name).join(', ')
  await inside.script(
    [...keys.map(({ undo }) => undo), `alter table ${table} disable trigger user`].join(';'),
  )
  await inside.query(`delete from ${table}`)
  await inside.query(
    `insert into ${table} (${names}) overriding system value
     select ${names} from jsonb_populate_recordset(null::${table}, $1::text::jsonb)`,
    [rows],
  )
  for (const { counts } of columns) if (counts) await inside.query(counts)
  await inside.script(`alter table ${table} enable trigger user`)
}

/**
 * Columns that are added in place come last, wherever their `create table` has them. Code that counts on the order of
 * a table's columns would take one for the other.
 */
function dependsOnOrder(code: string, table: string): boolean {
  const name = `(?:public\\.)?${table.replace(/^public\./, '').replace('.', '\\.')}`
  const unnamed = `insert\\s+into\\s+${name}(?:\\s+as\\s+\\w+)?\\s*(?:\\(\\s*)?(?:values|select(?!\\s+\\*\\s+from\\s+jsonb?_populate_record))\\b`
  if (new RegExp(`${unnamed}|\\)::${name}\\b(?!\\[|\\.)`, 'i').test(code)) return true
  if (!new RegExp(`^\\s*RETURNS (?:SETOF )?${name}$`, 'm').test(code)) return false
  return /(?:return query|AS \$\w*\$)\s*select\s+(?!(?:distinct\s+(?:on\s*\([^)]*\)\s*)?)?(?:[\w.()]*\*|\w+\s+from\b))/i.test(
    code,
  )
}

async function checkOrder(inside: Queries, blueprint: Blueprint): Promise<void> {
  const present = await withFullNames(inside, () => columnsOf(inside, blueprint.schemas))
  const reorderedTables = Object.keys(blueprint.columns).filter(
    (table) => `${present[table]}` !== `${blueprint.columns[table]}`,
  )
  for (const { id, make } of blueprint.parts) {
    const table = id.startsWith('function ') && reorderedTables.find((one) => dependsOnOrder(make ?? '', one))
    if (table) throw new NotInPlace(`the ${id} depends on the order of the columns of ${table}`)
  }
}

/**
 * Changes what differs from the blueprint, leaves the rows where they are, and holds the result against the blueprint
 * again. `steps` bring rows up to date, `note` says which schema it is now.
 */
async function change(inside: Transaction, blueprint: Blueprint, steps: string, note: string): Promise<void> {
  const madeIds = new Set<string>()
  const compareNow = () => withFullNames(inside, () => compare(inside, blueprint, madeIds))
  // As while the schema is loaded: functions may refer to what comes after them.
  await inside.query(`select set_config('check_function_bodies', 'off', true)`)
  let difference = await compareNow()
  const existing = await withFullNames(inside, () => columnsOf(inside, blueprint.schemas))

  // The steps look into the older tables: for new columns, and for the script's own rows.
  const copiedTables = new Set<string>()
  async function showOlder(table: string, content: string) {
    if (!existing[table] || copiedTables.has(table)) return
    copiedTables.add(table)
    await inside.script(`create schema if not exists older_${table.split('.')[0]};
      create table older_${table} ${content}`)
  }
  const scriptTables = Object.keys(blueprint.rows).filter((table) => table.startsWith('app.'))
  const changedTables = new Set(
    [...difference.gone, ...difference.missing].flatMap(({ id }) => tableOf(id) ?? []),
  )
  if (scriptTables.some((table) => existing[table] && changedTables.has(table))) {
    for (const table of scriptTables) await showOlder(table, `as table ${table}`)
    await inside.script(`truncate ${scriptTables.filter((table) => existing[table])}`)
  }
  for (const table of changedTables) await showOlder(table, `(like ${table})`)

  let rowsAreIn = false
  for (let round = 0; ; round++) {
    const isDone = !difference.gone.length && !difference.missing.length
    if (isDone && rowsAreIn) break
    if (round === ROUNDS) {
      const [one] = [...difference.missing, ...difference.gone]
      throw new NotInPlace(`the ${one?.id} differs from that of a new database`)
    }
    if (!isDone) for (const id of await approach(inside, difference)) madeIds.add(id)
    else {
      rowsAreIn = true
      const tablesToFill = Object.keys(blueprint.rows).filter(
        (table) => scriptTables.includes(table) || !existing[table],
      )
      const present = await withFullNames(inside, () => rowsOf(inside, tablesToFill))
      const outdatedTables = tablesToFill.filter((table) => present[table] !== blueprint.rows[table])
      if (!outdatedTables.length) break
      for (const table of outdatedTables) {
        await showOlder(table, `as table ${table}`)
        await replaceRows(inside, table, blueprint.rows[table] ?? '')
      }
    }
    difference = await compareNow()
  }
  await checkOrder(inside, blueprint)
  await inside.script(`${steps}
    do $$ declare name text; begin
      for name in select nspname from pg_namespace where nspname like 'older\\_%' loop
        execute format('drop schema %I cascade', name);
      end loop;
    end $$;
    drop table app.installation;
    ${note}`)
}

const ATTEMPTS = 10

export const isCollision = (error: unknown) => ['40P01', '55P03'].includes(Object(error).code)

/** Tries again after deadlocks with other processes, and where they held a lock for too long. */
export async function despiteCollisions<T>(work: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await work()
    } catch (error) {
      if (!isCollision(error) || attempt === ATTEMPTS) throw error
    }
  }
}

/** Updates the database while others may be using it. Returns why that can't be done, or null if it has been. */
export async function updateInPlace(
  database: Database,
  blueprint: Blueprint,
  steps: string,
  note: string,
): Promise<string | null> {
  try {
    await despiteCollisions(() => database.transaction((inside) => change(inside, blueprint, steps, note)))
    return null
  } catch (error) {
    // Copying the rows wouldn't help where the server is away, is being used or has run out of something.
    if (error instanceof DatabaseAway || isCollision(error) || /^53/.test(Object(error).code)) throw error
    return error instanceof Error ? error.message : String(error)
  }
}
