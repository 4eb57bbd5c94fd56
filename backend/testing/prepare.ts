import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { openEmbedded } from '../server/embedded.ts'
import { openRemote } from '../server/remote.ts'
import { loadSchema, schemaScript } from '../server/schema.ts'

const CACHE = resolve(import.meta.dirname, '../../.cache/schema')

const version = () => createHash('sha256').update(schemaScript()).digest('hex').slice(0, 16)

/** A database folder with the present schema, built once; test files open copies of it. */
export function snapshotFolder(): string {
  return join(CACHE, version())
}

/** The same as a template database, where the tests run on a server. */
export function templateDatabase(): string {
  return `template_${version()}`
}

/** The server's address with another database's name. */
export function databaseOn(server: string, name: string): string {
  const url = new URL(server)
  url.pathname = `/${name}`
  return url.href
}

async function prepareServer(server: string): Promise<void> {
  const maintenance = await openRemote(server)
  const template = templateDatabase()
  const [found] = await maintenance.query('select from pg_database where datname = $1', [template])
  if (!found) {
    const building = `${template}_${process.pid}`
    await maintenance.query(`create database ${building}`)
    const database = await openRemote(databaseOn(server, building))
    await loadSchema(database)
    await database.close()
    await maintenance.query(`alter database ${building} rename to ${template}`)
  }
  await maintenance.close()
}

export default async function prepare(): Promise<void> {
  const server = process.env.TEST_DATABASE_URL
  if (server) return prepareServer(server)
  const folder = snapshotFolder()
  if (existsSync(folder)) return
  await mkdir(CACHE, { recursive: true })
  for (const old of await readdir(CACHE)) await rm(join(CACHE, old), { recursive: true, force: true })
  const building = `${folder}-${process.pid}`
  const database = await openEmbedded(building)
  await loadSchema(database)
  await database.close()
  await rename(building, folder)
}
