/*
 * Turns the answer of a sync into a toast: nothing due, failed, or finished with its row counts.
 */
import type { ToastRequest } from '@/ui/toast'
import type { syncNow } from '../catalog-sync-service'

export function syncToast({ results }: Awaited<ReturnType<typeof syncNow>>): ToastRequest {
  // Only the first run is read, which suits callers that sync one source by id.
  const [run] = results ?? []
  if (!run) return { title: 'Sync complete', description: 'No sources were due.' }
  if (run.status === 'failed')
    return {
      variant: 'destructive',
      title: 'Sync failed',
      description: run.error || 'The feed could not be synced.',
    }
  // A run without a summary, or with a count left out, reads as 0.
  const { rows_created = 0, rows_updated = 0, rows_failed = 0 } = run.summary ?? {}
  return {
    title: `Sync ${run.status}`,
    description: `${rows_created} created, ${rows_updated} updated, ${rows_failed} failed.`,
  }
}
