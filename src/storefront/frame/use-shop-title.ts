/*
 * Takes the shop's name from the deployment's branding and builds the document's title from it.
 */
import { shopName } from '@/foundation/deployment/shop-name'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'

export const useShopName = () => shopName(useDeploymentConfig().branding.marketplace_name)

/**
 * 'Cart' in a shop named 'Soko' gives 'Cart · Soko'; without a page the title is 'Soko'.
 */
export function useShopTitle(page?: string): void {
  const name = useShopName()
  useDocumentTitle(page ? `${page} · ${name}` : name)
}
