import { figure, PAGE_LIMIT_MS, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillExtensions from './large-store/extensions.ts'

/** The list, a long run log and a run of hosted code. */
export async function benchExtensions(): Promise<string[]> {
  const { backend, id: storeId, token } = await openLargeStore([fillExtensions])
  try {
    const [extension] = await backend.database.query<{ id: string }>('select id from merchant_extensions')
    const lines: string[] = []
    // Hosted code runs outside the database and holds up no other request.
    const limits = { list: REQUEST_LIMIT_MS, runs: REQUEST_LIMIT_MS, test_run: PAGE_LIMIT_MS }
    for (const [action, limit] of Object.entries(limits)) {
      const began = performance.now()
      const body = { storeId, action, extension_id: extension?.id }
      const { error } = await backend.client(token).functions.invoke('extensions-manage', { body })
      if (error) throw error
      lines.push(`${action}: ${figure(performance.now() - began, limit)}`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
