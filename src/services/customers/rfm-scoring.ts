// The backend has the same rules in `app.customer_rfm`; `customer-rfm.test.ts` compares the two.

import { DAY_MS } from '@/foundation/locale/durations'
import { serverNow } from '@/foundation/runtime/server-clock'
import type { RfmSegment } from '@/services/customers/rfm-segments'

/** Each from 1 to 5, the best. */
export interface RfmScore {
  recency: number
  frequency: number
  monetary: number
  total: number
}

export interface RfmFigures {
  rfm_score: RfmScore
  rfm_segment: RfmSegment
  days_since_last_purchase: number | null
}

interface Buyer {
  last_purchase?: string | null
  transaction_count?: number | null
  total_purchases?: number | null
  total_spent?: number | null
}

export const rfmScore = (recency: number, frequency: number, monetary: number): RfmScore => ({
  recency,
  frequency,
  monetary,
  total: recency + frequency + monetary,
})

export function determineRfmSegment({ recency: r, frequency: f, monetary: m }: RfmScore): RfmSegment {
  if (r >= 4 && f >= 4 && m >= 4) return 'Champions'
  if (f >= 4 && m >= 4) return 'Loyal Customers'
  if (r >= 4 && f >= 3 && m >= 3) return 'Potential Loyalists'
  if (r >= 4 && f <= 2) return 'Recent Customers'
  if (r >= 3 && f >= 2 && m >= 2) return 'Promising'
  if (r === 2 && f >= 2 && m >= 2) return 'About to Sleep'
  if (r <= 2 && f <= 2 && m >= 2) return 'Hibernating'
  return 'Lost'
}

/**
 * Good customers who are staying away, whom `determineRfmSegment` alone would call loyal or promising. It takes
 * quintiles to tell: among fewer than five customers a low recency may mean yesterday.
 */
function slippingSegment({ recency: r, frequency: f, monetary: m }: RfmScore): RfmSegment | null {
  if (f >= 4 && m >= 4) {
    if (r === 1) return 'Cannot Lose Them'
    return r === 2 ? 'At Risk' : null
  }
  return r === 3 && f >= 3 && m >= 3 ? 'Need Attention' : null
}

/** Scores one of the values against all of them: by quintile, or by its rank where there are fewer than five. */
function scorer(values: number[], lessIsBetter = false): (value: number) => number {
  const count = values.length
  if (count < 5) {
    return (value) => {
      const atMost = values.filter((otherValue) => otherValue <= value).length
      return Math.ceil(((lessIsBetter ? count - atMost + 1 : atMost) * 5) / count)
    }
  }
  const sortedValues = Float64Array.from(values).sort()
  const size = Math.ceil(count / 5)
  const bounds = [1, 2, 3, 4, 5].map((bucket) => sortedValues[Math.min(bucket * size, count) - 1] ?? 0)
  return (value) => {
    const bucket = bounds.findIndex((upperBound) => upperBound >= value) + 1
    return lessIsBetter ? 6 - bucket : bucket
  }
}

export function calculateRfmScores<Customer extends Buyer>(customers: readonly Customer[]) {
  const now = serverNow()
  const daysOf = ({ last_purchase: last }: Buyer) =>
    last ? Math.floor((now - Date.parse(last)) / DAY_MS) : null
  const purchasesOf = (buyer: Buyer) => buyer.transaction_count ?? buyer.total_purchases ?? 0
  const spentOf = (buyer: Buyer) => buyer.total_spent ?? 0
  const recency = scorer(
    customers.map((customer) => daysOf(customer) ?? Infinity),
    true,
  )
  const frequency = scorer(customers.map(purchasesOf))
  const monetary = scorer(customers.map(spentOf))
  return customers.map((customer): Customer & RfmFigures => {
    const days = daysOf(customer)
    // Among a few customers who never bought, each would be one of the best.
    const score =
      days === null
        ? rfmScore(1, 1, 1)
        : rfmScore(recency(days), frequency(purchasesOf(customer)), monetary(spentOf(customer)))
    return {
      ...customer,
      rfm_score: score,
      rfm_segment: (customers.length >= 5 && slippingSegment(score)) || determineRfmSegment(score),
      days_since_last_purchase: days,
    }
  })
}
