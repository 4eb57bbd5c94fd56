import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { getProductByBarcode } from '@/services/products/product-lookup'
import type { TillProduct } from '@/services/products/till-products'
import { indexOf } from './product-index'
import type { Message } from './use-message'

/** Puts a row into the cart, with the code that was scanned for it; returns whether it is there. */
export type AddToCart = (row: TillProduct, code?: string) => Promise<boolean>

/** Handles a scan: adds the product to the cart and notifies the cashier. */
export function useScanHandler(
  products: readonly TillProduct[],
  storeId: string | null,
  onAddToCart: AddToCart,
  onMessage: (message: Message) => void,
) {
  const { formatPrice } = useCurrency()
  const fail = (title: string, description?: string) => onMessage({ tone: 'danger', title, description })

  async function addScanned(row: TillProduct, code: string) {
    if (row.stock === 0) return fail(`Product out of stock: ${row.name}`)
    if (await onAddToCart(row, code)) {
      onMessage({ tone: 'success', title: `Added: ${row.name}`, description: formatPrice(row.price) })
    }
  }

  async function handleScan(code: string) {
    try {
      const row =
        indexOf(products).byCode.get(code) ?? (storeId ? await getProductByBarcode(code, storeId) : null)
      if (row) await addScanned(row, code)
      else fail('Product not found', `Barcode: ${code}`)
    } catch (error) {
      fail('Failed to process barcode', getErrorMessage(error, 'Unknown error'))
    }
  }
  return { handleScan, addScanned }
}
