import type {
  ProductChanges,
  VariantChanges,
  VariantFields,
  WrittenProduct,
} from '@/services/products/product-records'
import { createSaveTracker } from '@/services/products/product-saves'
import { reopenCategories, updateProductWithAllVariants } from '@/services/products/product-service'
import { differences } from '@/shared/forms/differences'
import { type HeldProduct, type ProductWrite, variantChanges } from './editor-submissions'

function variantSince(id: string, now: VariantFields, before: VariantFields): VariantChanges {
  const changes = variantChanges(id, now, before, before.stock ?? 0)
  const gone = before.scannedBarcodes?.filter((code) => !now.scannedBarcodes?.includes(code))
  return {
    ...changes,
    ...(changes.tracking_mode === 'quantity' && { stock: now.stock }),
    ...(gone?.length && { removed_barcodes: gone }),
  }
}

/** The changes since a save that was written. */
function changesSince(
  saved: HeldProduct,
  now: HeldProduct,
): ProductWrite<ProductChanges, VariantFields | VariantChanges> {
  return {
    product: {
      ...differences(now.product, saved.product),
      ...(now.isComplete && {
        has_variants: now.variants.length > 1,
        known_variant_ids: saved.variants.flatMap(({ id }) => id ?? []),
      }),
    },
    variants: now.variants.map(({ key, fields }) => {
      const before = saved.variants.find((one) => one.key === key)
      return before?.id ? variantSince(before.id, fields, before.fields) : fields
    }),
  }
}

/**
 * The saves of one open editor. Once one that seemed to fail turns out to be written, the next sends only what has been
 * changed since: no stock is counted twice, and no product or variant is made again.
 */
export function createEditorSaves() {
  const tracker = createSaveTracker<HeldProduct>()
  let saved: { productId: string; held: HeldProduct } | undefined

  /** `write` is the save as it is while nothing has been written, with its variants in the order of `held`. */
  return async function save(
    held: HeldProduct,
    storeId: string,
    write: (saveKey: string) => Promise<WrittenProduct>,
  ): Promise<WrittenProduct> {
    for (const { sent, answers } of await tracker.settle(storeId)) {
      const [answer] = answers
      if (!answer || answer.error) continue
      const variants = sent.variants.map((one, at) => ({ ...one, id: answer.variantIds[at] ?? one.id }))
      saved = { productId: answer.productId, held: { ...sent, variants } }
    }
    if (!saved) return tracker.send(held, write)
    const { productId } = saved
    const { product, variants } = changesSince(saved.held, held)
    // The earlier save was interrupted before this step.
    await reopenCategories([held.product], storeId)
    return tracker.send(held, (saveKey) =>
      updateProductWithAllVariants(productId, product, variants, storeId, saveKey),
    )
  }
}
