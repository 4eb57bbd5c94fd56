import type { Json } from '@/foundation/backend/database'
import type { SaleItem } from '@/services/sales/sales-service'

/** The cart line as it was sold. Older sales keep it as a text. */
export function readSnapshot(items: Json): { name: string | null; isFree: boolean } {
  let snapshot = items
  if (typeof snapshot === 'string') {
    try {
      snapshot = JSON.parse(snapshot) as Json
    } catch {
      snapshot = null
    }
  }
  if (typeof snapshot !== 'object' || snapshot === null || Array.isArray(snapshot)) {
    return { name: null, isFree: false }
  }
  return { name: snapshot.name ? String(snapshot.name) : null, isFree: snapshot.isFreeItem === true }
}

/** The line as a receipt prints it. */
export function toReceiptItem({ items, quantity, price }: Pick<SaleItem, 'items' | 'quantity' | 'price'>) {
  const { name, isFree } = readSnapshot(items)
  return { name: name ?? 'Unknown Item', quantity: quantity || 1, price: price || 0, isFree }
}
