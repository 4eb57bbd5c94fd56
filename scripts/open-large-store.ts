import type { TestBackend } from '../backend/testing/backend.ts'
import { openShop } from '../backend/testing/shops.ts'
import type { LargeStore } from './insert-in-bulk.ts'

type Fill = (store: LargeStore) => Promise<unknown>

/** Opens a provisioned store, adds the given areas' large-store rows and updates the planner's statistics. */
export async function openLargeStore(backend: TestBackend, fills: Fill[]) {
  const { database } = backend
  const shop = await openShop(backend, 'Bench')
  await database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  for (const fill of fills) await fill({ database, storeId: shop.id })
  await database.script('analyze')
  return shop
}
