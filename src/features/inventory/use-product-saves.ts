/*
 * Runs the saves of the product editors as four store mutations: add and update, each from a
 * single form or from details with variant drafts. A handler starts its mutation, which turns the
 * input into a write and hands it to the shared saveOnce, together with what the editor holds. The
 * callback given there gets a key and passes it on to the product service. Success replaces
 * saveOnce and refreshes the list; a failure leaves it in place, so the next try goes through the
 * same one.
 */
import { useRef } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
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
  /** The form of the kind "products". */
  customFields: Pick<CustomFieldsForm, 'validate' | 'flush'>
  /** Reads the list again; not waited for. */
  refreshAfterSave: () => void
}

/**
 * What an update of a product with variants needs; adding one takes the same without `opened`, as
 * there is no earlier state to compare with.
 */
interface VariantsSave {
  /** As the editor opened it. */
  opened: ProductDetail
  details: ProductDetailsDraft
  drafts: readonly VariantDraft[]
}

const success = (title: string, description: string) => ({ title, description, variant: 'success' as const })

/**
 * Takes the sentence first and the error later, so each mutation can prepare its own toast. A
 * duplicate SKU shows its own message; otherwise "Failed to add product." and the reason "No
 * connection." become "Failed to add product. No connection."
 */
const failure = (title: string) => (error: Error) =>
  error instanceof DuplicateSkuError
    ? { title: 'Duplicate SKU Error', description: error.message }
    : { title: 'Error', description: `${title} ${reasonOf(error)}` }

/** The saves of the two product editors. They reject on failure, so that the editor stays open with its input. */
export function useProductSaves({ customFields, refreshAfterSave }: ProductSaves) {
  const { notifyWarning } = useNotify()
  // The ref keeps one function across renders, because useRef ignores its argument after the
  // first. The four mutations share it.
  const saveOnce = useRef(createEditorSaves())
  const forgetTries = () => {
    saveOnce.current = createEditorSaves()
  }
  const onSuccess = () => {
    forgetTries()
    refreshAfterSave()
  }

  const add = useStoreMutation({
    mutationFn: async (storeId, form: ProductFormSubmission) => {
      // Validation comes before the write, so a message about a custom field stops the save while
      // no product has been created.
      const missing = Object.values(await customFields.validate())
      if (missing.length > 0) throw new Error(missing.join(' '))
      const { product, variants } = newProduct(form)
      const { productId } = await saveOnce.current(heldProduct(form), storeId, (key) =>
        createProductWithAllVariants(product, variants, storeId, key),
      )
      // The custom fields can only be written now, since they need the id of the new product.
      // Refusals are returned instead of thrown: the product exists, so the mutation still counts
      // as a success.
      return Object.values(await customFields.flush(productId))
    },
    onSuccess,
    // Changes ["A", "B"] read "A. B"; an empty list joins to an empty text, and the sentence with
    // the name takes its place.
    successToast: (_, { _changes: changes, name }) =>
      success(
        changes.length > 0 ? 'Product Created Successfully' : 'Product Created',
        changes.join('. ') || `${name} has been added to inventory`,
      ),
    errorToast: failure('Failed to add product.'),
  })

  const update = useStoreMutation({
    mutationFn: async (storeId, { item, form }: { item: InventoryItem; form: ProductFormSubmission }) => {
      // The item stands for one variant: its variant_id goes into the changes and the held
      // product, while its product_id addresses the write.
      const { product, variants } = productChanges(item.variant_id, form)
      await saveOnce.current(heldProduct(form, item.variant_id), storeId, (key) =>
        updateProductWithAllVariants(item.product_id, product, variants, storeId, key),
      )
      // Only after the write, so that a failed save keeps the old image. The removal is not waited
      // for and doesn't hold up the result.
      if (item.image !== form.image) void removeUnusedFiles([item.image])
    },
    onSuccess,
    successToast: (_, { form: { _changes: changes, name } }) =>
      success(
        changes.length > 0 ? 'Product Updated Successfully' : 'Product Updated',
        changes.join('. ') || `${name} has been updated`,
      ),
    errorToast: failure('Failed to update product.'),
  })

  const addVariants = useStoreMutation({
    mutationFn: async (storeId, { details, drafts }: Omit<VariantsSave, 'opened'>) => {
      const { product, variants } = newProductWithVariants(details, drafts)
      await saveOnce.current(heldProductWithVariants(details, defaultFirst(drafts)), storeId, (key) =>
        createProductWithAllVariants(product, variants, storeId, key),
      )
    },
    onSuccess,
    successToast: (_, { details, drafts }) =>
      success(
        'Product Created Successfully',
        `${details.name} with ${formatCount(drafts.length, 'variant')} has been created`,
      ),
    errorToast: failure('Failed to add product.'),
  })

  const updateVariants = useStoreMutation({
    mutationFn: async (storeId, { opened, details, drafts }: VariantsSave) => {
      const { product, variants } = productWithVariantsChanges(opened, details, drafts)
      await saveOnce.current(heldProductWithVariants(details, drafts), storeId, (key) =>
        updateProductWithAllVariants(opened.id, product, variants, storeId, key),
      )
      // Images are compared across the whole product, so one that moves from a variant to another
      // is kept. If the product opened with a.jpg and b.jpg and now has a.jpg and c.jpg, only
      // b.jpg is gone.
      const kept = [details, ...drafts].map(({ image }) => image)
      const gone = [opened, ...opened.variants].flatMap(({ image }) =>
        kept.includes(image ?? '') ? [] : image,
      )
      void removeUnusedFiles(gone)
    },
    onSuccess,
    successToast: (_, { details }) =>
      success('Product Updated Successfully', `${details.name} and its variants have been updated`),
    errorToast: failure('Failed to update product.'),
  })

  return {
    submitting: [add, update, addVariants, updateVariants].some(({ isPending }) => isPending),
    /** For when an editor closes: the next save is of another product. */
    forgetTries,
    // A failed save rejects at the await, so the warning appears only for a product that was
    // created with some fields refused.
    handleAddProduct: async (form: ProductFormSubmission) => {
      const refused = await add.mutateAsync(form)
      if (refused.length > 0) notifyWarning('Some of its own fields were not saved', refused.join(' '))
    },
    /** The variant is the one that the editor was opened for. */
    handleUpdateProduct: (item: InventoryItem, form: ProductFormSubmission) =>
      update.mutateAsync({ item, form }),
    handleAddVariantProduct: (details: ProductDetailsDraft, drafts: readonly VariantDraft[]) =>
      addVariants.mutateAsync({ details, drafts }),
    handleUpdateVariantProduct: (
      opened: ProductDetail,
      details: ProductDetailsDraft,
      drafts: readonly VariantDraft[],
    ) => updateVariants.mutateAsync({ opened, details, drafts }),
  }
}
