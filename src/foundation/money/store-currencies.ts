import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { getCurrencySymbol } from '@/foundation/money/currencies'
import { type CurrencyDescriptor, DEFAULT_CURRENCY } from '@/foundation/money/money'

export type StoreCurrency = Row<'store_currencies'>

/** A store's currencies, the one that it shows amounts in first. */
export async function getStoreCurrencies(storeId: string): Promise<StoreCurrency[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('store_currencies')
      .select('*')
      .eq('store_id', storeId)
      .order('is_default', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

const storeCurrencyCache = new Map<string, CurrencyDescriptor>()

/** The currency that a store shows amounts in, for services that write amounts into texts. */
export async function getStoreCurrencyDescriptor(storeId: string): Promise<CurrencyDescriptor> {
  const cachedCurrencies = storeCurrencyCache.get(storeId)
  if (cachedCurrencies) return cachedCurrencies
  await setStoreContext(storeId)
  const { data } = await backendClient
    .from('store_currencies')
    .select('currency_code, currency_symbol')
    .eq('store_id', storeId)
    .eq('is_default', true)
    .maybeSingle()
  // Cache only successful reads, or one failure would show dollars until the next reload.
  if (!data?.currency_code) return DEFAULT_CURRENCY
  const { currency_code: code, currency_symbol: symbol } = data
  const descriptor = { code, symbol: symbol || getCurrencySymbol(code) }
  storeCurrencyCache.set(storeId, descriptor)
  return descriptor
}
