/*
 * Calls the backend's Google Ads function and gives every failure one error type. The message is
 * made readable and a code is kept where the backend supplied one, so callers can branch on it.
 */
import {
  type EdgeCallOptions,
  EdgeFunctionError,
  getEdgeErrorMessage,
  invokeEdgeFunction,
} from '@/foundation/backend/edge-functions'

export class AdsRequestError extends Error {
  override readonly name: string = 'AdsRequestError'

  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message)
  }
}

/** One campaign. The provider sends 64-bit numbers as text. */
export interface GoogleAdsPerformanceRow {
  campaign?: { name?: string; resourceName?: string }
  /**
   * Any of these may be missing or text, so convert before adding up. Costs are in millionths of
   * the currency unit: "2500000" is 2.50.
   */
  metrics?: Partial<Record<'costMicros' | 'clicks' | 'conversions' | 'conversionsValue', number | string>>
}

export async function callGoogleAds<Answer>(
  body: Record<string, unknown>,
  options?: EdgeCallOptions,
): Promise<Answer> {
  try {
    // The await is needed: without it a rejection would leave the function before the catch could
    // translate it.
    return await invokeEdgeFunction<Answer>('google-ads', body, options)
  } catch (error) {
    // Only the backend's own error type carries a code; other failures leave it undefined.
    const code = error instanceof EdgeFunctionError ? error.code : undefined
    throw new AdsRequestError(getEdgeErrorMessage(error, 'google-ads request failed'), code)
  }
}

export const getGoogleAdsPerformance = (
  storeId: string,
  dateRange = 'LAST_30_DAYS',
  options?: EdgeCallOptions,
) =>
  callGoogleAds<{ rows?: GoogleAdsPerformanceRow[]; currency?: string } | null>(
    { storeId, op: 'getPerformance', dateRange },
    options,
  )
