import type { InventoryItem } from '@/services/products/product-records'
import { moneyText, parseMoney } from '@/ui/money-text'
import { conditionOf, type ProductFormSubmission, type ProductFormValues } from '../editor-submissions'
import { imageAddressError, isUploadedImage } from './media/image-address'
import { thresholdError } from './stock/threshold'
import { changedTags, tagsText } from './tags'

/** Decimals of a price. */
export const PRICE_DIGITS = 2

type Described = 'description' | 'description_blocks'

/** A product as its editor holds it: amounts and tags as they were typed. */
export interface ProductDraft extends Omit<ProductFormValues, 'price' | 'cost_price' | 'tags' | Described> {
  price: string
  cost_price: string
  tags: string
  hasUploadedImage: boolean
}

export type ProductErrors = Partial<
  Record<
    'name' | 'sku' | 'category' | 'price' | 'cost_price' | 'stock' | 'threshold' | 'barcode' | 'image',
    string
  >
>

const NEW_PRODUCT: ProductDraft = {
  name: '',
  sku: '',
  category: '',
  subcategory: '',
  price: '',
  cost_price: '',
  stock: null,
  threshold: null,
  image: '',
  hasUploadedImage: false,
  brand: '',
  barcode: '',
  barcode_type: 'CODE128',
  tracking_mode: 'quantity',
  is_online_enabled: true,
  gtin: '',
  condition: 'new',
  mpn: '',
  weight_grams: null,
  dimensions_cm: '',
  google_product_category: '',
  meta_product_category: '',
  tags: '',
}

export function openProductDraft(product: InventoryItem | null | undefined): ProductDraft {
  if (!product) return NEW_PRODUCT
  const attributes = product.variant_attributes ?? {}
  const image = product.image ?? ''
  return {
    name: product.name,
    sku: product.sku,
    category: product.category_id ?? '',
    subcategory: product.subcategory_id ?? '',
    price: moneyText(product.price || null, PRICE_DIGITS),
    cost_price: moneyText(product.cost_price || null, PRICE_DIGITS),
    stock: product.stock,
    threshold: product.threshold || null,
    image,
    hasUploadedImage: isUploadedImage(image),
    brand: product.brand ?? '',
    barcode: product.barcode ?? '',
    barcode_type: product.barcode_type ?? 'CODE128',
    tracking_mode: product.tracking_mode ?? 'quantity',
    is_online_enabled: product.is_online_enabled ?? true,
    gtin: product.gtin ?? attributes.gtin ?? '',
    condition: product.condition ?? conditionOf(attributes) ?? 'new',
    mpn: product.mpn ?? attributes.mpn ?? '',
    weight_grams: product.weight_grams,
    dimensions_cm: product.dimensions_cm ?? '',
    google_product_category: product.google_product_category ?? '',
    meta_product_category: product.meta_product_category ?? '',
    tags: tagsText(product.tags),
  }
}

const amountOf = (text: string) => parseMoney(text, PRICE_DIGITS)

export interface ProfitPreview {
  profit: number
  /** Per cent of the price. */
  margin: number
  /** Per cent of the cost. */
  markup: number
}

export function computeProfitPreview(price: number | null, cost: number | null): ProfitPreview {
  if (!price || !cost || price <= 0 || cost <= 0) return { profit: 0, margin: 0, markup: 0 }
  const profit = price - cost
  return { profit, margin: (profit / price) * 100, markup: (profit / cost) * 100 }
}

/** Null while one of the two amounts is missing. */
export function profitPreviewOf({ price, cost_price }: ProductDraft): ProfitPreview | null {
  return cost_price.trim() && amountOf(price)
    ? computeProfitPreview(amountOf(price), amountOf(cost_price))
    : null
}

function barcodeError(barcode: string): string | undefined {
  const code = barcode.trim()
  if (!code) return undefined
  if (/[^A-Za-z0-9]/.test(code)) return 'Barcode must contain only letters and numbers'
  return code.length < 6 || code.length > 14 ? 'Barcode must be between 6-14 characters' : undefined
}

/** "1.250" is a number, but one that may mean 1.25 or 1250. */
const unreadable = (what: string, text: string) =>
  parseMoney(text, Infinity) === null
    ? `${what} must be a number`
    : `${what} can have at most ${PRICE_DIGITS} decimals`

function priceError(price: string, cost: string): string | undefined {
  const amount = amountOf(price)
  const paid = amountOf(cost)
  if (!price.trim()) return 'Price is required'
  if (amount === null) return unreadable('Price', price)
  if (amount !== 0 && paid !== null && amount < paid) {
    return 'Warning: Selling price is below cost price (negative margin)'
  }
  return amount <= 0 ? 'Price must be greater than 0' : undefined
}

function costError(cost: string): string | undefined {
  const amount = amountOf(cost)
  if (!cost.trim()) return 'Cost price is required for accurate accounting and profit tracking'
  if (amount === null) return unreadable('Cost price', cost)
  if (amount < 0) return 'Cost price cannot be negative'
  if (amount > 0) return undefined
  return 'Cost price must be greater than 0 — it drives cost of goods sold, margin and inventory valuation'
}

/** `units` counts the available units with their own codes. */
export function validateProductForm(draft: ProductDraft, loaded: ProductDraft, units: number): ProductErrors {
  const { stock, barcode } = draft
  const isCounted = draft.tracking_mode === 'quantity'
  const held = isCounted ? stock : units
  const errors: ProductErrors = {
    name: draft.name ? undefined : 'Product name is required',
    sku: draft.sku ? undefined : 'SKU is required',
    category: draft.category ? undefined : 'Category is required',
    price: priceError(draft.price, draft.cost_price),
    cost_price: costError(draft.cost_price),
    // A code that is stored already is on the goods, whatever it looks like.
    barcode: isCounted && barcode !== loaded.barcode ? barcodeError(barcode) : undefined,
    threshold: held === null ? undefined : thresholdError(draft, loaded, held),
    image: imageAddressError(draft.image, loaded.image),
  }
  if (isCounted && stock === null) errors.stock = 'Stock quantity is required'
  if (isCounted && stock !== null && stock < 0) errors.stock = 'Stock cannot be negative'
  return Object.fromEntries(Object.entries(errors).filter(([, message]) => message))
}

function valuesOf(draft: ProductDraft, stored: readonly string[] | null | undefined): ProductFormValues {
  const { hasUploadedImage: _, ...values } = draft
  return {
    ...values,
    price: amountOf(draft.price),
    cost_price: amountOf(draft.cost_price),
    tags: changedTags(draft.tags, stored),
  }
}

/** What has changed, in sentences for the notice after the save. */
function changeLines(
  values: ProductFormValues,
  loaded: ProductFormValues | undefined,
  formatPrice: (amount: number | null) => string,
): string[] {
  const { name, price, cost_price, stock, threshold, barcode, barcode_type } = values
  if (!loaded) {
    return [`Product "${name}" created successfully`, ...(barcode ? [`Barcode ${barcode} added`] : [])]
  }
  const lines = {
    name: `Product name updated to "${name}"`,
    price: `Price updated to ${formatPrice(price)}`,
    cost_price: `Cost price updated to ${formatPrice(cost_price)}`,
    stock: `Stock updated from ${loaded.stock ?? 0} to ${stock ?? 0}`,
    threshold: `Low stock threshold updated to ${threshold ?? 0}`,
    barcode: !barcode
      ? 'Barcode removed'
      : loaded.barcode
        ? `Barcode updated to ${barcode}`
        : `Barcode added: ${barcode}`,
    barcode_type: `Barcode type updated to ${barcode_type}`,
  }
  const keys = ['name', 'price', 'cost_price', 'stock', 'threshold', 'barcode', 'barcode_type'] as const
  return keys.filter((key) => values[key] !== loaded[key]).map((key) => lines[key])
}

interface Submitted {
  draft: ProductDraft
  loaded: ProductDraft
  product: InventoryItem | null | undefined
  /** Only where the merchant has changed it. */
  described: Pick<ProductFormValues, Described>
  unitCodes: string[]
  /** How many individually coded units can be sold. */
  unitCount: number
  formatPrice: (amount: number | null) => string
}

/** The payload passed to the page's save handler. */
export function productSubmission(form: Submitted): ProductFormSubmission {
  const { draft, product, described, unitCodes } = form
  const values = valuesOf(draft, product?.tags)
  const loaded = product ? valuesOf(form.loaded, product.tags) : undefined
  const isCoded = draft.tracking_mode === 'barcode'
  // The form keeps the count and the shared code for a switch back, but they are not what is saved.
  const coded = {
    barcode: '',
    stock: loaded?.tracking_mode === 'quantity' ? form.unitCount : form.loaded.stock,
  }
  return {
    ...values,
    ...described,
    ...(loaded && { _loaded: loaded }),
    _changes: changeLines(isCoded ? { ...values, ...coded } : values, loaded, form.formatPrice),
    ...(isCoded && { _scannedBarcodes: unitCodes }),
  }
}
