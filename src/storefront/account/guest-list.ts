import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { MarketplaceProductViewRow } from '../catalogue/product-row'
import { pendingCheckoutKey } from '../checkout/checkout-key'

const OFFERS_TIMEOUT_MS = 5000

/** An unreadable list is empty. */
export function readGuestList<Item extends { productId: string }>(key: string): Item[] {
  try {
    const items: Item[] = JSON.parse(localStorage.getItem(key) ?? '[]')
    return items.filter((item) => typeof item?.productId === 'string')
  } catch (error) {
    console.error(`Error reading ${key}:`, error)
    return []
  }
}

/** Throws where the browser refuses its storage, so that the change isn't reported as saved. */
export function saveGuestList<Item>(key: string, items: Item[]): Item[] {
  if (items.length > 0) localStorage.setItem(key, JSON.stringify(items))
  else localStorage.removeItem(key)
  return items
}

/** Today's catalogue row for each item, null for one that is no longer on sale. Empty if the lookup fails. */
export async function getCurrentOffers(
  items: { productId: string; variantId?: string }[],
): Promise<(MarketplaceProductViewRow | null)[]> {
  if (items.length === 0) return []
  const p_items = items.map((item) => ({ product_id: item.productId, variant_id: item.variantId ?? null }))
  try {
    return unwrap(
      await backendClient
        .rpc('get_current_offers', { p_items, p_key: pendingCheckoutKey() })
        .abortSignal(AbortSignal.timeout(OFFERS_TIMEOUT_MS)),
    )
  } catch (error) {
    console.error('Error fetching product details:', error)
    return []
  }
}

/** Whether the backend refused an item for its stock or availability, which a retry would not change. */
export const isUnavailable = (error: unknown): error is Error =>
  error instanceof Error && 'code' in error && error.code === 'P0001'
