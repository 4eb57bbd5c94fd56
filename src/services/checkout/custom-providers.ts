/*
 * Looks up which of a store's production provider selections point to an enabled merchant
 * extension, for payments as a list and for tax as a yes or no. Both set the store context before
 * they query.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { fieldNameFromLabel } from '@/foundation/text/slug'
import type { CustomPaymentProvider } from '@/services/checkout/tenders'

/** The merchant's own payment providers in use; a failure gives none. */
export async function getCustomPaymentProviders(storeId: string): Promise<CustomPaymentProvider[]> {
  await setStoreContext(storeId)
  const { data } = await backendClient
    .from('store_provider_selection')
    .select(
      'merchant_extensions(name, enabled, provider_name:manifest->>provider_name, display_name:manifest->>display_name)',
    )
    .match({ store_id: storeId, interface: 'PaymentProvider', environment: 'production' })
  // The query's error is not read: `data` is then null and the list empty.
  return (data ?? []).flatMap(({ merchant_extensions: extension }) => {
    if (!extension?.enabled) return []
    // The manifest's own name wins; otherwise the id is derived from the extension's name, and an
    // extension that yields neither is dropped.
    const id = extension.provider_name || fieldNameFromLabel(extension.name)
    return id ? [{ id, name: extension.display_name || extension.name || id }] : []
  })
}

export async function hasCustomTaxProvider(storeId: string): Promise<boolean> {
  await setStoreContext(storeId)
  const selections = unwrap(
    await backendClient
      .from('store_provider_selection')
      .select('merchant_extensions(enabled)')
      .match({ store_id: storeId, interface: 'TaxProvider', environment: 'production' }),
  )
  // False also when the store has selected nothing.
  return selections.some(({ merchant_extensions: extension }) => extension?.enabled)
}
