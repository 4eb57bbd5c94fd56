import { createContext, use } from 'react'
import type { OwnAgency } from '@/foundation/auth/user-agencies'
import { type AgencySection, DEFAULT_AGENCY_CAPABILITIES } from './team/team-roles'

/** The agency that the console operates, which is the oldest of the user's `agencies`. */
export const AgencyContext = createContext<{ agency: OwnAgency; agencies: OwnAgency[] } | null>(null)

export function useAgency() {
  const context = use(AgencyContext)
  if (!context) throw new Error('useAgency must be used within the agency portal')
  return context
}

/** Whether the person may read a section, as the backend decides it. */
export function useMayRead(): (section: AgencySection) => boolean {
  const [member] = useAgency().agency.agency_members
  const { role = 'member', capabilities } = member ?? {}
  const rights = role === 'owner' ? ['all'] : (capabilities ?? DEFAULT_AGENCY_CAPABILITIES[role])
  return (section) => rights.includes('all') || rights.includes(section)
}

/** Whether the person may change what they read: support requests take no more than that. */
export function useIsManager(): boolean {
  const [member] = useAgency().agency.agency_members
  return member?.role === 'owner' || member?.role === 'admin'
}
