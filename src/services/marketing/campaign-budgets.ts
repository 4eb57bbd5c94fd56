import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import { formatMoney } from '@/foundation/money/money'
import { getStoreCurrencyDescriptor } from '@/foundation/money/store-currencies'
import { createCampaignBudgetAllocationEntry } from '@/services/accounting/accounting-integration-service'
import {
  entryDate,
  entryNumber,
  journalLines,
  postJournalEntryAtomic,
  resolveAccountIds,
} from '@/services/accounting/posting-engine'

const campaign = (campaignId: string, storeId: string) => ({
  id: campaignId,
  store_id: storeId,
  environment: 'production',
})

/** Moves a prepaid budget, or its increase, from the bank to prepaid expenses. False when nothing was posted. */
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
    if (!account) {
      console.error('Prepaid expense account (1401) not found')
      return false
    }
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
    const isPosted = await createCampaignBudgetAllocationEntry(campaignId, amount, storeId, isIncrease)
    if (isPosted)
      console.log(`Campaign ${campaignId} budget ${isIncrease ? 'increased by' : 'allocated:'} ${amount}`)
    return isPosted
  } catch (error) {
    console.error('Error allocating campaign budget:', error)
    return false
  }
}

/** Moves what a prepaid budget no longer needs back to the bank. False when nothing was posted. */
export async function reduceCampaignBudget(
  campaignId: string,
  amount: number,
  storeId: string,
): Promise<boolean> {
  try {
    await setStoreContext(storeId)
    const accounts = await resolveAccountIds(storeId, ['1401', '1002'])
    if (accounts.size < 2) {
      console.error('Required accounts (1401, 1002) not found')
      return false
    }
    const { data } = await filterProduction(
      backendClient.from('campaigns').select('name').eq('id', campaignId).eq('store_id', storeId),
    ).maybeSingle()
    const name = data?.name || `Campaign #${campaignId}`
    const money = formatMoney(amount, await getStoreCurrencyDescriptor(storeId))
    await postJournalEntryAtomic(
      storeId,
      {
        entry_number: entryNumber('CAM-REDUCE'),
        entry_date: entryDate(),
        description: `Campaign budget decrease - ${name} - Reduction ${money}`,
        reference_type: 'CAMPAIGN_BUDGET_DECREASE',
        reference_id: null,
        status: 'POSTED',
      },
      journalLines(accounts, [
        { code: '1002', side: 'debit', amount, description: 'Campaign budget reduction (refund to bank)' },
        {
          code: '1401',
          side: 'credit',
          amount,
          description: 'Campaign budget reduction (decrease prepaid)',
        },
      ]),
    )
    console.log(`Campaign ${campaignId} budget reduced by: ${amount}`)
    return true
  } catch (error) {
    console.error('Error reducing campaign budget:', error)
    return false
  }
}
