import * as z from 'zod'
import { roundToCents } from '@/foundation/money/money'
import type { BogoProductEntry, Promotion } from '@/services/marketing/promotions-service'
import { isInThousands } from '@/services/products/files/loose-number'
import { addIssues, type FieldMessages } from '@/shared/forms/schemas'
import { parseMoney } from '@/ui/money-text'
import { offerColumns, offerMessages, offerSchema, offerValues, timeMessages } from '../offer-form'

export const PROMOTION_TYPES = [
  { value: 'discount', label: 'Percentage Discount' },
  { value: 'fixed', label: 'Fixed Amount Off' },
  { value: 'bundle', label: 'Bundle Deal' },
  { value: 'bogo', label: 'Buy One Get One' },
] as const

export interface ListedProduct {
  name: string | null
  sku: string | null
  price: number | null
  image: string | null
}

const entry = z.object({ productId: z.string(), quantity: z.number() })

const fields = offerSchema.extend({
  type: z.string(),
  value: z.string().trim(),
  minPurchase: z.string().trim(),
  conditions: z.string(),
  targetCountries: z.array(z.string()),
  bundleProducts: z.array(entry.extend({ discountedPrice: z.string() })),
  bogoRequiredProducts: z.array(entry),
  bogoFreeProducts: z.array(entry),
})

export type PromotionFormData = z.infer<typeof fields>

const isAmount = (text: string) => (parseMoney(text, 2) ?? -1) >= 0

const isTyped = (type: string) => type === 'discount' || type === 'fixed'

/** The one number in a typed value, such as "15%", "KSh 500" or "Rs.50". */
function figureOf({ type, value }: Pick<PromotionFormData, 'type' | 'value'>): number | null {
  const withoutAbbreviations = value.replace(/([\p{L}/])\./gu, '$1 ')
  const [figure, ...others] = withoutAbbreviations.match(/[.,]?\d[\d.,]*/g) ?? []
  return figure && others.length === 0 && !isInThousands(value)
    ? parseMoney(figure, type === 'fixed' ? 2 : 4)
    : null
}

function valueMessage(values: PromotionFormData) {
  if (!values.value) return 'Promotion value is required'
  if (values.type === 'bundle' && values.value.includes('-'))
    return 'This costs more than the products do one by one. Of a product in several sizes, its default size counts.'
  if (!isTyped(values.type)) return
  const figure = figureOf(values)
  if (figure === null) return 'Enter one number, such as 15% or 500'
  const isPercentage = values.value.includes('%')
  if (values.type === 'fixed') return isPercentage && 'Choose Percentage Discount to take a percentage off'
  if (figure > 100) return 'Percentage discount cannot exceed 100%'
  // The till would take 50 percent off for "KSh 50".
  return !isPercentage && /[^\d.,\s]/.test(values.value) && 'Enter a percentage, such as 15%'
}

/** The till drops all but digits and points, so "7,5%" would take 75 percent off. */
function storedValue(values: PromotionFormData): string {
  const figure = figureOf(values)
  const isRead = figure === Number.parseFloat(values.value.replace(/[^\d.]/g, ''))
  if (!isTyped(values.type) || figure === null || isRead) return values.value
  return `${figure}${values.value.includes('%') ? '%' : ''}`
}

function productMessages(values: PromotionFormData): FieldMessages {
  if (values.type === 'bogo' && !(values.bogoRequiredProducts.length && values.bogoFreeProducts.length)) {
    return { bogoFreeProducts: 'Both required and free products are needed for BOGO deals' }
  }
  if (values.type !== 'bundle') return {}
  if (!values.bundleProducts.length)
    return { bundleProducts: 'Bundle products are required for bundle deals' }
  // The till sells an entry without a price at the regular one, while the editor would show it as free.
  return Object.fromEntries(
    values.bundleProducts.map(({ discountedPrice }, index) => [
      `bundleProducts.${index}.discountedPrice`,
      !isAmount(discountedPrice) && 'Enter a price of 0 or more',
    ]),
  )
}

export const promotionSchema = (savedStartDate?: string | null) =>
  fields.superRefine((values, context) =>
    addIssues(context, {
      ...offerMessages(values, 'Promotion', savedStartDate),
      value: valueMessage(values),
      minPurchase: !isAmount(values.minPurchase || '0') && 'Enter an amount of 0 or more',
      ...productMessages(values),
      // Days alone will do.
      ...(values.hasTimeRestrictions && (values.startTime || values.endTime) && timeMessages(values)),
    }),
  )

/** Two names for one type. */
export const formType = (promotion: Promotion | null) =>
  !promotion?.type || promotion.type === 'percentage' ? 'discount' : promotion.type

export const promotionValues = (promotion: Promotion | null, storeTimeZone: string): PromotionFormData => ({
  ...offerValues(promotion, storeTimeZone),
  type: formType(promotion),
  value: promotion?.value ?? '',
  minPurchase: String(promotion?.min_purchase || ''),
  conditions: promotion?.conditions ?? '',
  targetCountries: promotion?.target_countries ?? [],
  bundleProducts: promotion?.bundle_products ?? [],
  bogoRequiredProducts: promotion?.bogo_required_products ?? [],
  bogoFreeProducts: promotion?.bogo_free_products ?? [],
})

export const promotionColumns = (values: PromotionFormData) => ({
  ...offerColumns(values),
  type: values.type,
  value: storedValue(values),
  min_purchase: parseMoney(values.minPurchase, 2) ?? 0,
  conditions: values.conditions,
  target_countries: values.targetCountries,
  // The backend reads a plain decimal: "1,200" would be a price of 1.
  bundle_products: values.bundleProducts.map((one) => ({
    ...one,
    discountedPrice: String(parseMoney(one.discountedPrice, 2) ?? ''),
  })),
  bogo_required_products: values.bogoRequiredProducts,
  bogo_free_products: values.bogoFreeProducts,
})

/** The offer in a few words, for the banner generator. Percentages are typed with and without their sign. */
export const discountLabel = ({ type, value }: Pick<PromotionFormData, 'type' | 'value'>) =>
  value && `${type === 'discount' ? `${value.replace('%', '').trim()}%` : value} off`

/** The entries that count for the chosen type; the other lists are only carried along. */
export function listedEntries(values: PromotionFormData): BogoProductEntry[] {
  if (values.type === 'bundle') return values.bundleProducts
  return values.type === 'bogo' ? [...values.bogoRequiredProducts, ...values.bogoFreeProducts] : []
}

/** An entry with another quantity. A bundle price is for all of it, so one that is still the regular price follows. */
export function withQuantity<Entry extends BogoProductEntry & { discountedPrice?: string }>(
  entry: Entry,
  quantity: number,
  price: number | null = null,
): Entry {
  const regular = (units: number) => roundToCents((price ?? 0) * units)
  const isRegular = price !== null && parseMoney(entry.discountedPrice ?? '', 2) === regular(entry.quantity)
  return { ...entry, quantity, ...(isRegular && { discountedPrice: String(regular(quantity)) }) }
}

/** A bundle's or BOGO's value and minimum at today's prices. Null unless the price of every listed product is known. */
export function derivedFigures(
  values: PromotionFormData,
  products: ReadonlyMap<string, Pick<ListedProduct, 'price'>>,
  formatPrice: (amount: number) => string,
): Pick<PromotionFormData, 'value' | 'minPurchase'> | null {
  if (!listedEntries(values).every(({ productId }) => products.has(productId))) return null
  const sum = (amounts: number[]) => roundToCents(amounts.reduce((total, amount) => total + amount, 0))
  const regular = (entries: BogoProductEntry[]) =>
    sum(entries.map(({ productId, quantity }) => (products.get(productId)?.price ?? 0) * quantity))

  if (values.type === 'bundle' && values.bundleProducts.length > 0) {
    const total = sum(values.bundleProducts.map(({ discountedPrice }) => parseMoney(discountedPrice, 2) ?? 0))
    return {
      value: `Save ${formatPrice(regular(values.bundleProducts) - total)}`,
      minPurchase: String(total),
    }
  }
  if (values.type === 'bogo' && values.bogoFreeProducts.length > 0) {
    return {
      value: `Get ${formatPrice(regular(values.bogoFreeProducts))} free`,
      minPurchase: String(regular(values.bogoRequiredProducts)),
    }
  }
  return null
}
