import { deleteProduct, updateInventoryTracking } from '@/services/products/product-service'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useNotify } from '@/ui/use-notify'
import type { CatalogueEntry } from './catalogue'
import type { useCatalogue } from './use-catalogue'

/** What the list itself changes: a piece more or less, and products that go. `dialog` is shown once. */
export function useCatalogueChanges({
  items,
  patch,
}: Pick<ReturnType<typeof useCatalogue>, 'items' | 'patch'>) {
  const { notify, notifyError } = useNotify()
  const { confirmDelete, dialog } = useConfirmDialog()

  const handleStockAdjustment = async (itemId: string, delta: 1 | -1) => {
    const item = items.find(({ variant_id }) => variant_id === itemId)
    if (!item) return
    if (item.tracking_mode === 'barcode') {
      notifyError(
        'Barcode-tracked product',
        'Stock for this product is managed via barcodes, not manual +/−.',
      )
      return
    }
    try {
      // Counted from what the database has by now, not from what this list shows.
      const { stock } = await updateInventoryTracking(itemId, { stock_change: delta }, item.store_id)
      await patch((now) =>
        now.map((one) => (one.variant_id === itemId ? { ...one, stock: stock ?? 0 } : one)),
      )
      const direction = delta > 0 ? 'increased' : 'decreased'
      notify('default', 'Stock Updated', `Stock ${direction} by 1. New stock: ${stock}`)
    } catch {
      notifyError('Error', 'Failed to update stock. Please try again.')
    }
  }

  const handleDeleteProduct = async ({ item }: CatalogueEntry) => {
    const variants = items.filter(({ product_id }) => product_id === item.product_id).length
    const name = variants > 1 ? `${item.name} with all its ${variants} variants` : item.name
    if (!(await confirmDelete(name, { noun: 'product' }))) return
    try {
      await deleteProduct(item.product_id, item.store_id)
      await patch((now) => now.filter(({ product_id }) => product_id !== item.product_id))
    } catch {
      notifyError('Failed to delete product. Please try again.')
    }
  }

  return { handleStockAdjustment, handleDeleteProduct, dialog }
}
