export const KLAVIYO_VERIFIER_KEY = 'klaviyo_pkce_verifier'
export const QUICKBOOKS_STORE_KEY = 'quickbooks_connect_store'

/** A return from a provider's consent page, with the fields of its "callback" request. */
export interface OAuthReturn {
  provider: 'klaviyo' | 'quickbooks'
  fields: { store_id: string; code: string; state: string; realm_id?: string; code_verifier?: string }
}

export function decodeState(state: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(atob(state)))
  } catch {
    return {}
  }
}

const stateOf = (query: URLSearchParams) =>
  // A provider that leaves a plus sign unescaped turns it into a space.
  query.get('state')?.replaceAll(' ', '+')

/** Why a provider sent the merchant back without access, and which one, if its state says so. */
export function readRefusal(query: URLSearchParams): { provider: string; reason: string } | null {
  const error = query.get('error')
  if (error === null) return null
  const reason =
    error === 'access_denied'
      ? 'The access was declined, so nothing has changed.'
      : query.get('error_description') || error
  return { provider: String(decodeState(stateOf(query) ?? '').provider ?? ''), reason }
}

/** Null unless this tab started the flow, for the provider and the store that the state names. */
export function readOAuthReturn(
  query: URLSearchParams,
  openStoreId: string,
  session: Pick<Storage, 'getItem'>,
): OAuthReturn | null {
  const code = query.get('code')
  const state = stateOf(query)
  if (!code || !state || query.has('error')) return null
  const { provider, store_id } = decodeState(state)
  if (typeof store_id !== 'string') return null
  const fields = { store_id, code, state }

  const realm_id = query.get('realmId')
  if (provider === 'quickbooks' && realm_id && store_id === session.getItem(QUICKBOOKS_STORE_KEY)) {
    return { provider, fields: { ...fields, realm_id } }
  }
  const code_verifier = session.getItem(KLAVIYO_VERIFIER_KEY)
  if (provider === 'klaviyo' && code_verifier && store_id === openStoreId) {
    return { provider, fields: { ...fields, code_verifier } }
  }
  return null
}

/**
 * The provider of a completed sign-in that `readOAuthReturn` didn't take and no section can: it was begun for another
 * store, or in another browser or window.
 */
export function readStray(query: URLSearchParams, openStoreId: string): string | null {
  if (!query.get('code') || query.has('error')) return null
  const { provider, store_id } = decodeState(stateOf(query) ?? '')
  const isStray =
    provider === 'klaviyo' || provider === 'quickbooks' || (store_id ?? openStoreId) !== openStoreId
  return isStray ? String(provider) : null
}
