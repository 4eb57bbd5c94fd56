/*
 * Turns a stored product into rows and details that can be edited, validates them and turns them
 * back into what is saved. While editing, an empty number is null, so that "nothing typed" differs
 * from 0; only the submission replaces it with 0. Rows are matched by key throughout: validation
 * compares each with the row of the same key as it was opened, and returns errors under that key.
 * The functions return new values and leave the rows they are given unchanged.
 */
import type { ProductDetail } from '@/services/products/product-records'
import {
  detailsDraftOf,
  type ProductDetailsDraft,
  type VariantDraft,
  variantDraftOf,
} from '../../editor-submissions'
import { imageAddressError, isUploadedImage } from '../media/image-address'
import { thresholdError } from '../stock/threshold'
import { changedTags, tagsText } from '../tags'

type Numbers = 'price' | 'cost_price' | 'stock' | 'threshold'

/** A variant as the editor holds it. Null is an empty number. */
export interface VariantRow extends Omit<VariantDraft, Numbers>, Record<Numbers, number | null> {
  /** The image was put there as a file, so its address can't be typed over. */
  hasUploadedImage: boolean
}

/**
 * Whether the product has variants isn't kept here, as the submission works it out from the rows.
 */
export interface VariantDetailsDraft extends Omit<ProductDetailsDraft, 'tags' | 'has_variants'> {
  /** Comma-separated, as typed. */
  tags: string
  hasUploadedImage: boolean
}

/**
 * A field that is absent has no error; rows are kept or dropped by the number of keys, so an
 * undefined entry would count as one.
 */
export type RowErrors = Partial<Record<'sku' | 'name' | 'image' | Numbers, string>>

export interface VariantsErrors {
  name?: string
  category?: string
  image?: string
  /** By the rows' keys. */
  rows: ReadonlyMap<string, RowErrors>
}

/**
 * Shared by all editors on the page, so that no two blank rows get the same key.
 */
let count = 0

/**
 * The preset condition is an attribute like others, so even an untouched row counts as named when
 * it is submitted.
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
    image: '',
    hasUploadedImage: false,
    is_default: isDefault,
    is_active: true,
    barcode: '',
    barcode_type: 'CODE128',
    tracking_mode: 'quantity',
    mpn: '',
    weight_grams: null,
    dimensions_cm: '',
    scannedBarcodes: [],
  }
}

/**
 * A new product starts with one blank row, which is its default.
 */
export function openVariantRows(product: ProductDetail | null | undefined): VariantRow[] {
  if (!product) return [blankVariant(true)]
  return product.variants.map((variant) => {
    const draft = variantDraftOf(variant)
    return { ...draft, hasUploadedImage: isUploadedImage(draft.image) }
  })
}

const NEW_PRODUCT: VariantDetailsDraft = {
  name: '',
  category: '',
  subcategory: '',
  image: '',
  hasUploadedImage: false,
  brand: '',
  is_online_enabled: true,
  google_product_category: '',
  meta_product_category: '',
  tags: '',
}

/**
 * New products share one constant object, so callers must copy the result before changing it.
 */
export function openVariantDetails(product: ProductDetail | null | undefined): VariantDetailsDraft {
  if (!product) return NEW_PRODUCT
  const { tags, has_variants: _, ...details } = detailsDraftOf(product)
  return { ...details, tags: tagsText(tags), hasUploadedImage: isUploadedImage(details.image) }
}

/** A product always has one default variant. */
export function withoutRow(rows: readonly VariantRow[], key: string): VariantRow[] {
  const left = rows.filter((row) => row.key !== key)
  const [first, ...others] = left
  // Nothing is reassigned if the default is still there or no row is left.
  return first && !left.some((row) => row.is_default) ? [{ ...first, is_default: true }, ...others] : left
}

export interface Margin {
  percent: number
  isPositive: boolean
}

/** What a sale earns on top of its cost; null where a price is missing. */
export function variantMargin(price: number | null, cost: number | null): Margin | null {
  // A price of 0 gives null as well, not a margin of -100 %.
  if (!price || !cost || cost <= 0) return null
  return { percent: ((price - cost) / cost) * 100, isPositive: price >= cost }
}

const skuKey = (sku: string) => sku.trim().toLowerCase()

function rowErrors(
  row: VariantRow,
  stored: VariantRow | undefined,
  stock: number,
  skuCount: number,
): RowErrors {
  const { price, cost_price: cost } = row
  const errors: RowErrors = {}
  // Empty SKUs share one key and would count as duplicates, so the missing one is reported first.
  if (!row.sku.trim()) errors.sku = 'SKU is required'
  else if (skuCount > 1) errors.sku = 'SKU must be unique across all variants'
  if (!row.name.trim()) errors.name = 'Variant name is required'
  if (price === null || price <= 0) errors.price = 'Selling price must be greater than 0'
  if (cost === null) errors.cost_price = 'Cost price is required for accounting'
  else if (cost < 0) errors.cost_price = 'Cost price cannot be negative'
  else if (cost === 0) {
    errors.cost_price = 'Cost price must be greater than 0 — it drives cost of goods sold and margin'
  }
  // Runs after the check for zero and replaces its message: a price of 0 at a cost of 5 is
  // reported as below the cost. With either number empty there is nothing to compare.
  if (price !== null && cost !== null && price < cost) {
    errors.price = 'Selling price cannot be less than cost price'
  }
  if (row.tracking_mode === 'quantity' && stock < 0) errors.stock = 'Stock cannot be negative'
  const threshold = thresholdError(row, stored, stock)
  const image = imageAddressError(row.image, stored?.image)
  // Threshold and image are spread in only if they have a message, which leaves a valid row
  // without keys.
  return { ...errors, ...(threshold && { threshold }), ...(image && { image }) }
}

/** `countStock` knows how many units with codes of their own a row has. */
export function validateProductVariants(
  { name, category, image }: Pick<VariantDetailsDraft, 'name' | 'category' | 'image'>,
  rows: readonly VariantRow[],
  countStock: (row: VariantRow) => number,
  opened: { details: Pick<VariantDetailsDraft, 'image'>; rows: readonly VariantRow[] },
): VariantsErrors {
  const stored = new Map(opened.rows.map((row) => [row.key, row]))
  const skus = new Map<string, number>()
  // " AB-1 " and "ab-1" are counted under one key, so both rows see a count of 2 and both get the
  // error.
  for (const { sku } of rows) skus.set(skuKey(sku), (skus.get(skuKey(sku)) ?? 0) + 1)
  const found = rows.map((row): [string, RowErrors] => [
    row.key,
    rowErrors(row, stored.get(row.key), countStock(row), skus.get(skuKey(row.sku)) ?? 0),
  ])
  return {
    ...(!name && { name: 'Product name is required' }),
    ...(!category && { category: 'Category is required' }),
    image: imageAddressError(image, opened.details.image),
    rows: new Map(found.filter(([, errors]) => Object.keys(errors).length > 0)),
  }
}

export function countErrors({ rows, ...product }: VariantsErrors): number {
  // A missing product name and a row with two errors make 3; the product's image entry may be
  // undefined and is filtered out.
  return [product, ...rows.values()].flatMap(Object.values).filter(Boolean).length
}

/** The payload passed to the page's save handler. */
export function variantsSubmission(
  opened: ProductDetail | null | undefined,
  details: VariantDetailsDraft,
  rows: readonly VariantRow[],
): { details: ProductDetailsDraft; variants: VariantDraft[] } {
  const { hasUploadedImage: _, tags: text, ...product } = details
  const tags = changedTags(text, opened?.tags)
  // Any attribute will do, even one with an empty value.
  const isNamed = ({ name, variant_attributes }: VariantRow) =>
    name !== '' || Object.keys(variant_attributes).length > 0
  // A single row without name and attributes is a product without variants; two rows are enough
  // whatever they hold.
  return {
    details: { ...product, tags, has_variants: rows.length > 1 || rows.some(isNamed) },
    variants: rows.map(({ hasUploadedImage: _uploaded, ...row }) => ({
      ...row,
      price: row.price ?? 0,
      cost_price: row.cost_price ?? 0,
      stock: row.stock ?? 0,
      threshold: row.threshold ?? 0,
    })),
  }
}
