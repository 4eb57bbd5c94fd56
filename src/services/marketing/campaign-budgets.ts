/*
 * Keeps the books in step with a campaign's prepaid budget. Allocation checks that the prepaid
 * account exists, marks the campaign on its first allocation and then posts the entry; a reduction
 * posts a negative amount. Both set the store context first, and both log a failure and return
 * false instead of throwing, so callers must look at the result.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { createCampaignBudgetAllocationEntry } from '@/services/accounting/accounting-integration-service'
import { createCampaignBudgetAllocation } from '@/services/accounting/event-postings'
import { resolveAccountIds } from '@/services/accounting/posting-engine'

/**
 * The filter that pins an update to one campaign, in this store and in production; the id alone is
 * not relied on.
 */
const campaign = (campaignId: string, storeId: string) => ({
  id: campaignId,
  store_id: storeId,
  environment: 'production',
})

/** Moves a prepaid budget, or its increase, from the bank to prepaid expenses. False when that failed. */
export async function allocateCampaignBudget(
  campaignId: string,
  amount: number,
  storeId: string,
  isIncrease = false,
): Promise<boolean> {
  try {
    await setStoreContext(storeId)
    const { data: account } = await backendClient
      .from('chart_of_accounts')
      .select('id')
      .eq('store_id', storeId)
      .eq('account_code', '1401')
      .maybeSingle()
    // Without the account there is nothing to link or post to, so this stops before the campaign
    // is touched.
    if (!account) {
      console.error('Prepaid expense account (1401) not found')
      return false
    }
    // An increase skips this, since the first allocation has already marked the campaign as
    // prepaid and linked its account.
    if (!isIncrease) {
      const { error } = await backendClient
        .from('campaigns')
        .update({ budget_type: 'prepaid', budget_account_id: account.id })
        .match(campaign(campaignId, storeId))
      if (error) {
        console.error('Failed to update campaign budget allocation:', error)
        return false
      }
    }
    // The posting reports its own success, and that answer becomes the result.
    const isPosted = await createCampaignBudgetAllocationEntry(campaignId, amount, storeId, isIncrease)
    if (isPosted)
      console.log(`Campaign ${campaignId} budget ${isIncrease ? 'increased by' : 'allocated:'} ${amount}`)
    return isPosted
  } catch (error) {
    console.error('Error allocating campaign budget:', error)
    return false
  }
}

/** Moves what a prepaid budget no longer needs back to the bank, once the lower budget is saved. False when that failed. */
export async function reduceCampaignBudget(
  campaignId: string,
  amount: number,
  storeId: string,
): Promise<boolean> {
  try {
    await setStoreContext(storeId)
    const accounts = await resolveAccountIds(storeId, ['1401', '1002'])
    // Only accounts that were found are counted, so fewer than two means that one side of the
    // entry is missing.
    if (accounts.size < 2) {
      console.error('Required accounts (1401, 1002) not found')
      return false
    }
    // The caller passes the reduction as a positive number and the sign is turned here: 40 is
    // posted as -40.
    await createCampaignBudgetAllocation(campaignId, -amount, storeId)
    console.log(`Campaign ${campaignId} budget reduced by: ${amount}`)
    return true
  } catch (error) {
    console.error('Error reducing campaign budget:', error)
    return false
  }
}
