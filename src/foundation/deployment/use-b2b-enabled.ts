import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useCurrentStore } from '@/foundation/store/use-store'

/** Whether the open store sells to other businesses. */
export function useB2BEnabled(): boolean {
  const { flags } = useDeploymentConfig()
  const { store } = useCurrentStore()
  return store?.b2b_enabled === true || flags['b2b.enabled'] === true
}
