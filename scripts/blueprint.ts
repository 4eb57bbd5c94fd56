/*
 * Has the schema read once for each state of what it depends on, and remembers that state as a
 * hash. The paths are relative, so it must run from the project's root.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { openEmbedded } from '../backend/server/database/embedded.ts'
import { MEMORY } from '../backend/server/database/open-database.ts'
import { readSchema, schemaScript } from '../backend/server/database/schema.ts'
import { sha256 } from '../backend/server/sha256.ts'

const STAMP = '.cache/schema-read'

/** Reads what the embedded database has to look like, so that the next start needn't: it would take seconds. */
export async function ensureBlueprint(): Promise<void> {
  const engine = readFileSync('node_modules/@electric-sql/pglite/package.json', 'utf8')
  const catalogue = readFileSync('backend/server/database/catalogue.sql', 'utf8')
  // A change to the engine's package, the catalogue queries or the schema script gives another
  // hash, and the schema is read again.
  const hash = sha256([engine, catalogue, schemaScript()].join('\n'))
  try {
    if (readFileSync(STAMP, 'utf8') === hash) return
  } catch {
    // Nothing was read here yet.
  }
  const folder = mkdtempSync(join(tmpdir(), 'merovant-schema-'))
  try {
    // Nothing in this folder outlives the call, so waiting for the disk would be wasted.
    const database = await openEmbedded(folder, [...MEMORY, 'fsync=off'])
    await readSchema(database)
    await database.close()
    mkdirSync(dirname(STAMP), { recursive: true })
    // Written last, so that a reading that failed is tried again next time.
    writeFileSync(STAMP, hash)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
