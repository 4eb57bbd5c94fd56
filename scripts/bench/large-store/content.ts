/*
 * Fills the store with long posts, so that reading their content has a real cost. Each paragraph
 * repeats a 32-character hash six times, which makes about 19,200 characters a post. Every fifth
 * post is a draft.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

/**
 * All posts link to one and the same product, which must exist by then.
 */
export const after = ['inventory']

/** 1,000 posts of a hundred paragraphs, each linked to a product. */
export default insertInBulk([
  `insert into cms_posts (store_id, title, slug, excerpt, status, view_count, created_at, content)
   select $1, 'Story ' || n, 'story-' || n, 'What happened in week ' || n,
     case when n % 5 = 0 then 'draft' else 'published' end, n * 7 % 900, now() - n * interval '1 day',
     (select jsonb_build_object('blocks', jsonb_agg(jsonb_build_object(
        'type', 'paragraph', 'data', jsonb_build_object('text', repeat(md5(n || ' ' || line), 6)))))
      from generate_series(1, 100) line)
   from generate_series(1, 1000) n`,
  `insert into cms_post_products (store_id, post_id, product_id)
   select $1, id, (select id from products where store_id = $1 limit 1) from cms_posts where store_id = $1`,
])
