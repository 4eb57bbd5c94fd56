import { insertInBulk } from '../../insert-in-bulk.ts'

/** An automation that is switched off, and 50,000 of its runs. */
export default insertInBulk([
  `insert into merchant_extensions (store_id, name, enabled, tier, kind, trigger_event, execution, is_sync, code)
   values ($1, 'Send sales on', false, 'function', 'automation', 'payment.succeeded', 'hosted', false,
     'export default () => ({ ok: true })')`,
  `insert into extension_runs (store_id, extension_id, status, trigger, duration_ms, log, created_at)
   select $1, id, 'ok', trigger_event, 90, '[]', now() - n * interval '50 seconds'
   from merchant_extensions, generate_series(1, 50000) n where store_id = $1`,
])
