import { type CurrencyDescriptor, DEFAULT_CURRENCY } from '@/foundation/money/money'
import { namespacedKey, storageNamespace } from '@/foundation/runtime/local-storage'

export interface CurrencyDetails extends CurrencyDescriptor {
  name: string
}

const PREFIX = `${namespacedKey(storageNamespace(), 'currency')}_`

function read(key: string): CurrencyDetails | null {
  try {
    const value: CurrencyDetails | null = JSON.parse(localStorage.getItem(key) ?? 'null')
    return value?.code ? value : null
  } catch {
    return null
  }
}

export function readCachedCurrency(storeId: string): CurrencyDetails | null {
  return read(PREFIX + storeId)
}

export function writeCachedCurrency(storeId: string, value: CurrencyDetails): void {
  try {
    localStorage.setItem(PREFIX + storeId, JSON.stringify(value))
  } catch {}
}

export function clearCachedCurrency(storeId: string): void {
  try {
    localStorage.removeItem(PREFIX + storeId)
  } catch {}
}

/** For code that has no store id: the cached currency, if this browser has cached a single store's. */
export function guessCachedCurrency(): CurrencyDescriptor {
  try {
    const [only, ...others] = Object.keys(localStorage).filter((key) => key.startsWith(PREFIX))
    const known = only && others.length === 0 ? read(only) : null
    if (known) return { code: known.code, symbol: known.symbol }
  } catch {}
  return DEFAULT_CURRENCY
}
