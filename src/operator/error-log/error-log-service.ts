/*
 * Reads the error log through database procedures and changes whether an error counts as resolved.
 * The query joins the filtered rows with store names and a summary, and the setter's caller must
 * invalidate the shared key to have both read again.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { getRecordNames } from '../record-names'

const ERROR_LOG_LIMIT = 200
/**
 * Prefix of the key of every filter combination, so invalidating it reaches them all.
 */
export const ERROR_LOG_KEY = ['operator', 'error-log']

interface ErrorFilter {
  resolved: boolean
  /** '' for all. */
  source: string
}

async function listSystemErrors({ resolved, source }: ErrorFilter) {
  return unwrap(
    await backendClient.rpc('list_system_errors', {
      p_resolved: resolved,
      p_source: source || null,
      p_limit: ERROR_LOG_LIMIT,
      p_offset: 0,
    }),
  )
}

export type SystemErrorLog = Awaited<ReturnType<typeof listSystemErrors>>[number] & {
  /** Or its id, once it is gone. */
  store_name: string | null
}

const getSystemErrorSummary = async () => unwrap(await backendClient.rpc('system_error_summary'))

export async function setSystemErrorResolved(id: string, resolved: boolean): Promise<void> {
  unwrap(await backendClient.rpc('resolve_system_error', { p_id: id, p_resolved: resolved }))
}

export const errorLogQuery = (filter: ErrorFilter) =>
  queryOptions({
    queryKey: [...ERROR_LOG_KEY, filter],
    queryFn: async () => {
      // The rows and the summary don't depend on each other, so they load together, and a failure
      // of either fails the query. Store names wait, because they need the rows' ids.
      const [rows, summary] = await Promise.all([listSystemErrors(filter), getSystemErrorSummary()])
      const stores = await getRecordNames(rows.map(({ store_id }) => store_id))
      return {
        rows: rows.map((row) => ({ ...row, store_name: stores.get(row.store_id ?? '') ?? row.store_id })),
        summary,
      }
    },
    staleTime: 0,
  })
