/*
 * Fills the monitoring tables with generated rows. The checks are five minutes apart, so 25,920 of
 * them span 90 days, and those where n % 500 is 0, 1 or 2 are degraded. Request counts begin an
 * hour back, with a read and a write row for each minute.
 */
import { API_WORKER_LABELS } from '../../../src/foundation/deployment/api-workers.ts'
import { insertInBulk } from '../../insert-in-bulk.ts'

/**
 * This goes as JSON into a quoted SQL literal, so no key may contain a single quote.
 */
const workers = Object.fromEntries(
  Object.keys(API_WORKER_LABELS).map((key) => [key, { status: 'ok', latency_ms: 2 }]),
)

/** 90 days of status checks, a day of request counts and 5,000 logged errors. */
export default insertInBulk([
  `insert into api_status_checks (checked_at, overall, latency_ms, results)
   select now() - n * interval '5 minutes', case when n % 500 < 3 then 'degraded' else 'ok' end, 40 + n % 9,
     '${JSON.stringify({ workers })}'
   from generate_series(1, 25920) n`,
  `insert into app.request_counts (minute, store_id, verb_class, requests, exceeded)
   select date_trunc('minute', now()) - n * interval '1 minute', $1, verb, n % 200, false
   from generate_series(60, 1440) n, unnest('{read,write}'::text[]) verb on conflict do nothing`,
  `insert into system_error_logs (store_id, source, message, first_seen_at, last_seen_at)
   select $1, 'edge:function-' || n % 20, 'Failure ' || n, now() - interval '30 days', now() - n * interval '5 minutes'
   from generate_series(1, 5000) n`,
])
