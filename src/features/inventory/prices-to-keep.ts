/*
 * Settles conflicts between prices being saved and prices that changed in the store since they
 * were shown. pricesToKeep compares the written, shown and stored values through mergedEdits and
 * returns the stored prices that win. withoutPrices then takes those fields out of the variants,
 * so that a save doesn't overwrite them.
 */
import { roundToCents } from '@/foundation/money/money'
import { getVariantPrices, type VariantPrices } from '@/services/products/product-lookup'
import type { VariantChanges, VariantFields } from '@/services/products/product-records'
import { mergedEdits } from '@/shared/forms/merged-edits'

type Written = VariantFields | VariantChanges
/** By variant. */
export type KeptPrices = ReadonlyMap<string, Partial<VariantPrices>>

const PRICES = ['price', 'cost_price'] as const

/**
 * Asks whose price stays where a colleague has changed it since the page showed it, and returns those of the colleague
 * that do.
 */
export async function pricesToKeep(variants: readonly Written[], storeId: string): Promise<KeptPrices> {
  // New variants have no id, and those without prices_shown have nothing to compare with; both are
  // skipped.
  const repricedVariants = variants.flatMap((variant) =>
    'id' in variant && variant.prices_shown ? { ...variant, shown: variant.prices_shown } : [],
  )
  const keptPrices = new Map<string, Partial<VariantPrices>>()
  if (repricedVariants.length === 0) return keptPrices
  const read = () =>
    getVariantPrices(
      repricedVariants.map(({ id }) => id),
      storeId,
    )
  let storedPrices = await read()
  const edits = repricedVariants.flatMap((variant) => {
    // Field names must differ between variants: one variant gives "price", several give "price of
    // A-1" and so on.
    const owner = repricedVariants.length > 1 ? ` of ${storedPrices.get(variant.id)?.sku}` : ''
    return PRICES.flatMap((name) =>
      variant[name] === undefined ? [] : { variant, name, field: name + owner },
    )
  })
  const fields = (priceOf: (edit: (typeof edits)[number]) => number | null | undefined) =>
    Object.fromEntries(edits.map((edit) => [edit.field, priceOf(edit) ?? 0]))

  const agreedFields = await mergedEdits(
    fields(({ variant, name }) => variant[name]),
    fields(({ variant, name }) => variant.shown[name]),
    async () => {
      // Replaces the outer storedPrices, so the loop at the end returns the prices of the latest
      // read.
      storedPrices = await read()
      return fields(({ variant: { id, shown }, name }) => {
        // Stored 4.3333 against shown 4.33 differs by 0.0033, which rounds to 0 and counts as
        // unchanged. Stored 4.50 differs by 0.17 and is passed on as a change.
        const stored = storedPrices.get(id)?.[name] ?? shown[name]
        // An editor shows a cost of 4.3333 as 4.33.
        return roundToCents((stored ?? 0) - (shown[name] ?? 0)) === 0 ? shown[name] : stored
      })
    },
  )
  // A field missing from the agreed ones is one where the stored price stays.
  for (const { variant, name, field } of edits) {
    if (field in agreedFields) continue
    const price = storedPrices.get(variant.id)?.[name]
    keptPrices.set(variant.id, { ...keptPrices.get(variant.id), [name]: price })
  }
  return keptPrices
}

/**
 * Works on a copy, so the caller's variants keep their prices. Variants without a kept price are
 * returned as they are.
 */
export const withoutPrices = (variants: readonly Written[], keptPrices: KeptPrices): Written[] =>
  variants.map((variant) => {
    const kept = 'id' in variant && keptPrices.get(variant.id)
    if (!kept) return variant
    const rest: Written = { ...variant }
    for (const name of PRICES) if (name in kept) delete rest[name]
    return rest
  })
