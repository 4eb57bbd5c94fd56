/*
 * Chooses who carries a channel's pushes: the built-in client for its provider, or the extension
 * that the store has selected. The extension's client is the built-in one with its sending
 * replaced, so payloads look the same either way.
 */
import * as z from 'zod'
import { callExtension, selectedExtension } from '../extensions/providers.ts'
import type { Channel, ChannelClient } from './channel.ts'
import { google } from './google.ts'
import { meta } from './meta.ts'
import { shopify } from './shopify.ts'

export const BUILT_IN_CLIENTS = { google, meta, shopify }

const answerSchema = z.object({
  rejected: z.array(z.object({ sku: z.string(), reason: z.string().optional() })),
})

/** The channel's own client, unless the store has selected an extension to carry its pushes. */
export async function clientOf(channel: Channel): Promise<ChannelClient> {
  const { backend, storeId, provider } = channel
  const builtIn = BUILT_IN_CLIENTS[provider]
  const extension = await selectedExtension(backend, storeId, 'SalesChannelProvider')
  if (!extension) return builtIn
  // The built-in client is spread first so that the entries after it win.
  return {
    ...builtIn,
    review: undefined,
    batchSize: 100,
    async push(_, items, report) {
      const data = {
        channel: provider,
        items: items.map((item) => ({ sku: item.sku, payload: builtIn.payloadOf(item, channel) })),
      }
      const answer = answerSchema.safeParse(
        await callExtension(backend, extension, { type: 'catalog.push', data }),
      )
      // The answer names refusals alone. An item it doesn't name is reported as listed, with its
      // SKU as the listing's id.
      for (const { sku } of items) {
        const refusal = answer.data?.rejected.find((one) => one.sku === sku)
        // An empty reason becomes "Rejected" too, which ?? would let through.
        const message = refusal?.reason?.slice(0, 300) || 'Rejected'
        report(refusal ? { sku, errors: [{ code: 'refused', message }] } : { sku, listingId: sku })
      }
    },
    async withdraw(_, ids) {
      await callExtension(backend, extension, { type: 'catalog.withdraw', data: { channel: provider, ids } })
    },
  }
}
