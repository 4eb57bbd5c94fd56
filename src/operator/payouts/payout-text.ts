import { formatStoreDate } from '@/foundation/locale/dates'
import { formatPlainAmount } from '../statistics/format-amounts'
import type { MarketplacePayout } from './payouts-service'

export const periodOf = (payout: MarketplacePayout, zone: string) =>
  `${formatStoreDate(payout.period_start, zone)} → ${formatStoreDate(payout.period_end, zone)}`

export const withCurrency = (amount: number, currency?: string | null) =>
  `${formatPlainAmount(amount)} ${currency ?? ''}`.trim()
