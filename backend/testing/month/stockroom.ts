import {
  createProductWithAllVariants,
  updateProductWithAllVariants,
} from '@/services/products/product-service'
import { type Article, type Business, type Month, withRetries } from './month.ts'

/** Each product comes in two colours at one price, so that there is always an even swap. */
const RANGE = [
  { name: 'Kikoi', price: 19.99, cost: 8.35, isCoded: false },
  { name: 'Basket', price: 47.5, cost: 21.07, isCoded: false },
  { name: 'Soap', price: 3.33, cost: 1.11, isCoded: false },
  { name: 'Radio', price: 129.95, cost: 77.77, isCoded: true },
]
const OPENING_STOCK = 70

const barcodes = (count: number) => Array.from({ length: count }, () => crypto.randomUUID())

export async function openStockroom(month: Month): Promise<Business> {
  const { random, storeId, articles, tally } = month

  function countIn(article: Article, units: number) {
    article.stock += units
    if (article.isCoded) tally.unpostedStock += units * article.cost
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
  for (const article of articles) countIn(article, OPENING_STOCK)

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
    countIn(article, units)
    return true
  }

  return { steps: { 'goods arrive': [10, receiveGoods] } }
}
