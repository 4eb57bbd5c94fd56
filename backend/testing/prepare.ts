/*
 * Gets the databases ready that the tests copy, and skips what an earlier run has finished. With
 * TEST_DATABASE_URL set it makes a template database on that server; in either case it then makes
 * an empty PGlite folder and, from a copy of that, a folder with the schema loaded. Names carry a
 * hash of what went into them, so a changed schema leads to a new name and a fresh build.
 */
import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { cp, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { openEmbedded } from '../server/database/embedded.ts'
import { openRemote } from '../server/database/remote.ts'
import { loadSchema, schemaScript } from '../server/database/schema.ts'

const ROOT = resolve(import.meta.dirname, '../..')
const CACHE = join(ROOT, '.cache/schema')

const hashOf = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 16)
const engine = () => readFileSync(join(ROOT, 'node_modules/@electric-sql/pglite/package.json'), 'utf8')

/** A database folder without a table, which takes seconds to make and a moment to copy. */
export const emptyFolder = () => join(CACHE, `empty-${hashOf(engine())}`)

/** A database folder with the present schema, built once; test files open copies of it. */
export const snapshotFolder = () => join(CACHE, hashOf(engine() + schemaScript()))

/** The same as a template database, where the tests run on a server. */
export const templateDatabase = () => `template_${hashOf(schemaScript())}`

/** The server's address with another database's name. */
export function databaseOn(server: string, name: string): string {
  const url = new URL(server)
  url.pathname = `/${name}`
  return url.href
}

async function prepareServer(server: string): Promise<void> {
  const maintenance = await openRemote(server)
  const template = templateDatabase()
  const [existingTemplate] = await maintenance.query('select from pg_database where datname = $1', [template])
  if (!existingTemplate) {
    // The schema is loaded under a name with the process id and the rename comes last, so a
    // half-loaded database doesn't carry the template's name. The connection must be closed before
    // that, as Postgres won't rename a database that is in use.
    const temporaryName = `${template}_${process.pid}`
    await maintenance.query(`create database ${temporaryName}`)
    const database = await openRemote(databaseOn(server, temporaryName))
    await loadSchema(database)
    await database.close()
    await maintenance.query(`alter database ${temporaryName} rename to ${template}`)
  }
  await maintenance.close()
}

async function build(folder: string, fill: (fillFolder: string) => Promise<void>): Promise<void> {
  if (existsSync(folder)) return
  const building = `${folder}-${process.pid}`
  await fill(building)
  // A rename onto a folder with files in it fails. If the target exists by now, it was built from
  // the same input, and this copy is dropped.
  await rename(building, folder).catch(async (error) => {
    // Another process was faster.
    if (!existsSync(folder)) throw error
    await rm(building, { recursive: true })
  })
}

export default async function prepare(): Promise<void> {
  const server = process.env.TEST_DATABASE_URL
  if (server) await prepareServer(server)
  const [empty, snapshot] = [emptyFolder(), snapshotFolder()]
  if (existsSync(snapshot)) return
  await mkdir(CACHE, { recursive: true })
  // Prefixes are compared so that folders still being built, such as the snapshot's name plus a
  // process id, are kept too.
  const isOld = (path: string) => !path.startsWith(empty) && !path.startsWith(snapshot)
  for (const oldFolder of (await readdir(CACHE)).map((name) => join(CACHE, name)))
    if (isOld(oldFolder)) await rm(oldFolder, { recursive: true, force: true })
  await build(empty, async (building) => (await openEmbedded(building)).close())
  await build(snapshot, async (building) => {
    await cp(empty, building, { recursive: true })
    const database = await openEmbedded(building)
    await loadSchema(database)
    await database.close()
  })
}
