/*
 * Runs both halves of an OAuth connection for the providers in CONNECTORS, through one edge
 * function per provider. goToConsent asks for a consent URL and leaves the app; once the provider
 * has sent the browser back, completeOAuthReturn hands the returned fields to the same function.
 */
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { OAuthReturn } from './oauth-return'

const CONNECTORS = {
  klaviyo: { edgeFunction: 'klaviyo-oauth', label: 'Klaviyo' },
  quickbooks: { edgeFunction: 'quickbooks', label: 'QuickBooks' },
}

/**
 * Sent at the start and again at the callback: OAuth wants the same address both times.
 */
const redirectUri = () => `${location.origin}/integrations`

export const connectionFailure = ({ provider }: OAuthReturn) =>
  `${CONNECTORS[provider].label} connection failed`

/** Sends the window to the provider's consent page. */
export async function goToConsent(
  provider: OAuthReturn['provider'],
  storeId: string,
  fields: object = {},
): Promise<void> {
  const { edgeFunction, label } = CONNECTORS[provider]
  const answer = await invokeEdgeFunction<{ consent_url?: string } | null>(edgeFunction, {
    action: 'start',
    store_id: storeId,
    redirect_uri: redirectUri(),
    ...fields,
  })
  if (!answer?.consent_url) throw new Error(`Could not start ${label} connect`)
  location.assign(answer.consent_url)
  // Pending while the page unloads, and over when Back restores it from the browser's cache.
  await new Promise((restored) => addEventListener('pageshow', restored, { once: true }))
}

/**
 * Anything but `connected: true`, a null answer included, throws the text of connectionFailure.
 */
export async function completeOAuthReturn(returned: OAuthReturn): Promise<void> {
  const answer = await invokeEdgeFunction<{ connected?: boolean } | null>(
    CONNECTORS[returned.provider].edgeFunction,
    { action: 'callback', redirect_uri: redirectUri(), ...returned.fields },
    { skipLog: true },
  )
  if (answer?.connected !== true) throw new Error(connectionFailure(returned))
}
