import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { openEmbedded } from '../server/embedded.ts'
import { loadSchema, schemaScript } from '../server/schema.ts'
import { prepareServer, TEST_SERVER } from './server.ts'

const CACHE = resolve(import.meta.dirname, '../../.cache/schema')

const fingerprint = () => createHash('sha256').update(schemaScript()).digest('hex').slice(0, 16)

/** A database folder with the present schema, built once; test files open copies of it. */
export const snapshotFolder = () => join(CACHE, fingerprint())
/** The same on the tests' PostgreSQL server. */
export const snapshotName = () => `merovant_${fingerprint()}`

export default async function prepare(): Promise<void> {
  if (TEST_SERVER) await prepareServer(TEST_SERVER, snapshotName())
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
