/*
 * Lists a store's reviews for moderation, with totals above and tabs for each status. Status,
 * rating and sort order go into the query, while the search is applied here to the rows that came
 * back. A click on a row puts it into `openedReview`, which opens `ReviewDetailDialog` for it. The
 * totals come from a query of their own, so they do not follow the filters.
 */
import { useQuery } from '@tanstack/react-query'
import { Star } from 'lucide-react'
import { useState } from 'react'
import { formatTimeAgo } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { type ListedReview, reviewStatsQuery, reviewsQuery } from '@/services/reviews/product-reviews-service'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { matchesSearch } from '@/ui/matches-search'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { Toolbar } from '@/ui/toolbar'
import { ReviewDetailDialog } from './review-detail-dialog'
import { ReviewStatusBadge } from './review-status-badge'
import { StarRating } from './star-rating'

/**
 * Both the page size of the list and the limit of the query. The search sees no more than the rows
 * loaded under it.
 */
const LIMIT = 200
/**
 * `as const` keeps the values as literals, from which `Filters` takes the statuses it allows.
 */
const TABS = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
  { value: 'all', label: 'All' },
] as const
/**
 * The values are strings because they go through a `Select`; `ReviewModeration` turns them back
 * into numbers for the query.
 */
const RATINGS = [
  { value: 'all', label: 'All ratings' },
  ...[5, 4, 3, 2, 1].map((stars) => ({ value: String(stars), label: formatCount(stars, 'star') })),
]
/**
 * These values go to `reviewsQuery` as they are, so a new order has to be known there too.
 */
const SORTS = [
  { value: 'newest', label: 'Newest first' },
  { value: 'oldest', label: 'Oldest first' },
  { value: 'highest', label: 'Highest rated' },
  { value: 'lowest', label: 'Lowest rated' },
]

interface Filters {
  search: string
  /**
   * One of the four tab values, “all” included, so a mistyped status does not compile.
   */
  status: (typeof TABS)[number]['value']
  rating: string
  sort: string
}

/**
 * Serves twice: as the cell of the Reviewer column and as the `primary` part of a row in the list.
 */
const reviewer = (review: ListedReview) => (
  <>
    <span className="font-medium text-ink">{review.customer_name}</span>
    {review.verified_purchase && <span className="block font-normal text-success-ink text-xs">Verified</span>}
  </>
)
const productName = (review: ListedReview) => review.product?.name ?? '—'
const badge = (review: ListedReview) => <ReviewStatusBadge status={review.status} />

/**
 * The columns hidden on mobile are the ones whose content the list also gets as `primary`,
 * `secondary` and `trailing`: reviewer, product and status. A change to one of them has to be made
 * in both places, or it would show twice or not at all on a small screen.
 */
const COLUMNS: DataListColumn<ListedReview>[] = [
  { key: 'reviewer', header: 'Reviewer', mobile: 'hidden', cell: reviewer },
  { key: 'product', header: 'Product', mobile: 'hidden', cell: productName },
  { key: 'rating', header: 'Rating', mobile: 'meta', cell: ({ rating }) => <StarRating rating={rating} /> },
  {
    key: 'review',
    header: 'Review',
    mobile: 'meta',
    // Title and body are cut to one line each; the full text is in the dialog.
    cell: ({ title, body }) => (
      <>
        <span className="block max-w-56 truncate text-ink">{title || '—'}</span>
        <span className="block max-w-56 truncate text-ink-faint text-xs">{body}</span>
      </>
    ),
  },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: badge },
  {
    key: 'submitted',
    header: 'Submitted',
    mobile: 'meta',
    cell: ({ created_at }) => formatTimeAgo(created_at),
  },
]

export function ReviewModeration() {
  const storeId = useStoreId()
  // Opens on the reviews that await a decision, the newest first. The controls below each pass
  // just the filter they change.
  const { filters, setFilters } = useListState<Filters>({
    filters: { search: '', status: 'pending', rating: 'all', sort: 'newest' },
    pageSize: LIMIT,
  })
  const { search, status, rating, sort } = filters
  // `Number('all')` is NaN, which becomes `undefined` and so sets no rating, while '4' becomes 4.
  // `search` is left out on purpose of the key filters: typing narrows the loaded rows without
  // asking for others.
  const query = useQuery(
    reviewsQuery(storeId, { status, sort, rating: Number(rating) || undefined, limit: LIMIT }),
  )
  // `loading` is true until the first answer; if the request fails, the cards show a dash.
  const { data: stats, isPending: loading } = useQuery(reviewStatsQuery(storeId))
  // Holds the row as it was when clicked, not its id, so the dialog keeps its content even when
  // the review leaves the list, for instance because it no longer fits the tab.
  const [openedReview, setOpenedReview] = useState<ListedReview | null>(null)

  // Compares with 0 because `stats` is undefined while loading and after a failure, when the page
  // should still show the list. It has to stay below the hooks: React needs them called in the
  // same order on each render.
  if (stats?.total === 0) {
    return (
      <EmptyState
        icon={<Star />}
        title="No reviews yet"
        description="Customer reviews submitted via the storefront will appear here for moderation."
      />
    )
  }
  // A single `TabPanel` takes the current status as its value and so serves all the tabs;
  // switching changes the query beneath it, not the markup. The toolbar counts as filtered by
  // rating or sort order, not by search. An average of 0 shows as a dash, since no rating has been
  // given then. The empty list has two wordings, depending on whether a search is what left it
  // without rows.
  return (
    <div className="flex flex-col gap-4">
      <StatGrid>
        <StatCard
          loading={loading}
          label="Total Reviews"
          value={stats?.total ?? '—'}
          detail="Across all products"
        />
        <StatCard
          loading={loading}
          label="Pending"
          value={stats?.pending ?? '—'}
          detail="Awaiting moderation"
        />
        <StatCard
          loading={loading}
          label="Approved"
          value={stats?.approved ?? '—'}
          detail="Live on storefront"
        />
        <StatCard
          loading={loading}
          label="Average Rating"
          value={stats?.average_rating ? `${stats.average_rating.toFixed(1)}★` : '—'}
          detail="From approved reviews"
        />
      </StatGrid>
      <Tabs
        label="Review status"
        items={TABS}
        value={status}
        onValueChange={(status) => setFilters({ status })}
      >
        <TabPanel value={status}>
          <Toolbar className="mb-4" filtered={rating !== 'all' || sort !== 'newest'}>
            <SearchField
              label="Search reviews"
              placeholder="Search by reviewer, product, title, or body…"
              value={search}
              onValueChange={(search) => setFilters({ search })}
            />
            <Select
              aria-label="Rating"
              className="sm:w-auto"
              options={RATINGS}
              value={rating}
              onValueChange={(rating) => setFilters({ rating })}
            />
            <Select
              aria-label="Sort"
              className="sm:w-auto"
              options={SORTS}
              value={sort}
              onValueChange={(sort) => setFilters({ sort })}
            />
          </Toolbar>
          <QueryState query={query} loading={<ListRowsSkeleton />} errorTitle="Failed to load reviews">
            {(rows) => (
              <ResponsiveDataList
                label="Reviews"
                columns={COLUMNS}
                rowKey={({ id }) => id}
                primary={reviewer}
                secondary={productName}
                trailing={badge}
                onRowClick={setOpenedReview}
                items={rows.filter((row) =>
                  matchesSearch([row.customer_name, row.title, row.body, row.product?.name], search),
                )}
                empty={
                  search ? (
                    <EmptyState
                      title="No reviews match your search"
                      description="Try adjusting your filters or search query."
                    />
                  ) : (
                    <EmptyState
                      icon={<Star />}
                      title="No reviews yet"
                      description="Customer reviews submitted via the storefront will appear here for moderation."
                    />
                  )
                }
              />
            )}
          </QueryState>
        </TabPanel>
      </Tabs>
      {openedReview && <ReviewDetailDialog review={openedReview} onClose={() => setOpenedReview(null)} />}
    </div>
  )
}
