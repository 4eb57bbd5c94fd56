import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'

export const useShopName = () => useDeploymentConfig().branding.marketplace_name?.trim() || 'Brellix Shop'

export function useShopTitle(page?: string): void {
  const name = useShopName()
  useDocumentTitle(page ? `${page} · ${name}` : name)
}
