/*
 * Reads and writes the Avalara tax codes of a store's categories and tells whether Avalara is
 * switched on. Codes live in one table, where a row with a store id belongs to that store and a
 * row without one applies platform-wide. Reading merges both kinds into one code per category;
 * saving touches only the store's own rows.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { getIntegrationSettings } from '@/services/settings/store-settings-service'

/** For goods without a code of their own, where the connection to Avalara names no other. */
export const LAST_RESORT_CODE = 'P0000000'

export interface TaxCodeMapping {
  categoryName: string
  /** The code in force. */
  avataxCode: string
  /** The store's own, in place of the platform's. */
  isOverride: boolean
}

async function isAvalaraOn(storeId: string): Promise<boolean> {
  const [settings] = await getIntegrationSettings(storeId)
  // A store without settings, or with the flag unset, counts as off.
  return settings?.avalara_enabled === true
}

export const avalaraEnabledQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'integration-settings', 'avalara'],
    queryFn: () => isAvalaraOn(storeId),
    staleTime: 0,
  })

/** The store's active categories by name, each with its tax code. */
export async function getTaxCodeMappings(storeId: string): Promise<TaxCodeMapping[]> {
  // Awaited before the queries start, so that they run with the store's context already set.
  await setStoreContext(storeId)
  const [categories, codes, [settings]] = await Promise.all([
    backendClient
      .from('categories')
      .select('name')
      .eq('store_id', storeId)
      .eq('active', true)
      .order('name')
      .limit(DEFAULT_QUERY_CAP),
    backendClient
      .from('avalara_tax_code_map')
      .select('store_id, category_name, avatax_code')
      .or(`store_id.eq.${storeId},store_id.is.null`),
    getIntegrationSettings(storeId),
  ])
  const codeRows = unwrap(codes, 'Error fetching tax codes:')
  // The same lookup serves both kinds of row: the store's id finds its own code, null finds the
  // platform's. It gives undefined if there is no row.
  const codeOf = (name: string, store: string | null) =>
    codeRows.find((row) => row.category_name === name && row.store_id === store)?.avatax_code
  return unwrap(categories, 'Error fetching categories:').map(({ name }) => {
    // Own code first, then the platform's, then the default in the integration settings, then the
    // last resort. With no own row, a platform row "A" and a settings default "B", the result is
    // "A". An empty settings default is skipped too, hence the || at the end of the chain.
    const ownCode = codeOf(name, storeId)
    return {
      categoryName: name,
      avataxCode: ownCode ?? codeOf(name, null) ?? (settings?.avalara_default_tax_code || LAST_RESORT_CODE),
      isOverride: ownCode !== undefined,
    }
  })
}

export const taxCodeMappingsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'tax-codes'], queryFn: () => getTaxCodeMappings(storeId), staleTime: 0 })

/** An empty code gives the category back to the platform's default. */
export async function saveAvalaraTaxCode(storeId: string, categoryName: string, code: string): Promise<void> {
  await setStoreContext(storeId)
  const codes = backendClient.from('avalara_tax_code_map')
  // Spaces alone count as empty and so delete the store's row. Anything else is upserted on store
  // and category, which replaces an earlier override instead of adding a second one.
  const avatax_code = code.trim()
  unwrap(
    avatax_code
      ? await codes.upsert(
          { store_id: storeId, category_name: categoryName, avatax_code },
          { onConflict: 'store_id,category_name' },
        )
      : await codes.delete().eq('store_id', storeId).eq('category_name', categoryName),
    'Error saving a tax code:',
  )
}
