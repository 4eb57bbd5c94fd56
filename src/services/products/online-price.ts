import type { ProductDetail } from './product-records'

interface Size {
  product_id: string
  price?: unknown
  online_price?: unknown
  online_sale_price?: unknown
}

/** By product, the prices of its sizes at the till, where it has an online price, which is that of all sizes. */
export function pricesSoldAsOne(sizes: Iterable<Size>): Map<string, Set<unknown>> {
  const prices = new Map<string, Set<unknown>>()
  for (const { product_id, price, online_price, online_sale_price } of sizes) {
    if (!online_price && !online_sale_price) continue
    if (!prices.get(product_id)?.add(price)) prices.set(product_id, new Set([price]))
  }
  return prices
}

export const pricesOfSizes = (product: ProductDetail) =>
  pricesSoldAsOne(product.variants.map(({ price }) => ({ ...product, price, product_id: product.id }))).get(
    product.id,
  )

/** What the online store asks for a size: the sale price where it is lower, else the online price, else the size's own. */
export function onlinePriceOf(
  price: number,
  { online_price, online_sale_price }: Pick<ProductDetail, 'online_price' | 'online_sale_price'>,
): number {
  const usual = online_price || price
  return online_sale_price ? Math.min(online_sale_price, usual) : usual
}

/** Whether the online price isn't meant for a new size: 5 kg would be sold for the price of 250 g. */
export const isSoldForOther = (price: unknown, pricesOfOthers: ReadonlySet<unknown> | undefined) =>
  pricesOfOthers !== undefined && !pricesOfOthers.has(price)

export const ONE_ONLINE_PRICE = 'The online price of a product is for all its sizes.'

/**
 * The rows whose online or sale price is what every size of their product costs without it. Such a price is none, or it
 * would stay when the normal one changes: a list's only column may be the "Sale Price", and many feeds repeat the price there.
 */
export function rowsAtBasePrice<Row>(
  rows: readonly Row[],
  priceOf: (row: Row) => unknown,
  basePriceOf: (row: Row) => unknown,
  productOf: (row: Row) => string | undefined,
): ReadonlySet<Row> {
  const isBase = (row: Row) => priceOf(row) === basePriceOf(row)
  const pricedProducts = new Set(rows.flatMap((row) => (isBase(row) ? [] : (productOf(row) ?? []))))
  return new Set(
    rows.filter((row) => priceOf(row) && isBase(row) && !pricedProducts.has(productOf(row) ?? '')),
  )
}
