/*
 * Turns a product into the text and values of its editor form, checks them, and turns them back
 * into the payload to save. The form opens with `loadProductForm`; the same result is kept as the
 * stored values, which validation and submission compare with the current input. Amounts stay text
 * until submission, so that what was typed can be judged and reported as it stands. The tracking
 * mode decides whether the typed stock or the count of coded units applies. The profit preview
 * works from the same amount texts, apart from the schema.
 */
import * as z from 'zod'
import type { Condition, InventoryItem } from '@/services/products/product-records'
import { addIssues, type FieldMessages } from '@/shared/forms/schemas'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { parseMoney, parsePrice, priceText } from '@/ui/money-text'
import { conditionOf, type ProductFormSubmission, type ProductFormValues } from '../editor-submissions'
import { imageAddressError } from './media/image-address'
import {
  detailsFields,
  detailsSubmission,
  openedDetails,
  typedCodeError,
  variantFields,
} from './shared-fields'
import { stockError } from './stock/stock-error'
import { thresholdError } from './stock/threshold'

/** Decimals of a price. */
export const PRICE_DIGITS = 2

export const FINER_PRICE = 'An import takes finer prices, such as those per 10 g.'

/**
 * `z.custom` without a check accepts any value, so `condition` is limited by its type alone and
 * relies on the select's options.
 */
const fields = z.object({
  ...detailsFields,
  ...variantFields,
  price: z.string(),
  cost_price: z.string(),
  gtin: z.string().trim(),
  condition: z.custom<Condition>(),
})

/** Amounts and tags as they were typed. */
export type ProductInput = z.infer<typeof fields>
export type ProductForm = ZodForm<ProductInput, ProductInput>

/**
 * Without a product this gives the defaults of a new one. A price, cost or threshold of 0 opens as
 * blank because of `||`, whereas a stock of 0 stays 0 because of `??`. GTIN, condition and MPN
 * come from the product itself first, then from its variant attributes.
 */
export function loadProductForm(product: InventoryItem | null | undefined): ProductInput {
  const attributes = product?.variant_attributes ?? {}
  return {
    ...openedDetails(product),
    sku: product?.sku ?? '',
    price: priceText(product?.price || null),
    cost_price: priceText(product?.cost_price || null),
    stock: product?.stock ?? null,
    threshold: product?.threshold || null,
    barcode: product?.barcode ?? '',
    barcode_type: product?.barcode_type ?? 'CODE128',
    tracking_mode: product?.tracking_mode ?? 'quantity',
    gtin: product?.gtin ?? attributes.gtin ?? '',
    condition: product?.condition ?? conditionOf(attributes) ?? 'new',
    mpn: product?.mpn ?? attributes.mpn ?? '',
    weight_grams: product?.weight_grams ?? null,
    dimensions_cm: product?.dimensions_cm ?? '',
    scannedBarcodes: [],
    typedCode: '',
  }
}

export interface ProfitPreview {
  profit: number
  /** Per cent of the price without tax. */
  margin: number
  /** Per cent of the cost. */
  markup: number
}

/**
 * Margin is measured against the price and markup against the cost: a price of 12 and a cost of 8
 * give a profit of 4, a margin of 33.3 and a markup of 50. A missing, zero or negative amount
 * gives zeros, which also avoids dividing by zero.
 */
export function computeProfitPreview(price: number | null, cost: number | null): ProfitPreview {
  if (!price || !cost || price <= 0 || cost <= 0) return { profit: 0, margin: 0, markup: 0 }
  const profit = price - cost
  return { profit, margin: (profit / price) * 100, markup: (profit / cost) * 100 }
}

/** Null if either amount is missing. Tax that the price includes is no profit: `kept` is the share without it. */
export function profitPreviewOf(price: string, cost: string, kept = 1): ProfitPreview | null {
  // A price that is blank, unreadable or 0 gives null, as does a blank cost. A cost that has text
  // but can't be read passes this line and gives a preview of zeros.
  const amount = parsePrice(price)
  return cost.trim() && amount ? computeProfitPreview(amount * kept, parsePrice(cost)) : null
}

/**
 * Blank is valid, as the barcode is optional. Outer spaces are ignored, and both 6 and 14
 * characters are allowed.
 */
function barcodeError(barcode: string): string | undefined {
  const code = barcode.trim()
  if (!code) return undefined
  if (/[^A-Za-z0-9]/.test(code)) return 'Barcode must contain only letters and numbers'
  return code.length < 6 || code.length > 14 ? 'Barcode must be between 6-14 characters' : undefined
}

/** "1.250" is ambiguous: 1.25 or 1250. */
const unreadable = (subject: string, text: string) =>
  parseMoney(text, Infinity) === null
    ? `${subject} must be a number`
    : `${subject} can have at most ${PRICE_DIGITS} decimals`

/**
 * The order decides which message shows. Blank comes before unreadable, since neither yields an
 * amount. A price of 0 skips the comparison with the cost, so it is told to be greater than 0
 * rather than warned about its margin. A price equal to the cost passes, and an unreadable cost is
 * left to its own field.
 */
function priceError(price: string, cost: string): string | undefined {
  const amount = parsePrice(price)
  const paid = parsePrice(cost)
  if (!price.trim()) return 'Price is required'
  if (amount === null) return unreadable('Price', price)
  if (amount !== 0 && paid !== null && amount < paid) {
    return 'Warning: Selling price is below cost price (negative margin). To sell at a loss, use Bulk Edit.'
  }
  return amount <= 0 ? 'Price must be greater than 0' : undefined
}

function costError(cost: string): string | undefined {
  const amount = parsePrice(cost)
  if (!cost.trim()) return 'Cost price is required for accurate accounting and profit tracking'
  if (amount === null) return unreadable('Cost price', cost)
  if (amount < 0) return 'Cost price cannot be negative'
  if (amount > 0) return undefined
  return 'Cost price must be greater than 0 — it drives cost of goods sold, margin and inventory valuation'
}

/**
 * Gives one entry per checked field: a message, or false or undefined if there is nothing to
 * report. Stock, barcode, threshold and image are judged with the stored value at hand, so that
 * old data doesn't block an unrelated edit.
 */
function productMessages(values: ProductInput, stored: ProductInput, units: number): FieldMessages {
  const { stock, barcode } = values
  const isCounted = values.tracking_mode === 'quantity'
  // The threshold is held against what is really counted: 4 is too many for 3 coded units,
  // whatever manual stock the form still holds. If the manual stock is blank, the threshold check
  // is skipped, as the stock field already has its own message.
  const inStock = isCounted ? stock : units
  return {
    name: !values.name && 'Product name is required',
    sku: !values.sku && 'SKU is required',
    category: !values.category && 'Category is required',
    price: priceError(values.price, values.cost_price),
    cost_price: costError(values.cost_price),
    stock:
      isCounted &&
      (stock === null
        ? 'Stock quantity is required'
        : stock < 0
          ? 'Stock cannot be negative'
          : stockError(stock, stored.stock)),
    // A stored barcode may already be printed on the goods, so its format isn't checked.
    barcode: isCounted && barcode !== stored.barcode && barcodeError(barcode),
    threshold: inStock !== null && thresholdError(values.threshold, stored.threshold, inStock),
    image: imageAddressError(values.image, stored.image),
    typedCode: typedCodeError(values),
  }
}

/** How many individually coded units can be sold. `known` counts those of a saved product, once they have loaded. */
export const countUnits = (
  product: Pick<InventoryItem, 'tracking_mode' | 'stock'> | null | undefined,
  scannedCodes: readonly string[],
  known: number | null,
) => (product ? (known ?? (product.tracking_mode === 'barcode' ? product.stock : 0)) : scannedCodes.length)

export interface ProductContext {
  /** The values as they are stored. */
  stored: () => ProductInput
  countUnits: (scannedCodes: readonly string[]) => number
}

/**
 * Both functions are called on each validation, so the limits can change after the schema is made.
 * The `countUnits` given here hides the exported one of the same name and takes the scanned codes
 * alone.
 */
export const productSchema = ({ stored, countUnits }: ProductContext) =>
  fields.superRefine((values, context) =>
    addIssues(context, productMessages(values, stored(), countUnits(values.scannedBarcodes))),
  )

/**
 * Scanned codes and half-typed text are working state of the form and are dropped here. Current
 * and stored input both pass through this function, so that an untouched field comes out the same
 * on both sides and isn't taken for a change.
 */
function valuesOf(
  { scannedBarcodes: _, typedCode: __, ...input }: ProductInput,
  storedTags: readonly string[] | null | undefined,
): ProductFormValues {
  const values = detailsSubmission(input, storedTags)
  return { ...values, price: parsePrice(input.price), cost_price: parsePrice(input.cost_price) }
}

/** Describes the changes for the success toast. */
function changeLines(
  values: ProductFormValues,
  loadedForm: ProductFormValues | undefined,
  formatPrice: (amount: number | null) => string,
): string[] {
  const { name, price, cost_price, stock, threshold, barcode, barcode_type } = values
  // Without loaded values the product is new, and there is nothing to compare.
  if (!loadedForm) {
    return [`Product "${name}" created successfully`, ...(barcode ? [`Barcode ${barcode} added`] : [])]
  }
  const lines = {
    name: `Product name updated to "${name}"`,
    price: `Price updated to ${formatPrice(price)}`,
    cost_price: `Cost price updated to ${formatPrice(cost_price)}`,
    stock: `Stock updated from ${loadedForm.stock ?? 0} to ${stock ?? 0}`,
    threshold: `Low stock threshold updated to ${threshold ?? 0}`,
    barcode: !barcode
      ? 'Barcode removed'
      : loadedForm.barcode
        ? `Barcode updated to ${barcode}`
        : `Barcode added: ${barcode}`,
    barcode_type: `Barcode type updated to ${barcode_type}`,
  }
  // Sets the order of the lines and which fields get one; an edit to the tags, for example, is
  // saved without a line. These values are plain strings, numbers or null, so `!==` is enough.
  const keys = ['name', 'price', 'cost_price', 'stock', 'threshold', 'barcode', 'barcode_type'] as const
  return keys.filter((key) => values[key] !== loadedForm[key]).map((key) => lines[key])
}

interface Submitted {
  input: ProductInput
  stored: ProductInput
  product: InventoryItem | null | undefined
  unitCount: number
  formatPrice: (amount: number | null) => string
}

/** The payload passed to the page's save handler. */
export function productSubmission(form: Submitted): ProductFormSubmission {
  const { input, product } = form
  const values = valuesOf(input, product?.tags)
  const loadedValues = product ? valuesOf(form.stored, product.tags) : undefined
  // Only the change lines use the coded fields below. A product that was counted by hand reports
  // the move to its unit count, such as 50 to 2. One that was already coded keeps its stored stock
  // there, so no stock line appears.
  const isCoded = input.tracking_mode === 'barcode'
  // The form keeps the manual stock and the shared barcode in case the mode is switched back; they are not saved.
  const codedFields = {
    barcode: '',
    stock: loadedValues?.tracking_mode === 'quantity' ? form.unitCount : form.stored.stock,
  }
  // The optional keys are left out rather than set to undefined: `_loaded` is there only for a
  // stored product, and `_scannedBarcodes` only in barcode mode.
  return {
    ...values,
    ...(loadedValues && { _loaded: loadedValues }),
    _changes: changeLines(isCoded ? { ...values, ...codedFields } : values, loadedValues, form.formatPrice),
    ...(isCoded && { _scannedBarcodes: input.scannedBarcodes }),
  }
}
