import { roundToCents } from '@/foundation/money/money'
import { titleCaseWords } from '@/foundation/text/words'

interface Item {
  item_status: string
  quantity_returned: number | null
  return_amount: number | null
  added_tax: number
}

/**
 * `shelfValue` is what an exchange is for: without tax that was charged on top, as the prices of replacements are, and
 * without what is taken off for free units, which stay free.
 */
export function approvedTotals(items: Item[]) {
  const approved = items.filter(({ item_status }) => item_status === 'approved')
  const sum = (of: (item: Item) => number) =>
    roundToCents(approved.reduce((total, item) => total + of(item), 0))
  return {
    count: approved.length,
    value: sum((item) => item.return_amount ?? 0),
    shelfValue: sum((item) => (item.quantity_returned ? (item.return_amount ?? 0) - item.added_tax : 0)),
  }
}

interface Units {
  product_id?: string | null
  quantity: number
  /** Of today. */
  price?: number | null
  /** For all of them, when they were bought. */
  paid?: number
}

/**
 * What the replacements count for. Where as many units of a product go out as came back, at the same prices, say in another
 * size, that is what was paid for them.
 */
export function exchangeWorth(returned: Units[], replacements: Units[]): number {
  const products = new Map<unknown, { units: number; gap: number; given: number; paid: number }>()
  const add = ({ product_id, quantity, price, paid = 0 }: Units, sign: number) => {
    const sums = products.get(product_id) ?? { units: 0, gap: 0, given: 0, paid: 0 }
    const worth = quantity * (price ?? 0)
    products.set(product_id, {
      units: sums.units + sign * quantity,
      gap: roundToCents(sums.gap + sign * worth),
      given: sums.given + (sign > 0 ? worth : 0),
      paid: sums.paid + paid,
    })
  }
  for (const one of returned) add(one, -1)
  for (const one of replacements) add(one, 1)
  const counted = [...products.values()].map(({ units, gap, given, paid }) =>
    units === 0 && gap === 0 ? paid : given,
  )
  return roundToCents(counted.reduce((sum, one) => sum + one, 0))
}

/**
 * As what a return is processed unless somebody chooses otherwise. Who declined credit, never answered or has no account
 * to keep it on gets a refund whatever the type.
 */
export const defaultProcessType = (row: {
  return_type: string | null
  credit_offer_status: string | null
  customer_id: string | null
}) =>
  row.return_type?.includes('refund') || row.credit_offer_status || !row.customer_id
    ? 'refund'
    : 'store_credit'

/**
 * Credit is offered by mail, and the customer may ask for a refund instead. For those without an address, a refund is the only
 * way out of an exchange that finds no replacement.
 */
export const isExchangeOrOffer = (row: {
  return_type: string | null
  customer: { email: string | null } | null
}) => row.return_type === 'exchange' && Boolean(row.customer?.email?.trim())

/** It was meant as store credit, but the sale names nobody to keep that for. */
export const isUnnamedCredit = (row: { return_type: string | null; customer_id: string | null }) =>
  row.return_type === 'store_credit' && !row.customer_id

/** "wrong_size" reads "Wrong Size". */
export const reasonLabel = (code: string | null) => titleCaseWords(code ?? '')
