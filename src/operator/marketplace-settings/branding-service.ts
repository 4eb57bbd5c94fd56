/*
 * Reads the deployment's branding and saves changes to it; reading goes to the table, while saving
 * goes through a procedure.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { DeploymentBranding } from '@/foundation/deployment/use-deployment-config'

export const brandingQuery = queryOptions({
  queryKey: ['operator', 'branding'],
  // The configuration is one row with id 1, and `single` treats a missing row as an error instead
  // of returning nothing.
  queryFn: async (): Promise<DeploymentBranding> =>
    unwrap(await backendClient.from('deployment_config').select('branding').eq('id', 1).single()).branding,
})

/** A null removes its key; keys that aren't named stay as they are. */
export async function updateBranding(
  changes: Partial<Record<keyof DeploymentBranding, string | null>>,
): Promise<void> {
  unwrap(await backendClient.rpc('update_deployment_branding', { p_changes: changes }))
}
