/*
 * Takes error reports from `anyone`, but shows and resolves them for `operator`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  list_system_errors: 'operator',
  log_system_error: 'anyone',
  resolve_system_error: 'operator',
  status_daily_uptime: 'operator',
  system_error_summary: 'operator',
} satisfies Procedures
