/*
 * Draws two rows of headline figures, one for content and one for newsletter subscribers. Each
 * component runs its own query for the current store and lets QueryState choose between the
 * placeholder, the error title and the cards.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { Skeleton } from '@/ui/skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { cmsStatsQuery } from './content-service'
import { subscriberCountsQuery } from './subscribers-service'

/**
 * One placeholder element serves both summaries.
 */
const LOADING = <Skeleton className="h-26 rounded-xl" />

/**
 * The figures come ready-made from the stats query. Views are the one number grouped by locale, so
 * 12500 reads as "12,500" in US English.
 */
export function ContentSummary() {
  const query = useQuery(cmsStatsQuery(useStoreId()))
  return (
    <QueryState isExtra query={query} loading={LOADING} errorTitle="The content figures could not be loaded">
      {(stats) => (
        <StatGrid>
          <StatCard
            label="Total Posts"
            value={stats.totalPosts}
            detail={`${stats.publishedPosts} published`}
          />
          <StatCard
            label="Total Views"
            value={stats.totalViews.toLocaleString()}
            detail="Across all content"
          />
          <StatCard label="Lookbooks" value={stats.totalLookbooks} detail="Shoppable collections" />
          <StatCard label="Products Embedded" value={stats.postsWithProducts} detail="Posts with products" />
        </StatGrid>
      )}
    </QueryState>
  )
}

/**
 * The three figures overlap and aren't meant to add up. Of 10 captured addresses with 3
 * unsubscribed, the cards show 7 and 10, and the synced count can include some of those 3.
 */
export function SubscriberSummary() {
  const query = useQuery(subscriberCountsQuery(useStoreId()))
  return (
    <QueryState
      isExtra
      query={query}
      loading={LOADING}
      errorTitle="The subscriber figures could not be loaded"
    >
      {({ active, all, synced }) => (
        <StatGrid>
          <StatCard label="Subscribers" value={active} detail="Active on your list" />
          <StatCard label="Total captured" value={all} detail="All time" />
          <StatCard label="Synced to marketing" value={synced} detail="Sent to your list" />
        </StatGrid>
      )}
    </QueryState>
  )
}
