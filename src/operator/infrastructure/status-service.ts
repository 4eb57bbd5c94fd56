/*
 * Reads the stored status checks and daily uptime for the operator's infrastructure screen, and
 * can ask for a new check. One query loads three views of that history side by side: figures per
 * day, the newest checks, and the checks that weren't ok. Each list of checks is fetched newest
 * first, so a limit cuts off the oldest, and is then reversed to run oldest to newest.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { DAY_MS } from '@/foundation/locale/durations'
import { serverNow } from '@/foundation/runtime/server-clock'
import type { StatusCheck } from './status-figures'

/** Covers the checks, the incidents and the request limits. */
export const INFRASTRUCTURE_KEY = ['operator', 'infrastructure']

const newestChecks = () =>
  backendClient
    .from('api_status_checks')
    .select('id, checked_at, overall, latency_ms, results')
    .order('checked_at', { ascending: false })

/**
 * Ascending order with the same limit would return the oldest checks on record instead of the
 * latest ones.
 */
async function listRecentStatusChecks(count: number): Promise<StatusCheck[]> {
  return unwrap(await newestChecks().limit(count)).reverse()
}

async function listFailedStatusChecks(days: number): Promise<StatusCheck[]> {
  const since = new Date(serverNow() - days * DAY_MS).toISOString()
  // With more than 2000 failures in the window, the oldest of them are left out.
  return unwrap(await newestChecks().gte('checked_at', since).neq('overall', 'ok').limit(2000)).reverse()
}

const getDailyUptime = async (days: number) =>
  unwrap(await backendClient.rpc('status_daily_uptime', { p_days: days }))

export const statusQuery = queryOptions({
  queryKey: [...INFRASTRUCTURE_KEY, 'status'],
  queryFn: async () => {
    const [daily, recent, failed] = await Promise.all([
      getDailyUptime(30),
      listRecentStatusChecks(240),
      listFailedStatusChecks(30),
    ])
    // `recent` ends with the newest check, so `latest` is its last entry, or undefined when
    // nothing has been recorded.
    return { latest: recent.at(-1), daily, recent, failed }
  },
  staleTime: 0,
})

/** Returns the overall state that was recorded. */
export async function runStatusCheck(): Promise<string> {
  const answer = await invokeEdgeFunction<{ overall?: string } | null>('status-monitor', undefined, {
    skipLog: true,
  })
  return answer?.overall ?? 'unknown'
}
