import type { Json } from '@/foundation/backend/database'
import type { BarcodeType } from '@/services/products/barcode-types'
import type {
  Condition,
  InventoryItem,
  ProductChanges,
  ProductDetail,
  ProductFields,
  TrackingMode,
  VariantChanges,
  VariantDetail,
  VariantFields,
} from '@/services/products/product-records'
import { differences } from '@/shared/forms/differences'

/** The product-level fields shared by both editors. */
interface ProductValues {
  name: string
  category: string
  subcategory: string
  image: string
  brand: string
  is_online_enabled: boolean
  google_product_category: string
  meta_product_category: string
  tags: string[]
  /** Set only if the description was edited, so that other saves don't rewrite it. */
  description?: string
  description_blocks?: Json
  /** As it was stored when the editor opened. */
  description_shown?: string
}

/** A simple product's editor values. Null is an empty number field. */
export interface ProductFormValues extends ProductValues {
  sku: string
  price: number | null
  cost_price: number | null
  stock: number | null
  /** Somebody typed the stock, be it the number that was there. */
  hasCount?: boolean
  threshold: number | null
  barcode: string
  barcode_type: BarcodeType
  tracking_mode: TrackingMode
  gtin: string
  condition: Condition
  mpn: string
  weight_grams: number | null
  dimensions_cm: string
}

export interface ProductFormSubmission extends ProductFormValues {
  /** An existing product's initial values; unchanged ones are not written. */
  _loaded?: ProductFormValues
  /** Sentences for the success toast. */
  _changes: string[]
  /** The unit barcodes of a new product. */
  _scannedBarcodes?: string[]
}

export interface ProductDetailsDraft extends ProductValues {
  has_variants: boolean
  /** The stored image, which an upload may have changed since the editor opened. */
  _storedImage?: string
}

export interface VariantDraft {
  /** Absent while the variant is not saved. */
  id?: string
  /** Identifies the row for as long as the editor is open. */
  key: string
  sku: string
  name: string
  price: number
  cost_price: number
  stock: number
  /** Somebody typed the stock, be it the number that was there. */
  hasCount?: boolean
  threshold: number
  /** With the condition and the GTIN among them. */
  variant_attributes: Record<string, string>
  /** Of a new variant: the name made of its options, which may have been changed since. */
  generatedName?: string
  image: string
  is_default: boolean
  is_active: boolean
  barcode: string
  barcode_type: BarcodeType
  tracking_mode: TrackingMode
  mpn: string
  weight_grams: number | null
  dimensions_cm: string
  scannedBarcodes: string[]
}

type StoredDetails = Pick<
  ProductDetail,
  | 'name'
  | 'category_id'
  | 'subcategory_id'
  | 'image'
  | 'brand'
  | 'has_variants'
  | 'is_online_enabled'
  | 'google_product_category'
  | 'meta_product_category'
  | 'tags'
>

/** The product-level values that an editor opens with; without a product, those of a new one. */
export function detailsDraftOf(product: StoredDetails | null | undefined): ProductDetailsDraft {
  return {
    name: product?.name ?? '',
    category: product?.category_id ?? '',
    subcategory: product?.subcategory_id ?? '',
    image: product?.image ?? '',
    brand: product?.brand ?? '',
    has_variants: product?.has_variants ?? false,
    is_online_enabled: product?.is_online_enabled ?? true,
    google_product_category: product?.google_product_category ?? '',
    meta_product_category: product?.meta_product_category ?? '',
    tags: product?.tags ?? [],
  }
}

export function variantDraftOf(variant: VariantDetail): VariantDraft {
  return {
    id: variant.id,
    key: variant.id,
    sku: variant.sku,
    name: variant.name ?? '',
    price: variant.price,
    cost_price: variant.cost_price ?? 0,
    stock: variant.inventory?.stock ?? 0,
    threshold: variant.inventory?.threshold ?? 0,
    variant_attributes: {
      condition: 'new',
      ...variant.variant_attributes,
      ...(variant.condition && { condition: variant.condition }),
      ...(variant.gtin && { gtin: variant.gtin }),
    },
    image: variant.image ?? '',
    is_default: variant.is_default ?? false,
    is_active: variant.is_active ?? true,
    barcode: variant.barcode ?? '',
    barcode_type: variant.barcode_type ?? 'CODE128',
    tracking_mode: variant.tracking_mode ?? 'quantity',
    mpn: variant.mpn ?? '',
    weight_grams: variant.weight_grams,
    dimensions_cm: variant.dimensions_cm ?? '',
    scannedBarcodes: [],
  }
}

const productFields = (values: ProductValues) => ({
  name: values.name,
  category_id: values.category || null,
  subcategory_id: values.subcategory || null,
  image: values.image || null,
  brand: values.brand || null,
  is_online_enabled: values.is_online_enabled,
  google_product_category: values.google_product_category || null,
  meta_product_category: values.meta_product_category || null,
  tags: values.tags,
  description: values.description,
  description_blocks: values.description_blocks,
})

/** Tags, the description and the categories go with those that the editor opened with, so that a colleague's are kept. */
function changedProductFields(after: ProductValues, before: ProductValues): ProductChanges {
  const changes: ProductChanges = differences(productFields(after), productFields(before))
  if (changes.tags) changes.tags_shown = before.tags
  if (changes.description !== undefined) changes.description_shown = after.description_shown
  if ('category_id' in changes || 'subcategory_id' in changes) {
    const { category_id, subcategory_id } = productFields(before)
    changes.filing_shown = { category_id, subcategory_id }
  }
  return changes
}

/** Clears the fields of the other tracking mode: units have individual barcodes or share one. */
const tracked = (
  values: Pick<VariantDraft, 'tracking_mode' | 'barcode' | 'barcode_type'>,
  stock: number,
  units: string[] = [],
) => {
  const { tracking_mode, barcode, barcode_type } = values
  return tracking_mode === 'barcode'
    ? { tracking_mode, barcode_type, barcode: null, stock: 0, scannedBarcodes: units }
    : { tracking_mode, barcode_type, barcode: barcode || null, stock, scannedBarcodes: [] }
}

const onlyVariantFields = (values: ProductFormValues, units?: string[]): VariantFields => ({
  sku: values.sku,
  price: values.price ?? 0,
  cost_price: values.cost_price,
  threshold: values.threshold ?? 0,
  gtin: values.gtin || null,
  condition: values.condition,
  mpn: values.mpn || null,
  weight_grams: values.weight_grams,
  dimensions_cm: values.dimensions_cm || null,
  ...tracked(values, values.stock ?? 0, units),
})

const CONDITIONS: readonly Condition[] = ['new', 'refurbished', 'used']

export const conditionOf = (attributes: Record<string, string>) =>
  CONDITIONS.find((condition) => condition === attributes.condition)

const variantFields = (draft: VariantDraft): VariantFields => ({
  sku: draft.sku,
  name: draft.name || null,
  price: draft.price,
  cost_price: draft.cost_price,
  threshold: draft.threshold,
  image: draft.image || null,
  variant_attributes: draft.variant_attributes,
  generated_name: draft.generatedName,
  gtin: draft.variant_attributes.gtin || null,
  condition: conditionOf(draft.variant_attributes) ?? null,
  mpn: draft.mpn || null,
  weight_grams: draft.weight_grams,
  dimensions_cm: draft.dimensions_cm || null,
  is_default: draft.is_default,
  is_active: draft.is_active,
  ...tracked(draft, draft.stock, draft.scannedBarcodes),
})

/** `shown` is the stock that the editor opened with, and how often that had gone up. */
export function variantChanges(
  id: string,
  after: VariantFields,
  before: VariantFields,
  shown: { stock: number; raises?: number },
  hasCount = false,
): VariantChanges {
  const { stock: _, ...changes }: Partial<VariantChanges> = differences(after, before)
  if (changes.variant_attributes) changes.attributes_shown = before.variant_attributes ?? {}
  if ('price' in changes || 'cost_price' in changes)
    changes.prices_shown = { price: before.price, cost_price: before.cost_price }
  const { stock = shown.stock } = after
  if (after.tracking_mode === 'barcode' || (stock === shown.stock && !hasCount)) return { ...changes, id }
  return { ...changes, stock, stock_shown: shown.stock, raises_shown: shown.raises, held_shown: 0, id }
}

export interface ProductWrite<Product, Variant> {
  product: Product
  variants: Variant[]
}

/** The editor's full state on save, changed or not. */
export interface HeldProduct {
  product: ProductFields
  variants: { key: string; id?: string; fields: VariantFields }[]
  /** The variants are all that the product has. */
  isComplete: boolean
}

/** An existing variant's units are saved as they are scanned, so only a new variant's are held here. */
export function heldProduct(form: ProductFormSubmission, variantId?: string): HeldProduct {
  const fields = onlyVariantFields(form, variantId ? [] : form._scannedBarcodes)
  return {
    product: productFields(form),
    variants: [{ key: 'only', id: variantId, fields }],
    isComplete: false,
  }
}

export function heldProductWithVariants(
  details: ProductDetailsDraft,
  drafts: readonly VariantDraft[],
): HeldProduct {
  const variants = drafts.map((draft) => ({ key: draft.key, id: draft.id, fields: variantFields(draft) }))
  return { product: productFields(details), variants, isComplete: true }
}

export function newProduct(form: ProductFormSubmission): ProductWrite<ProductFields, VariantFields> {
  const onlyVariant = { ...onlyVariantFields(form, form._scannedBarcodes), name: 'Default', is_default: true }
  return { product: productFields(form), variants: [onlyVariant] }
}

/** Only the fields changed since the editor opened. */
export function productChanges(
  { variant_id: variantId, stock_raises: raises }: Pick<InventoryItem, 'variant_id' | 'stock_raises'>,
  form: ProductFormSubmission,
): ProductWrite<ProductChanges, VariantChanges> {
  const { _loaded: loadedForm } = form
  if (!loadedForm)
    return { product: productFields(form), variants: [{ ...onlyVariantFields(form), id: variantId }] }
  const changes = variantChanges(
    variantId,
    onlyVariantFields(form),
    onlyVariantFields(loadedForm),
    { stock: loadedForm.stock ?? 0, raises },
    form.hasCount,
  )
  return {
    product: changedProductFields(form, loadedForm),
    variants: Object.keys(changes).length > 1 ? [changes] : [],
  }
}

/** The default variant goes first; without one the first is it. */
export function defaultFirst(drafts: readonly VariantDraft[]): VariantDraft[] {
  const leading = drafts.find((draft) => draft.is_default) ?? drafts[0]
  const orderedDrafts = leading ? [leading, ...drafts.filter((draft) => draft !== leading)] : []
  return orderedDrafts.map((draft) => ({ ...draft, is_default: draft === leading }))
}

export function newProductWithVariants(
  details: ProductDetailsDraft,
  drafts: readonly VariantDraft[],
): ProductWrite<ProductFields, VariantFields> {
  return { product: productFields(details), variants: defaultFirst(drafts).map(variantFields) }
}

/** The changes from the variants editor; variants that it loaded and no longer lists are retired. */
export function productWithVariantsChanges(
  openedProduct: ProductDetail,
  details: ProductDetailsDraft,
  drafts: readonly VariantDraft[],
): ProductWrite<ProductChanges, VariantFields | VariantChanges> {
  const before = new Map(openedProduct.variants.map((variant) => [variant.id, variant]))
  const storedDetails = detailsDraftOf({
    ...openedProduct,
    image: details._storedImage ?? openedProduct.image,
  })
  const { image, variants } = openedProduct
  // Imported sizes may have a copy of their product's picture, and follow it when that is replaced, unless others have their own.
  const isReplacedInAll =
    image && details.image !== image && variants.every((variant) => !variant.image || variant.image === image)
  return {
    product: {
      ...changedProductFields(details, storedDetails),
      has_variants: drafts.length > 1,
      known_variant_ids: [...before.keys()],
    },
    variants: drafts.map((draft) => {
      const opened = before.get(draft.id ?? '')
      const fields = variantFields(draft)
      if (!opened) return fields
      if (isReplacedInAll && fields.image === image) fields.image = null
      const loadedDraft = variantDraftOf(opened)
      const shown = { stock: loadedDraft.stock, raises: opened.inventory?.raises ?? 0 }
      return variantChanges(opened.id, fields, variantFields(loadedDraft), shown, draft.hasCount)
    }),
  }
}
