/*
 * Holds the backend calls and queries behind the data export. The manifest takes no store and is
 * cached once under a fixed key, while the jobs are cached for each store. Calls for a store set
 * the store context first, and the job list keeps refreshing itself until no job is left
 * unfinished.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type DataExportJob = Row<'data_export_jobs'>
type DataExportManifest = Record<string, string[]>

const POLL_MS = 2000

async function getDataExportManifest(): Promise<DataExportManifest> {
  // No manifest becomes an empty record, so that callers can list its keys.
  return unwrap(await backendClient.rpc('gdpr_export_manifest')) ?? {}
}

async function listDataExportJobs(storeId: string): Promise<DataExportJob[]> {
  await setStoreContext(storeId)
  const jobs = backendClient.from('data_export_jobs').select('*').eq('store_id', storeId)
  // Newest first, so that the cap cuts off the oldest exports.
  return unwrap(await jobs.order('created_at', { ascending: false }).limit(DEFAULT_QUERY_CAP))
}

export async function startDataExport(storeId: string) {
  await setStoreContext(storeId)
  return invokeEdgeFunction<{ download_url?: string }>(
    'export-store-data',
    { store_id: storeId },
    { genericMessage: 'We could not prepare your data export just now. Please try again in a moment.' },
  )
}

export const manifestQuery = queryOptions({ queryKey: ['export-manifest'], queryFn: getDataExportManifest })

export const exportJobsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'export-jobs'],
    queryFn: () => listDataExportJobs(storeId),
    staleTime: 0,
    // Asks again every two seconds while a job is pending or running. Once all are complete or
    // failed, or before the first answer, false stops the timer.
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'pending' || status === 'running') ? POLL_MS : false,
  })
