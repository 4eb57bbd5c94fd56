import type {
  ProductChanges,
  ProductFields,
  VariantChanges,
  VariantFields,
  WrittenProduct,
} from '@/services/products/product-records'
import { createSaveTracker } from '@/services/products/product-saves'
import {
  createProductWithAllVariants,
  getDescriptions,
  getProductById,
  reopenCategories,
  updateProductWithAllVariants,
} from '@/services/products/product-service'
import { differences } from '@/shared/forms/differences'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { type HeldProduct, type ProductWrite, variantChanges } from './editor-submissions'
import { tellOfKeptOnlinePrices } from './kept-online-prices'
import { pricesToKeep, withoutPrices } from './prices-to-keep'
import { type AskCounts, saveCounted } from './recount/recount'

function variantSince(id: string, now: VariantFields, before: VariantFields): VariantChanges {
  const changes = variantChanges(id, now, before, { stock: before.stock ?? 0 })
  const removedCodes = before.scannedBarcodes?.filter((code) => !now.scannedBarcodes?.includes(code))
  return {
    ...changes,
    ...(changes.tracking_mode === 'quantity' && {
      stock: now.stock,
      stock_shown: undefined,
      held_shown: undefined,
    }),
    ...(removedCodes?.length && { removed_barcodes: removedCodes }),
  }
}

/** The changes since a save that was written. */
function changesSince(
  savedProduct: HeldProduct,
  now: HeldProduct,
): ProductWrite<ProductChanges, VariantFields | VariantChanges> {
  return {
    product: {
      ...differences(now.product, savedProduct.product),
      ...(now.isComplete && {
        has_variants: now.variants.length > 1,
        known_variant_ids: savedProduct.variants.flatMap(({ id }) => id ?? []),
      }),
    },
    variants: now.variants.map(({ key, fields }) => {
      const before = savedProduct.variants.find((one) => one.key === key)
      return before?.id ? variantSince(before.id, fields, before.fields) : fields
    }),
  }
}

/** Asks whose description stays where a colleague has rewritten it since the editor opened. */
async function withAgreedDescription(
  changes: ProductChanges,
  productId: string,
  storeId: string,
): Promise<ProductChanges> {
  const { description, description_shown: shown } = changes
  if (shown === undefined) return changes
  const agreed = await mergedEdits({ description }, { description: shown }, async () => ({
    description: (await getDescriptions([productId], storeId)).get(productId),
  }))
  if ('description' in agreed) return changes
  const { description: _, description_blocks: __, ...rest } = changes
  return rest
}

/** The same for its category and subcategory, which belong together. */
async function withAgreedFiling(
  changes: ProductChanges,
  productId: string,
  storeId: string,
): Promise<ProductChanges> {
  const { filing_shown: shown } = changes
  if (!shown) return changes
  const { category_id = shown.category_id, subcategory_id = shown.subcategory_id, ...rest } = changes
  const read = async () => (await getProductById(productId, storeId)) ?? shown
  const chosen = { category_id, subcategory_id }
  return { ...rest, ...(await mergedEdits(chosen, shown, read, ['category_id', 'subcategory_id'])) }
}

/** A new product, or changes to the one whose id it gives. */
type EditorWrite =
  | (ProductWrite<ProductFields, VariantFields> & { productId?: undefined })
  | (ProductWrite<ProductChanges, VariantFields | VariantChanges> & { productId: string })

interface Questions {
  askCounts: AskCounts
  /** Rejects if other products have the barcodes of these variants and the keeper goes back to change them. */
  checkCodes: (
    variants: readonly Partial<VariantFields>[],
    storeId: string,
    productId?: string,
  ) => Promise<void>
}

interface SavedProduct extends WrittenProduct {
  /** The save asked about a stock or a price, which may not be the one in the form. */
  isCorrected?: boolean
}

/**
 * The saves of one open editor. Once one that seemed to fail turns out to be written, the next sends only what has been
 * changed since: no stock is counted twice, and no product or variant is made again.
 */
export function createEditorSaves({ askCounts, checkCodes }: Questions) {
  const tracker = createSaveTracker<HeldProduct>()
  let lastSave: { productId: string; held: HeldProduct } | undefined

  async function update(
    heldProduct: HeldProduct,
    productId: string,
    { product, variants }: ProductWrite<ProductChanges, VariantFields | VariantChanges>,
    storeId: string,
  ): Promise<SavedProduct> {
    const keptPrices = await pricesToKeep(variants, storeId)
    const agreedVariants = withoutPrices(variants, keptPrices)
    const refiledProduct = await withAgreedFiling(product, productId, storeId)
    const agreedProduct = await withAgreedDescription(refiledProduct, productId, storeId)
    let attempts = 0
    const send = (countedVariants: readonly (VariantFields | VariantChanges)[]) => {
      attempts += 1
      return tracker.send(heldProduct, (saveKey) =>
        updateProductWithAllVariants(productId, agreedProduct, countedVariants, storeId, saveKey),
      )
    }
    const writtenProduct = await saveCounted(agreedVariants, send, askCounts)
    void tellOfKeptOnlinePrices([{ productId, variants: agreedVariants }], storeId)
    return { ...writtenProduct, isCorrected: attempts > 1 || keptPrices.size > 0 }
  }

  /** `write` is the save as it is while nothing has been written, with its variants in the order of `held`. */
  return async function save(
    heldProduct: HeldProduct,
    storeId: string,
    write: EditorWrite,
  ): Promise<SavedProduct> {
    for (const { sent: sentProduct, answers } of await tracker.settle(storeId)) {
      const [answer] = answers
      if (!answer || answer.error) continue
      const variants = sentProduct.variants.map((one, at) => ({
        ...one,
        id: answer.variantIds[at] ?? one.id,
      }))
      lastSave = { productId: answer.productId, held: { ...sentProduct, variants } }
    }
    const next: EditorWrite = lastSave
      ? { ...changesSince(lastSave.held, heldProduct), productId: lastSave.productId }
      : write
    await checkCodes(next.variants, storeId, next.productId)
    // The earlier save was interrupted before this step.
    if (lastSave) await reopenCategories([heldProduct.product], storeId)
    if (next.productId !== undefined) return update(heldProduct, next.productId, next, storeId)
    return tracker.send(heldProduct, (saveKey) =>
      createProductWithAllVariants(next.product, next.variants, storeId, saveKey),
    )
  }
}
