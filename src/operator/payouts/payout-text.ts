import { formatStoreDate } from '@/foundation/locale/dates'
import { roundToCents } from '@/foundation/money/money'
import { formatPlainAmount } from '../statistics/format-amounts'
import type { MarketplacePayout } from './payouts-service'

export const periodOf = (payout: MarketplacePayout, zone: string) =>
  `${formatStoreDate(payout.period_start, zone)} → ${formatStoreDate(payout.period_end, zone)}`

export const withCurrency = (amount: number, currency?: string | null) =>
  `${formatPlainAmount(amount)} ${currency ?? ''}`.trim()

/** Penalties, corrections and what earlier payouts left open. Never -0, which would be shown. */
export const otherOf = ({ net_payout, gross_sales, commission_deducted }: MarketplacePayout) =>
  roundToCents(net_payout - gross_sales + commission_deducted) || 0
