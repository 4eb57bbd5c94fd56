import { recordHealth } from '../../server/analytics/record-health.ts'
import type { Demo } from '../demo-context.ts'

const WEEK_MS = 7 * 86_400_000

/** Both stores' online orders rolled up, and the first store's weekly health scores. */
export default async function seedAnalytics({ backend, stores }: Demo): Promise<void> {
  for (const storeId of [stores.first, stores.second])
    await backend.database.query('select app.roll_up_orders($1, 0, 100)', [storeId])
  for (let weeksAgo = 9; weeksAgo >= 0; weeksAgo--)
    await recordHealth(
      backend,
      stores.first,
      'scheduled',
      new Date(Date.now() - weeksAgo * WEEK_MS).toISOString(),
    )
}
