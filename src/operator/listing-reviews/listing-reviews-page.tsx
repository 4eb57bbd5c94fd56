/*
 * Shows the queue of submitted listings and opens one for review in the same route. The chosen
 * entry is held in state: while it is set, the review view replaces the list, and clearing it
 * brings the queue back. The address doesn't change, so a reload starts at the queue.
 */
import { useQuery } from '@tanstack/react-query'
import { ListChecks } from 'lucide-react'
import { useCallback, useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { ListingReviewView } from './listing-review'
import { type ListingQueueEntry, listingQueueQuery } from './listing-reviews-service'

const nameOf = (entry: ListingQueueEntry) => entry.store_name

/**
 * On mobile the name and the product count move to the row's `primary` and `secondary` text, which
 * leaves the submission time as the one column shown there.
 */
const columnsIn = (zone: string): DataListColumn<ListingQueueEntry>[] => [
  { key: 'merchant', header: 'Merchant', mobile: 'hidden', className: 'font-medium text-ink', cell: nameOf },
  { key: 'products', header: 'Products', mobile: 'hidden', numeric: true, cell: (entry) => entry.item_count },
  { key: 'submitted', header: 'Submitted', cell: (entry) => formatStoreDateTime(entry.submitted_at, zone) },
]

export default function ListingReviewsPage() {
  const query = useQuery(listingQueueQuery)
  const columns = columnsIn(useStoreTimezone())
  // Keeps the whole entry, not just its id, so the review's heading still has the store name and
  // count after a refreshed queue no longer contains it.
  const [open, setOpen] = useState<ListingQueueEntry>()
  // Memoised because the review view lists it as an effect dependency.
  const back = useCallback(() => setOpen(undefined), [])
  // Has to come after the hooks, since React needs the same hooks in the same order on every
  // render.
  if (open) return <ListingReviewView entry={open} onBack={back} />
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Listing Reviews"
        description="Approve or reject the products merchants submit before they go live on the storefront."
      />
      <QueryState
        query={query}
        errorTitle="Failed to load listing reviews"
        empty={
          <EmptyState
            icon={<ListChecks />}
            title="No pending listing reviews"
            description="Submissions from merchants will appear here."
          />
        }
      >
        {(entries) => (
          <ResponsiveDataList
            label="Pending listings"
            items={entries}
            columns={columns}
            rowKey={({ id }) => id}
            primary={nameOf}
            secondary={(entry) => formatCount(entry.item_count, 'item')}
            actionsHeader="Action"
            actions={(entry) => (
              <Button size="sm" onClick={() => setOpen(entry)}>
                Review
              </Button>
            )}
          />
        )}
      </QueryState>
    </div>
  )
}
