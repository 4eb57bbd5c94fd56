/*
 * Reads a store and writes its details, logo and returns setting. Saving details starts from a
 * fresh read, lays the edits over it and sends the whole set in one call, adding currency data
 * only if the currency differs. The logo functions combine file storage with the `logo_url`
 * column. Cached store info is refreshed after changes to details or logo, without the caller
 * waiting for it.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import type { Store } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { CURRENCIES } from '@/foundation/money/currencies'
import { refreshCurrencyCache, storeCurrencyService } from '@/foundation/money/store-currency-service'
import { deleteStoreLogo, storageObjectPathFromUrl, uploadStoreLogo } from '@/services/media/stored-images'
import { type StoreDetails, toStoreDetails } from './store-details-schema'

async function getStore(storeId: string): Promise<Store> {
  await setStoreContext(storeId)
  return unwrap(await backendClient.from('stores').select('*').eq('id', storeId).single())
}

/**
 * Fetches on each mount even if the cached data is recent. The settings page relies on this: it
 * passes a store on to the rest of the app only after a fetch since its mount.
 */
export const storeDetailsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'store-details'],
    queryFn: () => getStore(storeId),
    refetchOnMount: 'always',
  })

/** Today's rate of a currency against the store's default; asked for only if the store has no rate of its own. */
async function getMarketRate(storeId: string, from: string, to: string): Promise<number | undefined> {
  const storedRow = unwrap(
    await backendClient
      .from('store_currencies')
      .select('currency_code, exchange_rate, is_default')
      .eq('store_id', storeId),
  )
  // A rate of zero or null doesn't count as one, since `Number(null)` is 0. Undefined tells the
  // caller that the stored rate will do.
  if (storedRow.some((row) => row.currency_code === to && Number(row.exchange_rate) > 0)) return undefined
  // Without a default row, the currency being left serves as the base. With USD as default and KES
  // as the target, the result is the KES entry of the USD rates.
  const base = storedRow.find((row) => row.is_default)?.currency_code ?? from
  return (await storeCurrencyService.getLatestExchangeRates(base))[to]
}

/** Saves what was edited and keeps the rest as it is stored by now. Only a change of currency re-bases the rates. */
export async function saveStoreDetails(
  storeId: string,
  edited: Partial<StoreDetails>,
): Promise<{ currencyChanged: boolean }> {
  // Read again rather than taken from the page, which may be older. With only `city` edited, the
  // other fields go back as they are stored now, not as they were when the form opened.
  const storedDetails = toStoreDetails(await getStore(storeId))
  const previousCurrency = storedDetails.currency
  const { currency, ...details } = { ...storedDetails, ...edited }
  // An edit without a currency keeps the stored one through the spread above, so this is false.
  const currencyChanged = currency !== previousCurrency
  // Spreading `false` adds nothing, so the currency parameters are absent unless it changed. The
  // market rate is awaited while the arguments are built: if fetching it fails, the call isn't
  // made and nothing is saved.
  unwrap(
    await backendClient.rpc('save_store_details', {
      p_store_id: storeId,
      p_store_name: details.store_name,
      p_phone: details.phone,
      p_website: details.website,
      p_full_address: details.full_address,
      p_city: details.city,
      p_country: details.country,
      p_timezone: details.timezone,
      ...(currencyChanged && {
        p_currency: currency,
        p_currency_name: CURRENCIES[currency]?.name,
        p_currency_symbol: CURRENCIES[currency]?.symbol,
        p_market_rate: await getMarketRate(storeId, previousCurrency, currency),
      }),
    }),
  )
  // Awaited, unlike the refresh below: the page schedules its reload once this function returns,
  // and the currency cache should be renewed by then.
  if (currencyChanged) await refreshCurrencyCache(storeId)
  void refreshStoreInfoCache(storeId)
  return { currencyChanged }
}

async function setLogoUrl(storeId: string, url: string | null): Promise<void> {
  await setStoreContext(storeId)
  // A refused update finds no row, which `single` turns into an error.
  unwrap(await backendClient.from('stores').update({ logo_url: url }).eq('id', storeId).select('id').single())
  void refreshStoreInfoCache(storeId)
}

/**
 * The upload ends before the column is written, so a failed upload leaves the earlier logo in
 * place.
 */
export async function replaceStoreLogo(storeId: string, file: File): Promise<void> {
  await setLogoUrl(storeId, (await uploadStoreLogo(storeId, file)).url)
}

export async function removeStoreLogo(storeId: string, url: string): Promise<void> {
  // A URL that gives no storage path has no file to delete here; the column is still cleared.
  const path = storageObjectPathFromUrl(url)
  if (path) await deleteStoreLogo(path)
  await setLogoUrl(storeId, null)
}

/**
 * Changes this one setting through its own call, apart from `saveStoreDetails`, so the switch
 * doesn't depend on the form.
 */
export async function setReturnsEnabled(storeId: string, enabled: boolean): Promise<void> {
  await setStoreContext(storeId)
  unwrap(await backendClient.rpc('set_returns_enabled', { p_store_id: storeId, p_enabled: enabled }))
}
