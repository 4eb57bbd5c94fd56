/*
 * Times the previews of three sales channels and then a push of the catalogue to a local server.
 * The provider's address and credential are set before the first call, a warming preview comes
 * before the timed ones, and the sync is asked for before runJobs is timed, because the jobs do
 * the pushing.
 */
import { META_TOKEN } from '../../backend/server/channels/meta.ts'
import { keepCredential } from '../../backend/server/integrations/connector-settings.ts'
import { runJobs } from '../../backend/testing/jobs.ts'
import { openChannels } from '../../backend/testing/sales-channels.ts'
import { figure, PAGE_LIMIT_MS, REQUEST_LIMIT_MS, timeOf } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillInventory from './large-store/inventory.ts'
import fillChannels from './large-store/sales-channels.ts'

/** A preview of the large store's catalogue, and a push of all of it to a stand-in for Meta. */
export async function benchSalesChannels(): Promise<string[]> {
  const { backend, id: store_id, token } = await openLargeStore([fillInventory, fillChannels])
  const outside = await openChannels()
  try {
    backend.settings.providerUrls.meta = outside.url
    await keepCredential(backend, store_id, META_TOKEN, 'token')
    // Jobs already waiting would otherwise add to the work of runJobs.
    await backend.database.query('delete from app.jobs')
    // The update has no condition: it connects whatever channels the store has, and the first one
    // returned is pushed.
    const [channel] = await backend.database.query<{ id: string }>(
      `update sales_channels set status = 'connected', account_id = '1' returning id`,
    )
    async function callSync(body: object) {
      const { error } = await backend
        .client(token)
        .functions.invoke('sales-channel-sync', { body: { store_id, ...body } })
      // A failed call would otherwise pass for a quick one.
      if (error) throw error
    }
    const previewOf = (provider: string) => callSync({ action: 'preview', provider, limit: 100 })
    // The first calls load the modules.
    await previewOf('meta')
    await runJobs(backend)
    // The three run at once, so this is the time until the slowest has answered.
    const preview = await timeOf(() => Promise.all(['google', 'meta', 'shopify'].map(previewOf)))
    await callSync({ channel_id: channel?.id })
    const push = await timeOf(() => runJobs(backend))
    return [
      `the three previews: ${figure(preview, PAGE_LIMIT_MS)}`,
      `push of ${outside.listings.size} items: ${push.toFixed(0)} ms, a batch ${figure(push / outside.requests.length, REQUEST_LIMIT_MS)}`,
    ]
  } finally {
    await outside.close()
    await backend.close()
  }
}
