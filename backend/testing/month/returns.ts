/*
 * Supplies the return steps of a simulated year of trade and keeps the expected sums beside them.
 * Each step is built by `bringBack`, which picks an open purchase, records and approves the return
 * of some units of one line, and passes the approved value to a settler: refund, credit given,
 * credit offered or exchange. The settler books what is particular to it, and `bringBack` then
 * lowers the line and raises the purchase's returned sum, the tally and the stock. A step answers
 * false when no purchase suits it, so that its caller can try again later.
 */
import { expect } from 'vitest'
import { createReturn } from '@/features/returns/new-return-service'
import {
  approveReturn,
  offerStoreCredit,
  processExchange,
  processReturn,
} from '@/features/returns/return-decisions-service'
import { getReturn } from '@/features/returns/returns-service'
import { openCreditOffer } from '@/features/returns/store-credits-service'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  addPurchase,
  asItems,
  type Business,
  type Line,
  type Month,
  moveStock,
  openPurchases,
  type Purchase,
  payBack,
  pickAny,
  priceOf,
  query,
  withRetries,
} from './month.ts'

/**
 * Goes with the calls that carry no key of their own, such as the approval and the processing of a
 * return. The creation of a return sends an idempotency key instead.
 */
const ALREADY = /already/

export async function openReturns(month: Month): Promise<Business> {
  const { backend, random, storeId, tally } = month
  await query(month, `update stores set settings = '{"returns_enabled": true}' where id = $1`)

  async function record({ id, channel }: Purchase, { article, quantity }: Line, condition: string) {
    // Made once, outside the retried function, so that each try sends the same key and a repeated
    // request can be told from a second return.
    const key = crypto.randomUUID()
    // One query serves both channels, since an id is found in either `sale_items` or
    // `online_order_items`. Lines of a sale with price 0, such as free goods, are left out,
    // because the same variant may stand in the sale twice.
    const [{ id: lineId = '' } = {}] = await query<{ id: string }>(
      month,
      `select id from sale_items where store_id = $1 and sale_id = $2 and inventory_id = $3 and price > 0
       union all select id from online_order_items where order_id = $2 and variant_id = $3`,
      id,
      article.variantId,
    )
    // A return at the till goes through the app's service, one for an order calls the
    // `create_return` function directly. Both answer the id of the return, which the later steps
    // need.
    if (channel === 'pos') {
      return withRetries(month, () =>
        createReturn(storeId, {
          idempotency_key: key,
          original_sale_id: id,
          return_type: 'partial_refund',
          reason_code: 'other',
          items: [{ original_sale_item_id: lineId, quantity_returned: quantity, condition, media: [] }],
        }),
      )
    }
    return withRetries(month, async () =>
      unwrap(
        await backendClient.rpc('create_return', {
          p_store_id: storeId,
          p_channel: 'online',
          p_online_order_id: id,
          p_return_type: 'partial_refund',
          p_reason_code: 'other',
          p_idempotency_key: key,
          p_items: [{ source_item_id: lineId, quantity, condition }],
        }),
      ),
    )
  }

  /** Records and approves the return of some units of a purchase that fits, and leaves it to `settle`. */
  const bringBack =
    (
      fits: (purchase: Purchase) => boolean,
      settle: (returnId: string, value: number, purchase: Purchase, line: Line) => Promise<void>,
    ) =>
    async () => {
      // Lines stay in a purchase when all their units have come back, with a quantity of 0, so
      // they must be sifted out before one is picked.
      const unitsLeft = ({ lines }: Purchase) => lines.filter(({ quantity }) => quantity > 0)
      const purchase = pickAny(
        month,
        openPurchases(month).filter((one) => fits(one) && unitsLeft(one).length),
      )
      // Nothing has been changed at this point, so the step can be put off without undoing
      // anything.
      if (!purchase) return false
      const keptLine = random.pick(unitsLeft(purchase))
      // A new object for the units that come back. `keptLine` itself still counts all that the
      // buyer holds, and is lowered once the settlement has gone through.
      const line = { article: keptLine.article, quantity: random.between(1, keptLine.quantity) }
      // A dispute may have given the buyer more than the fees, so that not all of the goods can be refunded any more.
      const amountLeft = purchase.total - purchase.returned
      // With a total of 100, 70 returned and a line worth 29.96, the limit is 29.95 and the step
      // is put off. The margin of 0.05 leaves room for cents that rounding moves.
      if (purchase.isPartlyRefunded && priceOf(purchase, [line]) > amountLeft - 0.05) return false
      const condition = random.chance(0.75) ? 'sellable' : 'damaged'
      const returnId = await record(purchase, line, condition)
      await withRetries(month, () => approveReturn(storeId, returnId), ALREADY)
      // The backend's own figure is carried through all the books below. The price worked out here
      // is only held against it.
      const value = (await getReturn(storeId, returnId))?.total_return_amount ?? 0
      // A cent of tax may fall on another line.
      if (purchase.isAtShelfPrices)
        expect(value, 'value of a return').toBeCloseTo(priceOf(purchase, [line]), 1)
      // Settles while `purchase.returned`, the kept quantity and the stock are still as they were
      // before the return. If it throws, none of the sums below move.
      await settle(returnId, value, purchase, line)
      keptLine.quantity -= line.quantity
      purchase.returned += value
      tally.returnedGoods += value
      // Damaged goods are refunded like others but don't go back on the shelf.
      if (condition === 'sellable') moveStock([line], 1)
      return true
    }

  // What goes back onto a gift card is still owed by the shop, so it joins the card balances and
  // only the rest is paid out. Of a value of 30 with 12 for the card, 18 goes to `payBack`.
  async function refund(returnId: string, value: number, purchase: Purchase) {
    const { gift_card_refund } = await withRetries(
      month,
      () => processReturn(storeId, returnId, 'refund'),
      ALREADY,
    )
    tally.giftCardBalances += gift_card_refund
    payBack(month, purchase, value - gift_card_refund)
  }

  async function giveCredit(returnId: string, value: number) {
    await withRetries(month, () => processReturn(storeId, returnId, 'store_credit'), ALREADY)
    tally.storeCredit += value
  }

  // The credit counts only once the buyer has accepted, which happens here at once with the token
  // from the mail.
  async function offerCredit(returnId: string, value: number) {
    await withRetries(month, () => offerStoreCredit(storeId, returnId, value), /was offered/)
    // Reads the newest mail, so nothing else may send one between the offer and this line.
    const token = backend.mails.at(-1)?.text.match(/token=(\S+)/)?.[1] ?? ''
    await withRetries(month, () => openCreditOffer(token, 'accept'))
    tally.storeCredit += value
  }

  // Swaps the goods for as many units of the same product, and enters the new sale as a purchase
  // of its own, worth the value of the return. Later steps can bring that one back in turn.
  async function exchange(
    returnId: string,
    value: number,
    { hasCustomer, method, taxOnTop }: Purchase,
    { article, quantity }: Line,
  ) {
    // Takes the colour with the most stock, which may be the one that came back. With equal stock
    // the earlier article wins, as the comparison is strict. The returned units aren't on the
    // shelf yet, because `bringBack` adds them after the settlement.
    const colours = month.articles.filter(({ productId }) => productId === article.productId)
    const lines = [{ article: colours.reduce((a, b) => (b.stock > a.stock ? b : a)), quantity }]
    const { sale_id } = await withRetries(
      month,
      () => processExchange(storeId, returnId, asItems(lines)),
      ALREADY,
    )
    moveStock(lines, -1)
    addPurchase(month, {
      id: sale_id,
      channel: 'pos',
      total: value,
      method,
      lines,
      hasCustomer,
      isAtShelfPrices: true,
      isExchange: true,
      taxOnTop,
    })
  }

  const inStore = ({ channel }: Purchase) => channel === 'pos'
  const online = ({ channel }: Purchase) => channel === 'online'

  // The number before each step is how many times a run plans it.
  return {
    steps: {
      'a refund at the till': [10, bringBack(inStore, refund)],
      'a refund of part of an order': [4, bringBack(online, refund)],
      'a refund of more of a partially refunded order': [
        6,
        bringBack(({ isPartlyRefunded }) => Boolean(isPartlyRefunded), refund),
      ],
      'store credit is given': [4, bringBack(({ hasCustomer }) => hasCustomer, giveCredit)],
      'store credit is offered and accepted': [2, bringBack(online, offerCredit)],
      'an exchange at the till': [4, bringBack((one) => inStore(one) && one.isAtShelfPrices, exchange)],
      'an exchange of part of an order': [4, bringBack(online, exchange)],
    },
  }
}
