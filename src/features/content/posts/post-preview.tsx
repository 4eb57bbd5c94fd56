/*
 * Shows a stored post in a drawer, the article first and its linked products and lookbooks below.
 * The list row passed in supplies only the id and the status; the full post and its links come
 * from two separate queries. Each has its own loading and error display, so the article does not
 * wait for the links, and a failure to load them leaves it readable.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Calendar, Eye, Heart, Share2, Tag, User } from 'lucide-react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { Drawer } from '@/ui/drawer'
import { IconButton } from '@/ui/icon-button'
import { Skeleton } from '@/ui/skeleton'
import { AddToCart, renderContentBlocks } from '../blocks/render-content-blocks'
import { ContentStatusBadge } from '../content-status'
import { LookbookViewer } from '../lookbooks/lookbook-viewer'
import { Picture } from '../picture'
import { type CmsPost, cmsPostQuery, type ListedPost, type PostLinks, postLinksQuery } from './posts-service'

/**
 * Created once for the module, because building an Intl formatter costs far more than using it. No
 * time zone is given, so the date follows the viewer's device.
 */
const LONG_DATE = new Intl.DateTimeFormat('en-US', { dateStyle: 'long' })

/**
 * Draws the post from its loaded row. Category and excerpt are left out when empty, an empty
 * author name becomes 'Your store', and a post without a publication date shows its creation date.
 * Like and Share are spans that only borrow the button styles, so they take no focus and do
 * nothing when clicked.
 */
function Article({ post }: { post: CmsPost }) {
  // The hook is called here and its formatter handed to renderContentBlocks, which is called as a
  // plain function and not rendered as a component.
  const { formatPrice } = useCurrency()
  return (
    <article className="flex flex-col gap-4 break-words leading-7 [&_a]:text-brand-700 [&_a]:underline">
      {post.category_name && (
        <Badge tone="brand" icon={<Tag />} className="self-start">
          {post.category_name}
        </Badge>
      )}
      <h1 className="text-balance font-semibold text-3xl tracking-tight">{post.title}</h1>
      {post.excerpt && <p className="text-ink-soft text-lg">{post.excerpt}</p>}
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1 text-ink-soft text-sm">
        <Picture url={post.author_avatar} icon={<User />} className="size-10 rounded-full" />
        <p className="grid">
          <span className="font-medium text-ink">{post.author_name || 'Your store'}</span>
          <span className="text-xs">{post.author_type === 'store' ? 'Store' : 'Author'}</span>
        </p>
        <span aria-hidden="true">|</span>
        <span className="flex items-center gap-1.5">
          <Calendar className="size-4" />
          {LONG_DATE.format(new Date(post.published_at ?? post.created_at))}
        </span>
        <span aria-hidden="true">|</span>
        <span className="flex items-center gap-1.5">
          <Eye className="size-4" />
          {`${post.view_count.toLocaleString()} views`}
        </span>
      </div>
      <Picture
        url={post.featured_image}
        alt={post.title}
        icon={null}
        className="max-h-96 w-full rounded-xl"
      />
      {renderContentBlocks(post.content, formatPrice)}
      <div className="flex gap-2 border-line-soft border-t pt-4">
        <span className={buttonStyles()}>
          <Heart />
          Like
        </span>
        <span className={buttonStyles()}>
          <Share2 />
          Share
        </span>
      </div>
    </article>
  )
}

/**
 * Each section appears only when its list has entries, so a post without links adds no bare
 * headings. Entries keep the order in which the query returned them.
 */
function Links({ products, lookbooks }: PostLinks) {
  const { formatPrice } = useCurrency()
  // The badge has three levels: a stock of 11 is 'success', 10 down to 1 is 'warning', and 0 or
  // less is 'danger' with the text 'Out of stock' in place of a number.
  return (
    <>
      {products.length > 0 && (
        <section className="space-y-3">
          <h2 className="font-semibold text-xl">Featured Products</h2>
          <ul className="grid grid-cols-2 gap-3 sm:grid-cols-3">
            {products.map(({ id, image_url, product_name, price, stock }) => (
              <li key={id} className="flex flex-col gap-2 rounded-xl border border-line p-3 text-sm">
                <ProductPicture url={image_url} className="w-full" />
                <p className="flex-1 font-medium">{product_name}</p>
                <p className="flex flex-wrap items-center justify-between gap-1 tabular-nums">
                  {formatPrice(price)}
                  <Badge tone={stock > 10 ? 'success' : stock > 0 ? 'warning' : 'danger'}>
                    {stock > 0 ? `${stock} in stock` : 'Out of stock'}
                  </Badge>
                </p>
                <AddToCart />
              </li>
            ))}
          </ul>
        </section>
      )}
      {lookbooks.length > 0 && (
        <section className="space-y-3">
          <h2 className="font-semibold text-xl">Shop The Look</h2>
          {lookbooks.map((lookbook) => (
            <LookbookViewer key={lookbook.id} lookbook={lookbook} />
          ))}
        </section>
      )}
    </>
  )
}

/**
 * The prop is taken apart at once, which frees the name post for the query. The status comes from
 * the list row, so its badge is there before anything has loaded.
 */
export function PostPreview({ post: { id, status }, onClose }: { post: ListedPost; onClose: () => void }) {
  const storeId = useStoreId()
  // Both queries drop their data as soon as nothing uses them, so opening the drawer again loads
  // the post and its links anew instead of showing an earlier copy.
  const post = useQuery(cmsPostQuery(storeId, id))
  const links = useQuery(postLinksQuery(storeId, id))
  // The back button and the drawer's own closing share onClose, and the parent unmounts the
  // preview. Only an archived post overrides the badge tone; for the others undefined leaves the
  // choice to the badge.
  return (
    <Drawer
      size="lg"
      onClose={onClose}
      icon={<IconButton label="Back" icon={<ArrowLeft />} onClick={onClose} />}
      title={
        <span className="flex items-start justify-between gap-2">
          <span className="grid">
            <span className="font-normal text-ink-faint text-xs">Preview Mode</span> Blog Post Preview
          </span>
          <ContentStatusBadge status={status} tone={status === 'archived' ? 'warning' : undefined} />
        </span>
      }
      bodyClassName="space-y-8 border-line-soft border-t pt-6 sm:px-10"
    >
      <QueryState query={post} loading={<Skeleton className="h-96" />}>
        {(loaded) => <Article post={loaded} />}
      </QueryState>
      <QueryState
        query={links}
        errorTitle="The linked products and lookbooks could not be loaded"
        loading={
          <div className="grid grid-cols-3 gap-3 *:h-48">
            <Skeleton />
            <Skeleton />
            <Skeleton />
            <Skeleton className="col-span-3" />
          </div>
        }
      >
        {(loaded) => <Links {...loaded} />}
      </QueryState>
    </Drawer>
  )
}
