/*
 * Renders the badges for a merchant's status, store type and source, in a short form for tables
 * and a fuller one where `full` is set.
 */
import { VENDOR_TYPE_LABELS } from '@/shared/options/vendor-types'
import { Badge, StatusBadge, type Tone } from '@/ui/badge'
import { classifyMerchantStatus, type MerchantStatus, type Standing } from './merchant-status'
import type { Merchant } from './merchants-service'

/**
 * Typed as a `Record` over `MerchantStatus`, so adding a status fails to compile until it has a
 * label and a tone here.
 */
export const MERCHANT_STATUS_BADGES: Record<MerchantStatus, { label: string; tone: Tone }> = {
  active: { label: 'Active', tone: 'success' },
  suspended: { label: 'Suspended', tone: 'danger' },
  rejected: { label: 'Rejected', tone: 'danger' },
  pending_approval: { label: 'Pending', tone: 'warning' },
}

export function MerchantStatusBadge({ store }: { store: Standing }) {
  const { label, tone } = MERCHANT_STATUS_BADGES[classifyMerchantStatus(store)]
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}

interface BadgeOfStore {
  store: Merchant
  /** Spells out what a table's cell shortens. */
  full?: boolean
}

export function StoreTypeBadge({ store, full }: BadgeOfStore) {
  if (!store.b2b_enabled) return <Badge>Retail</Badge>
  // Short form shows the position alone, full form puts "Wholesale" before it. With no position
  // set, both read "Wholesale".
  const position = store.vendor_type && VENDOR_TYPE_LABELS[store.vendor_type]
  return (
    <Badge tone="brand">{position && full ? `Wholesale · ${position}` : (position ?? 'Wholesale')}</Badge>
  )
}

export function StoreSourceBadge({ store, full }: BadgeOfStore) {
  if (!store.agency_id) return <Badge>MV-native</Badge>
  // The title keeps the agency's name within reach when the badge shows only "Agency".
  return (
    <span title={store.agency_name ?? 'Agency'}>
      <Badge tone="brand">{full && store.agency_name ? `Agency · ${store.agency_name}` : 'Agency'}</Badge>
    </span>
  )
}
