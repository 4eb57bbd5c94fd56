import { useBranding } from '@/foundation/deployment/use-branding'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { getAssistantName } from '@/services/assistant/assistant-panel'

/** On an agency's host the agency names the assistant; elsewhere the deployment does. */
export function useAssistantDisplayName(): string {
  const { branding: host, isAgency } = useBranding()
  const { branding } = useDeploymentConfig()
  return (isAgency && host.assistant_name) || getAssistantName(branding)
}
