/*
 * Gives a store's customers their RFM scores and segments, and sums up the customers and revenue
 * of each segment. Scores come from a backend procedure and are joined to the purchase data by
 * customer id; if either call fails, the client reads the purchase data again and scores it
 * itself. The distribution comes from a procedure of its own and has no such fallback. Both reads
 * set the store context first and are also offered as queries.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  type CustomerWithPurchases,
  getCustomersWithPurchaseData,
} from '@/services/customers/customer-statistics'
import { calculateRfmScores, type RfmFigures, rfmScore } from '@/services/customers/rfm-scoring'
import { isRfmSegment, RFM_SEGMENT_NAMES, type RfmSegment } from '@/services/customers/rfm-segments'

/** A customer whom the backend didn't score has none of the RFM figures. */
export type CustomerWithRfm = Omit<CustomerWithPurchases, keyof RfmFigures> & Partial<RfmFigures>

export interface RfmSegmentShare {
  name: RfmSegment
  count: number
  revenue: number
  /**
   * From 0 to 100 and not rounded: 5 of 20 customers give 25. It is 0 when no customer is counted.
   */
  percentage: number
}

export interface RfmSegmentDistribution {
  totalCustomers: number
  segmentCounts: Record<string, number>
  segmentRevenue: Record<string, number>
  /** All eleven, in their fixed order. */
  segments: RfmSegmentShare[]
}

async function scoredByBackend(storeId: string): Promise<CustomerWithRfm[]> {
  const [customers, response] = await Promise.all([
    getCustomersWithPurchaseData(storeId),
    backendClient.rpc('get_customer_rfm', { p_store_id: storeId, p_environment: 'production' }),
  ])
  // `unwrap` throws if the procedure failed, which sends `getCustomersWithRfm` to its fallback.
  const scores = new Map(unwrap(response).map((row) => [row.customer_id, row]))
  // The segment and the days that come with the purchase data are taken off first, so that a
  // customer without a usable score doesn't show them as if the backend had given them.
  return customers.map(({ rfm_segment: _segment, days_since_last_purchase: _days, ...customer }) => {
    const row = scores.get(customer.id)
    if (!row || !isRfmSegment(row.rfm_segment)) return customer
    return {
      ...customer,
      rfm_score: rfmScore(row.r_score, row.f_score, row.m_score),
      rfm_segment: row.rfm_segment,
      days_since_last_purchase: row.recency_days,
    }
  })
}

/** The store's customers with their scores and segments: the backend's, or the client's own if that fails. */
export async function getCustomersWithRfm(storeId: string): Promise<CustomerWithRfm[]> {
  await setStoreContext(storeId)
  try {
    return await scoredByBackend(storeId)
  } catch (error) {
    console.error('Error getting customers with RFM (server), falling back to client calc:', error)
  }
  try {
    // Reads the purchase data afresh, since the failed attempt hands nothing on. If this fails
    // too, the error is thrown, so that callers don't mistake a failure for a store without
    // customers.
    return calculateRfmScores(await getCustomersWithPurchaseData(storeId))
  } catch (error) {
    console.error('Error getting customers with RFM (fallback):', error)
    throw error
  }
}

/** Always stale, since any sale can move a customer to another segment. */
export const customersWithRfmQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'customers', 'rfm'],
    queryFn: () => getCustomersWithRfm(storeId),
    staleTime: 0,
  })

export async function getRfmSegmentDistribution(storeId: string): Promise<RfmSegmentDistribution> {
  await setStoreContext(storeId)
  const rows = unwrap(
    await backendClient.rpc('customer_segment_figures', { p_store_id: storeId }),
    'Error getting RFM segment distribution:',
  )
  // Sums all rows, so a row with a segment name that is not in `RFM_SEGMENT_NAMES` would count
  // here without getting an entry below.
  const totalCustomers = rows.reduce((sum, row) => sum + row.customers, 0)
  const segments = RFM_SEGMENT_NAMES.map((name) => {
    // A segment without a row still gets an entry, with zeros, so lookups by any known name
    // succeed.
    const { customers: count = 0, revenue = 0 } = rows.find((row) => row.segment === name) ?? {}
    return { name, count, revenue, percentage: totalCustomers ? (count / totalCustomers) * 100 : 0 }
  })
  return {
    totalCustomers,
    segmentCounts: Object.fromEntries(segments.map(({ name, count }) => [name, count])),
    segmentRevenue: Object.fromEntries(segments.map(({ name, revenue }) => [name, revenue])),
    segments,
  }
}

export const rfmDistributionQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'customers', 'segments'],
    queryFn: () => getRfmSegmentDistribution(storeId),
    staleTime: 0,
  })
