import { createContext, use } from 'react'
import type { Agency } from '@/foundation/auth/user-agencies'

/** The agency that the console operates, which is the oldest of the user's `agencies`. */
export const AgencyContext = createContext<{ agency: Agency; agencies: Agency[] } | null>(null)

export function useAgency() {
  const context = use(AgencyContext)
  if (!context) throw new Error('useAgency must be used within the agency portal')
  return context
}
