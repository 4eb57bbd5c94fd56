/*
 * Decides which of two product editors is open and with what data. An existing product goes
 * through `load`, which waits for the current record and passes it to `open`; a new one goes to
 * `open` directly. Both raise `latestRequest`, and a response counts only while its number is
 * still the latest, so the last click wins. Submitting is handed to `useProductSaves`, which
 * shares the custom fields form that each opening resets.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { findProductByItemId } from '@/services/products/product-items'
import type { InventoryItem, ProductDetail } from '@/services/products/product-records'
import { getProductById } from '@/services/products/product-service'
import type { Category } from '@/services/taxonomy/category-service'
import { useCustomFieldsForm } from '@/shared/custom-fields/use-custom-fields-form'
import { Dialog } from '@/ui/dialog'
import { LoadingState } from '@/ui/loading-state'
import { useNotify } from '@/ui/use-notify'
import type { CatalogueEntry } from './catalogue'
import { readOutdatedLists } from './editor/outdated-lists'
import { ProductFormModal } from './editor/product-form-modal'
import { ProductVariantsModal } from './editor/product-variants-modal'
import { useProductSaves } from './use-product-saves'

/**
 * Without `item` or `product` the editor adds a new product. With one it edits, and the submit
 * handlers choose between adding and updating by the same test.
 */
type Editor = { kind: 'simple'; item?: InventoryItem } | { kind: 'variants'; product?: ProductDetail }

/** On a slow connection, when the merchant is shown that the click was noticed. */
const SLOW_MS = 300

async function readVariants({
  product_id,
  store_id,
}: Pick<InventoryItem, 'product_id' | 'store_id'>): Promise<Editor> {
  const product = await getProductById(product_id, store_id)
  // Both cases end in the error toast of `load`, and no editor opens.
  if (!product || product.deleted_at) throw new Error('The product is gone.')
  return { kind: 'variants', product }
}

/** Refetches the item first: the list may be stale. */
async function readItem(listedItem: InventoryItem): Promise<Editor> {
  // A failed or empty lookup falls back to the listed row, so the editor still opens, if perhaps
  // with older values.
  const item =
    (await findProductByItemId(listedItem.variant_id, listedItem.store_id).catch(() => null)) ?? listedItem
  // The product may have gained variants since it was listed, and then the simple editor no longer
  // fits. A row already listed with variants stays in the simple editor, so `editItem` can open a
  // single one of them.
  return item.has_variants && !listedItem.has_variants ? readVariants(item) : { kind: 'simple', item }
}

/** The inventory page's two editors, of which one is open at a time. Render `editors` once. */
export function useProductEditors(categories: readonly Category[], refreshAfterSave: () => void) {
  const { storeId } = useCurrentStore()
  const queryClient = useQueryClient()
  const { notifyError } = useNotify()
  const customFields = useCustomFieldsForm('products', storeId)
  const saves = useProductSaves({ customFields, refreshAfterSave })
  const [editor, setEditor] = useState<Editor | null>(null)

  const [isSlow, setIsSlow] = useState(false)
  const latestRequest = useRef(0)

  /** For when something else is opened: a late response must not open an editor over it. */
  function cancelOpening() {
    // Makes `isWanted` false for any earlier request. The request itself runs on, but its result
    // is ignored.
    latestRequest.current += 1
    setIsSlow(false)
  }

  function open(next: Editor) {
    cancelOpening()
    // One form serves every opening, so input left from the previous product has to go before the
    // next one is shown.
    customFields.reset()
    setEditor(next)
  }

  async function load(nextEditor: Promise<Editor>) {
    cancelOpening()
    // Has to be read after `cancelOpening`, which has just raised it. If product A gets 1 and a
    // click on B then makes it 2, a late answer for A finds 1 against 2 and is dropped.
    const request = latestRequest.current
    const isWanted = () => request === latestRequest.current
    const timer = setTimeout(() => isWanted() && setIsSlow(true), SLOW_MS)
    try {
      const next = await nextEditor
      if (isWanted()) open(next)
    } catch {
      // A request that was superseded or cancelled fails silently, as its error would appear over
      // something else.
      if (!isWanted()) return
      cancelOpening()
      notifyError('Error', 'Failed to load product details. Please try again.')
    } finally {
      clearTimeout(timer)
    }
  }

  const editorProps = {
    categories,
    submitting: saves.submitting,
    onClose: () => {
      setEditor(null)
      saves.forgetTries()
      readOutdatedLists(queryClient, storeId)
    },
  }
  // At most one of these two is set. Both modals are rendered throughout, and `isOpen` follows
  // from here.
  const simple = editor?.kind === 'simple' ? editor : null
  const several = editor?.kind === 'variants' ? editor : null

  return {
    addSimple: () => open({ kind: 'simple' }),
    addWithVariants: () => open({ kind: 'variants' }),
    editItem: (item: InventoryItem) => void load(readItem(item)),
    // An entry without variants is checked again by `readItem`, which may still switch to the
    // variants editor.
    edit: ({ item, hasVariants }: CatalogueEntry) =>
      void load(hasVariants ? readVariants(item) : readItem(item)),
    editVariants: (item: Parameters<typeof readVariants>[0]) => void load(readVariants(item)),
    addVariants: ({ item }: CatalogueEntry) => void load(readVariants(item)),
    cancelOpening,
    editors: (
      <>
        {isSlow && (
          <Dialog title="Edit Product" onClose={cancelOpening}>
            <LoadingState>Loading product…</LoadingState>
          </Dialog>
        )}
        <ProductFormModal
          {...editorProps}
          isOpen={simple !== null}
          product={simple?.item}
          customFieldProps={customFields.panelProps(simple?.item?.id)}
          onSubmit={(form) =>
            simple?.item ? saves.handleUpdateProduct(simple.item, form) : saves.handleAddProduct(form)
          }
        />
        <ProductVariantsModal
          {...editorProps}
          isOpen={several !== null}
          product={several?.product}
          onSubmit={(details, drafts) =>
            several?.product
              ? saves.handleUpdateVariantProduct(several.product, details, drafts)
              : saves.handleAddVariantProduct(details, drafts)
          }
        />
        {saves.questions}
      </>
    ),
  }
}
