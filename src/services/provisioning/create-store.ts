/*
 * Inserts a store, then puts a signing secret for it in the vault and sets up its accounting. A
 * taken code or a failed insert is thrown to the caller. The two later steps log their failures
 * and return, so the caller still gets a store that is only partly set up.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import type { NewRow, Store } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { setupStoreAccountingWithRetry } from '@/services/provisioning/store-provisioning-service'

function signingSecret(): string {
  // 32 random bytes become 64 hex digits. The padding keeps the leading zero of a small byte, 5 as
  // "05", so the length never varies.
  const bytes = crypto.getRandomValues(new Uint8Array(32))
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** Without a secret the store works all the same; the merchant can make one in the settings. */
async function vaultSigningSecret(storeId: string): Promise<void> {
  try {
    const { data: reference, error } = await backendClient.rpc('write_store_hmac_secret', {
      p_secret: signingSecret(),
      p_name: `store_hmac_${storeId}_${Date.now()}`,
    })
    if (error) {
      console.error('Store HMAC vaulting failed (merchant can regenerate in Settings):', error.message)
      return
    }
    // The store's row gets the reference that the call returned, not the secret itself.
    await backendClient
      .from('stores')
      .update({ hmac_secret_vault_id: reference, hmac_secret_seen: false })
      .eq('id', storeId)
  } catch (error) {
    console.error('Store HMAC vaulting threw (non-fatal):', error)
  }
}

/** What provisioning leaves undone is repaired when the store is first opened. */
async function provision(store: Store): Promise<void> {
  try {
    const result = await setupStoreAccountingWithRetry(store.id, {
      businessType: store.business_type || 'retail',
      includeOptionalCategories: true,
    })
    // A run that reports errors leaves the flag alone, so a store set up in part is not marked
    // complete here.
    if (result.success) await backendClient.from('stores').update({ setup_complete: true }).eq('id', store.id)
    else console.warn('Store setup incomplete:', result.errors)
  } catch (error) {
    console.error('Store setup failed (non-fatal):', error)
  }
}

/** Creates a store for someone else, as operators do; owners register theirs. */
export async function createStore(fields: NewRow<'stores'>): Promise<Store> {
  const storeWithCode = await backendClient
    .from('stores')
    .select('id')
    .eq('store_code', fields.store_code)
    .maybeSingle()
  if (storeWithCode.data) throw new Error('Store code already exists')
  const store = unwrap(
    await backendClient
      .from('stores')
      .insert({ ...fields, is_active: fields.is_active ?? true, is_master_store: false })
      .select('*')
      .single(),
    'Error creating store:',
  )
  await vaultSigningSecret(store.id)
  await provision(store)
  // This is the row as it was inserted; what the two steps above wrote to it since is not in it.
  return store
}
