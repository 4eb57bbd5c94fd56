import type { Backend } from '../backend.ts'
import { hasMoreRowsThan } from './data-sets.ts'
import { buildExport, buildJob, markFailed } from './export.jobs.ts'

/** Up to this many rows, the archive is ready within a few seconds. */
const ROWS_AT_ONCE = 10_000

/** Starts an export unless one is under way. The answer has a link if the archive could be built at once. */
export async function startExport(backend: Backend, storeId: string): Promise<{ download_url?: string }> {
  const { database } = backend
  const isLarge = await hasMoreRowsThan(database, storeId, ROWS_AT_ONCE)
  const exportId = await database.transaction(async (inside) => {
    // One whose worker crashed on every attempt would block all later ones.
    await inside.query(
      `update data_export_jobs e set status = 'failed', error = 'The export was interrupted.'
       where store_id = $1 and status in ('pending', 'running')
         and not exists (select from app.jobs j where j.name = $2 and j.key = e.id::text)`,
      [storeId, buildJob.name],
    )
    const [newExport] = await inside.query<{ id: string; later: string }>(
      `insert into data_export_jobs (store_id) values ($1) on conflict do nothing
       returning id, app.now() + interval '2 minutes' as later`,
      [storeId],
    )
    // For a small store the job only steps in should this process die.
    const options = { storeId, key: newExport?.id, runAt: isLarge ? undefined : newExport?.later }
    if (newExport) await buildJob.enqueue(inside, { exportId: newExport.id }, options)
    return newExport?.id
  })
  if (!exportId || isLarge) return {}
  try {
    return { download_url: await buildExport(backend, exportId) }
  } catch (error) {
    await markFailed(backend, exportId)
    throw error
  }
}
