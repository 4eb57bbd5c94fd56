/*
 * Shows the posts of a store as a paged list with search, filters and row actions. The parent owns
 * the list state; from it usePagedQuery builds the requests, and the toolbar, the range line and
 * the pagination work on that same state. Previewing is handled here with local state, editing is
 * passed up by id, and deleting goes through useDeleteContent, whose footer has to be rendered
 * along with the list.
 */
import { useQuery } from '@tanstack/react-query'
import { Calendar, Eye, FileText, Pencil, Trash2, User } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { firstStep } from '@/shared/lists/first-step'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import type { ListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { cmsCategoriesQuery } from '../categories/categories-service'
import { ContentStatusBadge, STATUS_OPTIONS } from '../content-status'
import { Picture } from '../picture'
import { RangeLine } from '../range-line'
import { useDeleteContent } from '../use-delete-content'
import { PostPreview } from './post-preview'
import { type CmsPostFilters, cmsPostsQuery, type ListedPost } from './posts-service'

const INLINE = 'inline-flex items-center gap-1.5 whitespace-nowrap [&>svg]:size-3.5'
/**
 * A post that was never published falls back to its creation date. The date column and the
 * secondary line both use this, so they agree on the date and on the store's time zone.
 */
const dateOf = (post: ListedPost, timeZone: string) =>
  formatStoreDate(post.published_at ?? post.created_at, timeZone)
const statusOf = (post: ListedPost) => <ContentStatusBadge status={post.status} />

/**
 * Uses || so that an empty name gets the fallback as well as a null one.
 */
const authorOf = (post: ListedPost) => post.author_name || 'Your store'

/**
 * A function because the date column needs the store's time zone. Columns hidden on small screens
 * have their content placed elsewhere: on phones the title and status come through the list's
 * primary and trailing props, and on tablets the author and product count move into neighbouring
 * cells.
 */
const columnsIn = (timeZone: string): DataListColumn<ListedPost>[] => [
  {
    key: 'title',
    header: 'Title',
    mobile: 'hidden',
    cell: (post) => (
      <div className="flex min-w-40 items-center gap-3 group-data-sparse/list:min-w-32">
        <Picture
          url={post.featured_image}
          icon={<FileText />}
          className="size-10 rounded-lg group-data-sparse/list:hidden"
        />
        <div className="grid">
          <span className="line-clamp-2 whitespace-normal font-medium text-ink">{post.title}</span>
          <span className="truncate text-xs">{post.excerpt}</span>
        </div>
      </div>
    ),
  },
  {
    key: 'category',
    header: 'Category',
    // The author column is hidden on tablets, so the name is repeated under the category with the
    // ON_TABLETS classes. Keep this line and that column's tablet setting in step.
    cell: (post) => (
      <>
        {post.category_name ? (
          <Badge>{post.category_name}</Badge>
        ) : (
          <span className="text-ink-faint">Uncategorized</span>
        )}
        <p className={cn(ON_TABLETS, 'text-xs')}>{authorOf(post)}</p>
      </>
    ),
  },
  {
    key: 'author',
    header: 'Author',
    tablet: 'hidden',
    cell: (post) => (
      <span className={INLINE}>
        <Picture url={post.author_avatar} icon={<User />} className="size-6 rounded-full [&_svg]:size-3.5" />
        <span className="max-w-48 truncate">{authorOf(post)}</span>
      </span>
    ),
  },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
  {
    key: 'views',
    header: 'Views',
    numeric: true,
    // Carries the product count for tablets in the same way, since the products column is hidden
    // there.
    cell: (post) => (
      <>
        <span className={INLINE}>
          <Eye />
          {post.view_count.toLocaleString()}
        </span>
        <p className={cn(ON_TABLETS, 'text-xs')}>{formatCount(post.product_count, 'product')}</p>
      </>
    ),
  },
  {
    key: 'products',
    header: 'Products',
    numeric: true,
    tablet: 'hidden',
    cell: (post) => post.product_count,
  },
  {
    key: 'date',
    header: 'Date',
    cell: (post) => {
      const shownDate = dateOf(post, timeZone)
      // Stays empty for a post without updated_at. The dates are compared as formatted text, so an
      // edit that reads the same as the shown date adds no second line, while a post shown with 3
      // May and changed on 5 May gets an 'Edited' line.
      const editedOn = post.updated_at && formatStoreDate(post.updated_at, timeZone)
      return (
        <>
          <span className={INLINE}>
            <Calendar />
            {shownDate}
          </span>
          {editedOn && editedOn !== shownDate && (
            <span className="block whitespace-nowrap text-ink-faint text-xs">{`Edited ${editedOn}`}</span>
          )}
        </>
      )
    },
  },
]

interface PostsListProps {
  /**
   * Owned by the parent, so filters and page can outlive this component.
   */
  list: ListState<CmsPostFilters>
  /**
   * Handed to the empty state as the suggested first step, not shown above a filled list.
   */
  createButton: ReactNode
  /** Left out for who may only look. */
  onEdit?: (postId: string) => void
}

export function PostsList({ list, createButton, onEdit }: PostsListProps) {
  const storeId = useStoreId()
  const timeZone = useStoreTimezone()
  // The store id is added here, as the list state knows only filters and page.
  const query = usePagedQuery(list, (request) => cmsPostsQuery(storeId, request))
  // Empty while the categories load or if they fail. The filter then offers just 'All Categories',
  // and the posts do not wait for it.
  const categories = useQuery(cmsCategoriesQuery(storeId)).data ?? []
  // Keeps the row and not only its id, because the preview shows the row's status before its own
  // queries finish.
  const [previewedPost, setPreviewedPost] = useState<ListedPost | null>(null)
  const { remove, footer } = useDeleteContent('post')
  // True only when the unfiltered total is known to be 0, and the toolbar is then hidden. While
  // loading, the total is undefined and the toolbar stays; a search with 0 results also keeps it,
  // so that the filters can be cleared.
  const isNew = query.data?.total === 0 && !list.isFiltered
  // The '' options stand for no filter, matching CmsPostFilters. Without onEdit a row offers the
  // preview alone, as both editing and deleting hang on it.
  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      {!isNew && (
        <ListToolbar
          list={list}
          label="Search posts"
          filters={[
            {
              name: 'status',
              label: 'Filter by status',
              options: [{ value: '', label: 'All Status' }, ...STATUS_OPTIONS],
            },
            {
              name: 'category_id',
              label: 'Filter by category',
              options: [
                { value: '', label: 'All Categories' },
                ...categories.map(({ id, name }) => ({ value: id, label: name })),
              ],
            },
          ]}
        />
      )}
      <QueryState query={query} errorTitle="Failed to load CMS data. Please try again.">
        {({ rows, total }) => (
          <>
            <RangeLine list={list} total={total} label="posts" />
            <ResponsiveDataList
              label="Posts"
              items={rows}
              columns={columnsIn(timeZone)}
              rowKey={(post) => post.id}
              primary={(post) => post.title}
              secondary={(post) => post.excerpt || dateOf(post, timeZone)}
              trailing={statusOf}
              empty={
                <ListEmptyState
                  list={list}
                  label="posts"
                  icon={<FileText />}
                  title="No posts found."
                  description="Write about your products, and link them in the text."
                  action={firstStep(createButton, 'Write your first post')}
                />
              }
              actions={(post) => (
                <>
                  <IconButton
                    label="Preview"
                    icon={<Eye />}
                    size="sm"
                    onClick={() => setPreviewedPost(post)}
                  />
                  {onEdit && (
                    <>
                      <IconButton label="Edit" icon={<Pencil />} size="sm" onClick={() => onEdit(post.id)} />
                      <IconButton
                        label="Delete"
                        icon={<Trash2 />}
                        size="sm"
                        onClick={() => remove(post.id, post.title)}
                      />
                    </>
                  )}
                </>
              )}
            />
            <PaginationFooter label="posts" {...list.pagination(total)} />
          </>
        )}
      </QueryState>
      {previewedPost && <PostPreview post={previewedPost} onClose={() => setPreviewedPost(null)} />}
      {footer}
    </div>
  )
}
