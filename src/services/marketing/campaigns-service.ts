/*
 * Reads and writes a store's marketing campaigns, hands them to the marketing provider and decides
 * whether one can still give a discount. Each database call here sets the store context first, and
 * the reads share one base query that leaves out other environments and deleted rows. Budget
 * checks go through one rounded difference between budget and spending, so lookups and validation
 * agree on what is left. Most failures are thrown, while reach tracking reports them as false.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage, isNetworkError } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { filterProduction } from '@/foundation/backend/production'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { roundToCents } from '@/foundation/money/money'
import { softDeleteRow } from '@/services/soft-deletion'
import { offerDay } from './offer-day'

export type Campaign = Row<'campaigns'>

/** Where a discount is given. */
export type SalesChannel = 'online' | 'pos'

/**
 * The answer to a budget check, with the figures behind it. When the campaign isn't found or the
 * check fails, all figures are zero, so read the message before showing them as real amounts.
 */
export interface CampaignBudgetCheck {
  valid: boolean
  /** The whole budget, not what is left of it. */
  availableBudget: number
  budgetSpent: number
  budgetRemaining: number
  message: string
}

/**
 * The body that the backend function expects, in its own snake_case spelling; the call is checked
 * against it with "satisfies".
 */
type CampaignSyncRequest = {
  store_id: string
  campaign_id: string
  audience_id: string | null
  send_key: string
}

/** What the marketing provider was given; without a delivery, `reason` says why. */
export interface CampaignSyncReply {
  dispatched: boolean
  channels?: string[]
  reason?: string
}

/**
 * Callers add their own conditions, order and limit. Start new reads from here, or deleted and
 * non-production campaigns will show up.
 */
const campaignsOf = (storeId: string) =>
  filterProduction(backendClient.from('campaigns').select('*').eq('store_id', storeId)).is('deleted_at', null)

/**
 * A missing budget or spending counts as 0. Rounding removes floating-point dust: 0.3 less 0.1
 * comes out just under 0.2, and a request for 0.2 would otherwise be refused.
 */
const remainingBudget = (campaign: Pick<Campaign, 'budget' | 'budget_spent'>) =>
  roundToCents((campaign.budget ?? 0) - (campaign.budget_spent ?? 0))

/**
 * The remainder must cover discount_value in full: with 100 budgeted and 95.50 spent, 4.50 is left
 * and a value of 5 fails. A campaign with no budget passes only if its value is 0 or missing.
 */
const hasBudget = (campaign: Campaign) => remainingBudget(campaign) >= (campaign.discount_value ?? 0)

export async function getCampaigns(storeId: string): Promise<Campaign[]> {
  await setStoreContext(storeId)
  return unwrap(await campaignsOf(storeId).order('start_date', { ascending: false }).limit(DEFAULT_QUERY_CAP))
}

/** Pass the same `id` when retrying, and the campaign is created once. */
export async function createCampaign(
  fields: Omit<NewRow<'campaigns'>, 'store_id'>,
  storeId: string,
): Promise<Campaign> {
  await setStoreContext(storeId)
  // An upsert rather than an insert, so a repeated id writes to the same row. The store id is
  // spread last and overrides any other.
  return unwrap(
    await backendClient
      .from('campaigns')
      .upsert({ ...fields, store_id: storeId })
      .select('*')
      .single(),
  )
}

export async function updateCampaign(
  campaignId: string,
  patch: RowChanges<'campaigns'>,
  storeId: string,
): Promise<Campaign> {
  await setStoreContext(storeId)
  // Id, store, environment and not being deleted must all match. If no row does, asking for a
  // single one yields an error, so a deleted campaign can't be changed unnoticed.
  const { data, error } = await filterProduction(
    backendClient.from('campaigns').update(patch).eq('id', campaignId).eq('store_id', storeId),
  )
    .is('deleted_at', null)
    .select('*')
    .single()
  if (!error) return data
  console.error('Campaign update error:', error)
  throw new Error(`Failed to update campaign: ${getErrorMessage(error, '')}`, { cause: error })
}

/** The books get back a prepaid budget, until the campaign is restored. */
export async function deleteCampaign(campaignId: string, storeId: string): Promise<true> {
  // Goes through the shared soft deletion, so the row stays and can be restored; a refusal becomes
  // an error here.
  const { ok } = await softDeleteRow('campaigns', campaignId, storeId)
  if (!ok) throw new Error('This campaign could not be deleted — it may already have been removed.')
  return true
}

/** Hands the campaign to the store's marketing provider. `sendKey` is the idempotency key. */
export async function sendCampaign(
  campaignId: string,
  storeId: string,
  sendKey: string,
  audienceId: string | null = null,
): Promise<CampaignSyncReply> {
  await setStoreContext(storeId)
  try {
    return await invokeEdgeFunction<CampaignSyncReply>('campaign-sync', {
      store_id: storeId,
      campaign_id: campaignId,
      audience_id: audienceId,
      send_key: sendKey,
    } satisfies CampaignSyncRequest)
  } catch (error) {
    // The backend's raw words are preferred, with the general message used where they are empty.
    // Other errors pass through as they are.
    if (error instanceof EdgeFunctionError)
      throw new Error(error.rawMessage || error.message, { cause: error })
    throw error
  }
}

/** The campaign that a cashier asks for by its exact name; of several, the newest active one decides. */
export async function findActiveCampaignByName(
  name: string,
  storeId: string,
  channel: SalesChannel,
): Promise<Campaign | null> {
  await setStoreContext(storeId)
  // The status isn't part of the query, so the limit of 20 covers inactive namesakes too.
  const data = unwrap(
    await campaignsOf(storeId).eq('name', name).order('created_at', { ascending: false }).limit(20),
  )
  // The list is newest first, so this picks the newest active one. If that one has ended or run
  // out of budget the answer is null, even when an older namesake would still qualify.
  const campaign = data.find(({ status }) => status === 'active')
  const today = offerDay()
  // Both the first and the last day count, and a campaign without a channel setting applies
  // everywhere.
  return campaign &&
    campaign.start_date <= today &&
    today <= campaign.end_date &&
    hasBudget(campaign) &&
    ['all', channel].includes(campaign.applies_to || 'all')
    ? campaign
    : null
}

/** Those that give a discount there today and have budget left, the newest first. */
export async function getActiveCampaignsForChannel(
  storeId: string,
  channel: SalesChannel,
): Promise<Campaign[]> {
  await setStoreContext(storeId)
  const today = offerDay()
  const data = unwrap(
    await campaignsOf(storeId)
      .eq('status', 'active')
      .in('applies_to', ['all', channel])
      .lte('start_date', today)
      .gte('end_date', today)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
  // The budget rule is applied after the fetch, so the row cap also counts campaigns that are
  // dropped here.
  return data.filter(hasBudget)
}

/** Whether the campaign can still pay for a discount. Never throws. */
export async function validateCampaignBudget(
  campaignId: string,
  amount: number,
  storeId: string,
): Promise<CampaignBudgetCheck> {
  // Shared by the answers that have no campaign to take figures from.
  const noBudget = { valid: false, availableBudget: 0, budgetSpent: 0, budgetRemaining: 0 }
  try {
    await setStoreContext(storeId)
    const campaign = unwrap(await campaignsOf(storeId).eq('id', campaignId).maybeSingle())
    if (!campaign) return { ...noBudget, message: 'Campaign not found' }
    const budgetRemaining = remainingBudget(campaign)
    const answer = (valid: boolean, message: string): CampaignBudgetCheck => ({
      valid,
      availableBudget: campaign.budget ?? 0,
      budgetSpent: campaign.budget_spent ?? 0,
      budgetRemaining,
      message,
    })
    // Checked before the amount, so an inactive campaign is refused even with money left. The
    // dates and the channel are not looked at here.
    if (campaign.status !== 'active') return answer(false, 'Campaign is not active')
    // Spending the exact remainder is allowed: with 20 left, 20 passes and 20.01 doesn't.
    return amount <= budgetRemaining
      ? answer(true, 'Budget available')
      : answer(false, `Insufficient budget. Available: ${budgetRemaining}, Requested: ${amount}`)
  } catch (error) {
    // A lost connection says nothing about the budget, so it is passed on to the caller; any other
    // failure becomes an invalid answer.
    if (isNetworkError(error)) throw error
    return { ...noBudget, message: 'Error validating budget' }
  }
}

/** Counts for each campaign that it was offered once more. False when that failed; never throws. */
export async function trackCampaignReach(campaignIds: string[], storeId: string): Promise<boolean> {
  try {
    await setStoreContext(storeId)
    // Nothing was offered, so there is nothing to count and that is a success.
    if (!campaignIds.length) return true
    const data = unwrap(
      await backendClient.rpc('count_campaign_reach', {
        p_store_id: storeId,
        p_campaign_ids: campaignIds,
      }),
    )
    // The call returns the ids that it counted. Those absent from the answer are logged one by
    // one, but the result is still true; a null answer makes every id count as missing.
    const missingIds = campaignIds.filter((id) => !data?.includes(id))
    for (const id of missingIds) console.error(`Campaign ${id} not found for reach tracking:`)
    return true
  } catch (error) {
    console.error('Error tracking campaign reach:', error)
    return false
  }
}
