/*
 * Adds an operator to a store opened without extra fillers, writes audit entries in that
 * operator's name and times the log's page and counters. The entries are five minutes apart, so
 * they reach back about 347 days, and n % 30 gives them 30 different actions.
 */
import { addOperator } from '../../backend/testing/operators.ts'
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'

/** The requests of the audit log, with 100,000 entries. */
export async function benchOperatorAccess(): Promise<string[]> {
  const { backend } = await openLargeStore()
  try {
    const { id, token } = await addOperator(backend)
    await backend.database.query(
      `insert into super_admin_audit (actor_user_id, actor_email_at_time, action, created_at)
       select $1, '', 'ACTION_' || n % 30, now() - n * interval '5 minutes' from generate_series(1, 100000) n`,
      [id],
    )
    // Bulk inserts leave the planner without current statistics, which could distort the times.
    await backend.database.script('analyze')
    const client = backend.client(token)
    const now = new Date().toISOString()
    return await timeEach({
      'A page': client
        .from('super_admin_audit')
        .select('*', { count: 'exact' })
        .order('created_at', { ascending: false })
        .limit(50),
      'The counters': client.rpc('operator_audit_stats', { p_today: now, p_week: now }),
    })
  } finally {
    await backend.close()
  }
}
