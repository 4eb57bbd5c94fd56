import { useEffect } from 'react'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'

/** The backend client returns this status for a request that got no response, instead of throwing. */
const UNANSWERED = 0

async function repair(storeId: string): Promise<void> {
  const marker = `store_${storeId}_setup_complete`
  if (localStorage.getItem(marker) === 'true') return
  await setStoreContext(storeId)
  const { data } = await backendClient.from('stores').select('setup_complete').eq('id', storeId).single()
  if (!data?.setup_complete) {
    const { status } = await backendClient.rpc('repair_store_provisioning', { p_store_id: storeId })
    if (status === UNANSWERED) return
  }
  localStorage.setItem(marker, 'true')
}

/** Finishes the set-up of a store that was left half done, once in this browser; nothing waits for it. */
export function useProvisioningRepair(storeId: string | null): void {
  useEffect(() => {
    if (storeId) repair(storeId).catch(() => undefined)
  }, [storeId])
}
