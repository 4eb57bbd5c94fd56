import { z } from 'zod'
import type { Backend } from '../backend.ts'
import { defineJob } from '../jobs/job.ts'
import { discardFile } from '../storage/files.ts'
import { downloadLink } from '../storage/links.ts'
import { archiveName, saveArchive } from './archive.ts'

const LINK_SECONDS = 3600
const payload = z.object({ exportId: z.string() })

export const discardJob = defineJob({
  name: 'export.discard',
  payload,
  run: ({ exportId }, { backend }) => discardFile(backend, 'documents', archiveName(exportId)),
})

/** Builds an export that is still open, and returns its link. */
export async function buildExport(backend: Backend, exportId: string, signal?: AbortSignal) {
  const { database, settings } = backend
  const [open] = await database.query<{ store_id: string }>(
    `update data_export_jobs set status = 'running' where id = $1 and status in ('pending', 'running')
     returning store_id`,
    [exportId],
  )
  if (!open) return undefined
  const counts = await saveArchive(backend, exportId, open.store_id, signal)
  const path = await downloadLink(backend, 'documents', archiveName(exportId), LINK_SECONDS)
  const [agency] = await database.query<{ slug: string }>(
    'select a.slug from agencies a join stores s on s.agency_id = a.id where s.id = $1',
    [open.store_id],
  )
  const link = `${settings.publicUrl}/storage/v1${path}&download=${agency?.slug ?? 'merovant'}-data-export.zip`
  await database.transaction(async (inside) => {
    const [finishedExport] = await inside.query<{ expires_at: string }>(
      `update data_export_jobs set status = 'complete', download_url = $2, row_counts = $3::text::jsonb,
         expires_at = app.now() + make_interval(secs => $4) where id = $1 returning expires_at`,
      [exportId, link, JSON.stringify(counts), LINK_SECONDS],
    )
    // Not tied to the store: the file has to go even if the store does first.
    await discardJob.enqueue(inside, { exportId }, { runAt: finishedExport?.expires_at })
  })
  return link
}

export async function markFailed({ database }: Backend, exportId: string): Promise<void> {
  await database.query(
    `update data_export_jobs set status = 'failed', error = 'The archive could not be built.'
     where id = $1 and status <> 'complete'`,
    [exportId],
  )
}

export const buildJob = defineJob({
  name: 'export.build',
  attempts: 3,
  payload,
  run: async ({ exportId }, { backend, signal, isLastAttempt }) => {
    try {
      await buildExport(backend, exportId, signal)
    } catch (error) {
      if (isLastAttempt) await markFailed(backend, exportId)
      throw error
    }
  },
})
