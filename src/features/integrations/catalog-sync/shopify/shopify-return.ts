/**
 * Recognises Shopify's return in the page's query string and turns it into the fields for the
 * "callback" request. PENDING_KEY names the session storage entry that carries the form's choices
 * across the trip to Shopify.
 */
export const PENDING_KEY = 'shopify_ingest_pending'

/**
 * Takes a function so that errors from decoding as well as from parsing end in an empty object.
 * Object() turns a parsed null into an empty object too, so callers can read properties without a
 * check.
 */
function parsed(read: () => string): Record<string, unknown> {
  try {
    return Object(JSON.parse(read()))
  } catch {
    return {}
  }
}

/** The fields of the "callback" request. Null unless this is Shopify's return to the open store's import. */
export function readShopifyReturn(query: URLSearchParams, storeId: string, pending: string | null) {
  const code = query.get('code')
  const state = parsed(() => atob(query.get('state') ?? ''))
  if (
    !code ||
    state.provider !== 'shopify' ||
    state.target !== 'ingestion' ||
    (state.store_id ?? storeId) !== storeId
  )
    return null
  const shop = String(state.shop || query.get('shop') || '')
  const { default_category, sync_frequency_hours } = parsed(() => pending ?? '')
  return {
    shop,
    code,
    hmac: query.get('hmac') ?? '',
    params: Object.fromEntries(query),
    name: `Shopify — ${shop}`,
    default_category,
    sync_frequency_hours,
  }
}
