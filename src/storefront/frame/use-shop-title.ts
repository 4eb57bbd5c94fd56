import { useDocumentTitle } from '@/foundation/deployment/use-document-title'

export const SHOP_NAME = 'Brellix Shop'

export function useShopTitle(page?: string): void {
  useDocumentTitle(page ? `${page} · ${SHOP_NAME}` : SHOP_NAME)
}
