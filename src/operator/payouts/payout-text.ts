import { formatStoreDate } from '@/foundation/locale/dates'
import { roundToCents } from '@/foundation/money/money'
import { formatTotals } from '../statistics/format-amounts'
import type { MarketplacePayout } from './payouts-service'

export const periodOf = (payout: MarketplacePayout, zone: string) =>
  `${formatStoreDate(payout.period_start, zone)} → ${formatStoreDate(payout.period_end, zone)}`

/** What a cycle pays out. Currencies are never added up. */
export function netOf(payouts: Pick<MarketplacePayout, 'currency' | 'net_payout'>[]): string {
  const totals = new Map<string, number>()
  for (const { currency, net_payout } of payouts)
    totals.set(currency, roundToCents((totals.get(currency) ?? 0) + net_payout))
  const { first, others } = formatTotals(
    [...totals].map(([currency, amount]) => ({ currency, amount })),
    2,
  )
  return [first, others].filter(Boolean).join(' ')
}

/** Penalties, corrections and what earlier payouts left open. Never -0, which would be shown. */
export const otherOf = ({ net_payout, gross_sales, commission_deducted }: MarketplacePayout) =>
  roundToCents(net_payout - gross_sales + commission_deducted) || 0

/** A cycle has made it part of a later payout, but it may have been transferred just before. */
export const isTransferableAlone = ({ settled_in, net_payout }: MarketplacePayout) =>
  settled_in !== null && net_payout > 0
