/*
 * Sets up promotions, a campaign and a gift card rule, then hands back the steps that sell at the
 * till. The steps all end in sell, which pays through a checkout and then enters the same sale in
 * the month's own records of stock, payments, gift cards and purchases. Those records change only
 * once the payment has gone through, so a payment that throws leaves them as they were. A step
 * yields false when it has nothing to sell or no card to use.
 */
import { newId } from '@/foundation/runtime/new-id'
import type { PendingC2bPayment } from '@/services/checkout/tenders'
import { createCampaign } from '@/services/marketing/campaigns-service'
import { type GiftCard, getGiftCardById } from '@/services/marketing/gift-cards-service'
import { createPromotion } from '@/services/marketing/promotions-service'
import { actAs } from '../app-client.ts'
import { openCheckout } from './checkout.ts'
import {
  addPurchase,
  type Business,
  type Line,
  type Month,
  movePayment,
  moveStock,
  pickAny,
  pickLines,
  priceOf,
  query,
  withRetries,
} from './month.ts'

const RUNNING = { status: 'active', start_date: '2020-01-01', end_date: '2999-12-31' } as const

export async function openTill(month: Month): Promise<Business> {
  const { backend, random, storeId, articles, tally } = month
  // This one article is both the product to buy and the free one, and sellThreeForTwo sells it
  // too, so all three have to stay the same.
  const soap = articles.find(({ price }) => price < 5)
  if (!soap) throw new Error('There is nothing to give away.')
  await createPromotion(
    { id: newId(), ...RUNNING, name: 'An eighth off', type: 'discount', value: '12.5%', min_purchase: 15 },
    storeId,
  )
  await createPromotion(
    {
      id: newId(),
      ...RUNNING,
      name: 'Three for two',
      type: 'bogo',
      value: 'Get $3.33 free',
      min_purchase: 0,
      bogo_required_products: [{ productId: soap.productId, quantity: 2 }],
      bogo_free_products: [{ productId: soap.productId, quantity: 1 }],
    },
    storeId,
  )
  await createCampaign(
    {
      id: newId(),
      ...RUNNING,
      name: 'Market week',
      budget: 25,
      discount_type: 'fixed_amount',
      discount_value: 2.75,
    },
    storeId,
  )
  await query(
    month,
    `insert into gift_card_automation_rules (store_id, name, threshold, reward) values ($1, 'Loyal', 100, 4.5)`,
  )

  /** What a customer has sent to the store's number. */
  async function receiveMpesa(amount: number) {
    const [payment] = await query<PendingC2bPayment>(
      month,
      `insert into pending_c2b_payments (store_id, amount, reference_code, transaction_id, status, expires_at)
       values ($1, $2, 'TILL', gen_random_uuid(), 'confirmed', now() + interval '1 hour') returning *`,
      amount,
    )
    return payment ?? null
  }

  async function sell(
    lines: Line[],
    { withOffers = false, giftCard = null as GiftCard | null, method = 'cash' } = {},
  ) {
    actAs(backend, month.tokens.cashier)
    const customer = random.chance(0.7) ? random.pick(month.customerIds) : 'walkin'
    const asCart = lines.map(({ article, quantity }) => ({ variantId: article.variantId, quantity }))
    const { totals, freeItems, pay } = await openCheckout(storeId, asCart, { customer, withOffers, giftCard })
    const { giftCardDiscount } = totals
    // With offers the checkout's total is taken as it is. Without them it is worked out from shelf
    // prices: goods of 20 and 4.50 off by gift card give 15.50.
    const total = withOffers ? totals.total : priceOf(month, lines) - giftCardDiscount
    // Received outside withRetries, so a repeated attempt uses the same payment instead of
    // inserting another.
    const payment = method === 'cash' ? null : await receiveMpesa(total)
    const { saleId } = await withRetries(month, () => pay(method, payment))

    // Free items come as variant ids, while moveStock needs the articles themselves.
    const free = freeItems.flatMap(({ variant_id, quantity }) =>
      articles.filter(({ variantId }) => variantId === variant_id).map((article) => ({ article, quantity })),
    )
    // Free goods leave the stock and count as units, but stay out of the purchase's lines: two
    // soaps paid and one free are 2 in lines and 3 units.
    moveStock([...lines, ...free], -1)
    movePayment(month, method, total)
    tally.paidByGiftCard += giftCardDiscount
    tally.giftCardBalances -= giftCardDiscount
    addPurchase(month, {
      id: saleId,
      channel: 'pos',
      total,
      method,
      lines,
      units: [...lines, ...free].reduce((sum, line) => sum + line.quantity, 0),
      hasCustomer: customer !== 'walkin',
      isAtShelfPrices: !withOffers,
    })
    return true
  }

  async function sellOnGiftCard() {
    const id = pickAny(month, month.giftCardIds)
    const giftCard = id ? await getGiftCardById(id, storeId) : null
    // Covers no card to pick, a card that isn't found and one with nothing left on it.
    if (!giftCard?.balance) return false
    return sell(pickLines(month), { withOffers: random.chance(0.5), giftCard })
  }

  // More than 4 in stock leaves room for the paid soaps and the free one.
  const sellThreeForTwo = async () =>
    soap.stock > 4 && sell([{ article: soap, quantity: random.between(2, 3) }], { withOffers: true })

  return {
    steps: {
      'a plain sale': [10, () => sell(pickLines(month))],
      'a sale paid by M-Pesa': [4, () => sell(pickLines(month), { method: 'mpesa_c2b' })],
      'a sale with offers': [14, () => sell(pickLines(month), { withOffers: true })],
      'a sale with a free item': [3, sellThreeForTwo],
      'a sale on a gift card': [12, sellOnGiftCard],
    },
  }
}
