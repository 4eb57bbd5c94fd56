/*
 * Grants a cashier select alone on the barcode, stock, media, variant and product tables, checked
 * against TableAccess.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  barcode_inventory: { cashier: ['select'] },
  inventory_tracking: { cashier: ['select'] },
  product_media: { cashier: ['select'] },
  product_variants: { cashier: ['select'] },
  products: { cashier: ['select'] },
} satisfies TableAccess
