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

export async function createTaxSettings(row: NewRow<'tax_settings'>): Promise<TaxSettings> {
  await setStoreContext(row.store_id)
  return unwrap(
    await backendClient.from('tax_settings').insert(row).select('*').single(),
    'Error creating tax settings:',
  )
}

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
