import { META_TOKEN } from '../../backend/server/channels/meta.ts'
import { keepCredential } from '../../backend/server/integrations/connector-settings.ts'
import { openTestBackend } from '../../backend/testing/backend.ts'
import { runJobs } from '../../backend/testing/jobs.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openChannels } from '../../backend/testing/sales-channels.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillInventory from './large-store/inventory.ts'
import fillChannels from './large-store/sales-channels.ts'

/** A preview of the large store's catalogue, and a push of all of it to a stand-in for Meta. */
export async function benchSalesChannels(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  const outside = await openChannels()
  try {
    const { id: store_id, token } = await openLargeStore(backend, [fillInventory, fillChannels])
    backend.settings.providerUrls.meta = outside.url
    await keepCredential(backend, store_id, META_TOKEN, 'token')
    await backend.database.query('delete from app.jobs')
    const [channel] = await backend.database.query<{ id: string }>(
      `update sales_channels set status = 'connected', account_id = '1' returning id`,
    )
    async function timed(body: object) {
      const began = performance.now()
      const { error } = await backend
        .client(token)
        .functions.invoke('sales-channel-sync', { body: { store_id, ...body } })
      if (error) throw error
      await runJobs(backend)
      return performance.now() - began
    }
    const preview = await timed({ action: 'preview', provider: 'meta', limit: 100 })
    const push = await timed({ channel_id: channel?.id })
    return [
      `preview: ${preview.toFixed(0)} ms`,
      `push of ${outside.listings.size} items: ${push.toFixed(0)} ms, ${(push / outside.requests.length).toFixed(0)} ms a batch`,
    ]
  } finally {
    await outside.close()
    await backend.close()
  }
}
