/*
 * Lists both daily analytics tables without any access settings of their own.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  analytics_daily: {},
  analytics_daily_dim: {},
} satisfies TableAccess
