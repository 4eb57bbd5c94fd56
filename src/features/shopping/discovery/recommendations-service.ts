/*
 * Fetches product recommendations and the choices a user can request them for. A request goes to
 * the recommendation-engine edge function, which answers with ids, scores and reasons; names and
 * images are then looked up in inventory_view and merged in. The two exported query builders wrap
 * these reads for React Query, under keys that begin with the store id and 'discovery'.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { containing } from '@/foundation/backend/search-filter'
import { unwrap } from '@/foundation/backend/unwrap'
import { getAllCustomersForStore } from '@/services/customers/customers-service'

/**
 * The type does not tie itself to an id, so the caller must supply the fitting one: customerId for
 * 'personalized', none for 'trending', productId for the rest.
 */
export interface RecommendationRequest {
  type: 'trending' | 'similar' | 'next' | 'also-bought' | 'personalized' | 'bundle'
  productId?: string
  customerId?: string
}

interface Recommendation {
  productId: string
  score: number
  reason: string
}

export type EnrichedRecommendation = Recommendation & { productName: string; productImage: string | null }

/** Keeps the engine's order, and drops products that have left the catalogue. */
async function enrichRecommendations(items: Recommendation[]): Promise<EnrichedRecommendation[]> {
  // Skips the lookup when there is nothing to look up.
  if (items.length === 0) return []
  const ids = items.map((item) => item.productId)
  const products = unwrap(
    await backendClient.from('inventory_view').select('product_id, name, image').in('product_id', ids),
    'Error fetching product data:',
  )
  // flatMap maps and filters in one pass: a match yields one merged item, a miss yields an empty
  // array that vanishes. Ten recommendations with two unknown products give eight items.
  return items.flatMap((item) => {
    const product = products.find((one) => one.product_id === item.productId)
    return product ? [{ ...item, productName: product.name, productImage: product.image }] : []
  })
}

export async function getRecommendations(storeId: string, request: RecommendationRequest) {
  await setStoreContext(storeId)
  // Asks for at most ten, and enrichment runs afterwards, so the final list can be shorter. A
  // missing recommendations field is treated as an empty list.
  const answer = await invokeEdgeFunction<{
    recommendations?: Recommendation[]
    fallbackUsed?: string | null
  }>('recommendation-engine', { storeId, ...request, limit: 10 })
  return {
    items: await enrichRecommendations(answer.recommendations ?? []),
    fallbackUsed: answer.fallbackUsed,
  }
}

/**
 * The request object is part of the key and is compared by content, so an equal object built on
 * the next render does not refetch. With gcTime 0 a result is dropped once no component uses it,
 * and with retry off a failure shows at once.
 */
export const recommendationsQuery = (storeId: string, request: RecommendationRequest) =>
  queryOptions({
    queryKey: [storeId, 'discovery', request],
    queryFn: () => getRecommendations(storeId, request),
    gcTime: 0,
    retry: false,
  })

async function getProductChoices(storeId: string, search: string) {
  await setStoreContext(storeId)
  const products = backendClient
    .from('products')
    .select('id, name')
    .eq('store_id', storeId)
    .eq('is_active', true)
    .is('deleted_at', null)
  // Sorting before the limit means that, beyond 1000 matches, the alphabetically first ones are
  // kept. Typing a longer search brings the others within reach.
  const rows = unwrap(
    await products.ilike('name', containing(search)).order('name').limit(1000),
    'Error fetching products:',
  )
  return rows.map(({ id, name }) => ({ value: id, label: name }))
}

/**
 * Loads the store's customers and narrows them here to the active ones. The email goes into
 * keywords as well as the description, so that the chooser can match on it.
 */
async function getCustomerChoices(storeId: string) {
  return (await getAllCustomersForStore(storeId))
    .filter((customer) => customer.status === 'active')
    .map(({ id, name, email }) => ({
      value: id,
      label: name,
      description: email ?? undefined,
      keywords: [email ?? ''],
    }))
    .sort((a, b) => a.label.localeCompare(b.label))
}

/** Products are searched on the server, customers in the chooser. */
export const choicesQuery = (storeId: string, subject: 'product' | 'customer', search: string) =>
  queryOptions({
    queryKey: [storeId, 'discovery', 'choices', subject, search],
    // Customers ignore the search text. The chooser never sets it for them, so their key stays the
    // same and the list is not fetched again while the user types.
    queryFn: () => (subject === 'product' ? getProductChoices(storeId, search) : getCustomerChoices(storeId)),
    staleTime: 0,
  })
