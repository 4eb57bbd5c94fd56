/*
 * Keeps one currency per store in localStorage as JSON, under a prefix shared by the three
 * functions. Reading, writing and clearing all swallow storage errors, so a browser that refuses
 * storage merely behaves as if nothing were cached.
 */
import type { CurrencyDescriptor } from '@/foundation/money/money'
import { namespacedKey, storageNamespace } from '@/foundation/runtime/local-storage'

export interface CurrencyDetails extends CurrencyDescriptor {
  name: string
}

const PREFIX = `${namespacedKey(storageNamespace(), 'currency')}_`

export function readCachedCurrency(storeId: string): CurrencyDetails | null {
  try {
    const value: CurrencyDetails | null = JSON.parse(localStorage.getItem(PREFIX + storeId) ?? 'null')
    // Entries without a code count as missing.
    return value?.code ? value : null
  } catch {
    return null
  }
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
