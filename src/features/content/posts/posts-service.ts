/*
 * Loads blog posts and their embedded products and lookbooks, and saves them. Each exported
 * operation awaits setStoreContext before its requests, and the private save helpers rely on
 * saveCmsPost having done so. A save sanitizes the content, updates or creates the post row, then
 * writes the links, which need that row to exist. The query helpers put list data under the 'cms'
 * key and single posts under 'cms-post', so the two groups can be invalidated separately.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { NewRow, Row } from '@/foundation/backend/records'
import { containing, searchFilter } from '@/foundation/backend/search-filter'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { serverNow } from '@/foundation/runtime/server-clock'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { sanitizeBlockContent } from '../blocks/sanitize-block-content'
import { getProducts, type PickerProduct } from '../catalogue-service'
import { isSlugTaken } from '../content-service'
import type { CmsLookbook } from '../lookbooks/lookbooks-service'
import { uniqueSlug } from '../slugs'

export type CmsPost = Row<'cms_posts_view'>

/** An empty value is no filter. */
export interface CmsPostFilters {
  search: string
  status: string
  category_id: string
}

/**
 * The display type belongs to the link between post and product, so one product can look different
 * in two posts.
 */
export type EmbeddedProduct = PickerProduct & Pick<Row<'cms_post_products'>, 'display_type'>

export interface PostLinks {
  products: EmbeddedProduct[]
  lookbooks: CmsLookbook[]
}

// Without the document, which may be large.
const LIST_COLUMNS =
  'id, title, excerpt, featured_image, category_name, author_name, author_avatar, status, view_count, product_count, published_at, created_at, updated_at'

export async function getCmsPosts(storeId: string, { filters, from, to }: PageRequest<CmsPostFilters>) {
  await setStoreContext(storeId)
  const { search, status, category_id } = filters
  // An empty filter spreads '' into the match, which adds no condition. The exact count covers all
  // pages, and the order by id settles equal creation times, without which a row could show up on
  // two pages or on none.
  const rows = backendClient
    .from('cms_posts_view')
    .select(LIST_COLUMNS, { count: 'exact' })
    .match({ store_id: storeId, ...(status && { status }), ...(category_id && { category_id }) })
    .or(searchFilter(['title', 'excerpt'], search))
    .order('created_at', { ascending: false })
    .order('id')
    .range(from, to)
  return unwrapPage(await rows, 'Error fetching CMS data:')
}
/**
 * Derived from the selected columns, so a column added to LIST_COLUMNS appears here too.
 */
export type ListedPost = Awaited<ReturnType<typeof getCmsPosts>>['rows'][number]

export const cmsPostsQuery = (storeId: string, request: PageRequest<CmsPostFilters>) =>
  queryOptions({
    queryKey: [storeId, 'cms', 'posts', request],
    staleTime: 0,
    queryFn: () => getCmsPosts(storeId, request),
  })

export const postBreakdownQuery = (storeId: string, filters: CmsPostFilters) =>
  queryOptions({
    queryKey: [storeId, 'cms', 'breakdown', filters],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      // Counts back seven days from the server's time. setDate rolls over month ends: on 3 March
      // it gets -4, which is 24 February in a year that is not a leap year.
      const weekAgo = new Date(serverNow())
      weekAgo.setDate(weekAgo.getDate() - 7)
      return unwrap(
        await backendClient.rpc('get_cms_post_breakdown', {
          p_store_id: storeId,
          p_since: weekAgo.toISOString(),
          p_status: filters.status || null,
          p_category_id: filters.category_id || null,
          p_pattern: containing(filters.search),
        }),
      )
    },
  })

async function getCmsPost(storeId: string, id: string): Promise<CmsPost> {
  await setStoreContext(storeId)
  // maybeSingle gives null when no row matches, which allows the clearer error below.
  const post = unwrap(
    await backendClient.from('cms_posts_view').select('*').match({ id, store_id: storeId }).maybeSingle(),
  )
  if (!post) throw new Error('This post no longer exists.')
  return post
}

/** Never cached: an editor must not start from an older copy. */
export const cmsPostQuery = (storeId: string, id: string) =>
  queryOptions({
    queryKey: [storeId, 'cms-post', id],
    gcTime: 0,
    queryFn: () => getCmsPost(storeId, id),
  })

/**
 * Stands in for a linked product that getProducts did not return, so the link stays visible and is
 * not lost at the next save.
 */
const UNKNOWN_PRODUCT = { product_name: 'Unknown Product', sku: '', price: 0, image_url: null, stock: 0 }

export async function getPostLinks(storeId: string, postId: string): Promise<PostLinks> {
  await setStoreContext(storeId)
  const post = { post_id: postId, store_id: storeId }
  // Neither read depends on the other, so they run together. The products must wait, as their ids
  // come from the first.
  const [productRows, lookbookRows] = await Promise.all([
    backendClient.from('cms_post_products').select('product_id, display_type').match(post).order('position'),
    backendClient
      .from('cms_post_lookbooks')
      .select('lookbook:cms_lookbooks(*)')
      .match(post)
      .order('position'),
  ])
  const links = unwrap(productRows, 'Error fetching post products:')
  const products = await getProducts(
    storeId,
    links.map((link) => link.product_id),
  )
  return {
    products: links.map(({ product_id: id, display_type }) => ({
      ...(products.find((product) => product.id === id) ?? UNKNOWN_PRODUCT),
      id,
      display_type,
    })),
    lookbooks: unwrap(lookbookRows, 'Error fetching post lookbooks:').flatMap(
      ({ lookbook }) => lookbook ?? [],
    ),
  }
}

export const postLinksQuery = (storeId: string, postId: string) =>
  queryOptions({
    queryKey: [storeId, 'cms-post', postId, 'links'],
    gcTime: 0,
    // The key extends that of the post, so invalidating the post by its key covers its links too.
    queryFn: () => getPostLinks(storeId, postId),
  })

export interface PostSubmission {
  /** Made when the editor opens on a new post, so that a retry updates what an earlier attempt created. */
  id: string
  /** Without a slug, a new post gets a free slug of its title and a saved one keeps its own. */
  postData: Omit<NewRow<'cms_posts'>, 'id' | 'store_id' | 'slug'> & { slug?: string }
  /** Null leaves the stored links as they are. */
  links: LinkedIds | null
  /** The saved post and its links as the editor showed them, of which only what was edited is written. */
  seen?: { post: CmsPost; links?: LinkedIds }
}

interface LinkedIds {
  products: Pick<EmbeddedProduct, 'id' | 'display_type'>[]
  lookbooks: { id: string }[]
}

/**
 * Gives the links the argument names of set_post_links. The same shape is used for comparing them,
 * so titles or prices cannot count as an edit of the links.
 */
const idsOf = ({ products, lookbooks }: LinkedIds) => ({
  p_products: products.map(({ id, display_type }) => ({ product_id: id, display_type })),
  p_lookbook_ids: lookbooks.map(({ id }) => id),
})

async function updateCmsPost(
  storeId: string,
  { id, postData, links, seen }: PostSubmission & Required<Pick<PostSubmission, 'seen'>>,
) {
  // The status is given where it was chosen, perhaps back to the one that was shown.
  const { status, scheduled_at, ...fields } = postData
  // Passes the submitted values, those the editor showed, and a way to read what is stored now.
  // The links are merged with the fields but split off again, since they are not columns of
  // cms_posts.
  const { links: agreedLinks, ...editedPost } = await mergedEdits(
    { ...fields, links: links ? idsOf(links) : undefined },
    { ...seen.post, links: seen.links && idsOf(seen.links) },
    async () => ({
      ...(await getCmsPost(storeId, id)),
      links: links && idsOf(await getPostLinks(storeId, id)),
    }),
  )
  // Status and schedule skip the merge and are written as a pair; without a status, scheduled_at
  // is not written either.
  const changes = { ...editedPost, ...(status && { status, scheduled_at }) }
  const post = backendClient.from('cms_posts').update(changes).match({ id, store_id: storeId })
  // single() turns an update that matched no row into an error, so a post deleted in the meantime
  // does not pass as saved.
  unwrap(await post.is('deleted_at', null).select('id').single(), 'Error updating post:')
  return agreedLinks
}

async function createCmsPost(storeId: string, { id, postData, links }: PostSubmission) {
  const key = { id, store_id: storeId }
  // Tries an update under the id made by the editor. On a first attempt it matches 0 rows and the
  // insert follows; if an earlier attempt stored the post but failed on the links, it matches 1
  // and no duplicate arises.
  const updatedPosts = unwrap(
    await backendClient.from('cms_posts').update(postData).match(key).is('deleted_at', null).select('id'),
    'Error updating post:',
  )
  if (updatedPosts.length === 0) {
    // Worked out only for an insert, so a retry does not change the slug already stored.
    const slug =
      postData.slug ?? (await uniqueSlug(postData.title, (slug) => isSlugTaken(storeId, 'post', slug)))
    unwrap(
      await backendClient.from('cms_posts').insert({ ...postData, ...key, slug }),
      'Error creating post:',
    )
  }
  return links && idsOf(links)
}

export async function saveCmsPost(storeId: string, submission: PostSubmission): Promise<void> {
  await setStoreContext(storeId)
  const { id, seen } = submission
  const { content } = submission.postData
  const postData = { ...submission.postData, content: content && sanitizeBlockContent(content) }
  const links = await (seen
    ? updateCmsPost(storeId, { ...submission, postData, seen })
    : createCmsPost(storeId, { ...submission, postData }))
  // Null or undefined links skip this call and leave the stored ones alone. If it fails, the post
  // itself is already saved, and saving again under the same id is possible.
  if (links) {
    unwrap(
      await backendClient.rpc('set_post_links', { p_store_id: storeId, p_post_id: id, ...links }),
      'Error submitting post:',
    )
  }
  // Not awaited, so the save is finished without waiting for the cache.
  void refreshStoreInfoCache(storeId)
}
