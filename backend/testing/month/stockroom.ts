import { getVariantBarcodes, removeUnitBarcode } from '@/services/products/barcode-units'
import {
  createProductWithAllVariants,
  updateInventoryTracking,
  updateProductWithAllVariants,
} from '@/services/products/product-service'
import {
  type Article,
  amountBetween,
  type Business,
  type Month,
  pickAny,
  query,
  withRetries,
} from './month.ts'

/** Each product comes in two colours at one price, so that there is always an even swap. */
const RANGE = [
  { name: 'Kikoi', price: 19.99, cost: 8.35, isCoded: false },
  { name: 'Basket', price: 47.5, cost: 21.07, isCoded: false },
  { name: 'Soap', price: 3.33, cost: 1.11, isCoded: false },
  { name: 'Radio', price: 129.95, cost: 77.77, isCoded: true },
]
const OPENING_STOCK = 70
const SHOWN_STOCK = 'select stock::int from inventory_tracking where store_id = $1 and variant_id = $2'

const barcodes = (count: number) => Array.from({ length: count }, () => crypto.randomUUID())

export async function openStockroom(month: Month): Promise<Business> {
  const { random, storeId, articles, tally } = month

  /** What counts have found missing since the last delivery, and taken off it on its day. */
  const shelves = new Map<Article, { missing: number; undelivered: number; delivered: number; day: number }>()

  /**
   * Up to as many units count as found again, and more as delivered. What a count takes off on the day of a delivery had not
   * all arrived. Units with codes of their own are found again by these alone, and here none is.
   */
  function change(article: Article, units: number) {
    if (units === 0) return
    const shelf = shelves.get(article) ?? { missing: 0, undelivered: 0, delivered: 0, day: month.day }
    if (shelf.day !== month.day) {
      // What went on the day of a delivery isn't found again later, nor in a shelf that was emptied.
      if ((shelf.delivered > 0 || article.stock === 0) && !article.isCoded) shelf.missing = 0
      shelf.delivered = 0
      shelf.undelivered = 0
    }
    const isNew = units > shelf.missing + shelf.undelivered
    if (isNew) Object.assign(shelf, { missing: 0, undelivered: 0 })
    const arrived = units > 0 ? Math.max(0, units - shelf.missing) : -Math.min(-units, shelf.delivered)
    shelves.set(article, {
      missing: isNew || article.isCoded ? 0 : shelf.missing - (units - arrived),
      undelivered: isNew ? 0 : shelf.undelivered - arrived,
      delivered: shelf.delivered + arrived,
      day: month.day,
    })
    article.stock += units
    tally.delivered += arrived * article.cost
    tally.writtenOff -= (units - arrived) * article.cost
  }

  for (const { name, price, cost, isCoded } of RANGE) {
    const variants = ['Red', 'Blue'].map((colour) => ({
      name: colour,
      sku: `${name}-${colour}`,
      price,
      cost_price: cost,
      ...(isCoded
        ? { tracking_mode: 'barcode' as const, scannedBarcodes: barcodes(OPENING_STOCK) }
        : { stock: OPENING_STOCK }),
    }))
    const product = { name, is_online_enabled: true }
    const { productId, variantIds } = await createProductWithAllVariants(product, variants, storeId)
    articles.push(
      ...variantIds.map((variantId) => ({ productId, variantId, price, cost, isCoded, stock: 0 })),
    )
  }
  for (const article of articles) change(article, OPENING_STOCK)

  /** Less than the tally while an unpaid order holds some. */
  const readStock = async ({ variantId }: Article) =>
    (await query<{ stock: number }>(month, SHOWN_STOCK, variantId))[0]?.stock ?? 0

  async function receiveGoods() {
    const article = random.pick(articles)
    const units = random.between(5, 30)
    const delivery = article.isCoded
      ? { tracking_mode: 'barcode' as const, scannedBarcodes: barcodes(units) }
      : { stock_change: units }
    const key = crypto.randomUUID()
    await withRetries(month, () =>
      updateProductWithAllVariants(
        article.productId,
        {},
        [{ id: article.variantId, ...delivery }],
        storeId,
        key,
      ),
    )
    change(article, units)
    return true
  }

  async function countStock() {
    for (const article of articles.filter(({ stock }) => stock > 3)) {
      const missingCount = shelves.get(article)?.missing ?? 0
      const difference = random.chance(0.3) ? missingCount : -random.between(0, 3)
      if (article.isCoded) {
        if (difference >= 0) continue
        const units = await getVariantBarcodes(article.variantId, storeId)
        const unit = units.find(({ status }) => status === 'available')
        if (!unit) continue
        await withRetries(month, () => removeUnitBarcode(unit.id, storeId))
        change(article, -1)
      } else {
        const shownStock = await readStock(article)
        const countedStock = { stock: shownStock + difference }
        await withRetries(month, () => updateInventoryTracking(article.variantId, countedStock, storeId))
        change(article, difference)
      }
    }
    return true
  }

  async function changeCost() {
    // On the day of a delivery a new price corrects what that was worth.
    const article = pickAny(
      month,
      articles.filter((one) => {
        const shelf = shelves.get(one)
        return !shelf?.delivered || shelf.day !== month.day
      }),
    )
    if (!article) return false
    article.cost = amountBetween(month, article.cost * 0.8, article.cost * 1.3)
    tally.hasNewCosts = true
    const changes = [{ id: article.variantId, cost_price: article.cost }]
    const key = crypto.randomUUID()
    await withRetries(month, () => updateProductWithAllVariants(article.productId, {}, changes, storeId, key))
    return true
  }

  return {
    steps: {
      'goods arrive': [10, receiveGoods],
      'stock is taken': [3, countStock],
      ...(random.chance(0.5) && { 'a supplier changes a price': [4, changeCost] }),
    },
  }
}
