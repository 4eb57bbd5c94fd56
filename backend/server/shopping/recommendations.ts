/*
 * Recommends products of a store by asking one database function for scores, source by source. The
 * request's type picks the sources, and seedsOf finds the products to start from: none, the one
 * asked about, or what a customer bought. The main source is read first, and the fallbacks fill in
 * while there are too few results. The answer also names the fallback that was used, or null.
 */
import type { Backend } from '../backend.ts'

export type RecommendationRequest = { limit: number } & (
  | { type: 'trending' }
  | { type: 'personalized'; customerId: string }
  | { type: 'similar' | 'next' | 'also-bought' | 'bundle'; productId: string }
)

interface Recommendation {
  productId: string
  score: number
  reason: string
}

const FALLBACK_NAMES = {
  trending: 'trending products',
  together: 'frequently bought together',
  similar: 'similar products',
  backfill: 'featured and recent backfill',
}
type Fallback = keyof typeof FALLBACK_NAMES

/** Each kind's own source of scores, then its fallbacks in the order in which they are tried. */
const SOURCES: Record<RecommendationRequest['type'], [string, ...Fallback[]]> = {
  trending: ['trending', 'backfill'],
  similar: ['similar', 'trending'],
  next: ['next', 'together', 'similar'],
  'also-bought': ['together', 'similar'],
  personalized: ['together', 'trending'],
  bundle: ['bundle', 'trending'],
}

/** The products that the recommendations start from. */
async function seedsOf({ database }: Backend, storeId: string, request: RecommendationRequest) {
  if (request.type === 'trending') return []
  if (request.type !== 'personalized') return [request.productId]
  // Online orders carry the shopper's account, which a verified email address ties to the customer.
  const soldLines = await database.query<{ product_id: string }>(
    `select product_id from app.purchase_lines($1)
     where product_id is not null and customer_id = any ($2::uuid || array(
       select m.id from customers c join marketplace_customers m on lower(m.email) = lower(c.email)
       where c.id = $2 and m.verified_email))
     group by 1 order by max(at) desc limit 20`,
    [storeId, request.customerId],
  )
  // Grouping gives one row for each product, so these are at most 20 different products, the
  // latest bought first.
  return soldLines.map((line) => line.product_id)
}

export async function recommend(backend: Backend, storeId: string, request: RecommendationRequest) {
  const seeds = await seedsOf(backend, storeId, request)
  const recommendations: Recommendation[] = []
  // Defaults are worked out at each call, so a later source is asked only for what is still free:
  // with a limit of 10 and 7 products listed, for 3.
  const bestProducts = async (
    source: string,
    limit = request.limit - recommendations.length,
    listedProducts = recommendations,
  ) => {
    // Neither a seed nor a product already listed may come back, which keeps the sources from
    // repeating each other.
    const excludedIds = [...seeds, ...listedProducts.map((one) => one.productId)]
    const [row] = await backend.database.query<{ products: Recommendation[] }>(
      `select app.recommend($1, $2, string_to_array($3, ',')::uuid[], string_to_array($4, ',')::uuid[], $5) as products`,
      [storeId, source, seeds.join(), excludedIds.join(), limit],
    )
    return row?.products ?? []
  }

  const [source, ...fallbacks] = SOURCES[request.type]
  recommendations.push(...(await bestProducts(source)))
  let fallbackUsed: string | null = null
  // Trending is filled up to its limit; the other kinds fall back only when they have nothing.
  const enoughCount = request.type === 'trending' ? request.limit : 1
  for (const fallback of fallbacks) {
    // With a limit of 5, trending goes on to its backfill at 4 products, while similar stops at 1.
    if (recommendations.length >= enoughCount) break
    const fallbackProducts = await bestProducts(fallback)
    // A fallback that finds nothing isn't named, and the next one is tried.
    if (fallbackProducts.length > 0) fallbackUsed = FALLBACK_NAMES[fallback]
    recommendations.push(...fallbackProducts)
  }
  if (request.type === 'bundle' && !fallbackUsed && recommendations.length > 0) {
    // This only settles the name that is reported; the product found isn't added. The empty list
    // matters: with the bundle's own products excluded, there could seem to be nothing bought
    // together.
    const together = await bestProducts('together', 1, [])
    if (together.length === 0) fallbackUsed = FALLBACK_NAMES.similar
  }
  return { recommendations, fallbackUsed }
}
