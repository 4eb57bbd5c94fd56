import { useEffect } from 'react'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Store } from '@/foundation/backend/records'
import { useStore } from '@/foundation/store/use-store'

/**
 * The status of a request that got no response, as the backend client returns it instead of throwing, and of one that a
 * busy or slow server has ended: the same may succeed the next time.
 */
const PASSING: readonly number[] = [0, 503]

const NEW_FOR_MS = 30 * 24 * 60 * 60 * 1000

export async function repairProvisioning(storeId: string, onChange: (store: Store) => void): Promise<void> {
  const marker = `store_${storeId}_setup_complete`
  if (localStorage.getItem(marker) === 'true') return
  await setStoreContext(storeId)
  const { data } = await backendClient
    .from('stores')
    .select('setup_complete, timezone, owner_id, created_at')
    .eq('id', storeId)
    .single()
  if (!data?.setup_complete) {
    const { status } = await backendClient.rpc('repair_store_provisioning', { p_store_id: storeId })
    if (PASSING.includes(status)) return
  }
  const { session } = (await backendClient.auth.getSession()).data
  const isNew = data && Date.now() - Date.parse(data.created_at) < NEW_FOR_MS
  // Staff may work from abroad, and an older store has figures that were counted in New York's days.
  if (isNew && !data.timezone && data.owner_id === session?.user.id) {
    // An operator or an invitation opened the store: until it has a zone, its days are New York's.
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    const changedStores = await backendClient
      .from('stores')
      .update({ timezone: timeZone })
      .eq('id', storeId)
      .is('timezone', null)
      .select()
      .maybeSingle()
    if (changedStores.data) onChange(changedStores.data)
  }
  localStorage.setItem(marker, 'true')
}

/** Finishes the set-up of a store that was left half done, once in this browser; nothing waits for it. */
export function useProvisioningRepair(storeId: string | null): void {
  const { replaceStore } = useStore()
  useEffect(() => {
    if (storeId) repairProvisioning(storeId, replaceStore).catch(() => undefined)
  }, [storeId, replaceStore])
}
