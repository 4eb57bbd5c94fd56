/*
 * Connects the list's stock buttons and its delete action to the server. A stock step looks up its
 * row in `items`, sends a relative change and writes the returned stock into the cached list
 * through `patch`. A deletion asks in the dialog first and then removes the product's rows the
 * same way. The pending state of the stock mutation blocks a second step and tells the list which
 * row is being adjusted.
 */
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { deleteProduct, updateInventoryTracking } from '@/services/products/product-service'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useNotify } from '@/ui/use-notify'
import type { CatalogueEntry } from './catalogue'
import type { useCatalogue } from './use-catalogue'

/** The list's own writes: stock steps and deletion. Render `dialog` once. */
export function useCatalogueChanges({
  items,
  patch,
  reloadProducts,
}: Pick<ReturnType<typeof useCatalogue>, 'items' | 'patch' | 'reloadProducts'>) {
  const { notifyError } = useNotify()
  const { confirmDelete, dialog } = useConfirmDialog()

  const retry = useRetryKey()
  const adjustStock = useAppMutation({
    // Relative to the stored stock, which may be newer than this list.
    mutationFn: ({ item, delta }: { item: CatalogueEntry['item']; delta: 1 | -1 }) =>
      updateInventoryTracking(
        item.variant_id,
        { stock_change: delta },
        item.store_id,
        // Once the list shows another stock, the same button is another step.
        retry.keyFor(`${item.variant_id} ${item.stock} ${delta}`),
      ),
    onSuccess: ({ stock }, { item }) => {
      // The key's text alone can't tell all steps apart: from a stock of 5, plus, minus and plus
      // again builds "5 1" twice for the same variant.
      retry.renew()
      // Uses the stock from the response, as the listed number plus `delta` would be wrong if the
      // list was stale.
      patch((now) =>
        now.map((one) => (one.variant_id === item.variant_id ? { ...one, stock: stock ?? 0 } : one)),
      )
    },
    successToast: ({ stock, to_pack }, { delta }) => ({
      title: 'Stock Updated',
      description: [
        `Stock ${delta > 0 ? 'increased' : 'decreased'} by 1. New stock: ${stock}`,
        // Whoever sees it on the shelf beside a stock of 0 may take it for one that was missed.
        ...(delta > 0 && to_pack > 0
          ? [`That leaves out ${to_pack} on the shelf for online orders. Press − if you counted it.`]
          : []),
      ].join('. '),
    }),
    errorToast: { title: 'Error', description: 'Failed to update stock. Please try again.' },
  })
  const remove = useAppMutation({
    mutationFn: ({ product_id, store_id }: CatalogueEntry['item']) => deleteProduct(product_id, store_id),
    // Matches on `product_id`, not on the variant, so all rows of the product disappear together.
    onSuccess: (_, item) => patch((now) => now.filter(({ product_id }) => product_id !== item.product_id)),
    onUnanswered: reloadProducts,
    errorToast: { title: 'Failed to delete product. Please try again.' },
  })

  const handleStockAdjustment = (itemId: string, delta: 1 | -1) => {
    const item = items.find(({ variant_id }) => variant_id === itemId)
    // A click during a running step is dropped, not queued.
    if (!item || adjustStock.isPending) return
    if (item.tracking_mode === 'barcode') {
      notifyError(
        'Barcode-tracked product',
        'Stock for this product is managed via barcodes, not manual +/−.',
      )
      return
    }
    adjustStock.mutate({ item, delta })
  }

  const handleDeleteProduct = async ({ item }: CatalogueEntry) => {
    // Deletion works on the whole product, so the question says how many listed variants go with
    // it: three rows give "Mug with all its 3 variants".
    const variants = items.filter(({ product_id }) => product_id === item.product_id).length
    const name = variants > 1 ? `${item.name} with all its ${variants} variants` : item.name
    if (await confirmDelete(name, { noun: 'product' })) remove.mutate(item)
  }

  const adjustingId = adjustStock.pendingInput?.item.variant_id
  return { handleStockAdjustment, adjustingId, handleDeleteProduct, dialog }
}
