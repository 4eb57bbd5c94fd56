/*
 * Builds the large store inside a demo database, either in the folder that DATA_DIR names or in a
 * temporary one. A server is started and stopped on the folder first, and its database is then
 * opened directly. After that, fill creates the store, runs the modules of the large-store folder
 * and indexes the product words.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { DEMO_PEOPLE } from '../../backend/demo/known.ts'
import { runModules } from '../../backend/demo/run-modules.ts'
import type { Database } from '../../backend/server/database/database.ts'
import { openEmbedded } from '../../backend/server/database/embedded.ts'
import type { LargeStore } from '../insert-in-bulk.ts'
import { startServer } from '../server-process.ts'

const NAME = 'Long Corridor'
/**
 * The store goes to the demo owner, whose user row must already exist: without it the select finds
 * nobody and neither a store nor a currency is inserted.
 */
const OPENING = `
with store as (
  insert into stores (store_name, store_code, owner_id, country, currency, timezone)
  select $1, 'LONG01', id, 'Kenya', 'KES', 'Africa/Nairobi' from users where email = $2 returning id
)
insert into store_currencies (store_id, currency_code, currency_name, currency_symbol, is_default)
select id, 'KES', 'Kenyan Shilling', 'KSh', true from store returning store_id`

async function fill(database: Database): Promise<void> {
  const [{ store_id: store } = { store_id: '' }] = await database.query<{ store_id: string }>(OPENING, [
    NAME,
    DEMO_PEOPLE.owner.email,
  ])
  await database.query(`select app.provision_store($1, 'retail')`, [store])
  // The modules build on each other's rows, and an exported "after" names those that must come
  // first, as gift cards need customers.
  await runModules<LargeStore>(join(import.meta.dirname, 'large-store'), { database, storeId: store })
  // Without statistics of the new rows, indexing their words takes minutes.
  await database.script('analyze')
  await database.query('select app.index_words(app.list_products($1, null, true))', [store])
  await database.script('analyze')
}

/** Adds a store with 20,000 products and 100,000 sales to the demo. It can be looked at where DATA_DIR names a folder. */
export async function fillStore(): Promise<string[]> {
  const keptFolder = process.env.DATA_DIR
  const folder = keptFolder ? resolve(keptFolder) : mkdtempSync(join(tmpdir(), 'merovant-bench-'))
  try {
    // Stopping is awaited, so the server has let go of the folder before this process opens the
    // database in it.
    await (await startServer(folder)).stop()
    const database = await openEmbedded(join(folder, 'database'))
    try {
      const [full] = await database.query('select from stores where store_name = $1', [NAME])
      // A kept folder may hold the store from an earlier run, and filling it again would add a
      // second one of the same name.
      if (full) return [`"${NAME}" is full already`]
      const began = performance.now()
      await fill(database)
      const seconds = ((performance.now() - began) / 1000).toFixed(1)
      return [
        `20,000 products and 100,000 sales stored: ${seconds} s`,
        keptFolder
          ? `They are in "${NAME}", which ${DEMO_PEOPLE.owner.email} owns: DATA_DIR=${keptFolder} npm start`
          : 'Name a folder in DATA_DIR to keep them.',
      ]
    } finally {
      await database.close()
    }
  } finally {
    // The database is closed by the inner block before its folder goes. A folder from DATA_DIR is
    // left in place.
    if (!keptFolder) rmSync(folder, { recursive: true, force: true })
  }
}
