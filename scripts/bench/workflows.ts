/*
 * Times a store's newest 200 workflow runs and the planning of two templates, on a large store
 * filled for it. The measurements are handed over as functions, so nothing runs before timeEach
 * calls them, and the store is closed whatever happens.
 */
import { templateOf } from '../../backend/server/workflows/catalogue.ts'
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillInventory from './large-store/inventory.ts'
import fillWorkflows from './large-store/workflows.ts'

/** The activity list over 54,000 runs, and the templates that go through all 20,000 products. */
export async function benchWorkflows(): Promise<string[]> {
  const { backend, ...shop } = await openLargeStore([fillInventory, fillWorkflows])
  try {
    const runs = () =>
      backend
        .client(shop.token)
        .from('automation_workflow_runs')
        .select()
        .eq('store_id', shop.id)
        .order('created_at', { ascending: false })
        .limit(200)
        .throwOnError()
    // The template is looked up and "now" is set when the measurement runs, not when the list is
    // put together.
    const plan = (key: string) => () =>
      templateOf(key).plan({ backend, storeId: shop.id, workflowId: null, now: new Date() }, {}, {})
    return await timeEach({
      Activity: runs,
      'Best sellers': plan('tag_top_sellers'),
      'Aging stock': plan('propose_pricing_rule_for_aging_stock'),
    })
  } finally {
    await backend.close()
  }
}
