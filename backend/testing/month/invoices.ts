/*
 * Bills customers at random in two ways and keeps the totals expected from it. Plain receivables
 * carry a bare amount that can be raised, paid in parts, written off or deleted, and they move the
 * billed and owed sums. Invoices with lines wait in a queue, oldest first, and count as unbooked
 * until they are paid in full or deleted. Paying one turns it into a purchase that takes goods
 * from stock.
 */
import { roundToCents } from '@/foundation/money/money'
import {
  type CollectionDraft,
  deleteCollection,
  getCollectionWithItems,
  recordCollectionPayment,
  saveCollection,
  writeOffCollection,
} from '@/services/receivables/receivables-service'
import { getStoreDay } from '@/services/reports/report-periods'
import {
  addPurchase,
  amountBetween,
  type Business,
  dateOf,
  type Line,
  type Month,
  movePayment,
  moveStock,
  pickAny,
  pickDate,
  pickLines,
  withRetries,
} from './month.ts'

/**
 * `amount` is all that was billed on it so far, and `balance` is the part still unpaid.
 */
interface Receivable {
  draft: CollectionDraft
  amount: number
  balance: number
}

export async function openInvoices(month: Month): Promise<Business> {
  const { random, storeId, timeZone, tally } = month
  const receivables: Receivable[] = []
  const invoices: { id: string; amount: number; lines: Line[] }[] = []

  // A negative `daysAgo` lies ahead, so the invoice falls due a week after the store's current
  // day.
  const newDraft = () => ({
    id: crypto.randomUUID(),
    customer_id: random.pick(month.customerIds),
    issue_date: pickDate(month),
    due_date: getStoreDay(timeZone, { daysAgo: -7 }),
    items: [],
  })

  async function pay(collection_id: string, amount: number, payment_date = pickDate(month)) {
    // The id is made outside the retried call, so that each try records the same payment.
    const payment = {
      id: crypto.randomUUID(),
      collection_id,
      amount,
      payment_date,
      payment_method: random.pick(['Cash', 'Bank Transfer']),
    }
    movePayment(month, payment.payment_method, amount)
    await withRetries(month, () => recordCollectionPayment(storeId, payment))
    return payment.payment_method
  }

  // Changes the balance and the sum owed together; the steps on receivables go through here to
  // keep the two in line.
  function changeBalance(receivable: Receivable, change: number) {
    receivable.balance = roundToCents(receivable.balance + change)
    tally.owed += change
  }

  async function bill(receivable: Receivable) {
    const increase = amountBetween(month, 30, 400)
    // The service gets the new total, not the increase. With 120 billed, 40 still unpaid and an
    // increase of 50, it is sent 170 and the balance becomes 90.
    const amount = roundToCents(receivable.amount + increase)
    await withRetries(month, () => saveCollection(storeId, { ...receivable.draft, amount }))
    receivable.amount = amount
    changeBalance(receivable, increase)
    tally.billed += increase
  }

  async function addReceivable() {
    // Starts at zero, so that the first bill is handled like any raise.
    const receivable = { draft: newDraft(), amount: 0, balance: 0 }
    receivables.push(receivable)
    await bill(receivable)
    return true
  }

  // Settled, written-off and deleted receivables stay in the list, but their balance of zero keeps
  // them from being picked again.
  const onUnpaid = (act: (receivable: Receivable) => Promise<void>) => async () => {
    const receivable = pickAny(
      month,
      receivables.filter(({ balance }) => balance > 0),
    )
    if (receivable) await act(receivable)
    return Boolean(receivable)
  }

  async function collect(receivable: Receivable) {
    // A part payment is a third: of 100 it pays 33.33 and leaves 66.67.
    const amount = random.chance(0.3) ? receivable.balance : roundToCents(receivable.balance / 3)
    await pay(receivable.draft.id, amount)
    changeBalance(receivable, -amount)
  }

  async function writeOff(receivable: Receivable) {
    await withRetries(month, () => writeOffCollection(receivable.draft.id, storeId))
    changeBalance(receivable, -receivable.balance)
  }

  async function remove(receivable: Receivable) {
    await withRetries(
      month,
      () => deleteCollection(receivable.draft.id, storeId),
      /already have been removed/,
    )
    // What was already paid stays billed: of 120 with 80 paid, 40 is taken off. This has to read
    // the balance before the next line sets it to zero.
    tally.billed -= receivable.balance
    changeBalance(receivable, -receivable.balance)
  }

  async function writeInvoice() {
    const lines = pickLines(month)
    const goods = lines.map(({ article, quantity }) => ({
      is_product: true,
      variant_id: article.variantId,
      description: 'Goods',
      quantity,
      unit_price: article.price,
    }))
    const labour = {
      is_product: false,
      description: 'Fitting',
      quantity: 1,
      unit_price: amountBetween(month, 5, 50),
    }
    const draft = { ...newDraft(), tax_rate: 16, items: [...goods, labour] }
    await withRetries(month, () => saveCollection(storeId, draft))
    // The draft holds items and a tax rate but no total, so the amount is read back from the
    // service.
    const { amount } = await getCollectionWithItems(storeId, draft.id)
    invoices.push({ id: draft.id, amount, lines })
    tally.unbookedInvoices += amount
    return true
  }

  async function payInvoice() {
    const invoice = invoices[0]
    // Only the oldest invoice is considered. It waits until each of its articles has more than 20
    // in stock, and an empty queue ends here too.
    if (!invoice?.lines.every(({ article }) => article.stock > 20)) return false
    invoices.shift()
    const { id, amount, lines } = invoice
    const method = await pay(id, amount, dateOf(month, month.day))
    tally.unbookedInvoices -= amount
    moveStock(lines, -1)
    addPurchase(month, {
      id: (await getCollectionWithItems(storeId, id)).sale_id ?? '',
      channel: 'pos',
      total: amount,
      method,
      lines,
      // The labour counts as a unit sold.
      units: lines.reduce((sum, line) => sum + line.quantity, 1),
      hasCustomer: true,
      isAtShelfPrices: true,
    })
    return true
  }

  async function removeInvoice() {
    const invoice = invoices.shift()
    if (!invoice) return false
    await withRetries(month, () => deleteCollection(invoice.id, storeId), /already have been removed/)
    // Writing the invoice moved neither stock nor money, so this sum is all there is to undo.
    tally.unbookedInvoices -= invoice.amount
    return true
  }

  return {
    steps: {
      'a receivable is added': [7, addReceivable],
      'a receivable is raised': [2, onUnpaid(bill)],
      'a receivable is paid towards': [7, onUnpaid(collect)],
      'a receivable is written off': [1, onUnpaid(writeOff)],
      'a receivable is deleted': [1, onUnpaid(remove)],
      'an invoice with lines is written': [5, writeInvoice],
      'an invoice with lines is paid': [4, payInvoice],
      'an invoice with lines is deleted unpaid': [1, removeInvoice],
    },
  }
}
