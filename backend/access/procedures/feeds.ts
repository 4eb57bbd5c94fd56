/*
 * Pairs an owner's sale periods with a `client` lookup of the agency's API host.
 */
import type { Procedures } from '../audiences.ts'

export default {
  agency_api_host_for_store: 'client',
  sale_periods: 'owner',
} satisfies Procedures
