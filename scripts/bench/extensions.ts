import { openTestBackend } from '../../backend/testing/backend.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillExtensions from './large-store/extensions.ts'

/** The list, a long run log and a run of hosted code. */
export async function benchExtensions(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  try {
    const { id: storeId, token } = await openLargeStore(backend, [fillExtensions])
    const [extension] = await backend.database.query<{ id: string }>('select id from merchant_extensions')
    const lines: string[] = []
    for (const action of ['list', 'runs', 'test_run']) {
      const began = performance.now()
      const body = { storeId, action, extension_id: extension?.id }
      const { error } = await backend.client(token).functions.invoke('extensions-manage', { body })
      if (error) throw error
      lines.push(`${action}: ${(performance.now() - began).toFixed(0)} ms`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
