import type { PostgrestSingleResponse } from '@supabase/postgrest-js'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { forStore } from '@/services/accounting/posting-engine'

// The backend derives these entries from their stored record, so call them after the write. Each returns the id of
// the entry, or null when the ledger was up to date.

async function entryOf(
  rule: string,
  posting: PromiseLike<PostgrestSingleResponse<string | null>>,
): Promise<string | null> {
  return unwrap(await posting, `Error in ${rule}:`) || null
}

/** Posts a paid expense, or the adjustment that its edit, deletion or restoration calls for. */
export function createExpenseJournalEntry(expenseId: string, storeId: string): Promise<string | null> {
  const request = backendClient.rpc('post_expense_journal', { p_store_id: storeId, p_expense_id: expenseId })
  return entryOf('createExpenseJournalEntry', forStore(request, storeId))
}

/** Posts what is new of a receivable: its amount, payments, write-off or reversal. */
export function createCollectionJournalEntries(
  collectionId: string,
  storeId: string,
): Promise<string | null> {
  const request = backendClient.rpc('post_collection_journal', {
    p_store_id: storeId,
    p_collection_id: collectionId,
  })
  return entryOf('createCollectionJournalEntries', forStore(request, storeId))
}

/** Posts a prepaid budget or its change, a reduction as a negative amount; never more than the campaign accounts for. */
export function createCampaignBudgetAllocation(
  campaignId: string,
  amount: number,
  storeId: string,
  isIncrease = false,
): Promise<string | null> {
  const request = backendClient.rpc('post_campaign_budget_journal', {
    p_store_id: storeId,
    p_campaign_id: campaignId,
    p_change: amount,
    p_is_increase: isIncrease,
  })
  return entryOf('createCampaignBudgetAllocation', forStore(request, storeId))
}
