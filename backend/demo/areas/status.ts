/*
 * Runs the status monitor's check once on the demo database, ignoring any result.
 */
import { checkStatus } from '../../server/status/monitor.ts'
import type { Demo } from '../demo-context.ts'

/** The monitor's first check. */
export default async function checkDemoStatus({ backend }: Demo): Promise<void> {
  await checkStatus(backend.database)
}
