/*
 * Defines the table columns for customer recommendations, and the last-purchase wording that the
 * detail dialog shares. Customer and priority are hidden on mobile, so the list that uses these
 * columns has to show them in another way there.
 */
import { formatStoreDate } from '@/foundation/locale/dates'
import type { CustomerRecommendation } from '@/services/customers/recommendations'
import type { DataListColumn } from '@/ui/responsive-data-list'
import { FollowUpPriorityBadge, SegmentBadge } from '../badges'

/**
 * Tests for null and not for a falsy value, so a purchase made today reads "0 days ago" and not
 * "Never".
 */
export const lastPurchaseText = ({ daysSinceLastPurchase: days }: CustomerRecommendation) =>
  days === null ? 'Never' : `${days} days ago`

/**
 * Takes the price formatter as an argument because it comes from a hook, which a plain function
 * like this can't call.
 */
export const recommendationColumns = (
  formatPrice: (amount: number) => string,
): DataListColumn<CustomerRecommendation>[] => [
  {
    key: 'customer',
    header: 'Customer',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: ({ customerName, segment }) => (
      <span className="flex items-center gap-2">
        <span className="truncate">{customerName}</span> <SegmentBadge segment={segment} />
      </span>
    ),
  },
  {
    key: 'priority',
    header: 'Priority',
    mobile: 'hidden',
    cell: ({ priority }) => <FollowUpPriorityBadge priority={priority} />,
  },
  { key: 'ltv', header: 'LTV', numeric: true, cell: (row) => formatPrice(row.totalLifetimeValue) },
  { key: 'last_purchase', header: 'Last Purchase', mobileLabel: 'Last purchase', cell: lastPurchaseText },
  {
    key: 'action_by',
    header: 'Action By',
    mobileLabel: 'Action by',
    cell: (row) => formatStoreDate(row.actionBy),
  },
]
