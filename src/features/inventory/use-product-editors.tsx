import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { findProductByItemId } from '@/services/products/product-items'
import type { InventoryItem, ProductDetail } from '@/services/products/product-records'
import { getProductById } from '@/services/products/product-service'
import type { Category } from '@/services/taxonomy/category-service'
import { useCustomFieldsForm } from '@/shared/custom-fields/use-custom-fields-form'
import { useNotify } from '@/ui/use-notify'
import type { CatalogueEntry } from './catalogue'
import { readOutdatedLists } from './editor/outdated-lists'
import { ProductFormModal } from './editor/product-form-modal'
import { ProductVariantsModal } from './editor/product-variants-modal'
import { useProductSaves } from './use-product-saves'

type Editor = { kind: 'simple'; item?: InventoryItem } | { kind: 'variants'; product?: ProductDetail }

/** The inventory page's two editors, of which one is open at a time. Render `editors` once. */
export function useProductEditors(categories: readonly Category[], refreshAfterSave: () => void) {
  const { storeId } = useCurrentStore()
  const queryClient = useQueryClient()
  const { notifyError } = useNotify()
  const customFields = useCustomFieldsForm('products', storeId)
  const saves = useProductSaves({ customFields, refreshAfterSave })
  const [editor, setEditor] = useState<Editor | null>(null)

  function open(next: Editor) {
    customFields.reset()
    // A late response must not affect an editor that was opened meanwhile.
    setEditor((now) => now ?? next)
  }

  async function editVariants({ product_id, store_id }: InventoryItem) {
    try {
      const product = await getProductById(product_id, store_id)
      if (!product || product.deleted_at) throw new Error('The product is gone.')
      open({ kind: 'variants', product })
    } catch {
      notifyError('Error', 'Failed to load product details. Please try again.')
    }
  }

  /** Refetches the item first: the list may be stale, and stock is saved as a difference from the value shown. */
  async function editItem(listed: InventoryItem) {
    const item = (await findProductByItemId(listed.variant_id, listed.store_id).catch(() => null)) ?? listed
    if (item.has_variants && !listed.has_variants) return editVariants(item)
    open({ kind: 'simple', item })
  }

  const shared = {
    categories,
    submitting: saves.submitting,
    onClose: () => {
      setEditor(null)
      saves.forgetTries()
      readOutdatedLists(queryClient, storeId)
    },
  }
  const simple = editor?.kind === 'simple' ? editor : null
  const several = editor?.kind === 'variants' ? editor : null

  return {
    addSimple: () => open({ kind: 'simple' }),
    addWithVariants: () => open({ kind: 'variants' }),
    editItem: (item: InventoryItem) => void editItem(item),
    edit: ({ item, hasVariants }: CatalogueEntry) => void (hasVariants ? editVariants(item) : editItem(item)),
    addVariants: ({ item }: CatalogueEntry) => void editVariants(item),
    editors: (
      <>
        <ProductFormModal
          {...shared}
          isOpen={simple !== null}
          product={simple?.item}
          customFieldProps={customFields.panelProps(simple?.item?.id)}
          onSubmit={(form) =>
            simple?.item ? saves.handleUpdateProduct(simple.item, form) : saves.handleAddProduct(form)
          }
        />
        <ProductVariantsModal
          {...shared}
          isOpen={several !== null}
          product={several?.product}
          onSubmit={(details, drafts) =>
            several?.product
              ? saves.handleUpdateVariantProduct(several.product, details, drafts)
              : saves.handleAddVariantProduct(details, drafts)
          }
        />
      </>
    ),
  }
}
