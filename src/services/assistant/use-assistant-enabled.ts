import { useBranding } from '@/foundation/deployment/use-branding'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'

/** The deployment can switch the assistant off, and so can an agency on its own host. */
export function useAssistantEnabled(): boolean {
  const { flags } = useDeploymentConfig()
  const { branding, isAgency } = useBranding()
  return Boolean(flags['assistant.enabled']) && !(isAgency && branding.assistant_enabled === false)
}
