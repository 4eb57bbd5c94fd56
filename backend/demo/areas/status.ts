import { checkStatus } from '../../server/status/monitor.ts'
import type { Demo } from '../demo-context.ts'

/** The monitor's first check, and an incident that is over. */
export default async function checkDemoStatus({ backend }: Demo): Promise<void> {
  await checkStatus(backend.database)
  await backend.database.query(
    `insert into status_incidents
       (title, body, status, severity, affected_workers, published, created_by, starts_at, resolved_at)
     values ('Slow product search', 'Searches took up to 20 seconds. A slow query was to blame, and is gone.',
       'resolved', 'minor', '{search}', true, 'super-admin', now() - interval '9 days',
       now() - interval '9 days' + interval '48 minutes')`,
  )
}
