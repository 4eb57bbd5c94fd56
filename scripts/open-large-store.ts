import { cpSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { openEmbedded } from '../backend/server/database/embedded.ts'
import { MEMORY } from '../backend/server/database/open-database.ts'
import { openTestBackend, type TestBackend } from '../backend/testing/backend.ts'
import prepare, { snapshotFolder } from '../backend/testing/prepare.ts'
import { openShop, type Shop, sessionToken } from '../backend/testing/shops.ts'
import fillJournal from './bench/large-store/accounting.ts'
import fillCustomers from './bench/large-store/customers.ts'
import fillInventory from './bench/large-store/inventory.ts'
import fillSales from './bench/large-store/sales.ts'
import { newFolder } from './bench-folders.ts'
import type { LargeStore } from './insert-in-bulk.ts'

type Fill = (store: LargeStore) => Promise<unknown>
type Snapshot = Omit<Shop, 'token'> & { files: string }

/** The rows that many benchmarks need. Each layer is stored once a run, on top of those before it, then copied. */
const LAYERS: Fill[][] = [[], [fillCustomers, fillInventory], [fillSales], [fillJournal]]
const snapshots: Promise<Snapshot>[] = []

/** Unlike a test's database it has the program's own buffers. It keeps no old log files, which would be copied too. */
async function openCopy(files: string): Promise<TestBackend> {
  const folder = newFolder()
  cpSync(files, join(folder, 'database'), { recursive: true })
  const database = await openEmbedded(join(folder, 'database'), [...MEMORY, 'fsync=off', 'wal_recycle=off'])
  return openTestBackend({ database, folder, close: () => database.close() })
}

async function storeLayer(depth: number): Promise<Snapshot> {
  await prepare()
  const below = depth > 0 ? await snapshotOf(depth - 1) : undefined
  const backend = await openCopy(below?.files ?? snapshotFolder())
  const { database, settings } = backend
  try {
    const { id, ownerId } = below ?? (await openShop(backend, 'Bench'))
    if (!below) await database.query(`select app.provision_store($1, 'retail')`, [id])
    for (const fill of LAYERS[depth] ?? []) await fill({ database, storeId: id })
    if (below) await database.script('vacuum analyze')
    return { id, ownerId, files: join(settings.dataDir, 'database') }
  } finally {
    await backend.close()
  }
}

function snapshotOf(depth: number): Promise<Snapshot> {
  snapshots[depth] ??= storeLayer(depth)
  return snapshots[depth]
}

/** A backend with a provisioned store that has at least the given areas' large-store rows, and fresh statistics. */
export async function openLargeStore(fills: Fill[] = []): Promise<Shop & { backend: TestBackend }> {
  const depth = LAYERS.findLastIndex((layer) => layer.some((fill) => fills.includes(fill)))
  const { id, ownerId, files } = await snapshotOf(Math.max(depth, 0))
  const backend = await openCopy(files)
  const { database, settings } = backend
  const lastFills = fills.filter((fill) => !LAYERS.flat().includes(fill))
  for (const fill of lastFills) await fill({ database, storeId: id })
  if (lastFills.length > 0) await database.script('analyze')
  const token = await sessionToken(backend, ownerId)
  // The first request of a backend reads the database's catalogue.
  await backend.client(token).from('stores').select('id').limit(1).throwOnError()
  async function close(): Promise<void> {
    await database.close()
    rmSync(settings.dataDir, { recursive: true, force: true })
  }
  return { id, ownerId, token, backend: { ...backend, close } }
}
