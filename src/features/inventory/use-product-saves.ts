import { useRef, useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { removeUnusedFiles } from '@/services/media/stored-images'
import type { InventoryItem, ProductDetail } from '@/services/products/product-records'
import {
  createProductWithAllVariants,
  DuplicateSkuError,
  updateProductWithAllVariants,
} from '@/services/products/product-service'
import type { CustomFieldsForm } from '@/shared/custom-fields/use-custom-fields-form'
import { useNotify } from '@/ui/use-notify'
import { createEditorSaves } from './editor-saves'
import {
  defaultFirst,
  heldProduct,
  heldProductWithVariants,
  newProduct,
  newProductWithVariants,
  type ProductDetailsDraft,
  type ProductFormSubmission,
  productChanges,
  productWithVariantsChanges,
  type VariantDraft,
} from './editor-submissions'
import { reasonOf } from './failure-reason'

export interface ProductSaves {
  storeId: string | null | undefined
  /** The form of the kind "products". */
  customFields: Pick<CustomFieldsForm, 'validate' | 'flush'>
  /** Reads the list again; not waited for. */
  refreshAfterSave: () => void
}

/**
 * Saves what the two product editors hand over and tells how it went. Every failure is thrown again, so that the editor
 * stays open with everything typed.
 */
export function useProductSaves({ storeId, customFields, refreshAfterSave }: ProductSaves) {
  const { notifyError, notifySuccess, notifyWarning } = useNotify()
  const [submitting, setSubmitting] = useState(false)
  const saveOnce = useRef(createEditorSaves())
  const forgetTries = () => {
    saveOnce.current = createEditorSaves()
  }

  async function save(failure: string, work: (storeId: string) => Promise<void>): Promise<void> {
    setSubmitting(true)
    try {
      if (!storeId) throw new Error('No store is open.')
      await work(storeId)
      forgetTries()
    } catch (error) {
      if (error instanceof DuplicateSkuError) notifyError('Duplicate SKU Error', error.message)
      else notifyError('Error', `${failure} ${reasonOf(error)}`)
      throw error
    } finally {
      setSubmitting(false)
    }
  }

  const handleAddProduct = (form: ProductFormSubmission) =>
    save('Failed to add product.', async (store) => {
      const missing = Object.values(customFields.validate())
      if (missing.length > 0) throw new Error(missing.join(' '))
      const { product, variants } = newProduct(form)
      const { productId } = await saveOnce.current(heldProduct(form), store, (key) =>
        createProductWithAllVariants(product, variants, store, key),
      )
      const refused = Object.values(await customFields.flush(productId))
      refreshAfterSave()
      const created = form._changes.length > 0 ? 'Product Created Successfully' : 'Product Created'
      notifySuccess(created, form._changes.join('. ') || `${form.name} has been added to inventory`)
      if (refused.length > 0) notifyWarning('Some of its own fields were not saved', refused.join(' '))
    })

  /** The variant is the one that the editor was opened for. */
  const handleUpdateProduct = (
    { product_id, variant_id, image }: Pick<InventoryItem, 'product_id' | 'variant_id' | 'image'>,
    form: ProductFormSubmission,
  ) =>
    save('Failed to update product.', async (store) => {
      const { product, variants } = productChanges(variant_id, form)
      await saveOnce.current(heldProduct(form, variant_id), store, (key) =>
        updateProductWithAllVariants(product_id, product, variants, store, key),
      )
      if (image !== form.image) void removeUnusedFiles([image])
      refreshAfterSave()
      const updated = form._changes.length > 0 ? 'Product Updated Successfully' : 'Product Updated'
      notifySuccess(updated, form._changes.join('. ') || `${form.name} has been updated`)
    })

  const handleAddVariantProduct = (details: ProductDetailsDraft, drafts: readonly VariantDraft[]) =>
    save('Failed to add product.', async (store) => {
      const { product, variants } = newProductWithVariants(details, drafts)
      await saveOnce.current(heldProductWithVariants(details, defaultFirst(drafts)), store, (key) =>
        createProductWithAllVariants(product, variants, store, key),
      )
      refreshAfterSave()
      const count = formatCount(drafts.length, 'variant')
      notifySuccess('Product Created Successfully', `${details.name} with ${count} has been created`)
    })

  /** Compares with the product as the editor opened it. */
  const handleUpdateVariantProduct = (
    opened: ProductDetail,
    details: ProductDetailsDraft,
    drafts: readonly VariantDraft[],
  ) =>
    save('Failed to update product.', async (store) => {
      const { product, variants } = productWithVariantsChanges(opened, details, drafts)
      await saveOnce.current(heldProductWithVariants(details, drafts), store, (key) =>
        updateProductWithAllVariants(opened.id, product, variants, store, key),
      )
      const kept = [details, ...drafts].map(({ image }) => image)
      const gone = [opened, ...opened.variants].flatMap(({ image }) =>
        kept.includes(image ?? '') ? [] : image,
      )
      void removeUnusedFiles(gone)
      refreshAfterSave()
      notifySuccess('Product Updated Successfully', `${details.name} and its variants have been updated`)
    })

  return {
    submitting,
    /** For when an editor closes: the next save is of another product. */
    forgetTries,
    handleAddProduct,
    handleUpdateProduct,
    handleAddVariantProduct,
    handleUpdateVariantProduct,
  }
}
