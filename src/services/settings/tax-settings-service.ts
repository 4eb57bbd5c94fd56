import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type TaxSettings = Row<'tax_settings'>

/** Null for a store that has none yet. */
export async function getTaxSettings(storeId: string): Promise<TaxSettings | null> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.from('tax_settings').select('*').eq('store_id', storeId).maybeSingle(),
    `Error fetching tax settings for store ${storeId}:`,
  )
}

/** The rate that the store charges by itself, in percent. */
export const usualTaxRate = (
  settings: Pick<TaxSettings, 'default_tax_rate' | 'auto_calculate_tax'> | null,
): number => (settings?.auto_calculate_tax === false ? 0 : (settings?.default_tax_rate ?? 0))

/** What the store keeps of a price, as a share: all of it, unless its prices include tax. */
export const keptShare = (
  settings: Pick<TaxSettings, 'default_tax_rate' | 'auto_calculate_tax' | 'prices_include_tax'> | null,
): number => (settings?.prices_include_tax ? 100 / (100 + usualTaxRate(settings)) : 1)

async function createTaxSettings(row: NewRow<'tax_settings'>): Promise<TaxSettings> {
  await setStoreContext(row.store_id)
  return unwrap(
    await backendClient.from('tax_settings').insert(row).select('*').single(),
    'Error creating tax settings:',
  )
}

const INITIAL_SETTINGS = {
  default_country: null,
  default_tax_rate: 0,
  prices_include_tax: false,
  tax_rounding_method: 'round_total',
  auto_calculate_tax: false,
  display_tax_breakdown: true,
  require_tax_exemption_certificate: false,
}

/** For the settings form: never cached, and it creates the row for a store that has none. */
export const editableTaxSettingsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'tax-settings', 'editable'],
    queryFn: async () =>
      (await getTaxSettings(storeId)) ?? createTaxSettings({ ...INITIAL_SETTINGS, store_id: storeId }),
    gcTime: 0,
    retry: false,
  })

export async function updateTaxSettings(
  storeId: string,
  changes: RowChanges<'tax_settings'>,
): Promise<TaxSettings> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.from('tax_settings').update(changes).eq('store_id', storeId).select('*').single(),
    `Error updating tax settings for store ${storeId}:`,
  )
}
