/*
 * Plans a store's discounts, campaigns, gift cards and big-basket reward, and later writes them
 * with their results. planOffers creates them in memory with zero counters and full balances; the
 * seeded sales are then counted on these same objects, and writeOffers stores whatever they hold
 * by then. It also posts the campaign budgets and gift card liabilities to the shared books, so it
 * has to run before those are written. Dates are counted in days ago, with negative numbers for
 * the future.
 */
import type { Queries, Row } from '../server/database/database.ts'
import type { Books } from './books.ts'
import type { Customer } from './customers.ts'
import { KNOWN_CUSTOMER, KNOWN_GIFT_CARD } from './known.ts'
import type { Random } from './random.ts'
import { insertRows } from './rows.ts'
import type { Shelves } from './shelves.ts'
import { dateOf, shopTime } from './shop-time.ts'

/** A percentage off carts above a minimum, with its results so far. */
export interface Offer {
  id: string
  name: string
  percent: number
  minimum: number
  /** Days ago. */
  from: number
  /**
   * The last day, always a smaller number than from: 40 and -45 mean an offer that began 40 days
   * ago and ends in 45.
   */
  until: number
  uses: number
  given: number
  /**
   * Stored as attributed revenue of a promotion and as revenue of a campaign.
   */
  revenue: number
}

export interface GiftCard {
  id: string
  code: string
  value: number
  /**
   * Starts at the full value and must fall by exactly what sales take from the card, or the books
   * and the cards disagree.
   */
  balance: number
  /**
   * Null for a card that isn't tied to a customer.
   */
  customer: Customer | null
  issuedDaysAgo: number
  uses: number
  lastUsed: Date | null
}

export interface Offers {
  promotions: Offer[]
  campaigns: Offer[]
  giftCards: GiftCard[]
  /** Taken off a large basket without being asked for. */
  thanks: { id: string; name: string; threshold: number; reward: number }
}

/**
 * Noon keeps well away from midnight, where a shift of an hour could change the date.
 */
const day = (daysAgo: number) => dateOf(shopTime(daysAgo, 12))

export function planOffers(random: Random, customers: Customer[]): Offers {
  const offer = (name: string, percent: number, minimum: number, from: number, until: number): Offer => ({
    id: random.uuid(),
    name,
    percent,
    minimum,
    from,
    until,
    uses: 0,
    given: 0,
    revenue: 0,
  })
  const bestCustomer = customers.find(({ name }) => name === KNOWN_CUSTOMER.name) ?? null
  // The first card, at n = 0, is the known one with a fixed code, value, owner and age. The other
  // 25 are drawn at random, and about 60 % of them get an owner.
  const giftCards = Array.from({ length: 26 }, (_, n): GiftCard => {
    const value = n ? random.pick([1000, 1500, 2000, 2500, 3000, 5000]) : KNOWN_GIFT_CARD.value
    return {
      id: random.uuid(),
      code: n
        ? `KC-${random.text('ABCDEFGHJKLMNPQRSTUVWXYZ23456789', 4)}-${random.text('23456789', 4)}`
        : KNOWN_GIFT_CARD.code,
      value,
      balance: value,
      customer: n ? (random.chance(0.6) ? random.pick(customers) : null) : bestCustomer,
      issuedDaysAgo: n ? random.between(3, 88) : 20,
      uses: 0,
      lastUsed: null,
    }
  })
  // The two promotions never run on the same day, since Harvest Week ends 41 days ago and Stock-Up
  // Ten begins 40 days ago. The two campaigns don't overlap either, but a campaign and a promotion
  // can.
  return {
    promotions: [offer('Stock-Up Ten', 10, 5000, 40, -45), offer('Harvest Week', 15, 2000, 47, 41)],
    campaigns: [offer('Order In, Stay Dry', 5, 0, 24, -20), offer('Madaraka Weekend', 8, 0, 72, 69)],
    giftCards,
    thanks: { id: random.uuid(), name: 'Big basket thanks', threshold: 15000, reward: 500 },
  }
}

/**
 * Both end days and the minimum itself count. Harvest Week, from 47 to 41, is on for seven days,
 * and a cart of exactly 2000 qualifies.
 */
export const isOn = (offer: Offer, daysAgo: number, amount: number): boolean =>
  daysAgo <= offer.from && daysAgo >= offer.until && amount >= offer.minimum

/**
 * The status is judged by the last day alone, so an offer that hasn't begun would come out as
 * active; such offers must override it.
 */
const promotionRow = (store: string, offer: Offer): Row => ({
  id: offer.id,
  store_id: store,
  name: offer.name,
  type: 'discount',
  value: `${offer.percent}%`,
  min_purchase: offer.minimum,
  status: offer.until > 0 ? 'ended' : 'active',
  start_date: day(offer.from),
  end_date: day(offer.until),
  bundle_products: [],
  bogo_required_products: [],
  bogo_free_products: [],
  usage_count: offer.uses,
  total_discount_given: offer.given,
  attributed_revenue: offer.revenue,
  conditions: offer.until > 0 ? 'One per household.' : 'Not for gift cards.',
  created_at: shopTime(offer.from + 4, 10),
})

/** Stores the offers with the results of the seeded sales, and some that nobody has used yet. */
export async function writeOffers(
  inside: Queries,
  store: string,
  { promotions, campaigns, giftCards, thanks }: Offers,
  { products }: Shelves,
  random: Random,
  books: Books,
): Promise<void> {
  // Finds the product by its exact name on this store's shelves, so renaming a good means changing
  // the name here too.
  const entry = (name: string, quantity: number, discountedPrice?: string) => ({
    productId: products.find((product) => product.name === name)?.id,
    quantity,
    discountedPrice,
  })
  const blank = { percent: 0, minimum: 0, uses: 0, given: 0, revenue: 0 }
  // The changes are spread last and win over the derived columns, which is how the scheduled and
  // draft offers below get their status and the bundles their own value.
  const other = (name: string, from: number, until: number, changes: Row): Row => ({
    ...promotionRow(store, { ...blank, id: random.uuid(), name, from, until }),
    ...changes,
  })
  // The offers made by other keep zero results, because no sale ever saw them.
  await insertRows(inside, 'promotions', [
    ...promotions.map((offer) => promotionRow(store, offer)),
    other('First Brew Bundle', 30, -60, {
      type: 'bundle',
      value: 'Save KSh 500',
      bundle_products: [entry('Ridge Dripper', 1, '2500.00'), entry('Cone Filters', 1, '300.00')],
    }),
    other('Three Bars, One Free', -6, -20, {
      type: 'bogo',
      value: 'Get KSh 460 free',
      status: 'scheduled',
      bogo_required_products: [entry('Dark 72 %', 3)],
      bogo_free_products: [entry('Milk & Sea Salt', 1)],
    }),
    other('Roastery Anniversary', -50, -52, { value: '20%', status: 'draft' }),
  ])

  // Campaigns refer to the account by id while the books use its code; both mean 1401.
  const [prepaid] = await inside.query<{ id: string }>(
    `select id from chart_of_accounts where store_id = $1 and account_code = '1401'`,
    [store],
  )
  const budget = 60000
  // The status follows from both days: 72 to 69 has ended, 24 to -20 is active, -25 to -32 is
  // scheduled. Spending is the discount given, and the audience figures grow with the uses: 10
  // uses show a reach of 90 and an engagement of 30.
  const campaign = (offer: Offer, changes: Row): Row => ({
    id: offer.id,
    store_id: store,
    name: offer.name,
    type: 'seasonal',
    status: offer.until > 0 ? 'ended' : offer.from > 0 ? 'active' : 'scheduled',
    start_date: day(offer.from),
    end_date: day(offer.until),
    budget,
    budget_spent: offer.given,
    budget_posted: budget,
    budget_type: 'prepaid',
    budget_account_id: prepaid?.id,
    discount_value: offer.percent,
    applies_to: 'online',
    channels: ['email'],
    target_audience: 'Everyone who ordered online this year',
    reach: offer.uses * 9,
    engagement: offer.uses * 3,
    conversions: offer.uses,
    revenue: offer.revenue,
    created_at: shopTime(offer.from + 6, 11),
    ...changes,
  })
  // Kept apart from the planned campaigns, so no sale can use it and the loop below posts no
  // budget for it, which matches its posted budget of 0.
  const comingOffer: Offer = {
    ...blank,
    id: random.uuid(),
    name: 'Gift Season Preview',
    percent: 10,
    from: -25,
    until: -32,
  }
  await insertRows(inside, 'campaigns', [
    ...campaigns.map((offer) => campaign(offer, offer.until > 0 ? { type: 'holiday' } : {})),
    campaign(comingOffer, {
      budget_type: 'immediate',
      budget_posted: 0,
      budget_account_id: null,
      applies_to: 'all',
    }),
  ])
  // Moves the whole budget from 1002 to 1401 at the moment the campaign row was created, 6 days
  // before its start. The amount has to equal budget_posted in that row.
  for (const { name, from } of campaigns) {
    const title = `Campaign budget allocation - ${name} - KSh ${budget}`
    books.post(shopTime(from + 6, 11), 'CAM-ALLOC', 'CAMPAIGN_ALLOCATION', null, title, [
      ['1401', budget, 0, 'Campaign budget allocation'],
      ['1002', 0, budget, 'Campaign budget payment'],
    ])
  }

  // The index spreads types and expiry dates evenly. Card 22 fits both type rules and becomes
  // promotional, as that one is tested first. Cards 5, 13 and 21 expire in 18 days, the others 365
  // days after issue: one issued 20 days ago has 345 left.
  await insertRows(
    inside,
    'gift_cards',
    giftCards.map((card, n) => ({
      id: card.id,
      store_id: store,
      code: card.code,
      value: card.value,
      balance: card.balance,
      type: n % 9 === 4 ? 'promotional' : n % 5 === 2 ? 'loyalty' : 'standard',
      customer_id: card.customer?.id ?? null,
      issued_to: card.customer?.name ?? null,
      issued_date: day(card.issuedDaysAgo),
      last_used: card.lastUsed,
      redemption_count: card.uses,
      expiry_date: n % 8 === 5 ? day(-18) : day(card.issuedDaysAgo - 365),
      created_at: shopTime(card.issuedDaysAgo, 9),
    })),
  )
  // Posts the original value, not what is left, because the liability arose in full on the day of
  // issue. What sales used has to be booked against 2003 separately for its balance to match the
  // cards.
  for (const card of giftCards) {
    const title = `Gift card issued - Card ${card.id}`
    books.post(shopTime(card.issuedDaysAgo, 9), 'GCI', 'GIFT_CARD_ISSUANCE', card.id, title, [
      ['6004', card.value, 0, 'Marketing expense for issued gift card'],
      ['2003', 0, card.value, 'Gift card liability'],
    ])
  }
  await insertRows(inside, 'gift_card_automation_rules', [{ ...thanks, store_id: store, status: 'active' }])
}
