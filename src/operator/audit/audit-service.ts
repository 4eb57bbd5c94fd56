/*
 * Writes entries to the audit table and reads them back as pages and as totals. A write takes its
 * actor from the current session. A page is filtered, sorted and cut by the database, then a
 * second lookup adds a name for the target of each row. The list and the totals share the start of
 * their query keys, so invalidating `['operator', 'audit']` refreshes both.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { getRecordNames } from '../record-names'
import { localMidnight } from '../statistics/local-midnight'

/**
 * Records a change that was made by a plain table write, and never fails it. A procedure records its own with
 * `app.audit_operator`, as do changes of access.
 */
export async function writeOperatorAudit(
  action: string,
  targetTable: string,
  targetId: string | null,
  payload: Json = {},
): Promise<void> {
  const user = (await backendClient.auth.getSession()).data.session?.user
  // An entry needs an actor, so without a session nothing is written.
  if (!user) return
  const { error } = await backendClient.from('super_admin_audit').insert({
    actor_user_id: user.id,
    actor_email_at_time: user.email ?? '',
    action,
    target_table: targetTable,
    target_id: targetId,
    payload,
  })
  if (error) console.warn('Failed to write super_admin_audit:', error.message)
}

async function listAuditEntries({ filters, from, to }: PageRequest<{ search: string }>) {
  const entries = backendClient.from('super_admin_audit').select('*', { count: 'exact' })
  // The search must equal the whole `action`; part of one finds nothing.
  const matching = filters.search ? entries.eq('action', filters.search) : entries
  // `id` settles the order of entries with the same time. Without it, such a row could appear on
  // two pages or on none.
  const page = unwrapPage(
    await matching.order('created_at', { ascending: false }).order('id').range(from, to),
  )
  const names = await getRecordNames(page.rows.map(({ target_id }) => target_id))
  // `target_name` is undefined where the lookup knows no name for the target.
  return { ...page, rows: page.rows.map((row) => ({ ...row, target_name: names.get(row.target_id ?? '') })) }
}

export type OperatorAuditEntry = Awaited<ReturnType<typeof listAuditEntries>>['rows'][number]

// Never fresh: nearly every write in the console adds an entry.
export const auditEntriesQuery = (request: PageRequest<{ search: string }>) =>
  queryOptions({
    queryKey: ['operator', 'audit', request],
    queryFn: () => listAuditEntries(request),
    staleTime: 0,
  })

async function getAuditStats() {
  return unwrap(
    await backendClient
      .rpc('operator_audit_stats', {
        p_today: localMidnight(0).toISOString(),
        p_week: localMidnight(7).toISOString(),
      })
      .single(),
  )
}

export const auditStatsQuery = queryOptions({
  queryKey: ['operator', 'audit', 'stats'],
  queryFn: getAuditStats,
  staleTime: 0,
})
