import {
  createCampaignBudgetAllocation,
  createCollectionJournalEntries,
  createExpenseJournalEntry,
} from '@/services/accounting/event-postings'
import {
  type CostedItem,
  createSaleJournalEntry,
  onlineOrderRevenue,
  postCostOfGoods,
} from '@/services/accounting/sale-postings'

type Amount = number | null | undefined

// Two kinds of operation. Those that the posting queue drives throw, so that it learns of every failure and tries
// again. The others stand beside something a person has just done, which holds whatever becomes of its entry.
// Their amounts serve the log only: the backend reads what to post from the record.

interface Event {
  /** Names the event in the log of a failure. */
  name: string
  /** Names the entry to be made by hand. */
  manual?: string
  post(): Promise<string | null>
  success: string
}

/** True when nothing failed. */
async function postOrLog({ name, manual, post, success }: Event): Promise<boolean> {
  try {
    if (await post()) console.log(success)
    return true
  } catch (error) {
    console.error(`Failed to create ${name}:`, error)
    if (manual) console.error(`ACCOUNTING LOG: ${manual} - Manual entry required`)
    return false
  }
}

function requireStore(storeId: string, purpose: string): void {
  if (!storeId) throw new Error(`Store ID is required for ${purpose}`)
}

/** Answers null when the items cost nothing. */
export function createCOGSAccountingEntry(
  referenceId: string,
  items: CostedItem[],
  storeId: string,
  referenceType: 'SALE_COGS' | 'ONLINE_ORDER_COGS' = 'SALE_COGS',
  label = 'Cost of Goods Sold for Sale',
): Promise<string | null> {
  return postCostOfGoods(referenceId, items, storeId, referenceType, label)
}

/** True once the entry stands. */
export function createCampaignBudgetAllocationEntry(
  campaignId: string,
  amount: number,
  storeId: string,
  isIncrease = false,
): Promise<boolean> {
  return postOrLog({
    name: 'campaign budget allocation entry',
    manual: `Campaign Budget Allocation ${campaignId} - Amount ${amount}`,
    success: `Campaign budget ${isIncrease ? 'increase' : 'allocation'} entry created for campaign ${campaignId}`,
    async post() {
      requireStore(storeId, 'campaign budget allocation')
      return createCampaignBudgetAllocation(campaignId, amount, storeId, isIncrease)
    },
  })
}

export async function createCollectionPaymentAccountingEntry(
  collectionId: string,
  amount: number,
  paymentMethod: string | null,
  storeId: string,
): Promise<void> {
  await postOrLog({
    name: 'accounting entry for collection payment',
    manual: `Collection Payment ${collectionId} - ${paymentMethod} amount ${amount}`,
    success: `Accounting journal entry created for collection payment ${collectionId}`,
    post: () => createCollectionJournalEntries(collectionId, storeId),
  })
}

export async function createCollectionReceivableAccountingEntry(
  collectionId: string,
  amount: number,
  storeId: string,
): Promise<void> {
  await postOrLog({
    name: 'accounting entry for collection receivable',
    manual: `Collection Receivable ${collectionId} - amount ${amount}`,
    success: `Accounting journal entry created for collection receivable ${collectionId}`,
    post: () => createCollectionJournalEntries(collectionId, storeId),
  })
}

export async function createCollectionReversalAccountingEntry(
  collectionId: string,
  amount: number,
  storeId: string,
): Promise<void> {
  await postOrLog({
    name: 'accounting entry for collection reversal',
    manual: `Collection Reversal ${collectionId} - Amount ${amount}`,
    success: `Accounting journal entry created for collection reversal ${collectionId}`,
    post: () => createCollectionJournalEntries(collectionId, storeId),
  })
}

export async function createCollectionWriteoffAccountingEntry(
  collectionId: string,
  amount: number,
  storeId: string,
): Promise<void> {
  await postOrLog({
    name: 'accounting entry for bad debt write-off',
    manual: `Bad Debt Write-off ${collectionId} - Amount ${amount}`,
    success: `Accounting journal entry created for bad debt write-off ${collectionId}`,
    post: () => createCollectionJournalEntries(collectionId, storeId),
  })
}

export async function createExpenseAccountingEntry(expenseId: string, storeId: string): Promise<void> {
  await postOrLog({
    name: 'accounting entry for expense',
    success: `Accounting journal entry created for expense ${expenseId}`,
    post: () => createExpenseJournalEntry(expenseId, storeId),
  })
}

export async function createExpenseAdjustmentAccountingEntry(
  expenseId: string,
  oldAmount: number,
  newAmount: number,
  storeId: string,
): Promise<void> {
  await postOrLog({
    name: 'accounting adjustment entry for expense',
    success: `Accounting adjustment entry created for expense ${expenseId} (${oldAmount} → ${newAmount})`,
    post: () => createExpenseJournalEntry(expenseId, storeId),
  })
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
