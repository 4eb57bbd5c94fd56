import { decodeState } from '../../oauth-return'

export type ChannelReturn =
  | { refusal: string }
  | { provider: string; code: string; state: string; shop: string; params: Record<string, string> }

/** Null where the query holds no provider's return, or one for another store. */
export function readChannelReturn(query: URLSearchParams, openStoreId: string): ChannelReturn | null {
  if (query.has('error')) return { refusal: query.get('error_description') || query.get('error') || '' }
  const code = query.get('code')
  const state = query.get('state')?.replaceAll(' ', '+')
  if (!code || !state) return null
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
