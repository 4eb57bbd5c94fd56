/*
 * Keeps the platform's throttle settings and load metrics with `operator`, reads included.
 */
import type { Procedures } from '../audiences.ts'

export default {
  platform_get_throttle_config: 'operator',
  platform_saturation_metrics: 'operator',
  platform_set_throttle_config: 'operator',
  platform_throttle_metrics: 'operator',
} satisfies Procedures
