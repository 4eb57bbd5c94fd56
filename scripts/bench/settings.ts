/*
 * Times the support section's open and deleted lists through one backend function. benchSettings
 * asks for them one after the other, so neither slows the other, and gives a line for each.
 */
import { figure, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillSupport from './large-store/support.ts'

/** The two lists of the support section, beside the large store's customers and products. */
export async function benchSettings(): Promise<string[]> {
  const { backend, id: storeId, token } = await openLargeStore([fillCustomers, fillInventory, fillSupport])
  try {
    const { functions } = backend.client(token)
    const lines: string[] = []
    for (const action of ['list', 'list_deleted']) {
      const began = performance.now()
      const { error } = await functions.invoke('manage-support-tickets', { body: { action, storeId } })
      // invoke hands back a failure instead of throwing it, and a failure must not be timed as an
      // answer.
      if (error) throw error
      lines.push(`Support, ${action}: ${figure(performance.now() - began, REQUEST_LIMIT_MS)}`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
