/*
 * Shows the performance of search ad rules to the `owner` audience.
 */
import type { Procedures } from '../audiences.ts'

export default {
  ads_search_rule_performance: 'owner',
} satisfies Procedures
