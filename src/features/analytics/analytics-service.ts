/*
 * Defines the queries behind the analytics page: the store's own figures for a period, and the
 * results of its Google Ads campaigns. Both keys begin with the store id, so stores do not share
 * cached results, and a gcTime of 0 drops a result as soon as nothing uses it.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { getGoogleAdsPerformance } from '@/services/integrations/google-ads'
import { type AnalyticsPeriod, summarizeAnalytics } from './analytics-summary'

async function getStoreAnalytics(storeId: string, period: AnalyticsPeriod) {
  // Awaited before the rpc call, so that the call is made with this store's context already set.
  await setStoreContext(storeId)
  const sums = unwrap(
    await backendClient.rpc('get_store_analytics', {
      p_store_id: storeId,
      p_from: period.from,
      p_to: period.to,
    }),
  )
  return summarizeAnalytics(sums, period)
}

export const storeAnalyticsQuery = (storeId: string, period: AnalyticsPeriod) =>
  queryOptions({
    queryKey: [storeId, 'analytics', period],
    queryFn: () => getStoreAnalytics(storeId, period),
    gcTime: 0,
  })

async function getPaidCampaigns(storeId: string) {
  // Most stores have no ad account, and being told so is no system error.
  const answer = await getGoogleAdsPerformance(storeId, 'LAST_30_DAYS', { skipLog: true })
  // Costs arrive in millionths of the currency unit, so 2,500,000 becomes 2.5. Missing figures
  // count as 0, and no answer gives an empty list. The position tells apart campaigns whose names
  // are equal or missing.
  return (answer?.rows ?? []).map(({ campaign, metrics }, position) => ({
    position,
    currency: answer?.currency,
    name: campaign?.name || '—',
    spend: Number(metrics?.costMicros ?? 0) / 1_000_000,
    value: Number(metrics?.conversionsValue ?? 0),
  }))
}

/**
 * Retries are off, so a store without an ad account gets its failure at once instead of after
 * repeated attempts.
 */
export const paidCampaignsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'analytics', 'paid-campaigns'],
    queryFn: () => getPaidCampaigns(storeId),
    gcTime: 0,
    retry: false,
  })
