/*
 * Writes the store's lookbooks as its owner, taking pictures and product ids from the products
 * already there. The lookbooks come before the link to the post, because that step finds its
 * lookbook by slug.
 */
import { asUser, type Demo } from '../demo-context.ts'

/**
 * The product names must match the stored names to the letter, down to the curly apostrophe in Tea
 * Lover’s Box, since the join below silently drops a name it cannot find.
 */
const LOOKBOOKS = [
  {
    title: 'The slow morning',
    slug: 'the-slow-morning',
    description: 'What stands on our own counter before the shop opens.',
    status: 'published',
    products: ['Swan Kettle', 'Ridge Dripper', 'Morning Mug'],
  },
  {
    title: 'Tea at four',
    slug: 'tea-at-four',
    description: 'A pot, a spiced chai and a box to give away.',
    status: 'published',
    products: ['Karura Teapot', 'Stone Town Chai', 'Tea Lover’s Box'],
  },
  {
    title: 'Gifts for the holidays',
    slug: 'gifts-for-the-holidays',
    description: 'Boxes that need no wrapping.',
    status: 'draft',
    products: ['First Brew Kit', 'Tasting Flight'],
  },
]

/** Lookbooks of the shop's own product pictures; the first is linked to the newest post. */
export default function fillContent(demo: Demo): Promise<void> {
  const store = demo.stores.first
  return asUser(demo, demo.people.owner, store, async (inside) => {
    await inside.query('select seed_cms_categories_for_store($1)', [store])
    // Without it the previews' product links would lead to pages of the back office, which has none.
    await inside.query('insert into cms_settings (store_id, storefront_domain) values ($1, $2)', [
      store,
      demo.backend.settings.storefrontUrl,
    ])
    for (const { title, slug, description, status, products } of LOOKBOOKS) {
      // The ordinality keeps the products in their listed order. For The slow morning the Swan
      // Kettle has place 1, so its picture comes first and also becomes the featured one. Each
      // picture gets one hotspot, just off the centre, that points to its own product.
      await inside.query(
        `insert into cms_lookbooks (store_id, title, slug, description, status, featured_image, images)
         select $1, $2, $3, $4, $5, (array_agg(p.image order by place))[1], jsonb_agg(jsonb_build_object(
           'url', p.image,
           'hotspots', jsonb_build_array(jsonb_build_object('x', 52, 'y', 56, 'product_id', p.id, 'label', p.name))
         ) order by place)
         from unnest($6::text[]) with ordinality wanted (name, place)
         join products p on p.store_id = $1 and p.name = wanted.name`,
        [store, title, slug, description, status, products],
      )
    }
    // Reads the post's present product links and passes them back in along with the lookbook. A
    // store without posts yields no row, so the function is not called.
    await inside.query(
      `select set_post_links($1, p.id,
         (select jsonb_agg(l order by l.position) from cms_post_products l where l.post_id = p.id),
         array(select id from cms_lookbooks where store_id = $1 and slug = 'the-slow-morning'))
       from (select id from cms_posts where store_id = $1 order by created_at desc limit 1) p`,
      [store],
    )
  })
}
