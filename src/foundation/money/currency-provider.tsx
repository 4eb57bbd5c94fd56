/*
 * Gives the components below it the open store's currency and a formatter bound to it. A store
 * change starts a load from the backend; until that ends, the value comes from the cache or from
 * the store's own currency column. A successful load is written to the cache and shown, and a
 * failed one leaves the fallback in place. Results and the loading mark are tied to the store
 * object they were started for.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import type { Store } from '@/foundation/backend/records'
import { CURRENCIES, getCurrencySymbol } from '@/foundation/money/currencies'
import {
  type CurrencyDetails,
  clearCachedCurrency,
  readCachedCurrency,
  writeCachedCurrency,
} from '@/foundation/money/currency-cache'
import { formatMoney } from '@/foundation/money/money'
import { getStoreCurrencies } from '@/foundation/money/store-currencies'
import { CurrencyContext, type CurrencyContextValue } from '@/foundation/money/use-currency'
import { useStore } from '@/foundation/store/use-store'

export const DEFAULT_CURRENCY_INFO: CurrencyDetails = { code: 'USD', symbol: '$', name: 'US Dollar' }

/**
 * An unknown code serves as its own name.
 */
const byCode = (code: string): CurrencyDetails => ({
  code,
  symbol: getCurrencySymbol(code),
  name: CURRENCIES[code]?.name ?? code,
})

type CurrencyOwner = Pick<Store, 'id' | 'currency'>

/** A store's cached currency, never another store's. */
function knownCurrency(store: CurrencyOwner | null): CurrencyDetails {
  if (!store?.currency) return DEFAULT_CURRENCY_INFO
  const cached = readCachedCurrency(store.id)
  // With a column of KES and a cached USD entry, the entry is passed over and KES is looked up by
  // code.
  return cached?.code === store.currency ? cached : byCode(store.currency)
}

async function readCurrency(store: CurrencyOwner): Promise<CurrencyDetails> {
  const currencies = await getStoreCurrencies(store.id)
  const row = currencies.find(({ is_default }) => is_default) ?? currencies[0]
  if (!row) return store.currency ? byCode(store.currency) : DEFAULT_CURRENCY_INFO
  const currency = byCode(row.currency_code)
  // An empty symbol or name in the row falls back to the one known for its code, hence || and not
  // ??.
  return {
    code: currency.code,
    symbol: row.currency_symbol || currency.symbol,
    name: row.currency_name || currency.name,
  }
}

/** Shows every amount of the back office in the open store's currency. */
export function CurrencyProvider({ children }: { children: ReactNode }) {
  const { currentStore } = useStore()
  const id = currentStore?.id ?? null
  const column = currentStore?.currency ?? null
  // Rebuilt only when the id or the currency changes. The checks below compare stores by identity,
  // so a new object on each render would restart the load endlessly.
  const store = useMemo(() => (id ? { id, currency: column } : null), [id, column])
  const [loaded, setLoaded] = useState<{ store: CurrencyOwner; value: CurrencyDetails } | null>(null)
  const [loading, setLoading] = useState<CurrencyOwner | null>(null)

  const load = useCallback(async (owner: CurrencyOwner) => {
    setLoading(owner)
    try {
      const value = await readCurrency(owner)
      writeCachedCurrency(owner.id, value)
      setLoaded({ store: owner, value })
    } catch (error) {
      console.error('Failed to load store currency, using fallback:', error)
    }
    // Clears the mark only if it is still this load's; a newer load for another store keeps its
    // own.
    setLoading((present) => (present === owner ? null : present))
  }, [])

  useEffect(() => {
    if (!store) return
    if (readCachedCurrency(store.id)?.code !== store.currency) clearCachedCurrency(store.id)
    void load(store)
  }, [store, load])

  const value = useMemo((): CurrencyContextValue => {
    // A value loaded for a previous store is ignored, even before the new store's load has ended.
    const { code, symbol, name } = loaded && loaded.store === store ? loaded.value : knownCurrency(store)
    const currency = { code, symbol }
    return {
      currencyCode: code,
      currencySymbol: symbol,
      currencyName: name,
      isLoading: store !== null && loading === store,
      formatPrice: (amount, options) => formatMoney(amount, currency, options),
      currency,
      // Resolves after a failed load too, because load catches the error.
      refreshCurrency: async () => {
        if (store) await load(store)
      },
    }
  }, [loaded, loading, store, load])
  return <CurrencyContext value={value}>{children}</CurrencyContext>
}
