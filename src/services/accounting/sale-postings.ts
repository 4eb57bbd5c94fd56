import { roundToCents } from '@/foundation/money/money'
import {
  cashOrBank,
  entryNumber,
  journalLines,
  type LineDraft,
  postOnce,
  requireAccounts,
  resolveAccountIds,
} from '@/services/accounting/posting-engine'

type Amount = number | null | undefined

const positive = (amount: Amount) => Math.max(0, amount || 0)

/** Without what binary fractions add: 3 times 9.2 is 27.6. */
const exactly = (amount: number) => Number(amount.toFixed(6))

/** A sale's amounts in whole cents: payment, discount and gift card add up to revenue and tax. */
export function splitSale(total: number, taxGiven: Amount, base: Amount, giftGiven: Amount, cut: Amount) {
  const tax = positive(taxGiven)
  const giftCard = positive(giftGiven)
  const revenue = Math.max(0, base || total - tax)
  // The discount that was really given follows from the total.
  const discount = Math.min(positive(cut), revenue, Math.max(0, revenue + tax - giftCard - total))
  const payment = revenue - discount + tax - giftCard
  const cents = {
    payment: roundToCents(Math.max(0, payment)),
    discount: roundToCents(discount),
    giftCard: roundToCents(giftCard + Math.min(0, payment)),
    tax: roundToCents(tax),
  }
  // Taken from the others, or a sale whose parts all round the same way could never be posted.
  return { ...cents, revenue: roundToCents(cents.payment + cents.discount + cents.giftCard - cents.tax) }
}

function requireBalance(lines: LineDraft[], record: string): void {
  const sum = (side: LineDraft['side']) =>
    roundToCents(lines.reduce((total, line) => total + (line.side === side ? line.amount : 0), 0))
  const debits = sum('debit')
  const credits = sum('credit')
  if (debits !== credits) {
    throw new Error(
      `Refusing to post unbalanced journal entry for ${record}: debits ${debits} <> credits ${credits}`,
    )
  }
}

/** Posts the revenue of a sale or online order; a second try returns the first entry. */
export async function createSaleJournalEntry(
  referenceId: string,
  total: number,
  paymentMethod: string | null,
  storeId: string,
  tax: Amount,
  revenueBase: Amount,
  giftCardAmount: Amount,
  discount: Amount,
  referenceType: 'SALE' | 'ONLINE_ORDER' = 'SALE',
): Promise<string | null> {
  try {
    const parts = splitSale(total, tax, revenueBase, giftCardAmount, discount)
    const record = `${referenceType} ${referenceId}`
    const money = cashOrBank(paymentMethod)
    const accounts = await resolveAccountIds(storeId, ['1001', '1002', '4001', '2101', '4003', '2003'])
    requireAccounts(accounts, ['4001', money], record)

    const drafts: LineDraft[] = [
      { code: money, side: 'debit', amount: parts.payment, description: `Sale payment via ${paymentMethod}` },
      { code: '4003', side: 'debit', amount: parts.discount, description: 'Discount given on sale' },
      { code: '2003', side: 'debit', amount: parts.giftCard, description: 'Gift card applied to sale' },
      { code: '4001', side: 'credit', amount: parts.revenue, description: 'Sales revenue' },
      { code: '2101', side: 'credit', amount: parts.tax, description: 'Sales tax collected' },
    ]
    const present = drafts.filter(
      (line) => accounts.has(line.code) && (line.amount > 0 || line.code === '4001'),
    )
    requireBalance(present, record)

    const note = (name: string, amount: number) => (amount > 0 ? ` (${name}: ${amount.toFixed(2)})` : '')
    return await postOnce(
      storeId,
      {
        entry_number: entryNumber('JE'),
        description:
          `${referenceType === 'ONLINE_ORDER' ? 'Online order' : 'Sale transaction'} ${referenceId}` +
          note('Tax', parts.tax) +
          note('Discount', parts.discount) +
          note('Gift Card', parts.giftCard),
        reference_type: referenceType,
        reference_id: referenceId,
        status: 'POSTED',
      },
      journalLines(accounts, present),
      'Error fetching existing journal entry after conflict:',
    )
  } catch (error) {
    console.error('Error in createSaleJournalEntry:', error)
    throw error
  }
}

/** What an online order earned before tax: shipping counts, and a tax that its prices hold doesn't. */
export function onlineOrderRevenue(
  total: number,
  tax: Amount,
  subtotal: number,
  discount: Amount,
  shipping: Amount,
  giftCardAmount: Amount,
): number {
  const gross = subtotal + (shipping || 0)
  const missingAmount = Math.abs(gross - (discount || 0) - positive(giftCardAmount) - total)
  const taxInside = (tax || 0) > 0 && exactly(missingAmount) < 0.01
  return taxInside ? gross - (tax || 0) : gross
}

export interface CostedItem {
  /** As this page has read it, null for people who may not see costs: the backend enters what holds when it posts. */
  cost_price: number | null
  quantity: number
}

/** Moves the cost of sold items out of stock; returns null when they cost nothing. */
export async function postCostOfGoods(
  referenceId: string,
  items: CostedItem[],
  storeId: string,
  referenceType: 'SALE_COGS' | 'ONLINE_ORDER_COGS',
  label: string,
): Promise<string | null> {
  try {
    const cost = exactly(items.reduce((sum, item) => sum + (item.cost_price ?? 0) * item.quantity, 0))
    const shortId = referenceId.slice(0, 8)
    const accounts = await resolveAccountIds(storeId, ['5001', '1201'])
    requireAccounts(
      accounts,
      ['5001', '1201'],
      `cost of goods sold for ${referenceType.toLowerCase()} ${shortId}`,
    )
    const entryId = await postOnce(
      storeId,
      {
        entry_number: `COGS-${Date.now()}`,
        description: `${label} ${referenceId}`,
        reference_type: referenceType,
        reference_id: referenceId,
        status: 'POSTED',
      },
      journalLines(accounts, [
        { code: '5001', side: 'debit', amount: cost, description: 'Cost of goods sold' },
        { code: '1201', side: 'credit', amount: cost, description: 'Inventory reduction' },
      ]),
    )
    console.log(entryId ? 'COGS journal entry created' : 'No COGS entry created - total COGS is zero')
    return entryId
  } catch (error) {
    console.error('Error creating COGS accounting entry:', error)
    throw error
  }
}
