import { queryOptions, useQuery } from '@tanstack/react-query'
import { useAuth } from '@/foundation/auth/use-auth'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { holdsCapability, type OperatorCapability } from './capabilities'

const capabilitiesQuery = queryOptions({
  queryKey: ['operator', 'access', 'own-capabilities'],
  queryFn: async () => unwrap(await backendClient.rpc('super_admin_capabilities', { p_user_id: null })) ?? [],
  // The sidebar mounts after the guard: its retry would put the guard back to waiting.
  retryOnMount: false,
})

/** What the signed-in operator may do. A failed request counts as no capability. */
export function useOperatorCapabilities() {
  const { user } = useAuth()
  const { data, isError } = useQuery({ ...capabilitiesQuery, enabled: user !== null })
  const capabilities = data ?? (isError ? [] : null)
  return {
    capabilities,
    isLoading: capabilities === null,
    hasCapability: (capability?: OperatorCapability) => holdsCapability(capabilities, capability),
  }
}
