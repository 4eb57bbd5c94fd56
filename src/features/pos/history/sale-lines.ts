import type { Json } from '@/foundation/backend/database'
import { fullName } from '@/services/checkout/cart'
import type { SaleItem } from '@/services/sales/sales-service'

/** The cart line as it was sold, with its size. Older sales keep it as a text. */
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
  const { name, variant_name, variant_attributes: attributes } = snapshot
  const isFree = snapshot.isFreeItem === true
  if (!name) return { name: null, isFree }
  const soldItem = {
    name: String(name),
    variant_name: variant_name ? String(variant_name) : null,
    variant_attributes: Object.fromEntries(
      Object.entries(attributes ?? {}).map(([key, value]) => [key, String(value)]),
    ),
  }
  // A free line is stored under its full name.
  return { name: isFree ? soldItem.name : fullName(soldItem), isFree }
}

/** The line as a receipt prints it. */
export function toReceiptItem({ items, quantity, price }: Pick<SaleItem, 'items' | 'quantity' | 'price'>) {
  const { name, isFree } = readSnapshot(items)
  return { name: name ?? 'Unknown Item', quantity: quantity || 1, price: price || 0, isFree }
}
