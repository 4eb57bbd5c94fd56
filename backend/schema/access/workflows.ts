/*
 * Lists the automation and workflow tables with empty entries, granting nothing here.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  automation_workflow_runs: {},
  automation_workflows: {},
  store_autonomy_config: {},
  store_workflow_settings: {},
} satisfies TableAccess
