import type { Demo } from '../demo-context.ts'

/** Google's settings, so that its preview judges the products. No channel is connected. */
export default async function seedSalesChannels(demo: Demo): Promise<void> {
  await demo.backend.database.query(
    `insert into sales_channels (store_id, provider, feed_label, content_language) values ($1, 'google', 'US', 'en')`,
    [demo.stores.first],
  )
}
