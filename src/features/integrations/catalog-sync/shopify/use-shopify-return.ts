/*
 * Finishes the connection after Shopify has sent the browser back to the settings page. On mount
 * it reads the query string, clears the return from the URL and the stored choices, and then sends
 * the callback request. The locations in the answer go to onConnected.
 */
import { useEffect, useEffectEvent } from 'react'
import { useNavigate } from 'react-router'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { toastError } from '@/ui/toast'
import { SOURCES_KEY } from '../catalog-sync-service'
import { PENDING_KEY, readShopifyReturn } from './shopify-return'
import { completeShopifyConnect, type ShopifyLocation } from './shopify-service'

/** Completes the connection when the URL holds Shopify's return, and takes the return out of it. */
export function useShopifyReturn(storeId: string, onConnected: (locations: ShopifyLocation[]) => void) {
  const navigate = useNavigate()
  const complete = useStoreMutation({
    mutationFn: completeShopifyConnect,
    invalidates: [SOURCES_KEY],
    successToast: {
      title: 'Shopify connected',
      description: 'Use "Sync now" to import your catalog, or it will sync on schedule.',
    },
    errorToast: 'Import connect failed',
    onSuccess: ({ locations }) => onConnected(locations),
  })
  // An effect event sees the current store and navigate function without making them dependencies,
  // so the effect below runs on mount and not again when they change.
  const takeReturn = useEffectEvent(() => {
    const query = new URLSearchParams(location.search)
    // The settings page put it there, and Shopify didn't sign it.
    query.delete('section')
    // The stored choices must be read before they are removed below. When the URL holds no
    // matching return, the function leaves at the next line with both URL and storage untouched.
    const shopifyReturn = readShopifyReturn(query, storeId, sessionStorage.getItem(PENDING_KEY))
    if (!shopifyReturn) return
    sessionStorage.removeItem(PENDING_KEY)
    // Replacing the history entry drops the code from the address, so a reload or Back doesn't
    // submit the same return again.
    void navigate(location.pathname, { replace: true })
    if (shopifyReturn.shop) complete.mutate(shopifyReturn)
    else toastError('Import not completed', 'Could not determine the Shopify store domain.')
  })
  useEffect(() => takeReturn(), [])
}
