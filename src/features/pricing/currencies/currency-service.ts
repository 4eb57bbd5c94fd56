import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { ListedCurrency } from '@/foundation/money/currency-list'
import type { StoreCurrency } from '@/foundation/money/store-currencies'
import { findPlaces, storeCurrencyService as service } from '@/foundation/money/store-currency-service'

export const CURRENCY_KEYS = [
  ['pricing', 'currencies'],
  ['pricing', 'choices'],
]

const currencyRow = ({ code, name, symbol }: ListedCurrency, rate: number | null, base: string) => ({
  currency_code: code,
  currency_name: name,
  currency_symbol: symbol,
  exchange_rate: rate,
  auto_conversion_rate: rate,
  is_auto_conversion: true,
  is_default: code === base,
  is_active: true,
})

/** Adds the base currency's row when it is missing. */
async function getCurrencySettings(storeId: string) {
  let [currencies, base] = await Promise.all([
    service.getStoreCurrencies(storeId),
    service.getStoreBaseCurrency(storeId),
  ])
  const entry = service.getGlobalCurrencies().find(({ code }) => code === base)
  if (entry && !currencies.some((one) => one.currency_code === base)) {
    try {
      await service.ensureStoreCurrency(storeId, currencyRow(entry, 1, entry.code))
      currencies = await service.getStoreCurrencies(storeId)
    } catch (error) {
      console.error('[CurrencyManager] ensureStoreCurrency failed (non-fatal):', error)
    }
  }
  return { currencies, base: base ?? currencies.find((one) => one.is_default)?.currency_code ?? 'USD' }
}

export const currencySettingsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'pricing', 'currencies'],
    queryFn: () => getCurrencySettings(storeId),
    staleTime: 0,
  })

/** Writes the market rate of every currency on auto-conversion but the base, whose rate is always 1. */
export async function refreshRates(storeId: string) {
  const { base } = await getCurrencySettings(storeId)
  const rates = await service.getLatestExchangeRates(base)
  // Read after the slow request: a currency may have been switched to a manual rate meanwhile.
  const automatic = (await service.getStoreCurrencies(storeId)).filter(
    (one) => one.is_auto_conversion && one.currency_code !== base,
  )
  const writes = automatic.flatMap(({ id, currency_code }) => {
    const rate = rates[currency_code]
    return rate && rate > 0
      ? [service.updateStoreCurrency(id, { exchange_rate: rate, auto_conversion_rate: rate })]
      : []
  })
  await Promise.all(writes)
  return { automatic: automatic.length, updated: writes.length }
}

/**
 * Returns whether a market rate was found. Without one the currency has none, so that nothing is charged in it: at a
 * rate of 1, a till that takes payments in dollars would ask 1,000 of them for 1,000 shillings.
 */
export async function addCurrency(storeId: string, { entry, base }: { entry: ListedCurrency; base: string }) {
  const rate = entry.code === base ? 1 : (await service.getLatestExchangeRates(base))[entry.code] || null
  await service.createStoreCurrency(storeId, currencyRow(entry, rate, base))
  return rate !== null
}

/** Fails rather than answer an empty list, which the next change would store over the real one. */
export const currencyRegionsQuery = (storeId: string, { currency_code }: StoreCurrency) =>
  queryOptions({
    queryKey: [storeId, 'pricing', 'currencies', currency_code],
    gcTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrap(
        await backendClient.rpc('get_currency_regions', {
          p_store_id: storeId,
          p_currency_code: currency_code,
        }),
      )
    },
  })

export const placesQuery = (text: string) =>
  queryOptions({
    queryKey: ['currency-places', text],
    queryFn: () => findPlaces(text, 8),
    enabled: text.length >= 3,
    retry: false,
    meta: { errorToast: { title: 'Failed to search for regions' } },
  })
