/*
 * Lists a store's pending proposals with a description of each draft, and approves or rejects them
 * through database functions. Listing loads the proposals first; attachProposalDetails then groups
 * them by target_table, reads each group's drafts with one query and sets a detail function on the
 * proposals. The exported service functions await setStoreContext before they query, and the
 * detail readers rely on attachProposalDetails having done so.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshPricingCache } from '@/foundation/backend/edge-caches'
import { filterProduction } from '@/foundation/backend/production'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  describeGiftCard,
  describePricingRule,
  describePromotion,
  describeSearchRule,
  type Money,
  type ProposalDetail,
} from '@/services/assistant/proposal-details'

/**
 * DETAIL_READERS is a Record over this union, so a table added here doesn't compile until it has a
 * reader.
 */
export type ProposalTable = 'gift_cards' | 'promotions' | 'search_rules' | 'pricing_rules'
/** Put into words when shown, since the store's currency may load later. */
type Detail = (money: Money) => ProposalDetail

export type AiActionProposal = Row<'ai_action_proposals'> & { detail?: Detail }

/**
 * The cap applies after the newest-first sort, so older proposals are the ones left out.
 */
const MOST_LISTED = 200

/**
 * Maps each draft's id to a function that still waits for the money formatter. Only data is looked
 * at: a response whose data is null gives an empty map, so the proposals are still listed, just
 * without details.
 */
const withDetails = <Draft extends { id: string }>(
  { data }: { data: Draft[] | null },
  describe: (draft: Draft, money: Money) => ProposalDetail,
) => new Map(data?.map((draft) => [draft.id, (money: Money) => describe(draft, money)]))

const DETAIL_READERS: Record<
  ProposalTable,
  (storeId: string, ids: string[]) => Promise<Map<string, Detail>>
> = {
  async gift_cards(storeId, ids) {
    // The selected columns must cover what the describe function reads, plus the id that
    // withDetails uses as its key. The same holds for the other readers.
    const cards = backendClient
      .from('gift_cards')
      .select('id, value, issued_to, type, minimum_purchase_amount, expiry_date')
    return withDetails(await filterProduction(cards.eq('store_id', storeId).in('id', ids)), describeGiftCard)
  },
  async promotions(storeId, ids) {
    const offers = backendClient
      .from('promotions')
      .select('id, name, type, value, min_purchase, start_date, end_date')
    return withDetails(
      await filterProduction(offers.eq('store_id', storeId).in('id', ids)),
      describePromotion,
    )
  },
  async search_rules(storeId, ids) {
    const rules = backendClient
      .from('search_rules')
      .select('id, query_pattern, match_type, action, target_product_ids')
    return withDetails(await rules.eq('store_id', storeId).in('id', ids), describeSearchRule)
  },
  async pricing_rules(storeId, ids) {
    const rules = backendClient
      .from('pricing_rules')
      .select('id, name, rule_type, discount_value, target_ids, start_date, end_date')
    return withDetails(
      await filterProduction(rules.eq('store_id', storeId).in('id', ids)),
      describePricingRule,
    )
  },
}

/** A draft that can't be read leaves its proposal without a detail. */
async function attachProposalDetails(storeId: string, proposals: AiActionProposal[]): Promise<void> {
  await setStoreContext(storeId)
  for (const [table, readDetails] of Object.entries(DETAIL_READERS)) {
    const ofTable = proposals.filter((proposal) => proposal.target_table === table)
    // Skips the query for a table without proposals, so a list narrowed to one table reads drafts
    // from that table alone.
    if (!ofTable.length) continue
    const details = await readDetails(
      storeId,
      ofTable.map((proposal) => proposal.target_id),
    )
    // Changes the caller's objects in place. A draft that wasn't found leaves detail undefined.
    for (const proposal of ofTable) proposal.detail = details.get(proposal.target_id)
  }
}

export async function listPendingProposals(storeId: string, targetTable?: ProposalTable) {
  await setStoreContext(storeId)
  const pendingProposals = backendClient
    .from('ai_action_proposals')
    .select('*')
    .eq('store_id', storeId)
    .eq('status', 'pending')
  // The table filter is applied before the limit, so the 200 are counted within the chosen table.
  const proposals: AiActionProposal[] = unwrap(
    await filterProduction(targetTable ? pendingProposals.eq('target_table', targetTable) : pendingProposals)
      .order('created_at', { ascending: false })
      .limit(MOST_LISTED),
  )
  await attachProposalDetails(storeId, proposals)
  return proposals
}

export async function approveProposal(proposalId: string, storeId: string) {
  await setStoreContext(storeId)
  const result = unwrap(
    await backendClient.rpc('ai_approve_proposal', { p_id: proposalId, p_store_id: storeId }),
  )
  // Not awaited, so the caller gets the approval's result without waiting for the refresh. Other
  // actions, or an empty result, leave the pricing cache alone.
  if (result?.action === 'create_pricing_rule') void refreshPricingCache(storeId)
  return result
}

export async function rejectProposal(proposalId: string, storeId: string) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('ai_reject_proposal', { p_id: proposalId, p_store_id: storeId, p_note: null }),
  )
}

export async function canApproveProposals(storeId: string): Promise<boolean> {
  await setStoreContext(storeId)
  const { data } = await backendClient.rpc('caller_has_store_permission', {
    p_store_id: storeId,
    p_permission: 'approve_ai_actions',
  })
  // An error in the response is not thrown. It leaves data without true, so a failed check reads
  // as no permission.
  return data === true
}

/**
 * The key shares its first two parts with pendingProposalCountQuery, so invalidating [storeId,
 * 'proposals'] reaches both the drafts and the count.
 */
export const draftsQuery = (storeId: string, targetTable: ProposalTable) =>
  queryOptions({
    queryKey: [storeId, 'proposals', targetTable],
    staleTime: 0,
    queryFn: async () => {
      // Neither call needs the other's result, and both set the context to the same store, so they
      // run side by side.
      const [proposals, canApprove] = await Promise.all([
        listPendingProposals(storeId, targetTable),
        canApproveProposals(storeId),
      ])
      return { proposals, canApprove }
    },
  })
