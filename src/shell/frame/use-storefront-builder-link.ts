import { useQuery } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { STOREFRONT_BUILDER_DEFAULT } from '@/foundation/deployment/default-storefront-builder'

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

/** Where the merchant of a store builds its online shop. */
export function useStorefrontBuilderLink(storeId: string | null): StorefrontBuilderLink {
  const { data } = useQuery({
    queryKey: [storeId, 'storefront-builder'],
    queryFn: () => resolveBuilder(storeId ?? ''),
    enabled: storeId !== null,
  })
  return data ?? STOREFRONT_BUILDER_DEFAULT
}
