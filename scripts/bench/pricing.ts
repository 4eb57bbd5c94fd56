/*
 * Fills a store with customers, inventory, sales and pricing rules, then times storefront prices,
 * the cart list and six types of recommendation. Prices come from a direct database query, carts
 * through a signed-in client, and recommendations from the server's own function. One real
 * purchase supplies the product and the customer for them.
 */
import { recommend } from '../../backend/server/shopping/recommendations.ts'
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillPricing from './large-store/pricing.ts'
import fillSales from './large-store/sales.ts'

/** Recommendations over 100,000 sales, and a page of the storefront priced under 50 rules. */
export async function benchPricing(): Promise<string[]> {
  const {
    backend,
    id: storeId,
    token,
  } = await openLargeStore([fillCustomers, fillInventory, fillSales, fillPricing])
  try {
    const { database } = backend
    // The aliases are quoted because PostgreSQL folds unquoted names to lower case, and the row is
    // later spread into the recommendation options under these names.
    const [soldLine] = await database.query<{ productId: string; customerId: string }>(
      `select product_id as "productId", customer_id as "customerId" from app.purchase_lines($1)
       where customer_id is not null limit 1`,
      [storeId],
    )
    if (!soldLine) throw new Error('The large store has no sales')

    // Returns a function instead of running the query, so nothing starts before its turn to be
    // timed. A null shopper asks for a visitor's prices.
    const page = (shopper: string | null) => () =>
      database.query('select * from app.storefront_prices($1, array(select id from products limit 48), $2)', [
        storeId,
        shopper,
      ])
    const requests: Record<string, () => PromiseLike<unknown>> = {
      'A page of prices for a visitor': page(null),
      'A page of prices for a customer': page(soldLine.customerId),
      'The carts': () => backend.client(token).rpc('list_cart_lines', { p_store_id: storeId }).throwOnError(),
    }
    for (const type of ['trending', 'similar', 'next', 'also-bought', 'personalized', 'bundle'] as const)
      requests[`Recommendations, ${type}`] = () =>
        recommend(backend, storeId, { type, ...soldLine, limit: 10 })

    // Awaited so that the backend is not closed under a running request.
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
