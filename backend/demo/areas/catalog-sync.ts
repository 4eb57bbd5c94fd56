import type { Demo } from '../demo-context.ts'

/** A source to look at, switched off because its address is made up, and the store's own feed. */
export default async function seedCatalogSync({ backend, stores }: Demo): Promise<void> {
  await backend.database.query(
    `with published as (update stores set feed_public = true where id = $1)
     insert into merchant_ingestion_sources (store_id, name, format, feed_url, is_enabled)
     values ($1, 'Roastery price list', 'csv', 'https://roastery.example/prices.csv', false)`,
    [stores.first],
  )
}
