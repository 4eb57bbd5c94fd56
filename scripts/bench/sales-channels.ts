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
    async function ask(body: object) {
      const { error } = await backend
        .client(token)
        .functions.invoke('sales-channel-sync', { body: { store_id, ...body } })
      if (error) throw error
    }
    async function timed(work: () => Promise<unknown>) {
      const began = performance.now()
      await work()
      return performance.now() - began
    }
    const previewOf = (provider: string) => ask({ action: 'preview', provider, limit: 100 })
    // The first calls load the modules.
    await previewOf('meta')
    await runJobs(backend)
    const preview = await timed(() => Promise.all(['google', 'meta', 'shopify'].map(previewOf)))
    await ask({ channel_id: channel?.id })
    const push = await timed(() => runJobs(backend))
    return [
      `the three previews: ${preview.toFixed(0)} ms`,
      `push of ${outside.listings.size} items: ${push.toFixed(0)} ms, ${(push / outside.requests.length).toFixed(0)} ms a batch`,
    ]
  } finally {
    await outside.close()
    await backend.close()
  }
}
