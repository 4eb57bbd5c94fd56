import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { otherForms } from '@/services/products/barcode-types'
import { describeUnsoldCode } from '@/services/products/barcode-units'
import { getProductsByBarcode } from '@/services/products/product-lookup'
import type { TillProduct } from '@/services/products/till-products'
import { useProductChoice } from '@/shared/products/use-product-choice'
import type { CartAddition } from './cart-rules'
import { findBySku, indexOf } from './product-index'
import { findInOtherLetters } from './unit-search'
import type { Message } from './use-message'
import { useCatalogueChanges } from './use-products'

/**
 * Shops number their own goods, and single units have long codes, some with hyphens. Wherever one is scanned at the till it
 * must neither be lost nor pass for an amount.
 */
export const TILL_CODES = { minQuickLength: 3, maxLength: 48, allowHyphens: true }

/** Puts a row into the cart, with the code that was scanned for it; null if it isn't there. */
export type AddToCart = (row: TillProduct, code?: string) => Promise<CartAddition | null>

/** Handles a scan: adds the product to the cart and notifies the cashier. Render `choiceDialog` once. */
export function useScanHandler(
  products: readonly TillProduct[],
  storeId: string | null,
  onAddToCart: AddToCart,
  onMessage: (message: Message) => void,
) {
  const { formatPrice } = useCurrency()
  const catalogue = useCatalogueChanges()
  const { choose, dialog } = useProductChoice()
  const fail = (title: string, description?: string) => onMessage({ tone: 'danger', title, description })

  async function addScanned(found: TillProduct, code: string) {
    // The cashier has it in hand: a delivery may have come in since the catalogue was loaded.
    const stock = found.stock || (await catalogue.readStock([found]))?.get(found.variant_id)
    if (!stock)
      return fail(
        `Product out of stock: ${found.name}`,
        'Kept for an online order, or miscounted: see Inventory',
      )
    const row = { ...found, stock }
    const addition = await onAddToCart(row, code)
    if (addition === 'added') {
      onMessage({ tone: 'success', title: `Added: ${row.name}`, description: formatPrice(row.price) })
    } else if (addition) {
      onMessage({ tone: 'success', title: `Scanned, not added again: ${row.name}`, description: code })
    }
  }

  async function handleScan(code: string) {
    try {
      const { byCode } = indexOf(products)
      const codeMatches = byCode.get(code) ?? otherForms(code).flatMap((form) => byCode.get(form) ?? [])
      // A used unit may be registered under the maker's code of new ones that have labels of the store's own.
      const isSure =
        codeMatches.length > 0 &&
        codeMatches.every(
          ({ barcode, gtin, shares_barcode }) =>
            !shares_barcode && (gtin !== code || !barcode || barcode === code),
        )
      const codeRows = isSure || !storeId ? codeMatches : await getProductsByBarcode(code, storeId)
      // Some shops print the SKU on their labels.
      const scannedRows = codeRows.length > 0 ? codeRows : findBySku(products, code)
      if (scannedRows.length === 0) {
        const found = storeId && (await findInOtherLetters(products, storeId, code))
        if (found) return addScanned(found, found.barcode ?? code)
        const { title, description } = await describeUnsoldCode(code, storeId)
        return fail(title, description)
      }
      const row = await choose(scannedRows)
      if (row) await addScanned(row, code)
    } catch (error) {
      fail('Failed to process barcode', getErrorMessage(error, 'Unknown error'))
    }
  }
  return { handleScan, addScanned, choose, choiceDialog: dialog }
}
