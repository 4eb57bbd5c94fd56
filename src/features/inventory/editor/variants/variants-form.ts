/*
 * Defines the values of the variants editor, how they are filled from a product, which rules they
 * must meet and what is handed over for saving. `openedVariants` produces the starting values, the
 * schema from `variantsSchema` checks them against the stored ones, and `variantsSubmission` turns
 * them into the drafts. Rows are matched to their stored versions by `key`, not by position, so
 * removing or adding rows does not mix them up. Empty numbers stay null until submission, which
 * keeps an empty field apart from a typed 0.
 */
import * as z from 'zod'
import type { ProductDetail } from '@/services/products/product-records'
import { addIssues, type FieldMessages } from '@/shared/forms/schemas'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { type ProductDetailsDraft, type VariantDraft, variantDraftOf } from '../../editor-submissions'
import { type ImageValue, imageAddressError, imageSchema, openedImage } from '../media/image-address'
import {
  detailsFields,
  detailsSubmission,
  openedDetails,
  typedCodeError,
  variantFields,
} from '../shared-fields'
import { stockError } from '../stock/stock-error'
import { thresholdError } from '../stock/threshold'

/** A variant as the editor holds it. Null is an empty number. */
const variantSchema = z.object({
  ...variantFields,
  /** Absent while the variant is not saved. */
  id: z.string().optional(),
  /** Identifies the row for as long as the editor is open. */
  key: z.string(),
  name: z.string(),
  price: z.number().nullable(),
  cost_price: z.number().nullable(),
  /** With the condition and the GTIN among them. */
  variant_attributes: z.custom<Record<string, string>>(),
  generatedName: z.string().optional(),
  image: imageSchema,
  is_default: z.boolean(),
  is_active: z.boolean(),
})
export type VariantRow = z.infer<typeof variantSchema>

/** An option such as colour, with its values comma-separated, as typed. */
const optionSchema = z.object({
  name: z.string(),
  values: z.string(),
  /** The values when variants were last generated. */
  generated: z.string().optional(),
})
export type OptionRow = z.infer<typeof optionSchema>

const fields = z.object({
  ...detailsFields,
  options: z.array(optionSchema),
  variants: z.array(variantSchema),
})
export type VariantsInput = z.infer<typeof fields>
export type VariantsForm = ZodForm<VariantsInput, VariantsInput>

/**
 * Shared by all editors on the page and never reset, so the keys new-0, new-1 and so on are not
 * given out twice while the page is loaded.
 */
let count = 0

/**
 * Amounts start as null so that validation asks for them instead of accepting a 0 that nobody
 * typed.
 */
export function blankVariant(isDefault: boolean): VariantRow {
  return {
    key: `new-${count++}`,
    sku: '',
    name: '',
    price: null,
    cost_price: null,
    stock: null,
    threshold: null,
    variant_attributes: { condition: 'new' },
    image: openedImage(null),
    is_default: isDefault,
    is_active: true,
    barcode: '',
    barcode_type: 'CODE128',
    tracking_mode: 'quantity',
    mpn: '',
    weight_grams: null,
    dimensions_cm: '',
    scannedBarcodes: [],
    typedCode: '',
  }
}

export const blankOption = (): OptionRow => ({ name: '', values: '' })

/**
 * Without a product there is one blank row, which is the default variant. The options always start
 * with a blank one, even for a saved product, and codes typed earlier are not brought back.
 */
export const openedVariants = (product: ProductDetail | null | undefined): VariantsInput => ({
  ...openedDetails(product),
  options: [blankOption()],
  variants: product
    ? product.variants.map((variant) => ({
        ...variantDraftOf(variant),
        image: openedImage(variant.image),
        typedCode: '',
      }))
    : [blankVariant(true)],
})

export interface Markup {
  percent: number
  isPositive: boolean
}

/** On the cost; null if either amount is missing. */
export function variantMarkup(price: number | null, cost: number | null): Markup | null {
  // A price of 0 counts as missing too, so it gives no markup rather than -100 percent.
  if (!price || !cost || cost <= 0) return null
  // A price of 15 at a cost of 10 gives 50, and 8 gives -20. Equal amounts count as positive.
  return { percent: ((price - cost) / cost) * 100, isPositive: price >= cost }
}

/**
 * Makes " AB-1 " and "ab-1" the same SKU. It serves for comparison only; the row keeps what was
 * typed.
 */
const skuKey = (sku: string) => sku.trim().toLowerCase()

type RowErrors = Partial<Record<keyof VariantRow, string>>

/**
 * Collects at most one message per field; an undefined entry means there is nothing to report.
 * `stored` is undefined for a new row, `stock` is the counted number of units, and `skuCount`
 * includes the row itself, so 1 means unique.
 */
function rowErrors(
  row: VariantRow,
  stored: VariantRow | undefined,
  stock: number,
  skuCount: number,
): RowErrors {
  const { price, cost_price: cost } = row
  const errors: RowErrors = {
    threshold: thresholdError(row.threshold, stored?.threshold, stock),
    image: imageAddressError(row.image, stored?.image),
    typedCode: typedCodeError(row),
  }
  // Missing comes before duplicate, because several empty SKUs share one key and would otherwise
  // be called duplicates.
  if (!row.sku.trim()) errors.sku = 'SKU is required'
  else if (skuCount > 1) errors.sku = 'SKU must be unique across all variants'
  if (!row.name.trim()) errors.name = 'Variant name is required'
  if (price === null) errors.price = 'Enter the selling price, such as 1250 or 12.50'
  else if (price <= 0) errors.price = 'Selling price must be greater than 0'
  if (cost === null) errors.cost_price = 'Cost price is required for accounting'
  else if (cost < 0) errors.cost_price = 'Cost price cannot be negative'
  else if (cost === 0) {
    errors.cost_price = 'Cost price must be greater than 0 — it drives cost of goods sold and margin'
  }
  // Runs after the checks above so that it replaces their message: a price of 0 at a cost of 5 is
  // reported as below cost. A price equal to the cost passes.
  if (price !== null && cost !== null && price < cost) {
    errors.price = 'Selling price cannot be less than cost price. To sell at a loss, use Bulk Edit.'
  }
  // For other ways of tracking, neither the stock field nor this barcode is checked. `stockError`
  // gets the field's own value, since the counted number cannot tell an empty field from 0. A
  // barcode is checked only when it differs from the stored one, so a long one saved earlier does
  // not block the product.
  if (row.tracking_mode === 'quantity') {
    errors.stock = stock < 0 ? 'Stock cannot be negative' : stockError(row.stock, stored?.stock)
    // Such as two codes that were scanned one behind the other.
    if (row.barcode !== stored?.barcode && (row.barcode.length > 14 || /\s/.test(row.barcode))) {
      errors.barcode = 'Barcode can have at most 14 characters, and no spaces'
    }
  }
  return errors
}

export interface VariantsContext {
  /** The values as they are stored. */
  stored: () => { image: ImageValue; variants: readonly VariantRow[] }
  /** The units of a row, whichever way they are tracked. */
  countStock: (row: VariantRow) => number
}

/**
 * Both parts of the context are functions, called anew at each validation, so one schema can
 * follow stored values and units that change while the editor is open.
 */
export const variantsSchema = ({ stored, countStock }: VariantsContext) =>
  fields.superRefine(({ name, category, image, options, variants }, context) => {
    const { image: storedImage, variants: storedRows } = stored()
    const storedByKey = new Map(storedRows.map((row) => [row.key, row]))
    const skus = new Map<string, number>()
    // Counts before any row is checked, so that every row with a repeated SKU gets the message and
    // not just the later ones.
    for (const { sku } of variants) skus.set(skuKey(sku), (skus.get(skuKey(sku)) ?? 0) + 1)
    const messages: FieldMessages = {
      name: !name && 'Product name is required',
      category: !category && 'Category is required',
      image: imageAddressError(image, storedImage),
    }
    for (const [at, option] of options.entries()) {
      // The text is compared as typed: after generating from "S, M", even "S,M" has to be
      // generated again. Blank values are ignored, with or without a name.
      if (option.values.trim() && option.values !== option.generated) {
        // Without a name there is nothing to generate.
        const start = option.name.trim() ? 'Press' : 'Name the option and press'
        messages[`options.${at}.values`] = `${start} “Generate variants” to add these, or empty the box`
      }
    }
    for (const [at, row] of variants.entries()) {
      const errors = rowErrors(row, storedByKey.get(row.key), countStock(row), skus.get(skuKey(row.sku)) ?? 0)
      // The position in the path ties the message to the row's field, such as `variants.1.sku` for
      // the second row.
      for (const [field, message] of Object.entries(errors)) messages[`variants.${at}.${field}`] = message
    }
    addIssues(context, messages)
  })

/** The payload passed to the page's save handler. */
export function variantsSubmission(
  product: ProductDetail | null | undefined,
  { options: _, variants, ...details }: VariantsInput,
  storedImage: string,
): { details: ProductDetailsDraft; variants: VariantDraft[] } {
  // A single row still counts as a variant if it has a name or any attribute. Blank rows start
  // with a condition, so they do as well.
  const isNamed = ({ name, variant_attributes }: VariantRow) =>
    name !== '' || Object.keys(variant_attributes).length > 0
  // The options stay behind, as they only serve to generate rows. The stored image is added only
  // for an existing product, since spreading null or undefined adds nothing. Each image is reduced
  // to its URL, and numbers that are still null become 0.
  return {
    details: {
      ...detailsSubmission(details, product?.tags),
      has_variants: variants.length > 1 || variants.some(isNamed),
      ...(product && { _storedImage: storedImage }),
    },
    variants: variants.map((row) => ({
      ...row,
      image: row.image.url,
      price: row.price ?? 0,
      cost_price: row.cost_price ?? 0,
      stock: row.stock ?? 0,
      threshold: row.threshold ?? 0,
    })),
  }
}
