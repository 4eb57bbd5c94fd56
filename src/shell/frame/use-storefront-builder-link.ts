import { useQuery } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { STOREFRONT_BUILDER_DEFAULT } from '@/foundation/deployment/default-storefront-builder'
import { useBranding } from '@/foundation/deployment/use-branding'
import { settings } from '@/foundation/runtime/settings'

export interface StorefrontBuilderLink {
  url: string
  label: string
  logo_url: string | null
  /** "default" for the built-in one. */
  source: string
}

async function resolveBuilder(storeId: string): Promise<StorefrontBuilderLink> {
  await setStoreContext(storeId)
  const { data } = await backendClient.rpc('resolve_storefront_builder', { p_store_id: storeId })
  const [row] = [data].flat()
  return row?.url ? row : STOREFRONT_BUILDER_DEFAULT
}

/**
 * Where the merchant of a store builds its online shop. An agency's merchants have no way there while only the public
 * site, which isn't the agency's, tells of it.
 */
export function useStorefrontBuilderLink(storeId: string | null): StorefrontBuilderLink | null {
  const { isAgency } = useBranding()
  const { data } = useQuery({
    queryKey: [storeId, 'storefront-builder'],
    queryFn: () => resolveBuilder(storeId ?? ''),
    enabled: storeId !== null,
  })
  const link = data ?? STOREFRONT_BUILDER_DEFAULT
  return isAgency && link.source === 'default' && !settings.quarroSiteUrl ? null : link
}
