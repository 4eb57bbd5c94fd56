import { runWorkflow } from '../../server/workflows/run-workflow.ts'
import { saveWorkflow } from '../../server/workflows/save-workflow.ts'
import type { Demo } from '../demo-context.ts'

/** Two standing workflows of the first store that only watch, each with its first run. */
export default async function fillWorkflows({ backend, stores }: Demo): Promise<void> {
  for (const template_key of ['chase_overdue_invoice', 'refresh_stale_price_list']) {
    const { id } = await saveWorkflow(backend.database, stores.first, { template_key })
    await runWorkflow(backend, id, new Date())
  }
}
