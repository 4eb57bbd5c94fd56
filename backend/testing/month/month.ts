import { roundToCents } from '@/foundation/money/money'
import { getStoreDay } from '@/services/reports/report-periods'
import type { Random } from '../../demo/random.ts'
import type { TestBackend } from '../backend.ts'

export interface Article {
  productId: string
  variantId: string
  price: number
  cost: number
  /** Tracked unit by unit, each under its own barcode. */
  isCoded: boolean
  /** What came in less what went out, by the scenario's own count. */
  stock: number
}

export interface Line {
  article: Article
  quantity: number
}

/** A sale or a paid order. `lines` is what the customer still has of it. */
export interface Purchase {
  id: string
  channel: 'pos' | 'online'
  day: number
  /** The day from which the store knows that it is paid. */
  knownFrom: number
  total: number
  units: number
  /** How it was paid; of an exchange, how the goods were that it replaced. */
  method: string
  lines: Line[]
  hasCustomer: boolean
  isAtShelfPrices: boolean
  /** An order whose money the marketplace took, also once the platform is none any more. */
  isHeld: boolean
  /** Paid with returned goods, so it took no money. */
  isExchange?: boolean
  taxOnTop: number
  /** The value of what has come back, however it was settled, and what disputes gave the buyer. */
  returned: number
  isPartlyRefunded?: boolean
  /** Refunded, as whatever is cancelled. */
  hasEnded?: boolean
  wasCancelled?: boolean
}

/** What the scenario saw change hands. The checks hold the system against it. */
export const emptyTally = () => ({
  /** Into the till, less what left it. */
  cash: 0,
  /** The same of the bank. */
  bank: 0,
  /** What was in the bank before the first day. */
  openingBank: 0,
  /** The cost of goods that were delivered. */
  delivered: 0,
  /** The cost of goods that counts found missing, less what later ones found again. */
  writtenOff: 0,
  /** Then stock was revalued too, and what was written off can't be told from that. */
  hasNewCosts: false,
  paidByGiftCard: 0,
  giftCardBalances: 0,
  storeCredit: 0,
  /** Refunds that cash can't pay, so that somebody has to send them. */
  refundsToSend: 0,
  returnedGoods: 0,
  /** Plain receivables and wholesale invoices, less what was voided or deleted unpaid. */
  billed: 0,
  owed: 0,
  /** Unpaid invoices with lines, which enter the books only when paid. */
  unbookedInvoices: 0,
  expensesPaid: 0,
  expensesUnpaid: 0,
  /** Paid in a category of their own: on which account, and on which day they count. */
  bookedExpenses: [] as { account: string; day: number; amount: number }[],
  payoutAdjustments: 0,
  /** What the marketplace kept of its orders when they were paid. */
  commission: 0,
})

/** A period whose books are closed: what the statements said of it then, and what was moved to equity by account. */
export interface Closing {
  first: number
  day: number
  statements: unknown
  moved: Map<string, number>
}

/** One store during one year of trade. */
export interface Month {
  backend: TestBackend
  random: Random
  storeId: string
  timeZone: string
  /** Whether the platform is one today. */
  isMarketplace: boolean
  /** The share of new marketplace orders that the platform keeps. */
  commissionRate: number
  /** What prices are multiplied by at the till: 1 where they include the tax. */
  taxOnTop: number
  tokens: { owner: string; cashier: string }
  /** From 0. */
  day: number
  articles: Article[]
  customerIds: string[]
  giftCardIds: string[]
  purchases: Purchase[]
  closings: Closing[]
  tally: ReturnType<typeof emptyTally>
}

/** Something that happens, as the owner unless it signs in as another. Answers false if it can't happen yet. */
export type Step = () => Promise<boolean>

export interface Business {
  /** By name: how often in the year, and what. */
  steps: Record<string, [times: number, step: Step]>
  /** Runs once the last day's postings and jobs are done. */
  closeYear?: Step
}

/** The store's date of one of the year's days. */
export const dateOf = ({ timeZone, day: today }: Pick<Month, 'timeZone' | 'day'>, day: number) =>
  getStoreDay(timeZone, { daysAgo: today - day })

/** Up to six weeks back, though not before the year. */
export const pickDay = ({ random, day: today }: Month) => Math.max(0, today - random.between(0, 42))

export const pickDate = (month: Month) => dateOf(month, pickDay(month))

/** What was deleted on that day can be restored for 90 days. */
export const isRestorable = ({ day: today }: Month, day: number) => today - day < 90

/** A query whose `$1` is the store. */
export const query = <Row>({ backend, storeId }: Month, sql: string, ...values: unknown[]) =>
  backend.database.query<Row>(sql, [storeId, ...values])

/** Money comes in, or leaves where the amount is negative. */
export function movePayment({ tally }: Month, method: string, amount: number): void {
  tally[method.toLowerCase() === 'cash' ? 'cash' : 'bank'] += amount
}

export const pickAny = <Item>({ random }: Month, items: Item[]): Item | undefined =>
  items.length ? random.pick(items) : undefined

/** Money goes back to a customer as it came in. */
export function payBack(month: Month, { isHeld, method }: Purchase, amount: number): void {
  if (method.toLowerCase() !== 'cash') month.tally.refundsToSend += amount
  // The marketplace holds what its orders have brought in.
  if (!isHeld) movePayment(month, method, -amount)
}

/** What the goods cost a customer without any offer. */
export const priceOf = ({ taxOnTop }: Pick<Month, 'taxOnTop'>, lines: Line[]) =>
  roundToCents(lines.reduce((sum, { article, quantity }) => sum + article.price * quantity, 0) * taxOnTop)

/** An amount with odd cents. */
export const amountBetween = ({ random }: Month, low: number, high: number) =>
  random.between(Math.ceil(low * 100), Math.floor(high * 100)) / 100

/** Up to three different articles that are in stock, with one to spare for an offer to give away. */
export function pickLines({ random, articles }: Month, mostUnits = 4): Line[] {
  const inStock = articles.filter(({ stock }) => stock > mostUnits)
  const pickedArticles = new Set(Array.from({ length: random.between(1, 3) }, () => random.pick(inStock)))
  return [...pickedArticles].map((article) => ({ article, quantity: random.between(1, mostUnits) }))
}

export const asItems = (lines: Line[]) =>
  lines.map(({ article, quantity }) => ({ variant_id: article.variantId, quantity }))

export function moveStock(lines: Line[], direction: 1 | -1): void {
  for (const { article, quantity } of lines) article.stock += direction * quantity
}

export function addPurchase(
  month: Month,
  purchase: Pick<
    Purchase,
    'id' | 'channel' | 'total' | 'method' | 'lines' | 'hasCustomer' | 'isAtShelfPrices'
  > &
    Partial<Purchase>,
): void {
  const units = purchase.lines.reduce((sum, line) => sum + line.quantity, 0)
  const { day, taxOnTop, isMarketplace } = month
  const isHeld = isMarketplace && purchase.channel === 'online'
  month.purchases.push({ day, knownFrom: day, units, taxOnTop, isHeld, returned: 0, ...purchase })
}

export const openPurchases = ({ purchases, day }: Month) =>
  purchases.filter(({ hasEnded, knownFrom }) => !hasEnded && knownFrom <= day)

/**
 * Sends a write once, again as after a lost response, or twice at once as from two windows. It has to act once either
 * way. The repeat has to succeed too, unless it is refused in the words of `refusal`.
 */
export async function withRetries<Answer>(
  { random }: Month,
  write: () => Promise<Answer>,
  refusal?: RegExp,
): Promise<Answer> {
  const way = random.pick(['once', 'again', 'together'])
  if (way === 'once') return write()
  const first = write()
  const outcomes = await Promise.allSettled([first, way === 'again' ? first.then(write) : write()])
  const answers = outcomes.flatMap((outcome) => (outcome.status === 'fulfilled' ? [outcome] : []))
  for (const outcome of outcomes) {
    if (outcome.status === 'rejected' && !(answers[0] && refusal?.test(outcome.reason.message)))
      throw outcome.reason
  }
  if (!answers[0]) throw new Error('The write was not answered.')
  return answers[0].value
}
