/*
 * Loads a store's scored customers and turns them into recommendations per customer, per segment,
 * and counts per priority. The async functions each fetch on their own, so calling several repeats
 * the work. The query derives all three results from a single fetch.
 */
import { queryOptions } from '@tanstack/react-query'
import {
  type CustomerWithRfm,
  customersWithRfmQuery,
  getCustomersWithRfm,
} from '@/services/customers/customer-rfm'
import { countPriorities } from '@/services/customers/follow-ups'
import { recommendForCustomers, recommendForSegments } from '@/services/customers/recommendations'

export const getCustomerRecommendations = async (storeId: string) =>
  recommendForCustomers(await getCustomersWithRfm(storeId))

export const getSegmentRecommendations = async (storeId: string) =>
  recommendForSegments(await getCustomerRecommendations(storeId))

export const countFollowUpsByPriority = async (storeId: string) =>
  countPriorities(await getCustomerRecommendations(storeId))

/**
 * Segments and counts build on the ranked customers, so these come first. Being a module-level
 * function, it keeps its identity between renders, and React Query need not run it again for
 * unchanged data.
 */
function recommend(scoredCustomers: CustomerWithRfm[]) {
  const customers = recommendForCustomers(scoredCustomers)
  return { customers, segments: recommendForSegments(customers), counts: countPriorities(customers) }
}

/** All three from one scoring of the customers, which the customer list shares. */
export const recommendationsQuery = (storeId: string) =>
  queryOptions({ ...customersWithRfmQuery(storeId), select: recommend })
