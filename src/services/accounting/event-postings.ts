import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import { formatMoney } from '@/foundation/money/money'
import { getStoreCurrencyDescriptor } from '@/foundation/money/store-currencies'
import { newId } from '@/foundation/runtime/new-id'
import {
  adjustmentAccount,
  expenseAccount,
  MISCELLANEOUS_EXPENSE,
} from '@/services/accounting/expense-accounts'
import {
  cashOrBank,
  entryDate,
  entryNumber,
  forStore,
  type JournalReferenceType,
  journalLines,
  postJournalEntryAtomic,
  requireAccounts,
  resolveAccountIds,
} from '@/services/accounting/posting-engine'

type Side = [code: string, description: string]

interface Transfer {
  prefix: string
  type: JournalReferenceType
  referenceId: string | null
  description: string
  amount: number
  debit: Side
  credit: Side
}

/** Posts one amount from one account to another. */
async function post(storeId: string, accounts: Map<string, string>, transfer: Transfer): Promise<string> {
  const { prefix, type, referenceId, description, amount, debit, credit } = transfer
  return postJournalEntryAtomic(
    storeId,
    {
      entry_number: entryNumber(prefix),
      entry_date: entryDate(),
      description,
      reference_type: type,
      reference_id: referenceId,
      status: 'POSTED',
    },
    journalLines(accounts, [
      { code: debit[0], side: 'debit', amount, description: debit[1] },
      { code: credit[0], side: 'credit', amount, description: credit[1] },
    ]),
  )
}

async function postFixed(storeId: string, label: string, transfer: Transfer): Promise<string> {
  const codes = [transfer.debit[0], transfer.credit[0]]
  const accounts = await resolveAccountIds(storeId, codes)
  requireAccounts(accounts, codes, label)
  return post(storeId, accounts, transfer)
}

async function logged<Answer>(rule: string, work: () => Promise<Answer>): Promise<Answer> {
  try {
    return await work()
  } catch (error) {
    console.error(`Error in ${rule}:`, error)
    throw error
  }
}

/** The accounts of an expense; one that the store doesn't keep gives way to the miscellaneous one. */
async function accountsOfExpense(storeId: string, chosen: string, money: string, label: string) {
  const accounts = await resolveAccountIds(storeId, ['1001', '1002', chosen, MISCELLANEOUS_EXPENSE])
  const expense = [chosen, MISCELLANEOUS_EXPENSE].find((code) => accounts.has(code))
  if (!expense) {
    throw new Error(
      `Cannot post ${label}: chart of accounts is missing an expense account (${chosen} or ${MISCELLANEOUS_EXPENSE}).`,
    )
  }
  requireAccounts(accounts, [money], label)
  return { accounts, expense }
}

export function createExpenseJournalEntry(
  expenseId: string,
  amount: number,
  categoryName: string,
  paymentMethod: string | null,
  storeId: string,
): Promise<string> {
  return logged('createExpenseJournalEntry', async () => {
    const money = cashOrBank(paymentMethod)
    const label = `${categoryName} expense`
    const { accounts, expense } = await accountsOfExpense(storeId, expenseAccount(categoryName), money, label)
    return post(storeId, accounts, {
      prefix: 'EXP',
      type: 'EXPENSE',
      referenceId: expenseId,
      description: `${label} ${expenseId}`,
      amount,
      debit: [expense, label],
      credit: [money, `Expense payment via ${paymentMethod}`],
    })
  })
}

/** Follows a paid expense whose amount changed; answers null when it didn't. */
export function createExpenseAdjustmentJournalEntry(
  expenseId: string,
  oldAmount: number,
  newAmount: number,
  categoryName: string,
  paymentMethod: string | null,
  storeId: string,
): Promise<string | null> {
  return logged('createExpenseAdjustmentJournalEntry', async () => {
    const delta = newAmount - oldAmount
    if (delta === 0) return null
    const amount = Math.abs(delta)
    const direction = delta > 0 ? 'increase' : 'decrease'
    const money = cashOrBank(paymentMethod)
    const label = `${categoryName} expense adjustment`
    const { accounts, expense } = await accountsOfExpense(
      storeId,
      adjustmentAccount(categoryName),
      money,
      label,
    )
    const ofExpense: Side = [expense, `Expense adjustment (${direction})`]
    const price = formatMoney(amount, await getStoreCurrencyDescriptor(storeId))
    return post(storeId, accounts, {
      prefix: 'EXP-ADJ',
      type: 'EXPENSE_ADJUSTMENT',
      referenceId: expenseId,
      description: `${label} (${direction}: ${price}) - Expense ${expenseId}`,
      amount,
      ...(delta > 0
        ? { debit: ofExpense, credit: [money, `Additional payment via ${paymentMethod}`] }
        : { debit: [money, `Expense correction refund via ${paymentMethod}`], credit: ofExpense }),
    })
  })
}

/** The backend reads the card's value itself. */
export function createGiftCardIssuanceJournalEntry(
  giftCardId: string,
  _amount: number,
  storeId: string,
): Promise<string | null> {
  return logged('createGiftCardIssuanceJournalEntry', async () => {
    const { data, error } = await forStore(
      backendClient.rpc('post_gift_card_issuance_journal', {
        p_store_id: storeId,
        p_gift_card_id: giftCardId,
      }),
      storeId,
    )
    if (error) throw new PostgrestError(error)
    return data || null
  })
}

export function createGiftCardValueAdjustmentJournalEntry(
  cardId: string,
  delta: number,
  storeId: string,
): Promise<string> {
  const direction = delta > 0 ? 'increase' : 'decrease'
  const marketing: Side = ['6004', `Gift card value ${direction}`]
  const liability: Side = ['2003', `Gift card liability ${direction}`]
  return logged('createGiftCardValueAdjustmentJournalEntry', () =>
    postFixed(storeId, 'gift card adjustment', {
      prefix: 'GCA',
      type: 'GIFT_CARD_ADJUSTMENT',
      referenceId: null,
      description: `Gift card value ${direction} - Card #${cardId} (${delta > 0 ? '+' : ''}${delta})`,
      amount: Math.abs(delta),
      debit: delta > 0 ? marketing : liability,
      credit: delta > 0 ? liability : marketing,
    }),
  )
}

export function createGiftCardCancellationJournalEntry(
  cardId: string,
  unusedBalance: number,
  storeId: string,
): Promise<string> {
  return logged('createGiftCardCancellationJournalEntry', () =>
    postFixed(storeId, 'gift card cancellation', {
      prefix: 'GCC',
      type: 'GIFT_CARD_CANCELLATION',
      referenceId: null,
      description: `Gift card cancellation - Card #${cardId} (unused: ${unusedBalance})`,
      amount: unusedBalance,
      debit: ['2003', 'Gift card liability reversal'],
      credit: ['6004', 'Marketing expense reversal'],
    }),
  )
}

export function createGiftCardReinstatementJournalEntry(
  cardId: string,
  balance: number,
  storeId: string,
): Promise<string> {
  return logged('createGiftCardReinstatementJournalEntry', () =>
    postFixed(storeId, 'gift card reinstatement', {
      prefix: 'GCR',
      type: 'GIFT_CARD_REINSTATEMENT',
      referenceId: null,
      description: `Gift card restored - Card #${cardId} (balance: ${balance})`,
      amount: balance,
      debit: ['6004', 'Marketing expense re-instated'],
      credit: ['2003', 'Gift card liability re-instated'],
    }),
  )
}

export function createInventoryRestockJournalEntry(
  variantId: string,
  quantity: number,
  unitCost: number,
  productName: string,
  sku: string,
  storeId: string,
  isOpening = false,
): Promise<string> {
  return logged('createInventoryRestockJournalEntry', () =>
    postFixed(storeId, `inventory addition for ${sku}`, {
      prefix: 'INV',
      type: 'INVENTORY_ADDITION',
      referenceId: isOpening ? variantId : newId(),
      description: `${isOpening ? 'Opening inventory' : 'Inventory restock'}: ${productName} (${sku}) - Qty: ${quantity}`,
      amount: quantity * unitCost,
      debit: ['1201', 'Inventory increase'],
      credit: ['3001', 'Owner investment in inventory'],
    }),
  )
}

export function createCollectionReceivableJournalEntry(
  collectionId: string,
  amount: number,
  _customerId: string | null,
  storeId: string,
): Promise<string> {
  return logged('createCollectionReceivableJournalEntry', () =>
    postFixed(storeId, 'collection receivable', {
      prefix: 'AR',
      type: 'COLLECTION',
      referenceId: collectionId,
      description: `Collection receivable ${collectionId}`,
      amount,
      debit: ['1101', `Receivable from customer for collection ${collectionId}`],
      credit: ['4001', `Revenue for collection ${collectionId}`],
    }),
  )
}

export function createCollectionPaymentJournalEntry(
  collectionId: string,
  amount: number,
  _customerId: string | null,
  paymentMethod: string | null,
  storeId: string,
): Promise<string> {
  return logged('createCollectionPaymentJournalEntry', () =>
    postFixed(storeId, 'collection payment', {
      prefix: 'COL',
      type: 'COLLECTION',
      referenceId: collectionId,
      description: `Collection payment ${collectionId}`,
      amount,
      debit: [cashOrBank(paymentMethod), `Collection payment via ${paymentMethod}`],
      credit: ['1101', 'Customer payment received'],
    }),
  )
}

export function createCollectionReversalJournalEntry(
  collectionId: string,
  amount: number,
  _customerId: string | null,
  storeId: string,
): Promise<string> {
  return logged('createCollectionReversalJournalEntry', () =>
    postFixed(storeId, 'collection reversal', {
      prefix: 'ARREV',
      type: 'COLLECTION_REVERSAL',
      referenceId: collectionId,
      description: `Collection reversal ${collectionId}`,
      amount,
      debit: ['4001', `Revenue reversal for deleted collection ${collectionId}`],
      credit: ['1101', `AR reversal for deleted collection ${collectionId}`],
    }),
  )
}

export function createCollectionWriteoffJournalEntry(
  collectionId: string,
  amount: number,
  _customerId: string | null,
  storeId: string,
): Promise<string> {
  return logged('createCollectionWriteoffJournalEntry', () =>
    postFixed(storeId, 'bad debt write-off', {
      prefix: 'BDWO',
      type: 'BAD_DEBT_WRITEOFF',
      referenceId: collectionId,
      description: `Bad debt write-off ${collectionId}`,
      amount,
      debit: ['5201', `Bad debt expense for collection ${collectionId}`],
      credit: ['1101', `AR write-off for collection ${collectionId}`],
    }),
  )
}

export function createCampaignBudgetAllocation(
  campaignId: string,
  amount: number,
  storeId: string,
  isIncrease = false,
): Promise<string> {
  return logged('createCampaignBudgetAllocation', async () => {
    const campaign = backendClient
      .from('campaigns')
      .select('name')
      .eq('id', campaignId)
      .eq('store_id', storeId)
    const { data } = await forStore(filterProduction(campaign), storeId).maybeSingle()
    const name = data?.name || `Campaign #${campaignId}`
    const price = formatMoney(amount, await getStoreCurrencyDescriptor(storeId))
    return postFixed(storeId, 'campaign budget allocation', {
      referenceId: null,
      amount,
      ...(isIncrease
        ? {
            prefix: 'CAM-UPDATE',
            type: 'CAMPAIGN_BUDGET_UPDATE',
            description: `Campaign budget increase - ${name} - Additional ${price}`,
            debit: ['1401', 'Additional campaign budget allocation'],
            credit: ['1002', 'Additional campaign budget payment'],
          }
        : {
            prefix: 'CAM-ALLOC',
            type: 'CAMPAIGN_ALLOCATION',
            description: `Campaign budget allocation - ${name} - ${price}`,
            debit: ['1401', 'Campaign budget allocation'],
            credit: ['1002', 'Campaign budget payment'],
          }),
    })
  })
}
