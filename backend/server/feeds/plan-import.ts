import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { FieldOwner } from '../../../src/services/integrations/field-ownership.ts'
import { isSoldForOther, pricesSoldAsOne } from '../../../src/services/products/online-price.ts'
import { readSalePeriod, type SalePeriod } from '../../../src/services/products/sale-period.ts'
import { nameWithoutSize } from '../../../src/services/products/size-names.ts'
import { dropBasePrices, dropPartialPrices, type FeedItem, type RowError, type Values } from './feed-items.ts'

/** A row of `app.read_for_import`. */
export interface Existing {
  sku: string
  variantId: string
  productId: string
  countsUnits: boolean
  /** How many the product has. */
  sizes: number
  variant: Values
  product: Values
  custom: Values | null
  variantImported: Values | null
  productImported: Values | null
  salePeriod: SalePeriod | null
}

export interface ImportRules {
  owners: Record<string, FieldOwner>
  createsOnly: boolean
  publishes: boolean
  /** Stock that is shared both ways is set by an import only for new variants. */
  sharesStock: boolean
  /** A count that was sent on purpose is set, also when it equals the last one. */
  setsStock: boolean
  /** Whether the source lists its whole catalogue each time, and sale prices with it. */
  listsAll: boolean
  listsSalePrices: boolean
  now: number
  zone: string
  /** The custom fields that take values. */
  customFields: Set<string>
  place: (product: Values) => { category: string; subcategory?: string }
}

type Row = Values & { id: string }

const emptyPlan = () => ({
  newProducts: [] as Row[],
  changedProducts: [] as Row[],
  newVariants: [] as Row[],
  changedVariants: [] as Row[],
  changedStock: [] as Row[],
  customValues: [] as Row[],
  salePeriods: [] as ({ id: string } & Partial<SalePeriod>)[],
  imported: [] as { id: string; fields: Values }[],
})
type Plan = ReturnType<typeof emptyPlan>

const isCustom = (field: string) => field.startsWith('custom:')
const isBlank = (value: Values[string]) => value !== false && (!value || String(value) === '')
const hasAny = (values: Values) => Object.keys(values).length > 0

function isSame(field: string, one: Values[string], other: Values[string]): boolean {
  if (field === 'subcategory') return String(one).toLowerCase() === String(other).toLowerCase()
  return one === other || isDeepStrictEqual(one, other)
}

/** What an import may change. A merchant's field follows the feed until it differs from what was last imported. */
function changesOf(
  feedValues: Values,
  currentValues: Values,
  importedValues: Values | null,
  { owners, setsStock }: ImportRules,
): Values {
  return Object.fromEntries(
    Object.entries(feedValues).filter(([field, value]) => {
      const [now, last] = [currentValues[field], importedValues?.[field]]
      if (isSame(field, value, now)) return false
      // An unchanged count must not put back what has been sold since.
      if (field === 'stock' && value === last && !setsStock) return false
      if (owners[isCustom(field) ? 'custom_fields' : field] === 'feed') return true
      return last === undefined ? isBlank(now) : isSame(field, now, last)
    }),
  )
}

function remember(plan: Plan, id: string, feedValues: Values, importedValues: Values | null) {
  const fields = { ...importedValues, ...feedValues }
  if (!isDeepStrictEqual(fields, importedValues)) plan.imported.push({ id, fields })
}

/** Returns the variant's price afterwards, and whether anything changes. */
function planVariant(plan: Plan, item: FeedItem, existing: Existing, rules: ImportRules) {
  const { variant_attributes, variant_image, ...feedValues } = item.variant
  const id = existing.variantId
  const { stock, threshold, variant_name, ...columns } = changesOf(
    feedValues,
    existing.variant,
    existing.variantImported,
    rules,
  )
  // "In stock" isn't a count: it is news only where the feed decides, and there is none.
  const isNoNews =
    item.isAvailabilityOnly && (rules.owners.stock === 'merchant' || (stock && existing.variant.stock))
  const keepsStock = rules.sharesStock || existing.countsUnits || isNoNews
  const levels = {
    ...(stock !== undefined && !keepsStock && { stock }),
    ...(threshold !== undefined && { threshold }),
  }
  if (variant_name !== undefined) columns.name = variant_name
  if (hasAny(columns)) plan.changedVariants.push({ ...columns, id })
  if (hasAny(levels)) plan.changedStock.push({ ...levels, id })
  remember(plan, id, feedValues, existing.variantImported)
  return { price: columns.price ?? existing.variant.price, isChanged: hasAny(columns) || hasAny(levels) }
}

function planNewVariant(plan: Plan, item: FeedItem, productId: string, isDefault: boolean) {
  const { variant_attributes, variant_image, ...feedValues } = item.variant
  const id = randomUUID()
  plan.newVariants.push({
    ...feedValues,
    id,
    product_id: productId,
    sku: item.sku,
    name: feedValues.variant_name,
    image: variant_image,
    variant_attributes,
    is_default: isDefault,
  })
  remember(plan, id, feedValues, null)
}

function raisesPrice({ variant: { price } }: FeedItem, existing: Existing, rules: ImportRules): boolean {
  const changes = changesOf({ price }, existing.variant, existing.variantImported, rules)
  return Number(changes.price) > Number(existing.variant.price)
}

/** Whether a row without a sale price says that there is none any more, and not just nothing about it. */
function endsSale({ variant }: FeedItem, existing: Existing, isRaised: boolean, rules: ImportRules): boolean {
  const last = existing.productImported?.online_sale_price
  if (variant.price === undefined) return false
  if (rules.listsAll && (rules.listsSalePrices || last)) return true
  return isRaised && Boolean(last) && last === existing.product.online_sale_price
}

/** Puts the sale price of this moment into `feedValues`, and plans one that begins or ends between two runs. */
function planSale(
  plan: Plan,
  feedValues: Values,
  { row, sku, salePeriod }: FeedItem,
  { id, existing }: Pick<Target, 'id' | 'existing'>,
  rules: ImportRules,
  errors: RowError[],
) {
  const price = Number(feedValues.online_sale_price)
  let comingPeriod: SalePeriod | null = null
  if (price && salePeriod) {
    const period = readSalePeriod(salePeriod, rules)
    if (!period)
      errors.push({
        row,
        sku,
        reason: `The dates of the sale price (${salePeriod.slice(0, 60)}) can’t be read, or in two ways, so it was left out. Write them as 2026-12-31.`,
      })
    const isOver = !period || (period.until ?? Infinity) <= rules.now
    if (isOver || period.from !== null) feedValues.online_sale_price = null
    if (!isOver && (period.from ?? period.until) !== null) comingPeriod = { price, ...period }
  }
  if (comingPeriod && existing) {
    const { product, productImported } = existing
    const isAllowed = hasAny(changesOf({ online_sale_price: price }, product, productImported, rules))
    if (!isAllowed && product.online_sale_price !== price) comingPeriod = null
  }
  if (!isDeepStrictEqual(comingPeriod, existing?.salePeriod ?? null))
    plan.salePeriods.push({ id, ...comingPeriod })
}

interface Target {
  id: string
  existing: Existing | undefined
  price: Values[string]
  hasVariants: boolean
  /** The price of one of its sizes goes up. */
  isRaised: boolean
}

/** Returns whether an existing product changes. */
function planProduct(
  plan: Plan,
  item: FeedItem,
  { id, existing, price, hasVariants, isRaised }: Target,
  rules: ImportRules,
  errors: RowError[],
): boolean {
  const { is_online_enabled: isListed, category, subcategory, ...otherFields } = item.product
  const feedValues: Values = Object.fromEntries(
    Object.entries(otherFields).filter(([field]) => !isCustom(field) || rules.customFields.has(field)),
  )
  const currentValues = { ...existing?.product, ...existing?.custom }
  // The store keeps as a product of its own what the feed has as a size.
  const ownName = nameWithoutSize(String(currentValues.name ?? ''), String(item.variant.variant_name ?? ''))
  if (existing?.sizes === 1 && ownName === feedValues.name) delete feedValues.name
  if (category || subcategory || !currentValues.category) Object.assign(feedValues, rules.place(item.product))
  const isPriced = Number(feedValues.online_price || currentValues.online_price || price) > 0
  const obeysFeed = isListed !== undefined && rules.owners.is_online_enabled === 'feed'
  if (rules.publishes || obeysFeed) feedValues.is_online_enabled = isPriced && isListed !== false
  else if (!existing) feedValues.is_online_enabled = false

  if (feedValues.online_sale_price === undefined && existing && endsSale(item, existing, isRaised, rules))
    feedValues.online_sale_price = null
  if (feedValues.online_sale_price !== undefined)
    planSale(plan, feedValues, item, { id, existing }, rules, errors)

  const changes = existing
    ? changesOf(feedValues, currentValues, existing.productImported, rules)
    : feedValues
  const columns: Values = {}
  for (const [field, value] of Object.entries(changes)) {
    if (isCustom(field))
      plan.customValues.push({ id, name: field.slice('custom:'.length), value, row: item.row, sku: item.sku })
    else columns[field] = value
  }
  if (columns.category || columns.subcategory) {
    columns.category ??= currentValues.category ?? feedValues.category
    columns.subcategory ??= isSame('subcategory', feedValues.subcategory, currentValues.subcategory)
      ? currentValues.subcategory
      : null
  }
  if (!existing) plan.newProducts.push({ ...columns, id, has_variants: hasVariants })
  else if (hasAny(columns)) plan.changedProducts.push({ ...columns, id })
  remember(plan, id, feedValues, existing?.productImported ?? null)
  return hasAny(changes)
}

/**
 * Suppliers write 0 where they ask for a call, or have no price any more: a till would give the goods away. A cost of 0 is
 * one that the source doesn't know: the stock would be written off.
 */
function dropZeroPrices(items: FeedItem[], existing: ReadonlyMap<string, Existing>, errors: RowError[]) {
  for (const { sku, variant } of items)
    if (variant.cost_price === 0 && existing.has(sku)) delete variant.cost_price
  const freed = items.filter(
    ({ sku, variant }) => variant.price === 0 && Number(existing.get(sku)?.variant.price) > 0,
  )
  for (const { variant } of freed) delete variant.price
  const [first] = freed
  const reason = 'Prices of 0 were left out: the products keep the price that they have here.'
  if (first) errors.push({ row: first.row, sku: first.sku, reason })
}

/** A feed of whole prices may have one with three decimals. The price that the product has tells which it is. */
function dropMisreadPrices(items: FeedItem[], existing: ReadonlyMap<string, Existing>, errors: RowError[]) {
  for (const { row, sku, product, variant, doubtfulPrice } of items) {
    const present = Number(existing.get(sku)?.variant.price)
    if (!doubtfulPrice || !(present > 0)) continue
    const distanceTo = (price: unknown) => Math.abs(Math.log(Number(price) / present))
    if (doubtfulPrice.readings.every((price) => distanceTo(price) >= distanceTo(variant.price))) continue
    for (const field of ['price', 'cost_price']) delete variant[field]
    for (const field of ['online_price', 'online_sale_price']) delete product[field]
    errors.push({ row, sku, reason: doubtfulPrice.reason })
  }
}

const PRICES = ['price', 'online_price', 'online_sale_price']

/** The SKUs whose price was changed here since the last run, and is replaced by the source's, which hasn't changed. */
function replacedPrices({ changedVariants, changedProducts }: Plan, existingProducts: Existing[]): string[] {
  const changes = new Map([...changedVariants, ...changedProducts].map((row) => [row.id, row]))
  const isReplaced = (id: string, importedValues: Values | null) =>
    PRICES.some((field) => {
      const price = changes.get(id)?.[field]
      return price !== undefined && price === importedValues?.[field]
    })
  return existingProducts
    .filter(
      ({ variantId, variantImported, productId, productImported }) =>
        isReplaced(variantId, variantImported) || isReplaced(productId, productImported),
    )
    .map(({ sku }) => sku)
}

/** The new sizes that are sold online for the price of those that were there. */
function sizesSoldForOthers(
  { newVariants, changedVariants, changedProducts }: Plan,
  existingProducts: Existing[],
): string[] {
  const changes = new Map([...changedVariants, ...changedProducts].map((row) => [row.id, row]))
  const prices = pricesSoldAsOne(
    existingProducts.map(({ variantId, variant, productId, product }) => ({
      ...product,
      ...changes.get(productId),
      product_id: productId,
      price: changes.get(variantId)?.price ?? variant.price,
    })),
  )
  return newVariants
    .filter(({ product_id, price }) => isSoldForOther(price, prices.get(String(product_id))))
    .map(({ sku }) => String(sku))
}

/** Works out the writes for a batch. A product's own fields come from its first row of the run; `importedIds` holds those met. */
export function planImport(
  products: FeedItem[][],
  existingProducts: Existing[],
  rules: ImportRules,
  importedIds: ReadonlySet<string>,
) {
  const plan = emptyPlan()
  const bySku = new Map(existingProducts.map((existing) => [existing.sku, existing]))
  const metIds = new Set<string>()
  const errors: RowError[] = []
  const grownIds = new Set<string>()
  let updatedCount = 0
  if (rules.listsAll) {
    dropZeroPrices(products.flat(), bySku, errors)
    dropMisreadPrices(products.flat(), bySku, errors)
  }
  // A feed may list the sizes of a product without saying that they belong together, or only some of them.
  const sizes = new Map<string, FeedItem[]>()
  const raisedIds = new Set<string>()
  for (const item of rules.createsOnly ? [] : products.flat()) {
    const existingProduct = bySku.get(item.sku)
    if (!existingProduct) continue
    const id = existingProduct.productId
    if (!sizes.get(id)?.push(item)) sizes.set(id, [item])
    if (raisesPrice(item, existingProduct, rules)) raisedIds.add(id)
  }
  const newProducts = products.filter((items) => !items.some(({ sku }) => bySku.has(sku)))
  for (const items of [...sizes.values(), ...newProducts])
    dropBasePrices(items, ({ sku }, field) => {
      const stored = bySku.get(sku)
      return field === 'price' ? stored?.variant.price : stored?.product.online_price
    })
  dropPartialPrices(sizes.values(), errors, ([item]) => bySku.get(item?.sku ?? '')?.sizes ?? 0)
  for (const items of products) {
    const sibling = items.map(({ sku }) => bySku.get(sku)).find(Boolean)
    const homeId = sibling?.productId ?? randomUUID()
    if (!sibling && !items[0]?.product.name) {
      errors.push(...items.map(({ row, sku }) => ({ row, sku, reason: 'A new product needs a name.' })))
      continue
    }
    for (const item of items) {
      const existingProduct = bySku.get(item.sku)
      if (!existingProduct) {
        const isFirst = !sibling && item === items[0]
        const { price } = item.variant
        const target = {
          id: homeId,
          existing: existingProduct,
          price,
          hasVariants: items.length > 1,
          isRaised: false,
        }
        if (isFirst) planProduct(plan, item, target, rules, errors)
        if (sibling) grownIds.add(homeId)
        planNewVariant(plan, item, homeId, isFirst)
      } else if (!rules.createsOnly) {
        const id = existingProduct.productId
        const { price, isChanged } = planVariant(plan, item, existingProduct, rules)
        const isProductChanged =
          !metIds.has(id) &&
          !importedIds.has(id) &&
          planProduct(
            plan,
            item,
            { id, existing: existingProduct, price, hasVariants: false, isRaised: raisedIds.has(id) },
            rules,
            errors,
          )
        metIds.add(id)
        if (isChanged || isProductChanged) updatedCount++
      }
    }
  }
  for (const id of grownIds) {
    const change = plan.changedProducts.find((product) => product.id === id)
    if (change) change.has_variants = true
    else plan.changedProducts.push({ id, has_variants: true })
  }
  return {
    plan,
    met: metIds,
    errors,
    created: plan.newVariants.length,
    updated: updatedCount,
    repriced: replacedPrices(plan, existingProducts),
    soldForOthers: sizesSoldForOthers(plan, existingProducts),
  }
}
