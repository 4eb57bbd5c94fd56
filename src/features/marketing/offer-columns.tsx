/*
 * Builds the table columns and cells that campaigns and promotions have in common. The badge and
 * both date layouts accept either type, because they read fields that the two share.
 */
import { formatStoreDate } from '@/foundation/locale/dates'
import type { Campaign } from '@/services/marketing/campaigns-service'
import type { Promotion } from '@/services/marketing/promotions-service'
import { StatusBadge } from '@/ui/badge'
import type { DataListColumn } from '@/ui/responsive-data-list'
import { shownStatus } from './offer-rows'

type Offer = Campaign | Promotion

/**
 * A missing date becomes an empty string, so an offer without an end shows a blank.
 */
const day = (date: string | null) => (date ? formatStoreDate(date) : '')

export function statusBadge(offer: Offer) {
  // Text and tone both follow shownStatus instead of the stored status, so the two can't disagree
  // within a badge.
  const status = shownStatus(offer)
  return <StatusBadge tone={status === 'active' ? 'success' : 'neutral'}>{status}</StatusBadge>
}

export const STATUS_COLUMN: DataListColumn<Offer> = { key: 'status', header: 'Status', cell: statusBadge }

export const DURATION_COLUMN: DataListColumn<Offer> = {
  key: 'duration',
  header: 'Duration',
  cell: (offer) => (
    <div className="tabular-nums">
      <p>{day(offer.start_date)}</p>
      <p>{day(offer.end_date)}</p>
    </div>
  ),
}

/** Cards show the duration as two lines. */
export const DATE_COLUMNS: DataListColumn<Offer>[] = [
  { key: 'start', header: 'Start Date', cell: (offer) => day(offer.start_date) },
  { key: 'end', header: 'End Date', cell: (offer) => day(offer.end_date) },
]

export const nameCell = (name: string, detail: string | null) => (
  <div className="min-w-32 whitespace-normal wrap-anywhere xl:min-w-36">
    <p className="font-medium text-ink">{name}</p>
    <p className="line-clamp-2 text-xs">{detail}</p>
  </div>
)
