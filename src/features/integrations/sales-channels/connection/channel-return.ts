/*
 * Picks a provider's return out of the page's query and checks that it fits the open store.
 */
import { decodeState } from '../../oauth-return'

export interface ChannelReturn {
  provider: string
  code: string
  state: string
  shop: string
  /**
   * The query as it came, before the repair of `state`.
   */
  params: Record<string, string>
}

/** Null where the query holds no provider's return, or one for another store. */
export function readChannelReturn(query: URLSearchParams, openStoreId: string): ChannelReturn | null {
  const code = query.get('code')
  // URLSearchParams reads '+' as a space, but base64 uses it: 'a b' becomes 'a+b' again.
  const state = query.get('state')?.replaceAll(' ', '+')
  if (!code || !state || query.has('error')) return null
  const { provider, store_id, shop } = decodeState(state)
  if (typeof provider !== 'string' || !provider || (store_id && store_id !== openStoreId)) return null
  return {
    provider,
    code,
    state,
    shop: String(shop || query.get('shop') || ''),
    params: Object.fromEntries(query),
  }
}
