/*
 * Reads and changes the currencies of a store, the regions they are shown in and the fallback for
 * other shoppers, and fetches exchange rates and places from outside services. Calls that know the
 * store set the store context before they touch the database. Changes then have the edge caches
 * rebuilt, so that these pick up the new rows. Several lookups log a failure and return an empty
 * result, while changes go through unwrap instead.
 */
import type { PostgrestSingleResponse } from '@supabase/postgrest-js'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { refreshStoreInfoCache, requestCatalogCache } from '@/foundation/backend/edge-caches'
import type { NewRow, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { SORTED_CURRENCY_LIST } from '@/foundation/money/currency-list'
import { getStoreCurrencies } from '@/foundation/money/store-currencies'
import { settings } from '@/foundation/runtime/settings'

/** Makes the edge caches rebuild a store's currencies. Never throws. */
export async function refreshCurrencyCache(storeId: string): Promise<void> {
  try {
    await setStoreContext(storeId)
    // The two refreshes don't depend on each other and run together. If either rejects, the catch
    // below logs it, so a change already stored is not reported as failed.
    await Promise.all([
      requestCatalogCache({ storeId, resource: 'currencies', mode: 'refresh' }),
      requestCatalogCache({ storeId, resource: 'default_currency', mode: 'refresh' }),
    ])
    console.log(`Currency cache refreshed for store ${storeId}`)
  } catch (error) {
    console.error('Error refreshing currency cache:', error)
  }
}

/**
 * Waits for the currency caches but only starts the refresh of the store info, so the caller isn't
 * held up by it.
 */
async function refreshBothCaches(storeId: string): Promise<void> {
  await refreshCurrencyCache(storeId)
  void refreshStoreInfoCache(storeId)
}

/** Row-level security denies a write by matching no row, which must not count as success. */
async function afterChange(response: PostgrestSingleResponse<{ store_id: string }[]>): Promise<void> {
  // The response carries the rows that were changed, so an empty array means that nothing matched.
  // The store id for the caches comes from the row too, since the callers know only the currency's
  // id.
  const [changedCurrency] = unwrap(response)
  if (!changedCurrency) throw new Error('This currency is gone, or your role does not allow changing it.')
  await refreshBothCaches(changedCurrency.store_id)
}

/** A region of the world in which a store shows one of its currencies. */
export type CurrencyRegion = Database['public']['Functions']['get_currency_regions']['Returns'][number]

/**
 * The store is left out because the methods take it as an argument of its own.
 */
type CurrencyFields = Omit<NewRow<'store_currencies'>, 'store_id'>

export interface FoundRegion {
  display_name: string
  name: string
  geojson?: { type: string; coordinates: unknown[] }
}

/**
 * fetch resolves even for a status such as 404 or 500, so the status is checked here and turned
 * into an error with the given text. A network failure rejects with fetch's own error instead. The
 * result is unknown, and callers cast it without checking its shape.
 */
async function readJson(url: string, refusal: string, headers?: Record<string, string>): Promise<unknown> {
  const response = await fetch(url, { headers })
  if (!response.ok) throw new Error(refusal)
  return response.json()
}

/** Places by name, with their outlines. Throws when the geocoder doesn't answer. */
export async function findPlaces(query: string, limit: number): Promise<FoundRegion[]> {
  const parameters = {
    q: query,
    format: 'json',
    limit: String(limit),
    addressdetails: '1',
    polygon_geojson: '1',
    // In degrees, about 200 m: the full outlines of two large countries are more than one request may hold.
    polygon_threshold: '0.002',
  }
  const url = `${settings.geocoderUrl}/search?${new URLSearchParams(parameters)}`
  return (await readJson(url, 'Search failed', { 'User-Agent': 'Merovant-POS/1.0' })) as FoundRegion[]
}

export const storeCurrencyService = {
  // Copies each entry, so that a caller who edits one doesn't change the shared list.
  getGlobalCurrencies: () => SORTED_CURRENCY_LIST.map((currency) => ({ ...currency })),

  getStoreCurrencies,

  async createStoreCurrency(storeId: string, fields: CurrencyFields): Promise<void> {
    await setStoreContext(storeId)
    unwrap(
      await backendClient
        .from('store_currencies')
        .insert({ store_id: storeId, ...fields, updated_at: new Date().toISOString() }),
    )
    await refreshBothCaches(storeId)
  },

  // Leaves the write to a database procedure and fills in what the caller omitted. The automatic
  // rate falls back to the exchange rate and then to 1: an exchange rate of 129 alone gives 129
  // for both, and neither gives 1 for both. As ?? is used, a rate of 0 is kept.
  async ensureStoreCurrency(storeId: string, fields: CurrencyFields): Promise<void> {
    await setStoreContext(storeId)
    unwrap(
      await backendClient.rpc('ensure_store_currency', {
        p_store_id: storeId,
        p_currency_code: fields.currency_code,
        p_currency_name: fields.currency_name ?? null,
        p_currency_symbol: fields.currency_symbol ?? '',
        p_exchange_rate: fields.exchange_rate ?? 1,
        p_is_auto_conversion: fields.is_auto_conversion ?? true,
        p_auto_conversion_rate: fields.auto_conversion_rate ?? fields.exchange_rate ?? 1,
        p_is_default: fields.is_default ?? false,
        p_is_active: fields.is_active ?? true,
      }),
    )
    await refreshBothCaches(storeId)
  },

  // The select is needed: without it the response would hold no rows, and afterChange would take
  // the update for a denied one. The new updated_at stands after the patch and so replaces any
  // value in it.
  async updateStoreCurrency(id: string, patch: RowChanges<'store_currencies'>): Promise<void> {
    await afterChange(
      await backendClient
        .from('store_currencies')
        .update({ ...patch, updated_at: new Date().toISOString() })
        .eq('id', id)
        .select('store_id'),
    )
  },

  // Gives null for an empty currency as well as for a failed read; only the log tells them apart.
  async getStoreBaseCurrency(storeId: string): Promise<string | null> {
    await setStoreContext(storeId)
    const { data, error } = await backendClient.from('stores').select('currency').eq('id', storeId).single()
    if (error) console.error('Error fetching store base currency:', error)
    return data?.currency || null
  },

  async deleteStoreCurrency(id: string): Promise<void> {
    await afterChange(await backendClient.from('store_currencies').delete().eq('id', id).select('store_id'))
  },

  // A failed read is logged and gives an empty list, just as a currency without regions does.
  async getCurrencyRegions(storeId: string, code: string): Promise<CurrencyRegion[]> {
    await setStoreContext(storeId)
    const { data, error } = await backendClient.rpc('get_currency_regions', {
      p_store_id: storeId,
      p_currency_code: code,
    })
    if (error) console.error('Error fetching currency regions:', error)
    return data ?? []
  },

  /** Replaces the whole list of regions in which the currency is offered. */
  async setCurrencyRegions(storeId: string, code: string, regions: CurrencyRegion[]): Promise<void> {
    await setStoreContext(storeId)
    unwrap(
      await backendClient.rpc('set_currency_regions', {
        p_store_id: storeId,
        p_currency_code: code,
        p_regions: regions,
      }),
    )
    // Only the currency caches are rebuilt here, not the store info as after a change to a
    // currency itself.
    await refreshCurrencyCache(storeId)
  },

  /** The currency for shoppers outside every region; null for none. */
  async setFallbackCurrency(storeId: string, code: string | null): Promise<void> {
    await setStoreContext(storeId)
    unwrap(
      await backendClient.rpc('set_fallback_currency', {
        p_store_id: storeId,
        p_currency_code: code,
      }),
    )
    await refreshCurrencyCache(storeId)
  },

  /** Each currency's rate against the base; empty when the rate service doesn't answer. */
  async getLatestExchangeRates(base = 'USD'): Promise<Record<string, number>> {
    try {
      // The base becomes part of the path, so it is encoded.
      const url = `${settings.exchangeRatesUrl}/v6/latest/${encodeURIComponent(base)}`
      const answer = (await readJson(url, 'Failed to fetch exchange rates')) as {
        rates?: Record<string, number>
      }
      // An answer without rates counts as empty.
      return answer.rates ?? {}
    } catch (error) {
      console.error('Error fetching exchange rates:', error)
      return {}
    }
  },

  /** Places by name, with their outlines; empty when the geocoder doesn't answer. */
  async searchRegions(query: string): Promise<FoundRegion[]> {
    // Short queries send no request: 'Na' returns an empty list at once, 'Nai' is searched.
    if (!query || query.length < 3) return []
    try {
      // The await matters: returning the bare promise would let a rejection pass by the catch
      // below.
      return await findPlaces(query, 8)
    } catch (error) {
      console.error('Error searching regions:', error)
      return []
    }
  },
}
