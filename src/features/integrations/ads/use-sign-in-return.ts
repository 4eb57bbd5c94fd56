/*
 * When a page opens on a return from sign-in, sends the code and state from its URL to the
 * platform's exchange action, at most once per mount.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { ToastRequest } from '@/ui/toast'
import type { AdPlatform } from './ad-platform'
import { adsKey } from './ads-service'

/** Completes a return from the platform's sign-in. The page then takes the code out of the URL. */
export function useSignInReturn(platform: AdPlatform, successToast: string | ToastRequest) {
  // StrictMode runs effects twice in development, and a sign-in code is good for one exchange.
  const isTaken = useRef(false)
  const exchange = useStoreMutation({
    mutationFn: (storeId, fields: object) => platform.call({ storeId, action: 'exchange', ...fields }),
    invalidates: [adsKey(platform)],
    successToast,
    errorToast: 'Connection failed',
  })
  const take = useEffectEvent(() => {
    const query = new URLSearchParams(location.search)
    const code = query.get('code')
    const state = query.get('state')
    // A state that is missing or has no colon is left alone. For Google, dm:x gives the target dm
    // and ads:x gives ads.
    if (isTaken.current || !code || !state?.includes(':')) return
    isTaken.current = true
    if (platform.id === 'google')
      exchange.mutate({ code, state, target: state.startsWith('dm:') ? 'dm' : 'ads' })
    else if (state.startsWith('meta:')) exchange.mutate({ code, state })
  })
  useEffect(() => take(), [])
}
