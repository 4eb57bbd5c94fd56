/*
 * Fits Meta's ads backend to the interface that the shared ads screens work with. Requests go
 * through one caller, which turns any failure into a typed error that keeps the backend's code.
 * The status query relies on that code to tell a store that isn't connected from a real failure,
 * and `performance` turns Meta's rows into the common result fields.
 */
import { queryOptions } from '@tanstack/react-query'
import {
  type EdgeCallOptions,
  EdgeFunctionError,
  getEdgeErrorMessage,
  invokeEdgeFunction,
} from '@/foundation/backend/edge-functions'
import { AdsRequestError } from '@/services/integrations/google-ads'
import type { AdPlatform } from '../ads/ad-platform'
import { adsReferenceTopics } from '../ads/ads-reference'
import { adsKey } from '../ads/ads-service'

/**
 * A type of its own lets the status code below recognise Meta failures, while code that catches
 * the general ads error still catches these.
 */
class MetaAdsRequestError extends AdsRequestError {
  override readonly name = 'MetaAdsRequestError'
}

export interface MetaAdsStatus {
  connected: boolean
  /**
   * Null while `connected` is true means signed in with no account picked yet, which is what
   * brings up the picker.
   */
  ad_account_id: string | null
  pixel_id: string | null
  accounts: { id: string; name: string; currency?: string }[]
  businesses: { id: string; name: string }[]
}

/**
 * Figures may be missing or come as strings, so they have to be converted before anyone adds them
 * up.
 */
type PerformanceRow = Record<'campaign_id' | 'campaign_name', string> &
  Partial<Record<'spend' | 'clicks' | 'purchases' | 'purchase_value', number | string>>

const callMetaAds = <Answer>(body: Record<string, unknown>, options?: EdgeCallOptions) =>
  invokeEdgeFunction<Answer>('meta-ads', body, options).catch((error: unknown) => {
    // Other kinds of failure leave the code undefined, so they can't be mistaken for a store that
    // isn't connected.
    const code = error instanceof EdgeFunctionError ? error.code : undefined
    throw new MetaAdsRequestError(getEdgeErrorMessage(error, 'meta-ads request failed'), code)
  })

export const META: AdPlatform = {
  id: 'meta',
  company: 'Meta',
  network: 'Facebook and Instagram',
  title: 'Meta Ads (Facebook & Instagram)',
  adsName: 'Facebook & Instagram ads',
  conversionsHeader: 'Purchases',
  automationPreamble:
    "This is a Meta Ads (Facebook & Instagram) automation. It runs on a schedule and reads the store's live data through the Ads Business-Schema (margin by product, stock at risk, campaign performance/ROAS on real margin, active promotions) to adjust Meta ad campaigns, ad sets, budgets, and bids within the merchant's guardrails. Automation: ",
  automationExample:
    '“Pause any ad set for a product under 15% margin or below 5 units in stock, and raise budgets 10% on my best-converting in-stock products.”',
  call: callMetaAds,
  async performance(storeId) {
    const body = { storeId, op: 'getPerformance', datePreset: 'last_30d' }
    const { rows, currency } = await callMetaAds<{ rows: PerformanceRow[]; currency: string }>(body)
    // A spend of '12.50' becomes 12.5 and a missing one 0; without the fallback,
    // `Number(undefined)` would give NaN and spoil every sum. Meta's purchases fill the common
    // `conversions` field. An empty campaign name shows as a dash, and the id serves as the key.
    const results = rows.map((row) => ({
      key: row.campaign_id,
      name: row.campaign_name || '—',
      spend: Number(row.spend ?? 0),
      clicks: Number(row.clicks ?? 0),
      conversions: Number(row.purchases ?? 0),
      value: Number(row.purchase_value ?? 0),
    }))
    return { results, currency }
  },
  referenceTopics: (name) =>
    adsReferenceTopics(name, {
      company: 'Meta',
      connect: [
        'Connecting your account (one click, then pick)',
        'Sign in with the Facebook account that manages your advertising, then pick your ad account from the list. Its conversion pixel is found or created for you.',
      ],
      campaigns:
        'Meta organises advertising as campaign, ad set and ad. The builder drafts all three: an objective and a budget, the ad sets, and versions of the copy.',
      moreRules:
        '\nAn ad that was paused for low stock stays paused: once the product is back, switch it on in your ad account. Autonomous Marketing does that for you.',
      conversions: [
        'Conversion tracking (server-side)',
        "Matched sales, in-store too, are reported through Meta's Conversions API. There is no tag to set up, and it works even when browser tracking is blocked.",
      ],
      safety: "\n• Some actions wait for Meta's App Review of this platform's app.",
    }),
}

async function getMetaAdsStatus(storeId: string): Promise<MetaAdsStatus> {
  // Doubles as the answer for an unconnected store and as the defaults for a partial one, so the
  // lists can be read without null checks.
  const none = { connected: false, ad_account_id: null, pixel_id: null, accounts: [], businesses: [] }
  try {
    // Not being connected is no system error.
    const accounts = await callMetaAds<Partial<MetaAdsStatus>>(
      { storeId, action: 'list_accounts' },
      { skipLog: true },
    )
    // Later spreads win, so `connected` comes last: getting an answer at all is what proves the
    // connection. An answer holding only accounts keeps them and gets null ids and an empty
    // business list.
    return { ...none, ...accounts, connected: true }
  } catch (error) {
    // Just these two codes count as not connected. An error without a code becomes '' here,
    // matches neither and is thrown on.
    if (error instanceof MetaAdsRequestError && ['not_connected', 'aup_required'].includes(error.code ?? ''))
      return none
    // Rethrown so that the query fails; returning `none` would show a connected merchant the
    // connect button during an outage.
    throw error
  }
}

/**
 * The store id leads the key, so each store has its own cached status and switching stores can't
 * show another's.
 */
export const statusQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, ...adsKey(META, 'health')], queryFn: () => getMetaAdsStatus(storeId) })
