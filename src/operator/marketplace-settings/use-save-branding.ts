/*
 * Saves branding edits for the settings forms, naming the branding query for invalidation and
 * passing the deployment config's refresh as the success callback.
 */
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { brandingQuery, updateBranding } from './branding-service'

export function useSaveBranding(successToast: string) {
  const { refresh } = useDeploymentConfig()
  return useAppMutation({
    mutationFn: updateBranding,
    invalidates: [brandingQuery.queryKey],
    successToast,
    errorToast: 'Save failed',
    onSuccess: refresh,
  })
}
