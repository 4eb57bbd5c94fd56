/*
 * Runs the saves of the product editors as four store mutations and asks the user first where a
 * save could have unwanted effects. The input becomes a write that passes through the shared
 * saveOnce, which is built with the recount question and the barcode check. An update with
 * variants goes through two more checks before that, on online prices and on divided stock.
 * Declining a question throws, so the handler rejects. The dialogs appear only if the caller
 * renders the returned `questions`, and without them the checks would wait for an answer.
 */
import { useRef } from 'react'
import { missingRecordReason } from '@/foundation/backend/backend-errors'
import { calledOff } from '@/foundation/backend/error-toast'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { removeUnusedFiles } from '@/services/media/stored-images'
import { describeTakenCode } from '@/services/products/barcode-units'
import { findCodeOwners } from '@/services/products/code-owners'
import {
  isSoldForOther,
  ONE_ONLINE_PRICE,
  onlinePriceOf,
  pricesOfSizes,
} from '@/services/products/online-price'
import { getStockLevels } from '@/services/products/product-lookup'
import type { InventoryItem, ProductDetail, VariantFields } from '@/services/products/product-records'
import { DuplicateSkuError, getProductById, UnclearCountError } from '@/services/products/product-service'
import type { CustomFieldsForm } from '@/shared/custom-fields/use-custom-fields-form'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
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
import { useRecount } from './recount/use-recount'

export interface ProductSaves {
  /** The form of the kind "products". */
  customFields: Pick<CustomFieldsForm, 'validate' | 'flush'>
  /** Reads the list again; not waited for. */
  refreshAfterSave: () => void
}

/**
 * What an update of a product with variants needs. The checks compare `opened` with the drafts to
 * find out what was added or dropped.
 */
interface VariantsSave {
  /** As the editor opened it. */
  opened: ProductDetail
  details: ProductDetailsDraft
  /**
   * A draft without an id is a new variant; one with an id continues a variant that the product
   * had.
   */
  drafts: readonly VariantDraft[]
}

const success = (title: string, description: string) => ({ title, description, variant: 'success' as const })

/**
 * Builds the error toast in two steps: the sentence now, the error later. An unclear count returns
 * false in place of a toast text, a duplicate SKU shows its own message, and other errors add
 * their reason to the sentence.
 */
const failure = (title: string) => (error: Error) => {
  if (error instanceof UnclearCountError) return false
  return error instanceof DuplicateSkuError
    ? { title: 'Duplicate SKU Error', description: error.message }
    : { title: 'Error', description: `${title} ${reasonOf(error)}` }
}

/** The barcodes that a save gives to variants, or to single units of them. */
const newCodes = (variants: readonly Partial<VariantFields>[]) =>
  variants.flatMap(({ barcode, scannedBarcodes = [] }) => [...(barcode ? [barcode] : []), ...scannedBarcodes])

/**
 * The saves of the two product editors. They reject on failure, so that the editor stays open with its input. Render
 * `questions` once.
 */
export function useProductSaves({ customFields, refreshAfterSave }: ProductSaves) {
  const { notifyWarning } = useNotify()
  const { formatPrice } = useCurrency()
  const { askCounts, recountDialog } = useRecount()
  const { confirm, dialog } = useConfirmDialog()

  /**
   * Points out barcodes that another product has: at the till, each scan would bring up the question which one it is. No
   * two units can have the same.
   */
  async function checkCodes(
    variants: readonly Partial<VariantFields>[],
    storeId: string,
    productId?: string,
  ): Promise<void> {
    const owners = await findCodeOwners(newCodes(variants), storeId, productId)
    if (owners.length === 0) return
    // An owner with a status whose code is among the scanned ones is a single unit. That ends the
    // save with an error, while the other owners only lead to a question.
    const takenUnit = owners.find(
      ({ status, barcode }) => status && variants.some((one) => one.scannedBarcodes?.includes(barcode)),
    )
    if (takenUnit) {
      // The unit's details go into the message only while it is available; otherwise just the code
      // is passed.
      const isInStock = takenUnit.status === 'available'
      throw new Error(describeTakenCode(takenUnit.barcode, isInStock ? takenUnit : undefined))
    }
    // Names at most three owners to keep the question short: with four, three are listed and "…"
    // follows.
    const examples = owners.slice(0, 3).map(({ barcode, name, sku }) => `${barcode} of ${name} (${sku})`)
    const isSure = await confirm({
      title: 'Another product has this barcode',
      message: `${examples.join(', ')}${owners.length > 3 ? '…' : ''}. At the till, the cashier will have to choose between them at every scan.`,
      confirmLabel: 'Save anyway',
      cancelLabel: 'Back',
    })
    if (!isSure) throw calledOff('Another product has this barcode.')
  }

  /** A dearer size that is added would be sold online for what the others cost there. */
  async function checkOnlinePrice({ opened, drafts }: VariantsSave, storeId: string): Promise<void> {
    const pricesOfOthers = pricesOfSizes(opened)
    // Only new sizes count, so a price changed on an existing variant raises no question here.
    // Without a candidate the product isn't read again, and the check ends.
    const added = drafts.filter(({ id, price }) => !id && isSoldForOther(price, pricesOfOthers))
    // The online price may have been emptied since.
    const product = added.length > 0 && (await getProductById(opened.id, storeId))
    // Compares with the product as it is now, not as it was opened. A size typed at 30 that would
    // sell online at 25 is asked about; one that comes out at 30 is not. The question names the
    // first such size.
    const size = product && added.find(({ price }) => onlinePriceOf(price, product) !== price)
    if (!size) return
    const isSure = await confirm({
      title: `Sell ${size.name || size.sku} online at ${formatPrice(onlinePriceOf(size.price, product))}?`,
      message: `You priced it at ${formatPrice(size.price)}. ${ONE_ONLINE_PRICE} Empty it under E-commerce first to sell each size at its own.`,
      confirmLabel: 'Save anyway',
      cancelLabel: 'Back',
    })
    if (!isSure) throw calledOff(ONE_ONLINE_PRICE)
  }

  /** What is sold while somebody counts it into new sizes would be on the shelf again with them. */
  async function checkDivision({ opened, drafts }: VariantsSave, storeId: string): Promise<void> {
    // Units with codes of their own are scanned into their new size.
    const replaced = opened.variants.filter(
      ({ id, tracking_mode }) => tracking_mode !== 'barcode' && !drafts.some((draft) => draft.id === id),
    )
    // Stock is divided only if a variant was dropped and a new one starts with stock. Dropping a
    // variant alone, or adding one with 0, needs no question.
    if (replaced.length === 0 || !drafts.some(({ id, stock }) => !id && stock > 0)) return
    const stocks = await getStockLevels(
      replaced.map(({ id }) => id),
      storeId,
    )
    // Lists the dropped variants whose stock moved since the editor opened: 5 then and 3 now is
    // reported, 5 and 5 is not. A missing inventory counts as 0, and a variant without a current
    // level is skipped.
    const changes = replaced.flatMap(({ id, sku, inventory }) => {
      const [before, now] = [inventory?.stock ?? 0, stocks.get(id)]
      return now === undefined || now === before
        ? []
        : `${sku}: ${before} when you opened this page, ${now} now`
    })
    if (changes.length === 0) return
    const isSure = await confirm({
      title: 'The stock has changed meanwhile',
      message: `${changes.join('. ')}. Look again whether the stocks of the new variants are right.`,
      confirmLabel: 'Save anyway',
      cancelLabel: 'Back',
    })
    if (!isSure) throw calledOff('The stock has changed meanwhile.')
  }

  // The checks that belong to the saving itself are handed over here, so the mutations don't call
  // them. The ref keeps one function across renders, and a retry after a failure meets the same
  // one.
  const saveOnce = useRef(createEditorSaves({ askCounts, checkCodes }))
  const forgetTries = () => {
    saveOnce.current = createEditorSaves({ askCounts, checkCodes })
  }

  // Spread into the four mutations, so they agree on what follows a save. Success starts the next
  // save afresh; an unanswered or failed one leaves saveOnce as it is.
  const saved = {
    onSuccess: () => {
      forgetTries()
      refreshAfterSave()
    },
    onUnanswered: refreshAfterSave,
    onError: (error: Error) => {
      // A colleague has removed or replaced it, and the list still offers to edit it.
      if (missingRecordReason(error)) refreshAfterSave()
    },
  }

  const add = useStoreMutation({
    mutationFn: async (storeId, form: ProductFormSubmission) => {
      // Validation comes before the write, so a message about a custom field stops the save while
      // no product has been created.
      const missingFields = Object.values(await customFields.validate())
      if (missingFields.length > 0) throw new Error(missingFields.join(' '))
      const { productId } = await saveOnce.current(heldProduct(form), storeId, newProduct(form))
      // Needs the new product's id, hence after the write. Refused fields are returned, not
      // thrown, because the product is already there.
      return Object.values(await customFields.flush(productId))
    },
    ...saved,
    successToast: (_, { _changes: changes, name }) =>
      success(
        changes.length > 0 ? 'Product Created Successfully' : 'Product Created',
        changes.join('. ') || `${name} has been added to inventory`,
      ),
    errorToast: failure('Failed to add product.'),
  })

  const update = useStoreMutation({
    mutationFn: async (storeId, { item, form }: { item: InventoryItem; form: ProductFormSubmission }) => {
      // The item is one variant of a product: product_id says where to write, variant_id which
      // variant the form holds.
      const write = { ...productChanges(item, form), productId: item.product_id }
      const { isCorrected } = await saveOnce.current(heldProduct(form, item.variant_id), storeId, write)
      // Only after the write, so that a failed save keeps the old image; the save doesn't wait for
      // the removal.
      if (item.image !== form.image) void removeUnusedFiles([item.image])
      // The changes name the stock and the prices as they were typed first.
      return isCorrected ? [] : form._changes
    },
    ...saved,
    // These changes are the mutation's result, not the form's list. After a correction they are
    // empty, and the toast falls back to "Product Updated" and the name.
    successToast: (changes, { form: { name } }) =>
      success(
        changes.length > 0 ? 'Product Updated Successfully' : 'Product Updated',
        changes.join('. ') || `${name} has been updated`,
      ),
    errorToast: failure('Failed to update product.'),
  })

  const addVariants = useStoreMutation({
    mutationFn: async (storeId, { details, drafts }: Omit<VariantsSave, 'opened'>) => {
      // Hides the imported function of the same name within this callback.
      const heldProduct = heldProductWithVariants(details, defaultFirst(drafts))
      await saveOnce.current(heldProduct, storeId, newProductWithVariants(details, drafts))
    },
    ...saved,
    successToast: (_, { details, drafts }) =>
      success(
        'Product Created Successfully',
        `${details.name} with ${formatCount(drafts.length, 'variant')} has been created`,
      ),
    errorToast: failure('Failed to add product.'),
  })

  const updateVariants = useStoreMutation({
    mutationFn: async (storeId, save: VariantsSave) => {
      // Both questions come before the write, one after the other, so that "Back" leaves the
      // product as it was.
      await checkOnlinePrice(save, storeId)
      await checkDivision(save, storeId)
      const { opened, details, drafts } = save
      const write = { ...productWithVariantsChanges(opened, details, drafts), productId: opened.id }
      await saveOnce.current(heldProductWithVariants(details, drafts), storeId, write)
      // Images are compared across the whole product: one that moves to another variant stays, and
      // only those that neither the details nor a draft use are dropped.
      const keptImages = [details, ...drafts].map(({ image }) => image)
      const droppedImages = [opened, ...opened.variants].flatMap(({ image }) =>
        keptImages.includes(image ?? '') ? [] : image,
      )
      void removeUnusedFiles(droppedImages)
    },
    ...saved,
    successToast: (_, { details }) =>
      success('Product Updated Successfully', `${details.name} and its variants have been updated`),
    errorToast: failure('Failed to update product.'),
  })

  return {
    questions: (
      <>
        {dialog}
        {recountDialog}
      </>
    ),
    submitting: [add, update, addVariants, updateVariants].some(({ isPending }) => isPending),
    /** For when an editor closes: the next save is of another product. */
    forgetTries,
    // A failed save rejects at the await, so the warning is only for a product that was created
    // without some of its fields.
    handleAddProduct: async (form: ProductFormSubmission) => {
      const refusedFields = await add.mutateAsync(form)
      if (refusedFields.length > 0)
        notifyWarning('Some of its own fields were not saved', refusedFields.join(' '))
    },
    /** The variant is the one that the editor was opened for. */
    handleUpdateProduct: async (item: InventoryItem, form: ProductFormSubmission) => {
      // Awaited without returning, so the caller gets no list of changes but still sees the
      // rejection.
      await update.mutateAsync({ item, form })
    },
    handleAddVariantProduct: (details: ProductDetailsDraft, drafts: readonly VariantDraft[]) =>
      addVariants.mutateAsync({ details, drafts }),
    handleUpdateVariantProduct: (
      opened: ProductDetail,
      details: ProductDetailsDraft,
      drafts: readonly VariantDraft[],
    ) => updateVariants.mutateAsync({ opened, details, drafts }),
  }
}
