/*
 * Describes how to fetch one order by its id; the id is part of the key, so orders are cached
 * apart.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

export const marketplaceOrderQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['operator', 'marketplace-order', orderId],
    queryFn: async () =>
      unwrap(await backendClient.rpc('marketplace_order_details', { p_order_id: orderId })),
  })
