// Loads the schema into a database of its own on the server at DATABASE_URL and looks through every function there.
import { openRemote } from '../backend/server/database/remote.ts'
import { loadSchema } from '../backend/server/database/schema.ts'

interface Finding {
  place: string
  finding: string
}

/**
 * A trigger function can only be checked against a table, so it is checked once for each table and
 * set of transition tables that it serves, and left out if no trigger uses it. Other functions get
 * 0 for the table. Functions that belong to an extension are skipped, and with the warnings off
 * only errors are found.
 */
const PROCEDURES = `
select p.oid::regprocedure::text as place, f.finding
from pg_proc p
left join lateral (select distinct tgrelid, tgoldtable, tgnewtable from pg_trigger where tgfoid = p.oid and not tgisinternal) t on true
cross join lateral plpgsql_check_function(p.oid, coalesce(t.tgrelid, 0), oldtable := t.tgoldtable, newtable := t.tgnewtable,
  other_warnings := false, extra_warnings := false, performance_warnings := false) f (finding)
where p.prolang = (select oid from pg_language where lanname = 'plpgsql')
  and p.pronamespace in (select oid from pg_namespace where nspname !~ '^pg_' and nspname <> 'information_schema')
  and not exists (select from pg_depend d where d.objid = p.oid and d.deptype = 'e')
  and (p.prorettype <> 'trigger'::regtype or t.tgrelid is not null)`

// They load with their bodies unread, since they refer to each other in circles.
const SQL_FUNCTIONS = `
select p.oid::regprocedure::text as place, pg_get_functiondef(p.oid) as definition
from pg_proc p join pg_language l on l.oid = p.prolang
where l.lanname = 'sql' and p.prokind = 'f' and p.pronamespace in (select oid from pg_namespace where nspname !~ '^pg_' and nspname <> 'information_schema')
  and not exists (select from pg_depend d where d.objid = p.oid and d.deptype = 'e')`

const address = process.env.DATABASE_URL
if (!address) {
  console.error('check-schema needs the address of a PostgreSQL server in DATABASE_URL')
  process.exit(1)
}

/**
 * The process id keeps simultaneous runs apart: process 4711 uses schema_check_4711. The name
 * needs no quotes in the statements below.
 */
const name = `schema_check_${process.pid}`
const databaseUrl = new URL(address)
databaseUrl.pathname = `/${name}`
const findings: Finding[] = []

/**
 * This connection stays outside the new database, because PostgreSQL drops none from within.
 */
const server = await openRemote(address)
await server.script(`create database ${name}`)
try {
  const database = await openRemote(databaseUrl.href)
  try {
    await loadSchema(database)
    await database.script('create extension plpgsql_check')
    findings.push(...(await database.query<Finding>(PROCEDURES)))
    for (const { place, definition } of await database.query<{ place: string; definition: string }>(
      SQL_FUNCTIONS,
    )) {
      // Defines the function once more, now that all the others exist, so that PostgreSQL reads
      // its body. An error becomes a finding and the loop goes on.
      await database
        .script(definition)
        .catch((error: Error) => findings.push({ place, finding: error.message }))
    }
  } finally {
    await database.close()
  }
} catch (error) {
  // A failure of any step above lands here as a finding, so the script still cleans up and ends
  // with status 1.
  findings.push({
    place: 'loading the schema',
    finding: error instanceof Error ? error.message : String(error),
  })
} finally {
  // With force, connections that are still open can't keep the database from being dropped.
  await server.script(`drop database ${name} with (force)`)
  await server.close()
}

for (const { place, finding } of findings) console.error(`${place}: ${finding}`)
if (findings.length) process.exit(1)
console.log('The schema loads, and every function in it is sound.')
