/*
 * Puts a shop's goods into the catalogue and keeps the same variants in memory as articles for the
 * shop's history. insertCatalogue reads the goods, switches on the categories they use, builds the
 * subcategory tree and then expands each good into its variants. Rows go in from the top down:
 * subcategories, products, variants. All chance comes from one source seeded with the shop's name,
 * so an added draw changes the ids and numbers drawn after it.
 */
import type { Queries, Row } from '../server/database/database.ts'
import { type Axis, type Good, readGoods } from './goods.ts'
import { Random } from './random.ts'
import { insertRows } from './rows.ts'

/** A variant on the shelf, as the shop's history deals with it. */
export interface Article {
  id: string
  productId: string
  sku: string
  name: string
  variantName: string
  category: string
  price: number
  cost: number
  coded: boolean
  threshold: number
  /** How often customers ask for it. */
  demand: number
}

export interface Shelves {
  articles: Article[]
  products: (Good & { id: string })[]
}

const LETTERS = /[^A-Z0-9]/g

/**
 * Multiplies the axes out: two sizes and three grinds give six variants, each with the product of
 * its factors. Without axes the single empty start remains, so a plain good still gets one
 * variant.
 */
function combine(axes: Axis[]): { options: Record<string, string>; factor: number }[] {
  return axes.reduce<{ options: Record<string, string>; factor: number }[]>(
    (all, axis) =>
      all.flatMap(({ options, factor }) =>
        axis.values.map((value) => ({
          options: { ...options, [axis.name]: value.name },
          factor: factor * value.factor,
        })),
      ),
    [{ options: {}, factor: 1 }],
  )
}

/** Codes that begin with 2 are a shop's own, so none of them belongs to a real product. */
function shopCode(number: number): string {
  const digits = `20${String(number).padStart(10, '0')}`
  // This is the EAN-13 check digit. 41001 becomes 200000041001, whose weighted sum is 2 + 12 + 1 +
  // 3 = 18, so the last digit is 2. The outer remainder turns 10 into 0 when the sum ends in 0.
  const sum = [...digits].reduce((total, digit, at) => total + Number(digit) * (at % 2 ? 3 : 1), 0)
  return `${digits}${(10 - (sum % 10)) % 10}`
}

function gramsOf(size: string | undefined): number | null {
  // Reads only sizes such as 250 g, which gives 270, or 1 kg, which gives 1020; anything else
  // gives null.
  const [, amount, unit] = size?.match(/^([\d.]+) (g|kg)$/) ?? []
  return amount ? Number(amount) * (unit === 'kg' ? 1000 : 1) + 20 : null
}

/** Creates the products' subcategory tree; returns the id of each path. */
async function insertSubcategories(
  inside: Queries,
  store: string,
  goods: Good[],
  categories: Map<string, string>,
  random: Random,
): Promise<Map<string, string>> {
  const ids = new Map<string, string>()
  const rows: Row[] = []
  for (const { shelf } of goods) {
    // Starts at 2 because the first level of a shelf is the category. Going down one level at a
    // time means a parent already has its id when its child is made; directly under the category
    // the parent is null.
    for (let depth = 2; depth <= shelf.length; depth++) {
      const path = shelf.slice(0, depth).join(' > ')
      if (ids.has(path)) continue
      const id = random.uuid()
      ids.set(path, id)
      rows.push({
        id,
        store_id: store,
        category_id: categories.get(shelf[0] ?? ''),
        parent_id: ids.get(shelf.slice(0, depth - 1).join(' > ')) ?? null,
        name: shelf[depth - 1],
        active: true,
        created_at: new Date(Date.now() - 900 * 86400000),
      })
    }
  }
  await insertRows(inside, 'subcategories', rows)
  return ids
}

/** Puts a shop's goods on sale, without any stock. */
export async function insertCatalogue(inside: Queries, store: string, shop: string): Promise<Shelves> {
  const random = new Random(`goods of ${shop}`)
  const goods = readGoods(shop)
  const categoryNames = [...new Set(goods.map(({ shelf }) => shelf[0] ?? ''))]
  // Also switches off the categories without goods, yet returns every category of the store, so
  // the map below covers them all.
  const storedCategories = await inside.query<{ id: string; name: string }>(
    `update categories set active = name = any ($2) where store_id = $1 returning id, name`,
    [store, categoryNames],
  )
  const categories = new Map(storedCategories.map(({ id, name }) => [name, id]))
  const shelves = await insertSubcategories(inside, store, goods, categories, random)

  const products: Row[] = []
  const variants: Row[] = []
  const articles: Article[] = []
  const skus = new Set<string>()
  const listedGoods = goods.map((good) => ({ ...good, id: random.uuid() }))
  const isOnline = ({ shelf }: { shelf: string[] }) => shelf[0] !== 'Cleaning & Household'
  // The online products list allows four featured rows, and each variant is a row.
  const plain = listedGoods.filter((good) => isOnline(good) && good.axes.length === 0)
  // Rounding the step up keeps the count at four or less: 10 plain products give a step of 3 and
  // places 0, 3, 6 and 9.
  const featured = plain.filter((_, at) => at % Math.ceil(plain.length / 4) === 0)
  for (const [at, good] of listedGoods.entries()) {
    const created = new Date(Date.now() - random.between(at % 12 ? 120 : 2, at % 12 ? 800 : 28) * 86400000)
    const combinations = combine(good.axes)
    // A product has one sale price, so its variants must cost the same.
    const isReduced = random.chance(0.06) && !good.coded && combinations.every(({ factor }) => factor === 1)
    const [category = ''] = good.shelf
    products.push({
      id: good.id,
      store_id: store,
      category_id: categories.get(category),
      subcategory_id: shelves.get(good.shelf.join(' > ')) ?? null,
      name: good.name,
      brand: good.brand,
      description: good.description,
      tags: good.shelf.slice(1).map((one) => one.toLowerCase()),
      has_variants: good.axes.length > 0,
      featured: featured.includes(good),
      online_sale_price: isReduced ? Math.round((good.price * 0.85) / 10) * 10 : null,
      is_online_enabled: isOnline(good),
      seo_title: `${good.name} | ${good.brand}`,
      seo_description: good.description,
      created_at: created,
      updated_at: created,
    })
    // Squaring leaves few favourites: about half of the goods stay below 0.8 of a possible 2.3,
    // before bags are tripled.
    const popularity = (0.3 + random.next() ** 2 * 2) * (good.picture.kind === 'bag' ? 3 : 1)
    for (const [n, { options, factor }] of combinations.entries()) {
      const values = Object.values(options)
      const stem = good.name.toUpperCase().split(' ').slice(0, 2)
      const parts = [...stem.map((word) => word.replace(LETTERS, '').slice(0, 3)), ...values]
      let sku = parts
        .map((part) => part.toUpperCase().replace(LETTERS, '').slice(0, 5))
        .filter(Boolean)
        .join('-')
      // A repeated SKU gets a 2, then 22, until it is unique within this catalogue.
      while (skus.has(sku)) sku += '2'
      skus.add(sku)
      const price = Math.round((good.price * factor) / 10) * 10
      const cost = Math.round(good.cost * factor)
      // The id becomes the variant's id too, so an article can stand for its stored row. Demand
      // falls with price and with the place in the list: the second variant's is divided by 1.5,
      // the third's by 2.
      const article: Article = {
        id: random.uuid(),
        productId: good.id,
        sku,
        name: good.name,
        variantName: values.join(' / ') || 'Default',
        category,
        price,
        cost,
        coded: good.coded,
        threshold: price > 10000 ? 1 : price > 3000 ? 2 : 5,
        demand: ((popularity / (1 + n * 0.5)) * 2000) / (price + 500),
      }
      articles.push(article)
      variants.push({
        id: article.id,
        store_id: store,
        product_id: good.id,
        sku,
        name: article.variantName,
        variant_attributes: values.length ? options : null,
        is_default: n === 0,
        is_active: true,
        price,
        cost_price: cost,
        tracking_mode: good.coded ? 'barcode' : 'quantity',
        barcode: good.coded ? null : shopCode(articles.length + 41000),
        barcode_type: good.coded ? 'CODE128' : 'EAN13',
        condition: 'new',
        weight_grams: gramsOf(options.Size),
        created_at: created,
      })
    }
  }
  await insertRows(inside, 'products', products)
  await insertRows(inside, 'product_variants', variants)
  return { articles, products: listedGoods }
}
