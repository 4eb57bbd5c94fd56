/*
 * Turns the catalogue's flat variant rows into the products that the grid edits, and turns edited
 * products back into the smallest set of changes to save. Fields are kept as text while they are
 * edited, so validation and change detection compare what was typed with the stored text, and
 * parsing to numbers happens when a rule is checked or a change is built. A changed product is
 * paired with its stored copy, and its variants are matched by id. `problemOf` is meant to run
 * before the result of `changesOf` is sent, since the latter turns unreadable numbers into 0.
 * Search and the subcategory paths are derived here too.
 */
import { namesCode } from '@/services/products/barcode-types'
import type {
  Condition,
  InventoryItem,
  ProductChanges,
  VariantChanges,
} from '@/services/products/product-records'
import {
  buildSubcategoryTree,
  type Subcategory,
  type SubcategoryNode,
} from '@/services/taxonomy/subcategory-tree'
import { matchesSearch } from '@/ui/matches-search'
import { parseMoney, parsePrice } from '@/ui/money-text'
import { STOCK_MISSING, typedStockError } from '../editor/stock/stock-error'

/** A variant in the grid. Numbers stay as they are typed until they are saved. */
export interface BulkVariantRow {
  variant_id: string
  is_default: boolean
  variant_name: string
  sku: string
  /** As they are printed on the goods. */
  codes: (string | null)[]
  price: string
  cost_price: string
  stock: string
  /** How often the stock was typed: a count may well be the number that was there. */
  counts: number
  /** How often the stock had gone up when it was read. */
  raises: number
  threshold: string
  image: string | null
  isCounted: boolean
}

export interface BulkProductGroup {
  product_id: string
  has_variants: boolean
  name: string
  brand: string
  category_id: string | null
  subcategory_id: string | null
  condition: Condition
  is_active: boolean
  is_online_enabled: boolean
  primary_media_url: string | null
  /** The default variant first. */
  variants: BulkVariantRow[]
}

/**
 * A missing number becomes '0', so a price that is null in the catalogue looks the same in the
 * grid as one of 0.
 */
const text = (value: number | null) => String(value ?? 0)

function variantRowOf(item: InventoryItem): BulkVariantRow {
  return {
    variant_id: item.variant_id,
    is_default: item.is_default ?? false,
    variant_name: item.variant_name ?? '',
    sku: item.sku,
    codes: [item.barcode, item.gtin],
    price: text(item.price),
    cost_price: text(item.cost_price),
    stock: text(item.stock),
    counts: 0,
    raises: item.stock_raises,
    threshold: text(item.threshold),
    image: item.variant_image,
    isCounted: item.tracking_mode === 'barcode',
  }
}

/** The catalogue's rows as products, by name. */
export function groupRowsIntoProducts(items: readonly InventoryItem[]): BulkProductGroup[] {
  // Rows of one product need not be adjacent. The product's fields come from the first of its rows
  // to arrive, except for the condition, which a default variant overrides.
  const groups = new Map<string, BulkProductGroup>()
  for (const item of items) {
    const row = variantRowOf(item)
    const group = groups.get(item.product_id)
    if (!group) {
      groups.set(item.product_id, {
        product_id: item.product_id,
        has_variants: item.has_variants,
        name: item.name,
        brand: item.brand ?? '',
        category_id: item.category_id,
        subcategory_id: item.subcategory_id,
        condition: item.condition ?? 'new',
        is_active: item.is_active,
        is_online_enabled: item.is_online_enabled ?? true,
        primary_media_url: item.primary_media_url || item.image,
        variants: [row],
      })
    } else if (row.is_default) {
      // A default variant that arrives late still moves to the front, because the grid shows the
      // first variant on the product's row. The condition is stored per variant, so the default's
      // is taken for the whole product.
      group.variants.unshift(row)
      group.condition = item.condition ?? 'new'
    } else group.variants.push(row)
  }
  // One collator serves the entire sort, which orders names by the rules of the runtime's locale
  // and not by character codes.
  const { compare } = new Intl.Collator()
  return [...groups.values()].sort((one, other) => compare(one.name, other.name))
}

/** A simple product: its only variant is edited on the product's row. */
export const isSingle = ({ has_variants, variants }: BulkProductGroup) => !has_variants && variants.length < 2

/** Parses a numeric input: 0 if empty, null if invalid. */
const readNumber = (typedText: string) => (typedText.trim() === '' ? 0 : parseMoney(typedText, 6))

/** "1.250" is ambiguous: 1.25 or 1250. */
function amountError(subject: string, typedText: string): string | null {
  // Empty text is read as 0 and also skips the decimals check, so an empty cost is accepted.
  // Callers that need a value must test for emptiness first.
  const amount = readNumber(typedText)
  if (amount === null) return `The ${subject} is no number`
  if (amount < 0) return `The ${subject} is below 0`
  return typedText.trim() && parsePrice(typedText) === null
    ? `The ${subject} can have at most 2 decimals`
    : null
}

/** A variant's required fields, each with its validation error. */
const RULES = {
  sku: (sku: string) => (sku.trim() ? null : 'The SKU is missing'),
  // An empty price has to be caught here, since `amountError` would take it for 0.
  price: (price: string) => (price.trim() ? amountError('price', price) : 'The price is no number'),
  cost_price: (cost: string) => amountError('cost', cost),
  stock: (stock: string) => {
    // Checked first, because `readNumber` turns empty text into 0 and a cleared field would
    // otherwise pass as a count of nothing.
    if (!stock.trim()) return STOCK_MISSING
    return readNumber(stock) === null ? 'The stock is no number' : typedStockError(stock)
  },
  // Only unreadable text is refused. A negative level passes and is saved as 0 by `wholeCount`.
  threshold: (threshold: string) =>
    readNumber(threshold) === null ? 'The low-stock level is no number' : null,
}

type RuledField = keyof typeof RULES
/**
 * The order of the rules decides which problem is reported when a variant has several: with a
 * missing SKU and a bad price, the SKU is named.
 */
const RULED_FIELDS = Object.keys(RULES) as RuledField[]

export const problemWith = (field: RuledField, typedText: string) => RULES[field](typedText)

interface Change<Row> {
  now: Row
  stored: Row
}

/** Pairs the variants of a changed product with their stored values. */
export function variantPairs({ now, stored }: Change<BulkProductGroup>): Change<BulkVariantRow>[] {
  // A variant without a stored counterpart is dropped, so it is neither validated nor saved.
  return now.variants.flatMap((variant) => {
    const before = stored.variants.find(({ variant_id }) => variant_id === variant.variant_id)
    return before ? { now: variant, stored: before } : []
  })
}

/** Validates a change; untouched fields are skipped. */
export function problemOf(change: Change<BulkProductGroup>): string | null {
  // The name is checked whether or not it was touched, unlike the variant fields below.
  if (!change.now.name.trim()) return 'The name is missing'
  for (const { now, stored } of variantPairs(change)) {
    for (const field of RULED_FIELDS) {
      // Compares the raw text, so a stored value that breaks a rule does not block a save as long
      // as nobody edits it.
      const problem = now[field] === stored[field] ? null : problemWith(field, now[field])
      if (problem) return problem
    }
  }
  return null
}

/**
 * Never returns a negative or a fraction: '-3' gives 0, and so does text that is no number. Where
 * `parseMoney` finds no whole number, the fraction is cut off, so a 2.7 read by `readNumber`
 * becomes 2.
 */
export const wholeCount = (typedText: string) =>
  Math.max(0, parseMoney(typedText, 0) ?? Math.trunc(readNumber(typedText) ?? 0))

/**
 * Spreading `false` adds nothing, so a field appears only if it differs. The stock depends on
 * `counts`, so retyping the same number is still sent as a count. With a price or a count go the
 * values that the grid showed before, which tell what the edit was based on. Changing a cost from
 * 4 to 5 at a price of 9 sends the cost 5 along with the shown price 9 and cost 4.
 */
function variantChangesOf({ now, stored }: Change<BulkVariantRow>): Partial<VariantChanges> {
  const differs = (field: keyof BulkVariantRow) => now[field] !== stored[field]
  return {
    ...(differs('sku') && { sku: now.sku.trim() }),
    ...(differs('variant_name') && { name: now.variant_name.trim() || null }),
    ...(differs('price') && { price: readNumber(now.price) ?? 0 }),
    ...(differs('cost_price') && { cost_price: readNumber(now.cost_price) ?? 0 }),
    ...((differs('price') || differs('cost_price')) && {
      prices_shown: { price: readNumber(stored.price) ?? 0, cost_price: readNumber(stored.cost_price) },
    }),
    ...(differs('counts') && {
      stock: wholeCount(now.stock),
      stock_shown: wholeCount(stored.stock),
      raises_shown: stored.raises,
      held_shown: 0,
    }),
    ...(differs('threshold') && { threshold: wholeCount(now.threshold) }),
  }
}

/** Only the product's changed fields. */
export function changesOf(change: Change<BulkProductGroup>): {
  product: ProductChanges
  variants: VariantChanges[]
} {
  // The condition is edited on the product but written to each of its variants, so changing it on
  // a product with 3 variants yields 3 variant changes. Every variant change carries its id, hence
  // the filter: a single key means that nothing else differs.
  const { now, stored } = change
  const differs = (field: keyof BulkProductGroup) => now[field] !== stored[field]
  return {
    product: {
      ...(differs('name') && { name: now.name.trim() }),
      ...(differs('brand') && { brand: now.brand.trim() || null }),
      ...(differs('category_id') && { category_id: now.category_id }),
      ...(differs('subcategory_id') && { subcategory_id: now.subcategory_id }),
      ...(differs('is_active') && { is_active: now.is_active }),
      ...(differs('is_online_enabled') && { is_online_enabled: now.is_online_enabled }),
    },
    variants: variantPairs(change)
      .map((pair) => ({
        ...variantChangesOf(pair),
        ...(differs('condition') && { condition: now.condition }),
        id: pair.now.variant_id,
      }))
      .filter((changes) => Object.keys(changes).length > 1),
  }
}

/** Whether a search names the product, its brand, or an SKU or code of one of its variants. */
export const isSought = ({ name, brand, variants }: BulkProductGroup, search: string): boolean =>
  matchesSearch([name, brand, ...variants.map(({ sku }) => sku)], search) ||
  variants.some(({ codes }) => namesCode(search, codes))

export interface SubcategoryOption {
  id: string
  /** The path of names, from its top-level ancestor. */
  path: string
  active: boolean
}

/** The subcategories of each category, in depth-first order. */
export function subcategoryPathOptions(
  subcategories: readonly Subcategory[],
): ReadonlyMap<string, SubcategoryOption[]> {
  // A subcategory is filed under its own category. It is pushed before its children are visited,
  // which puts a parent directly ahead of its descendants, and 'Shoes' with the child 'Boots'
  // gives the paths 'Shoes' and 'Shoes  ›  Boots'. Only an explicit false makes one inactive.
  const options = new Map<string, SubcategoryOption[]>()
  const add = (nodes: SubcategoryNode[], above: string) => {
    for (const { id, name, active, category_id, children } of nodes) {
      const path = above + name
      const ofCategory = options.get(category_id) ?? []
      options.set(category_id, ofCategory)
      ofCategory.push({ id, path, active: active !== false })
      add(children, `${path}  ›  `)
    }
  }
  add(buildSubcategoryTree(subcategories), '')
  return options
}
