/*
 * Gathers in one query what the editor needs to open: the store's templates, the sheets of the
 * opened variant, and the variants of its product. The three reads run side by side, and if one
 * fails the whole query fails. With no cache time, the result is dropped once the editor stops
 * using it.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { InventoryItem } from '@/services/products/product-records'
import { getVariantSheets } from '@/services/specifications/specifications-service'
import { listSpecificationTemplates } from '@/services/specifications/template-service'

export interface VariantChoice {
  id: string
  name: string | null
  sku: string
  is_default: boolean | null
}

/**
 * The store context is awaited before the query goes out. Inactive and deleted variants are left
 * out; the default one comes first, then the rest by name, with an unknown is_default sorted last.
 */
async function getVariantChoices(storeId: string, productId: string): Promise<VariantChoice[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('product_variants')
      .select('id, name, sku, is_default')
      .match({ store_id: storeId, product_id: productId, is_active: true })
      .is('deleted_at', null)
      .order('is_default', { ascending: false, nullsFirst: false })
      .order('name'),
  )
}

/** Read afresh at each opening and not again, so that nothing changes under a form that is being filled. */
export const editorQuery = (storeId: string, { variant_id, product_id }: InventoryItem) =>
  queryOptions({
    queryKey: [storeId, 'specification-editor', variant_id],
    queryFn: async () => {
      // The opened variant selects the sheets, while its product selects the variants to offer.
      const [templates, sheets, variants] = await Promise.all([
        listSpecificationTemplates(storeId),
        getVariantSheets(storeId, variant_id),
        getVariantChoices(storeId, product_id),
      ])
      return { templates, sheets, variants }
    },
    gcTime: 0,
    refetchOnReconnect: false,
  })
