/*
 * Turns a few past purchases into returns of one piece each. planReturns works in memory: it marks
 * the purchase line, puts goods back in the stockroom and posts to the books, while it gathers
 * database rows. The function it hands back only writes those rows, so the caller can store the
 * purchases first and still let stock and ledger take in the returns.
 */
import type { Queries, Row } from '../server/database/database.ts'
import { cashOrBank } from './books.ts'
import { DEMO_PEOPLE } from './known.ts'
import { insertRows } from './rows.ts'
import { type Purchase, type Shop, taxWithin } from './trade.ts'

/**
 * Only sellable goods go back on the shelf; the condition, not the code, decides that.
 */
const REASONS = [
  { code: 'damaged', condition: 'damaged', words: 'Arrived with a dent in the side.' },
  { code: 'defective', condition: 'defective', words: 'The lid doesn’t close any more.' },
  { code: 'wrong_item', condition: 'sellable', words: 'Asked for whole beans and got ground.' },
  { code: 'wrong_size', condition: 'sellable', words: 'Too small for our machine.' },
  { code: 'not_as_described', condition: 'sellable', words: 'The colour is darker than in the picture.' },
  { code: 'no_longer_needed', condition: 'sellable', words: 'Got the same one as a present.' },
  { code: 'other', condition: 'sellable', words: 'Bought two by mistake.' },
] as const

const DAY = 86400000

/** Makes returns for a few purchases, and applies the processed ones to stock and ledger. */
export function planReturns({ store, random, stockroom, books }: Shop, purchases: Purchase[]) {
  const returns: Row[] = []
  const items: Row[] = []
  const credits: Row[] = []
  const refunds: Row[] = []
  const now = Date.now()
  for (const purchase of purchases) {
    const line = purchase.basket.find(({ article }) => article.category !== 'Beverages')
    const wholeAmount = purchase.basket.reduce((sum, one) => sum + one.article.price * one.quantity, 0)
    // A return is refunded at the article's price, so a purchase that cost less than its articles
    // together is left out: it could give back more than came in.
    if (!line || purchase.total < wholeAmount) continue
    const at = new Date(purchase.at.getTime() + random.between(1, 9) * DAY + random.between(-3, 3) * 3600000)
    if (at.getTime() > now) continue
    const age = (now - at.getTime()) / DAY
    // With 9 or 23 returns already made, and so on in steps of 14, the next one older than six
    // days is cancelled instead of settled.
    const settled = age > 6 && returns.length % 14 !== 9
    const status = settled ? 'processed' : age > 6 ? 'cancelled' : age > 2.5 ? 'approved' : 'pending'
    // The latest returns are still open, so that there are always a few to work on.
    const sameStatus = returns.filter((one) => one.status === status).length
    // Returns older than six days are left to chance, 2.2 percent for purchases at the till and 5
    // percent for others. Newer ones are taken without a draw until there are three approved and
    // three pending.
    if (age > 6 ? !random.chance(purchase.channel === 'pos' ? 0.022 : 0.05) : sameStatus >= 3) continue
    const reason = random.pick(REASONS)
    const { article } = line
    const quantity = 1
    const amount = article.price * quantity
    const tax = taxWithin(amount)
    const asCredit = Boolean(purchase.customer) && random.chance(0.25)
    const restocked = settled && reason.condition === 'sellable'
    const id = random.uuid()
    const number = `RET-${String(returns.length + 1).padStart(5, '0')}`
    const settledAt = new Date(Math.min(now, at.getTime() + 3 * 3600000))
    returns.push({
      id,
      store_id: store,
      original_sale_id: purchase.channel === 'pos' ? purchase.id : null,
      online_order_id: purchase.channel === 'online' ? purchase.id : null,
      customer_id: purchase.customer?.id ?? null,
      return_number: number,
      channel: purchase.channel,
      return_type: asCredit ? 'store_credit' : amount === wholeAmount ? 'full_refund' : 'partial_refund',
      reason_code: reason.code,
      reason_description: reason.words,
      status,
      total_return_amount: amount,
      refund_amount: settled ? amount : null,
      refund_method: settled ? (asCredit ? 'store_credit' : purchase.paidBy) : null,
      return_date: at,
      processed_at: settled ? settledAt : null,
      processed_by: settled ? DEMO_PEOPLE.manager.name : null,
      created_at: at,
    })
    items.push({
      id: random.uuid(),
      return_id: id,
      source_item_id: line.lineId,
      inventory_id: article.id,
      product_name: article.name,
      quantity_returned: quantity,
      unit_price: article.price,
      return_amount: amount,
      tax_amount: tax,
      condition: reason.condition,
      item_status: settled || status === 'approved' ? 'approved' : 'pending',
      restocked,
      restock_date: restocked ? settledAt : null,
    })
    // Marks the purchase itself, so that code which reads it later sees the returned piece; a
    // cancelled return leaves no mark.
    if (status !== 'cancelled') line.returned = quantity
    if (restocked) stockroom.putBack(article, quantity, line.codes.slice(0, quantity), settledAt)
    if (!settled) continue
    const way = asCredit ? '2300' : cashOrBank(purchase.paidBy)
    // Net and tax are debited and the whole amount is credited. Rounding the net to cents removes
    // floating-point residue from the subtraction.
    books.post(settledAt, 'RET', 'RETURN', id, `Return ${number}`, [
      ['4004', Math.round(100 * (amount - tax)) / 100, 0, 'Goods returned by customer'],
      ['2101', tax, 0, 'Sales tax reversed'],
      [way, 0, amount, asCredit ? 'Store credit issued' : `Refund via ${purchase.paidBy}`],
    ])
    // Goods that come back sellable return to stock at cost. For damaged or defective ones the
    // cost stays an expense, so nothing is posted.
    if (restocked) {
      books.post(settledAt, 'RET', 'RETURN_COGS', id, `Returned goods restocked ${number}`, [
        ['1201', article.cost * quantity, 0, 'Inventory increase'],
        ['5001', 0, article.cost * quantity, 'Cost of returned goods'],
      ])
    }
    // A cash refund gets no row here; only the other ways of paying have a provider to send the
    // money through.
    if (!asCredit && purchase.paidBy !== 'cash') {
      refunds.push({
        id: random.uuid(),
        store_id: store,
        return_id: id,
        amount,
        provider: purchase.paidBy,
        sent_at: settledAt,
        sent_by: DEMO_PEOPLE.manager.name,
        created_at: settledAt,
      })
    }
    if (asCredit) {
      credits.push({
        store_id: store,
        customer_id: purchase.customer?.id,
        amount,
        balance: amount,
        source_type: 'return_offer',
        source_return_id: id,
        created_at: settledAt,
      })
    }
  }
  // One is still to be sent.
  Object.assign(refunds.at(-1) ?? {}, { sent_at: null, sent_by: null })
  // Returns go first because the other rows carry their ids. The ids of the credits are drawn only
  // here, from the shop's shared random source, so moving this call shifts what is drawn after it.
  return async (inside: Queries): Promise<void> => {
    await insertRows(inside, 'returns', returns)
    await insertRows(inside, 'refunds', refunds)
    await insertRows(inside, 'return_items', items)
    await insertRows(
      inside,
      'store_credits',
      credits.map((credit) => ({ id: random.uuid(), status: 'active', ...credit })),
    )
  }
}
