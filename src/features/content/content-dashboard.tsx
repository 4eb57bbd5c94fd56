/*
 * Shows the content figures of a store as stat cards, status bars, category counts and a ranking
 * of posts. Two queries feed it: the store-wide statistics come first, and the filtered breakdown
 * is requested by a child that needs those statistics as a prop. The shares and averages are
 * computed here from the raw counts. Both loading stages use the same error text, so a failure
 * reads the same whichever request caused it.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { Card } from '@/ui/card'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { type CmsStats, cmsStatsQuery } from './content-service'
import { type CmsPostFilters, postBreakdownQuery } from './posts/posts-service'

/**
 * The zero check matters for a new store: 0 / 0 would give NaN, which would show up in the labels
 * and bar widths. With no posts the result is 0 instead.
 */
const perPost = (amount: number, { totalPosts }: CmsStats) => (totalPosts ? amount / totalPosts : 0)
/**
 * The count is multiplied by 100 before the division and rounded last. For example, 3 published
 * posts out of 8 give 300 / 8 = 37.5, shown as 38%.
 */
const percentOfPosts = (count: number, stats: CmsStats) => `${Math.round(perPost(count * 100, stats))}%`
/**
 * Shared by the narrow layout's secondary line and the category column, so a post without a
 * category reads the same in both.
 */
const categoryOf = (post: { category_name: string | null }) => post.category_name ?? 'Uncategorized'

function Figure({ name, value }: { name: string; value: number | string }) {
  return (
    <p className="flex justify-between gap-2 text-sm">
      <span className="text-ink-soft">{name}</span>
      <span className="font-medium tabular-nums">{value}</span>
    </p>
  )
}

/**
 * Bar widths are shares of the total number of posts, not of the three statuses listed. A post in
 * another status, such as archived, still counts in the total, so the bars need not add up to
 * 100%.
 */
function PostsByStatus({ stats }: { stats: CmsStats }) {
  // Statuses with a zero count are dropped, so neither an empty bar nor a zero line appears for
  // them.
  const rows = [
    { name: 'Published', count: stats.publishedPosts, bar: 'bg-success' },
    { name: 'Draft', count: stats.draftPosts, bar: 'bg-ink-faint' },
    { name: 'Scheduled', count: stats.scheduledPosts, bar: 'bg-warning' },
  ].filter(({ count }) => count > 0)
  if (rows.length === 0) return <p className="text-ink-soft text-sm">No posts yet</p>
  // The width uses the unrounded share: 1 post of 3 fills 33.33…% of the track. The name serves as
  // the key because the three names differ.
  return rows.map(({ name, count, bar }) => (
    <div key={name}>
      <Figure name={name} value={count} />
      <div className="mt-1 h-1.5 rounded-full bg-ink/6">
        <div className={`h-full rounded-full ${bar}`} style={{ width: `${perPost(count * 100, stats)}%` }} />
      </div>
    </div>
  ))
}

const ERROR = 'Failed to load CMS data. Please try again.'

/** This week's posts, the categories and the ranking follow the posts tab's filters; the rest covers the whole store. */
export function ContentDashboard({ filters }: { filters: CmsPostFilters }) {
  // These figures take no filters, so changing the filters of the posts tab leaves this query and
  // its cached result alone.
  const query = useQuery(cmsStatsQuery(useStoreId()))
  return (
    <QueryState query={query} errorTitle={ERROR}>
      {(stats) => <Breakdown stats={stats} filters={filters} />}
    </QueryState>
  )
}

/**
 * Mounted with loaded statistics, so its own request starts after the first one has answered. It
 * combines both results: totals and percentages come from the statistics, while the weekly count,
 * categories and ranking come from the breakdown. An empty category list gets a message, whereas
 * an empty ranking removes its whole section.
 */
function Breakdown({ stats, filters }: { stats: CmsStats; filters: CmsPostFilters }) {
  const query = useQuery(postBreakdownQuery(useStoreId(), filters))
  return (
    <QueryState query={query} errorTitle={ERROR}>
      {({ added, categories, top }) => (
        <div className="flex flex-col gap-4">
          <StatGrid>
            <StatCard label="Total Content" value={stats.totalPosts} detail={`${added} added this week`} />
            <StatCard
              label="Published"
              value={stats.publishedPosts}
              detail={`${percentOfPosts(stats.publishedPosts, stats)} of total`}
            />
            <StatCard
              label="Total Views"
              value={stats.totalViews.toLocaleString()}
              detail="Across all content"
            />
            <StatCard
              label="Commerce Integration"
              value={stats.postsWithProducts}
              detail="Posts with products"
            />
          </StatGrid>
          <div className="grid gap-4 lg:grid-cols-3">
            <Card title="Posts by Status">
              <div className="space-y-3">
                <PostsByStatus stats={stats} />
              </div>
            </Card>
            <Card title="Posts by Category">
              <div className="space-y-3">
                {categories.map(({ id, name, count }) => (
                  <Figure key={id} name={name} value={count} />
                ))}
                {categories.length === 0 && <p className="text-ink-soft text-sm">No categorized posts yet</p>}
              </div>
            </Card>
            <Card title="Quick Stats">
              <div className="space-y-3">
                <Figure name="Categories in use" value={stats.categoriesInUse} />
                <Figure name="Lookbooks" value={stats.totalLookbooks} />
                <Figure name="Avg. views per post" value={Math.round(perPost(stats.totalViews, stats))} />
                <Figure name="Commerce-enabled" value={percentOfPosts(stats.postsWithProducts, stats)} />
              </div>
            </Card>
          </div>
          {top.length > 0 && (
            <section className="space-y-2">
              <h2 className="font-semibold text-sm">Top Performing Posts</h2>
              <ResponsiveDataList
                label="Top Performing Posts"
                items={top}
                rowKey={(post) => post.id}
                primary={(post) => post.title}
                secondary={categoryOf}
                trailing={(post) => `${post.view_count.toLocaleString()} views`}
                columns={[
                  {
                    key: 'title',
                    header: 'Title',
                    mobile: 'hidden',
                    className: 'font-medium text-ink',
                    // Title, category and views are hidden as columns on mobile because the
                    // primary, secondary and trailing slots already show them there. The products
                    // column has no such slot and so isn't hidden.
                    cell: (post) => post.title,
                  },
                  { key: 'category', header: 'Category', mobile: 'hidden', cell: categoryOf },
                  {
                    key: 'views',
                    header: 'Views',
                    mobile: 'hidden',
                    numeric: true,
                    // Formatted as in the trailing slot, so the number looks the same in both
                    // layouts.
                    cell: (post) => post.view_count.toLocaleString(),
                  },
                  { key: 'products', header: 'Products', numeric: true, cell: (post) => post.product_count },
                ]}
              />
            </section>
          )}
        </div>
      )}
    </QueryState>
  )
}
