/*
 * Turns fields of a queue entry into display text for both the table and the dialog, with fallback
 * wording when the agency or vendor type is missing.
 */
import { formatAmount } from '@/foundation/money/format-amount'
import { VENDOR_TYPE_LABELS } from '@/shared/options/vendor-types'
import type { ConversionQueueEntry } from './conversions-service'

export const agencyOf = (entry: ConversionQueueEntry) => entry.agency_name ?? 'None (asked directly)'
export const revenueOf = (entry: ConversionQueueEntry) => formatAmount(entry.gross_revenue, entry.currency, 0)
export const vendorTypeOf = ({ vendor_type }: ConversionQueueEntry) =>
  vendor_type ? VENDOR_TYPE_LABELS[vendor_type] : '—'
