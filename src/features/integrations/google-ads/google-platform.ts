/*
 * Describes Google to the ads screens that work with a platform object: display texts, the service
 * call, performance figures and help topics. Components and key helpers take this object as a
 * parameter instead of naming Google themselves. The health query is defined beside it and uses
 * the same service function and key helper.
 */
import { queryOptions } from '@tanstack/react-query'
import { callGoogleAds, getGoogleAdsPerformance } from '@/services/integrations/google-ads'
import type { AdPlatform } from '../ads/ad-platform'
import { adsReferenceTopics } from '../ads/ads-reference'
import { adsKey } from '../ads/ads-service'

export interface GoogleAdsHealth {
  /**
   * customerId can be absent although connected is true, so code that needs an account has to test
   * both.
   */
  ads: { connected: boolean; customerId?: string | null }
  dm: { connected: boolean }
  aup: { accepted: boolean }
  guard: { writeDisabled: boolean; reason?: string | null }
}

export const GOOGLE: AdPlatform = {
  id: 'google',
  company: 'Google',
  network: 'Google',
  title: 'Google Ads',
  adsName: 'Google Ads',
  conversionsHeader: 'Conversions',
  automationPreamble:
    "This is a Google Ads automation. It runs on a schedule and reads the store's live data through the Ads Business-Schema (margin by product, stock at risk, campaign performance/ROAS on real margin, active promotions) to adjust Google Ads campaigns, budgets, bids, and negative keywords within the merchant's guardrails. Automation: ",
  automationExample:
    '“Every morning, pause any Shopping ad for a product under 15% margin or below 5 units in stock, and raise bids 10% on my best-converting in-stock products.”',
  call: callGoogleAds,
  // Converts the service's rows into flat results with plain numbers. A missing answer or missing
  // rows gives an empty list and an undefined currency instead of an error.
  async performance(storeId) {
    const answer = await getGoogleAdsPerformance(storeId)
    // Cost arrives in millionths of a currency unit, so a costMicros of 2500000 becomes 2.5.
    // Number also accepts figures sent as strings, and a missing metric counts as 0. An empty name
    // shows as a dash because || replaces it, whereas ?? in the key replaces only null and
    // undefined.
    const results = (answer?.rows ?? []).map(({ campaign, metrics }) => ({
      key: campaign?.resourceName ?? campaign?.name ?? '',
      name: campaign?.name || '—',
      spend: Number(metrics?.costMicros ?? 0) / 1_000_000,
      clicks: Number(metrics?.clicks ?? 0),
      conversions: Number(metrics?.conversions ?? 0),
      value: Number(metrics?.conversionsValue ?? 0),
    }))
    return { results, currency: answer?.currency }
  },
  referenceTopics: (name) =>
    adsReferenceTopics(name, {
      company: 'Google',
      connect: [
        'Connecting your account (and the Data Manager)',
        'Click Connect and sign in with the Google account that owns your ad account. Its ID is detected for you to pick.\nThe Data Manager reports your sales. It is a separate connection: connect it too.',
      ],
      campaigns:
        'The builder drafts a campaign type, a budget, ad groups and versions of the copy. An experiment follows the ads that you publish with exactly the headlines of its versions.',
      moreRules:
        '\n• Add search terms with 25 clicks and no sale as negative keywords.\n• Keep shopping coverage: ads paused for low stock run again once it is back.',
      conversions: [
        'Conversion tracking (and no GA4 needed)',
        "The storefront captures the Google click ID at checkout; a sale without one, in-store too, is matched by the customer's details. No analytics tag or linking is needed. After your first upload, new sales follow every hour.",
      ],
    }),
}

/**
 * The store id leads the key, so each store's health is cached separately.
 */
export const healthQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...adsKey(GOOGLE, 'health')],
    queryFn: () => callGoogleAds<GoogleAdsHealth>({ storeId, action: 'health' }),
  })
