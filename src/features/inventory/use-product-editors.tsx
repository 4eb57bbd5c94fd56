import { useState } from 'react'
import type { CatalogueEntry } from '@/features/inventory/catalogue'
import { ProductFormModal } from '@/features/inventory/editor/product-form-modal'
import { ProductVariantsModal } from '@/features/inventory/editor/product-variants-modal'
import { useProductSaves } from '@/features/inventory/use-product-saves'
import { useCurrentStore } from '@/foundation/use-store'
import type { Category } from '@/services/category-service'
import type { InventoryItem, ProductDetail } from '@/services/product-records'
import { getProductById } from '@/services/product-service'
import { useCustomFieldsForm } from '@/shared/custom-fields/use-custom-fields-form'
import { useNotify } from '@/ui/use-notify'

type Editor = { kind: 'simple'; item?: InventoryItem } | { kind: 'variants'; product?: ProductDetail }

/** The two editors of the inventory page: `editors` is shown once, and one of them opens at a time. */
export function useProductEditors(categories: readonly Category[], onSaved: () => void) {
  const { storeId } = useCurrentStore()
  const { notifyError } = useNotify()
  const customFields = useCustomFieldsForm('products', storeId)
  const saves = useProductSaves({ storeId, customFields, onSaved })
  const [editor, setEditor] = useState<Editor | null>(null)

  const editVariants = async ({ item }: CatalogueEntry) => {
    try {
      const product = await getProductById(item.product_id, item.store_id)
      if (!product) throw new Error('The product is gone.')
      setEditor({ kind: 'variants', product })
    } catch {
      notifyError('Error', 'Failed to load product details. Please try again.')
    }
  }

  const shared = {
    categories,
    submitting: saves.submitting,
    onClose: () => setEditor(null),
  }
  const simple = editor?.kind === 'simple' ? editor : null
  const several = editor?.kind === 'variants' ? editor : null

  return {
    addSimple: () => setEditor({ kind: 'simple' }),
    addWithVariants: () => setEditor({ kind: 'variants' }),
    editItem: (item: InventoryItem) => setEditor({ kind: 'simple', item }),
    edit: (entry: CatalogueEntry) =>
      entry.hasVariants ? void editVariants(entry) : setEditor({ kind: 'simple', item: entry.item }),
    addVariants: (entry: CatalogueEntry) => void editVariants(entry),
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
