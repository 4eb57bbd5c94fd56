import type { Json } from '@/foundation/backend/database'
import { fullName } from '@/services/checkout/cart'
import type { SaleItem } from '@/services/sales/sales-service'

interface SoldLine {
  name: string | null
  isFree: boolean
  /** Where units have codes of their own. */
  unitCodes?: string[]
}

/** The cart line as it was sold, with its size. Older sales keep it as a text. */
export function readSnapshot(items: Json): SoldLine {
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
  const { name, variant_name, variant_attributes: attributes, scannedBarcodes: codes } = snapshot
  const isFree = snapshot.isFreeItem === true
  const unitCodes = Array.isArray(codes) && codes.length > 0 ? codes.map(String) : undefined
  if (!name) return { name: null, isFree, unitCodes }
  const soldItem = {
    name: String(name),
    variant_name: variant_name ? String(variant_name) : null,
    variant_attributes: Object.fromEntries(
      Object.entries(attributes ?? {}).map(([key, value]) => [key, String(value)]),
    ),
  }
  // A free line is stored under its full name.
  return { name: isFree ? soldItem.name : fullName(soldItem), isFree, unitCodes }
}

/** The line as a receipt prints it. */
export function toReceiptItem({ items, quantity, price }: Pick<SaleItem, 'items' | 'quantity' | 'price'>) {
  const { name, ...line } = readSnapshot(items)
  return { name: name ?? 'Unknown Item', quantity: quantity || 1, price: price || 0, ...line }
}
