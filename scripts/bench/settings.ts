import { openTestBackend } from '../../backend/testing/backend.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openShop } from '../../backend/testing/shops.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillSupport from './large-store/support.ts'

/** The two lists of the support section, beside the large store's customers and products. */
export async function benchSettings(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  try {
    const { id: storeId, token } = await openShop(backend, 'Bench')
    await backend.database.query(`select app.provision_store($1, 'retail')`, [storeId])
    for (const fill of [fillCustomers, fillInventory, fillSupport])
      await fill({ database: backend.database, storeId })

    const { functions } = backend.client(token)
    const lines: string[] = []
    for (const action of ['list', 'list_deleted']) {
      const began = performance.now()
      const { error } = await functions.invoke('manage-support-tickets', { body: { action, storeId } })
      if (error) throw error
      lines.push(`Support, ${action}: ${(performance.now() - began).toFixed(0)} ms`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
