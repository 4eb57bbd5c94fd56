import { contactAddress } from '@/foundation/deployment/platform-addresses'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'

/** Where shoppers write to whoever runs the storefront. */
export function useSupportAddress(): string {
  return useDeploymentConfig().branding.support_email || contactAddress('support')
}
