import { createCampaignBudgetAllocation } from '@/services/accounting/event-postings'
import {
  type CostedItem,
  createSaleJournalEntry,
  onlineOrderRevenue,
  postCostOfGoods,
} from '@/services/accounting/sale-postings'

type Amount = number | null | undefined

// The operations that the posting queue drives throw, so that it learns of every failure and tries again.
// Expenses, receivables and gift cards have none: the backend posts them in the transaction of their write.

function requireStore(storeId: string, purpose: string): void {
  if (!storeId) throw new Error(`Store ID is required for ${purpose}`)
}

/** Returns null when the items cost nothing. */
export function createCOGSAccountingEntry(
  referenceId: string,
  items: CostedItem[],
  storeId: string,
  referenceType: 'SALE_COGS' | 'ONLINE_ORDER_COGS' = 'SALE_COGS',
  label = 'Cost of Goods Sold for Sale',
): Promise<string | null> {
  return postCostOfGoods(referenceId, items, storeId, referenceType, label)
}

/** Never throws, since the saved budget stands whatever becomes of its entry. True when nothing failed. */
export async function createCampaignBudgetAllocationEntry(
  campaignId: string,
  amount: number,
  storeId: string,
  isIncrease = false,
): Promise<boolean> {
  try {
    requireStore(storeId, 'campaign budget allocation')
    if (await createCampaignBudgetAllocation(campaignId, amount, storeId, isIncrease)) {
      const kind = isIncrease ? 'increase' : 'allocation'
      console.log(`Campaign budget ${kind} entry created for campaign ${campaignId}`)
    }
    return true
  } catch (error) {
    console.error('Failed to create campaign budget allocation entry:', error)
    console.error(
      `ACCOUNTING LOG: Campaign Budget Allocation ${campaignId} - Amount ${amount} - Manual entry required`,
    )
    return false
  }
}

export async function createOnlineOrderAccountingEntry(
  orderId: string,
  total: number,
  paymentMethod: string | null,
  storeId: string,
  tax: Amount,
  subtotal: Amount,
  discount: Amount,
  shipping: Amount,
  giftCardAmount: Amount,
): Promise<void> {
  requireStore(storeId, 'online order accounting entries')
  const revenue =
    subtotal == null
      ? undefined
      : onlineOrderRevenue(total, tax, subtotal, discount, shipping, giftCardAmount)
  await createSaleJournalEntry(
    orderId,
    total,
    paymentMethod,
    storeId,
    tax,
    revenue,
    giftCardAmount,
    discount,
    'ONLINE_ORDER',
  )
}

export function createOnlineOrderCOGSAccountingEntry(
  orderId: string,
  items: CostedItem[],
  storeId: string,
): Promise<string | null> {
  return createCOGSAccountingEntry(
    orderId,
    items,
    storeId,
    'ONLINE_ORDER_COGS',
    'Cost of Goods Sold for Online Order',
  )
}

export async function createSaleAccountingEntry(
  saleId: string,
  total: number,
  paymentMethod: string | null,
  storeId: string,
  tax: Amount,
  revenueBase: Amount,
  giftCardAmount: Amount,
  discount: Amount,
): Promise<void> {
  requireStore(storeId, 'accounting entries')
  await createSaleJournalEntry(
    saleId,
    total,
    paymentMethod,
    storeId,
    tax,
    revenueBase,
    giftCardAmount,
    discount,
  )
}
