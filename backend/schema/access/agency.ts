/*
 * Hides agency clients and domains from owners; members have select under own.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  agency_clients: { hiddenFromOwner: true },
  agency_domains: { hiddenFromOwner: true },
  agency_members: { own: ['select'] },
} satisfies TableAccess
