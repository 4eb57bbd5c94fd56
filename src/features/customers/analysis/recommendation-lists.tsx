/*
 * Lists recommendations by customer and by segment, and opens the matching detail dialog. In both
 * lists a click on the row and the eye button set the same state, and closing the dialog clears
 * it. The columns marked as hidden on mobile have their content repeated through the primary,
 * secondary or trailing slots.
 */
import { Eye } from 'lucide-react'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import type { CustomerRecommendation, SegmentRecommendation } from '@/services/customers/recommendations'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { FollowUpPriorityBadge, SegmentBadge } from '../badges'
import { recommendationColumns } from './recommendation-columns'
import { CustomerRecommendationDialog, SegmentRecommendationDialog } from './recommendation-dialogs'

/**
 * Asks for no more than a segment, so rows of both lists can be passed in.
 */
const segmentBadge = ({ segment }: { segment: string }) => <SegmentBadge segment={segment} />
/**
 * Typed by the one field it needs, which lets customer rows use it as well.
 */
const priorityBadge = ({ priority }: Pick<SegmentRecommendation, 'priority'>) => (
  <FollowUpPriorityBadge priority={priority} />
)

/**
 * Shows the items as given, so filtering, order and paging are up to the caller, as is the text
 * for an empty list. Rows are keyed by customer id, so a customer may appear once per list.
 */
export function CustomerRecommendationList({
  items,
  empty,
}: {
  items: CustomerRecommendation[]
  empty: string
}) {
  const { formatPrice } = useCurrency()
  // Holds the row itself and not its id. The open dialog therefore keeps its content even if new
  // filters or a refetch take that customer out of items.
  const [openedCustomer, setOpenedCustomer] = useState<CustomerRecommendation>()
  return (
    <>
      <ResponsiveDataList
        label="Recommendations"
        items={items}
        columns={recommendationColumns(formatPrice)}
        rowKey={(row) => row.customerId}
        primary={(row) => row.customerName}
        secondary={segmentBadge}
        trailing={priorityBadge}
        onRowClick={setOpenedCustomer}
        actionsHeader="Actions"
        actions={(row) => (
          <IconButton
            size="sm"
            label="View recommended actions"
            icon={<Eye />}
            onClick={() => setOpenedCustomer(row)}
          />
        )}
        empty={<EmptyState title={empty} />}
      />
      {openedCustomer && (
        <CustomerRecommendationDialog advice={openedCustomer} onClose={() => setOpenedCustomer(undefined)} />
      )}
    </>
  )
}

/**
 * Rows are keyed by segment name, so items may hold one entry per segment.
 */
export function SegmentRecommendationList({ items }: { items: SegmentRecommendation[] }) {
  // Undefined means that no dialog is open. Clearing it unmounts the dialog.
  const [openedSegment, setOpenedSegment] = useState<SegmentRecommendation>()
  return (
    <>
      <ResponsiveDataList<SegmentRecommendation>
        label="Segment strategies"
        items={items}
        rowKey={(row) => row.segment}
        columns={[
          { key: 'segment', header: 'Segment', mobile: 'hidden', cell: segmentBadge },
          {
            key: 'count',
            header: 'Customers',
            mobile: 'hidden',
            numeric: true,
            cell: (row) => row.customerCount,
          },
          { key: 'priority', header: 'Priority', mobile: 'hidden', cell: priorityBadge },
          { key: 'roi', header: 'Expected ROI', cell: (row) => row.estimatedROI },
        ]}
        primary={segmentBadge}
        trailing={(row) => (
          <>
            {row.customerCount} {priorityBadge(row)}
          </>
        )}
        onRowClick={setOpenedSegment}
        actionsHeader="Actions"
        actions={(row) => (
          <IconButton
            size="sm"
            label="View segment strategies"
            icon={<Eye />}
            onClick={() => setOpenedSegment(row)}
          />
        )}
        empty={<EmptyState title="No segment strategies yet." />}
      />
      {openedSegment && (
        <SegmentRecommendationDialog advice={openedSegment} onClose={() => setOpenedSegment(undefined)} />
      )}
    </>
  )
}
