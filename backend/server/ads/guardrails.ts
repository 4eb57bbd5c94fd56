import type { AdGroup, Campaign, Ad as ListedAd } from './ad-account.ts'
import type { AutonomousConfig } from './rules.ts'

type Ad = ListedAd & { productIds: string[] }

export interface AdvertisedProduct {
  id: string
  name: string
  stock: number
  margin_pct: number | null
}

/** An account as the runner found it, kept in step with the changes that it makes. */
export interface Review {
  campaigns: Campaign[]
  ads: Ad[]
  products: AdvertisedProduct[]
  config: AutonomousConfig | null
  /** Gross margin of the last 30 days, which stands for campaigns that name no product. */
  storeMarginPct: number | null
  /** Today included. */
  daysLeft: number
  isNewAccount: boolean
}

const NEW_ACCOUNT_DAILY_USD = 50
/** A platform may spend twice a daily budget in one day. */
const OVERDELIVERY = 2
const LONGEST_MONTH = 31

export const productsOf = (review: Review, ad: Ad) =>
  review.products.filter(({ id }) => ad.productIds.includes(id))

export function isShortOfStock(review: Review, ad: Ad, minimum: number): boolean {
  return productsOf(review, ad).some(({ stock }) => stock <= 0 || stock < minimum)
}

export function isShortOfMargin(review: Review, campaign: Campaign, floor: number): boolean {
  const margins = review.ads
    .filter((ad) => ad.isRunning && ad.campaignId === campaign.id)
    .flatMap((ad) => productsOf(review, ad).map((product) => product.margin_pct))
  return (margins.length ? margins : [review.storeMarginPct]).some(
    (margin) => margin !== null && margin < floor,
  )
}

function totalsOf({ campaigns }: Review) {
  const runningBudgets = campaigns.filter(({ isRunning }) => isRunning).flatMap(({ budgets }) => budgets)
  const budgets = new Map(runningBudgets.map(({ id, daily }) => [id, daily]))
  return {
    spent: campaigns.reduce((sum, { spentThisMonth }) => sum + spentThisMonth, 0),
    daily: [...budgets.values()].reduce((sum, daily) => sum + daily, 0),
  }
}

/** Whether one more day could pass the cap. `usd` is what a unit of the account's currency is worth. */
export function isAtCap(review: Review, usd: number): boolean {
  const cap = review.config?.max_monthly_spend_usd ?? 0
  const { spent, daily } = totalsOf(review)
  return cap > 0 && (spent + OVERDELIVERY * daily) * usd >= cap
}

type Verdict = 'make' | 'hold' | 'refuse'
type Move = { from: number; to: number; usd: number }

function breaksHardLimit(review: Review, campaign: Campaign): boolean {
  const { minStockUnits = 0, marginFloorPct = -Infinity } = review.config?.constraints ?? {}
  const ads = review.ads.filter((ad) => ad.isRunning && ad.campaignId === campaign.id)
  return (
    ads.some((ad) => isShortOfStock(review, ad, minStockUnits)) ||
    isShortOfMargin(review, campaign, marginFloorPct)
  )
}

const judgeSize = ({ config }: Review, { from, to, usd }: Move): Verdict =>
  Math.abs(to - from) * usd > (config?.constraints.maxSingleWriteUsd ?? Infinity) ? 'hold' : 'make'

/** A bid spends within its campaign's budget, so the daily approval threshold doesn't apply. */
export function judgeBid(review: Review, { campaignId }: AdGroup, move: Move): Verdict {
  const campaign = review.campaigns.find(({ id }) => id === campaignId)
  if (!campaign?.isRunning) return 'refuse'
  if (move.to > move.from && (isAtCap(review, move.usd) || breaksHardLimit(review, campaign))) return 'refuse'
  return judgeSize(review, move)
}

export function judgeBudget(review: Review, campaign: Campaign, { from, to, usd }: Move): Verdict {
  const { max_monthly_spend_usd: cap, approval_threshold_usd: threshold } = review.config ?? {}
  if (to > from) {
    const { spent, daily } = totalsOf(review)
    const days = Math.max(review.daysLeft, OVERDELIVERY)
    if (cap && (spent + (daily + to - from) * days) * usd > cap) return 'refuse'
    // At the end of a month much of the cap may be left, but the next month begins with this budget.
    if (cap && (daily + to - from) * (LONGEST_MONTH + OVERDELIVERY) * usd > cap) return 'refuse'
    if (breaksHardLimit(review, campaign)) return 'refuse'
    if (to * usd > (threshold ?? Infinity)) return 'hold'
    if (review.isNewAccount && to * usd > NEW_ACCOUNT_DAILY_USD) return 'hold'
  }
  return judgeSize(review, { from, to, usd })
}
