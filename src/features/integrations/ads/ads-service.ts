import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'
import type { AdGoal } from '@/services/integrations/ad-prompts'
import type { AdPlatform } from './ad-platform'

const BUILD_TIMEOUT_MS = 90_000

export interface AdsRule {
  id: string
  name: string
  template_key: string
  enabled: boolean
}

export interface AdsAutonomousConfig {
  enabled: boolean
  max_monthly_spend_usd: number
  approval_threshold_usd: number | null
  constraints: { marginFloorPct?: number; minStockUnits?: number; maxSingleWriteUsd?: number }
}

export interface AdCampaignDraft {
  campaign: { name: string; type: string; daily_budget_usd: number }
  goal_alignment: string
  variants: { label: string; headlines: string[]; descriptions: string[] }[]
  notes: string
}

interface CampaignRow {
  name?: string
  status?: string
}

/** The key of one operation's answer, or of all of a platform's, without the store's id. */
export const adsKey = ({ id }: AdPlatform, op?: string) => (op ? ['ads', id, op] : ['ads', id])

export const adsQuery = <Answer>(platform: AdPlatform, storeId: string, op: string) =>
  queryOptions({
    queryKey: [storeId, ...adsKey(platform, op)],
    queryFn: () => platform.call<Answer>({ storeId, op }),
    retry: false,
  })

export const rulesQuery = (platform: AdPlatform, storeId: string) =>
  adsQuery<{ rules: AdsRule[]; templates: Record<string, { label: string }> }>(
    platform,
    storeId,
    'list_rules',
  )

export const autonomousQuery = (platform: AdPlatform, storeId: string) =>
  adsQuery<{ config: AdsAutonomousConfig | null }>(platform, storeId, 'get_autonomous')

export const heldChangesQuery = (platform: AdPlatform, storeId: string) =>
  adsQuery<{ changes: { id: string; summary: string }[] }>(platform, storeId, 'list_held_changes')

export const campaignsQuery = (platform: AdPlatform, storeId: string) =>
  adsQuery<{ campaigns: (CampaignRow & { campaign?: CampaignRow })[] }>(platform, storeId, 'listCampaigns')

export const performanceQuery = (platform: AdPlatform, storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...adsKey(platform, 'getPerformance')],
    queryFn: () => platform.performance(storeId),
    retry: false,
  })

async function listAdsActivePromotions(storeId: string) {
  await setStoreContext(storeId)
  const { data } = await backendClient.rpc('ads_active_promotions', { p_store_id: storeId, p_days_ahead: 30 })
  return (data ?? []).flatMap(({ id, name, ...rest }) => (id && name ? [{ id, name, ...rest }] : []))
}

export const promotionsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'ads', 'promotions'], queryFn: () => listAdsActivePromotions(storeId) })

/** Accepts the terms if need be, and leaves for the platform's sign-in page. */
export async function startConnection(
  platform: AdPlatform,
  storeId: string,
  hasAccepted: boolean,
  target?: string,
) {
  if (!hasAccepted) await platform.call({ storeId, action: 'accept_aup' })
  location.assign((await platform.call<{ url: string }>({ storeId, action: 'authorize_url', target })).url)
}

export async function buildAdCampaign(
  platform: AdPlatform,
  storeId: string,
  request: { goal: AdGoal; description: string; search: boolean; promotionId?: string },
): Promise<{ draft: AdCampaignDraft; grounding_used: string }> {
  const token = (await backendClient.auth.getSession()).data.session?.access_token ?? ''
  const provider = platform.id === 'meta' ? 'meta' : undefined
  const response = await fetchFromServer(`${settings.platformApiUrl}/v1/assistant/build-ad-campaign`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'x-auth-token': token, 'x-store-id': storeId },
    body: JSON.stringify({ store_id: storeId, ...request, variants: 3, provider }),
    signal: AbortSignal.timeout(BUILD_TIMEOUT_MS),
  })
  const body = await response.json()
  if (!response.ok || body.error) throw new Error(body.error?.message || 'Ad build failed')
  return body
}
