/*
 * Finishes a provider sign-in when the browser comes back with the answer in the query. The page
 * has to call `takeReturn`, which reads the query and session storage, clears them, and then
 * reports a refusal or stray return or starts the mutation that completes the sign-in. The
 * mutation's progress is kept in `finishing` and `justConnected`, which reach the cards as
 * `oauth`.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { toast, toastError } from '@/ui/toast'
import {
  KLAVIYO_VERIFIER_KEY,
  type OAuthReturn,
  QUICKBOOKS_STORE_KEY,
  readOAuthReturn,
  readRefusal,
  readStray,
} from './oauth-return'
import { completeOAuthReturn, connectionFailure } from './oauth-service'
import { INTEGRATION_SETTINGS_KEY } from './use-integration-settings'

export interface OAuthProgress {
  finishing: OAuthReturn['provider'] | null
  /**
   * Set on success and kept until the card calls `onConsumedJustConnected`.
   */
  justConnected: OAuthReturn['provider'] | null
  onConsumedJustConnected: () => void
}

/** The callback may finish before the settings have loaded; the provider's card then unfolds all the same. */
export const isReturningFrom = (provider: OAuthReturn['provider'], oauth: OAuthProgress) =>
  oauth.finishing === provider || oauth.justConnected === provider

/**
 * A provider that isn't listed leaves the open section as it is.
 */
const SECTION_OF: Record<string, string> = { klaviyo: 'marketing', quickbooks: 'accounting' }

const ELSEWHERE =
  "This sign-in is over, or was begun for another store or in another browser or window. If the card doesn't say that it is connected, connect again here."

/**
 * Completes an OAuth redirect from Klaviyo or QuickBooks, and tells of a refusal or stray return of any provider. The
 * code and state are removed from the URL in any case.
 */
export function useOAuthReturn(showSection: (id: string) => void) {
  const { storeId } = useCurrentStore()
  const navigate = useNavigate()
  const [finishing, setFinishing] = useState<OAuthProgress['finishing']>(null)
  const [justConnected, setJustConnected] = useState<OAuthProgress['justConnected']>(null)
  // Not `pendingInput`: a mutation started while mounting loses its observer when strict mode mounts again.
  const complete = useStoreMutation({
    mutationFn: (_, returned: OAuthReturn) => completeOAuthReturn(returned),
    invalidates: [INTEGRATION_SETTINGS_KEY],
    errorToast: false,
    // React applies both updates in one render, so `isReturningFrom` stays true across the change.
    onSuccess: (_, { provider }) => {
      setFinishing(null)
      setJustConnected(provider)
    },
    onError: (error, returned) => {
      setFinishing(null)
      toast({
        variant: 'destructive',
        title: connectionFailure(returned),
        description: getEdgeErrorMessage(error, ''),
      })
    },
  })

  function takeReturn() {
    const query = new URLSearchParams(location.search)
    // Without a store the URL is left alone, so a later call can still take the return. One of the
    // three parameters is enough: `?error=access_denied` goes on, `?section=tax` does not.
    if (!storeId || !['code', 'state', 'error'].some((name) => query.has(name))) return
    const refusal = readRefusal(query)
    // Has to come before the removals below, since it reads from session storage.
    const oauthReturn = readOAuthReturn(query, storeId, sessionStorage)
    sessionStorage.removeItem(QUICKBOOKS_STORE_KEY)
    // Removed for a Klaviyo return alone, so a return from QuickBooks doesn't take the verifier
    // from a Klaviyo sign-in that is still under way.
    if (oauthReturn?.provider === 'klaviyo') sessionStorage.removeItem(KLAVIYO_VERIFIER_KEY)
    // The bare path drops the whole query, and `replace` leaves no history entry that still holds
    // the code. `query` is a separate copy and can be read afterwards.
    void navigate(location.pathname, { replace: true })
    const stray = oauthReturn ? null : readStray(query, storeId)
    // A refusal comes first in choosing the section, then a return that can be completed, then a
    // stray one.
    const section = SECTION_OF[refusal?.provider ?? oauthReturn?.provider ?? stray ?? '']
    if (section) showSection(section)
    if (refusal) toastError('Connection cancelled', refusal.reason)
    if (stray) toastError('Connection not completed', ELSEWHERE)
    if (!oauthReturn) return
    setFinishing(oauthReturn.provider)
    complete.mutate(oauthReturn)
  }

  const oauth: OAuthProgress = {
    finishing,
    justConnected,
    onConsumedJustConnected: () => setJustConnected(null),
  }
  return { oauth, takeReturn }
}
