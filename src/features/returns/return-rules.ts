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
}

/** Whether as many units of the same products go out as came back, at the same prices: say in another size. */
export function areSameGoods(returned: Units[], replacements: Units[]): boolean {
  const sums = new Map<unknown, { units: number; worth: number }>()
  const add = ({ product_id, quantity, price }: Units, sign: number) => {
    const { units, worth } = sums.get(product_id) ?? { units: 0, worth: 0 }
    sums.set(product_id, {
      units: units + sign * quantity,
      worth: roundToCents(worth + sign * quantity * (price ?? 0)),
    })
  }
  for (const one of returned) add(one, 1)
  for (const one of replacements) add(one, -1)
  return [...sums.values()].every(({ units, worth }) => units === 0 && worth === 0)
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

/** "wrong_size" reads "Wrong Size". */
export const reasonLabel = (code: string | null) => titleCaseWords(code ?? '')
