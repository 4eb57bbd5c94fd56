/*
 * Sets up what an online shopper meets around the products: delivery, opening hours, collections,
 * order messages, stories, search and a price rule. The texts refer to products by name, and these
 * names are turned into ids through the shelves passed in, so the catalogue must be in place
 * first. Rows that others point to are built as constants, so their ids are known before the
 * dependent rows are inserted. Parents go in before their children throughout.
 */
import type { Queries, Row } from '../server/database/database.ts'
import type { Random } from './random.ts'
import { insertRows } from './rows.ts'
import type { Shelves } from './shelves.ts'
import { dateOf, shopTime } from './shop-time.ts'

/** Rings around the shop, as longitude and latitude. */
const ZONES = [
  {
    zone_name: 'Around the corner',
    delivery_fee: 200,
    free_delivery_threshold: 3000,
    color: '#10B981',
    corners: '36.748 -1.282, 36.802 -1.276, 36.812 -1.306, 36.782 -1.324, 36.744 -1.316, 36.748 -1.282',
  },
  {
    zone_name: 'Central Nairobi',
    delivery_fee: 350,
    free_delivery_threshold: 6000,
    color: '#3B82F6',
    corners:
      '36.700 -1.240, 36.850 -1.235, 36.880 -1.290, 36.850 -1.345, 36.740 -1.360, 36.695 -1.310, 36.700 -1.240',
  },
  {
    zone_name: 'Karen and Runda',
    delivery_fee: 500,
    free_delivery_threshold: 9000,
    color: '#F59E0B',
    corners:
      '36.640 -1.190, 36.890 -1.185, 36.930 -1.290, 36.870 -1.390, 36.680 -1.400, 36.630 -1.320, 36.640 -1.190',
  },
]

/**
 * These names must match the catalogue letter for letter, because idOf compares them exactly.
 * Their order here becomes the sort order in the collection.
 */
const FEATURED = [
  'Kirinyaga AA',
  'Crested Crane Espresso',
  'Ridge Dripper',
  'Karura Teapot',
  'Stone Town Chai',
  'Swan Kettle',
]
/**
 * The order counts twice: it sorts the gift collection, and the first four are pinned in the
 * search for gifts.
 */
const GIFTS = [
  'First Brew Kit',
  'Tea Lover’s Box',
  'Tasting Flight',
  'Chocolate & Coffee Box',
  'Morning Mug',
  'Brewing at Home',
]

/**
 * The number only makes the block id unique within a story: the heading takes h0 and the
 * paragraphs p1, p2 and so on.
 */
const paragraph = (text: string, n: number) => ({ id: `p${n}`, type: 'paragraph', data: { text } })
const header = (text: string, n: number) => ({ id: `h${n}`, type: 'header', data: { text, level: 2 } })

/**
 * The days say how long ago a story was published, and about holds product names that must match
 * the catalogue.
 */
const STORIES = [
  {
    title: 'The three-minute pour-over',
    slug: 'three-minute-pour-over',
    excerpt: 'Fifteen grams, a steady hand, and nothing else to buy.',
    about: ['Ridge Dripper', 'Cone Filters', 'Sunday Filter'],
    days: 34,
    views: 418,
    text: [
      'Weigh fifteen grams of coffee and grind it like coarse sand. Rinse the paper, so that the first thing you taste is coffee.',
      'Pour thirty grams of water and wait half a minute. The bed rises and settles: that is the gas leaving.',
      'Then pour in slow circles up to two hundred and fifty grams. Stop when the clock says three minutes. If it took four, grind coarser tomorrow.',
    ],
  },
  {
    title: 'Why our tea comes from one ridge',
    slug: 'tea-from-one-ridge',
    excerpt: 'A morning in Nandi Hills with the people who pick it.',
    about: ['Nandi Hills Orthodox', 'Purple Leaf', 'Silver Tips'],
    days: 19,
    views: 236,
    text: [
      'At six the mist is still in the valley. Two leaves and a bud, nothing below them, and the baskets fill slowly.',
      'Blended tea is made to taste the same every year. This one isn’t: the dry weeks of February make it honeyed, the long rains make it brisk.',
    ],
  },
  {
    title: 'How to look after a grinder',
    slug: 'look-after-a-grinder',
    excerpt: 'Five minutes on a Sunday keep the burrs sharp for years.',
    about: ['Grinder Brush', 'Burrow Hand Mill'],
    days: 6,
    views: 97,
    text: [
      'Unplug it. Take the upper burr out and brush away what sits in the corners: old oil is what makes fresh coffee taste stale.',
      'Never use water on steel burrs. A spoonful of dry rice is no good either; it strains the motor.',
    ],
  },
]

/** Delivery, opening hours, collections, stories and the rest of what shoppers meet. */
export async function openOnlineStore(
  inside: Queries,
  store: string,
  author: string,
  random: Random,
  { products }: Shelves,
): Promise<void> {
  // Draws a new id at each call, so a row that others refer to has to be built once and kept. The
  // given fields are spread last and would win over the id and the store.
  const ownRow = <T extends Row>(row: T) => ({ id: random.uuid(), store_id: store, ...row })
  // Gives undefined for a name that is not on the shelves; no error is thrown here.
  const idOf = (name: string) => products.find((product) => product.name === name)?.id
  // The corners are taken out of the row and wrapped as a polygon in well-known text. That format
  // needs a closed ring, which is why each list ends with the point it began with. The rings run
  // from the smallest to the largest, so the smallest gets priority 1.
  await insertRows(
    inside,
    'delivery_zones',
    ZONES.map(({ corners, ...zone }, n) =>
      ownRow({ ...zone, zone_polygon: `POLYGON((${corners}))`, priority: n + 1, is_active: true }),
    ),
  )
  // The distances join without overlap: a tier ends at 5,000 metres and the next starts at 5,001.
  // The longest one has null as its threshold and so names no amount for free delivery.
  await insertRows(
    inside,
    'delivery_pricing_tiers',
    [
      ['Up to 5 km', 0, 5000, 250, 4000],
      ['5 to 12 km', 5001, 12000, 400, 7000],
      ['12 to 25 km', 12001, 25000, 650, null],
    ].map(([tier_name, min_distance_meters, max_distance_meters, delivery_fee, free_delivery_threshold], n) =>
      ownRow({
        tier_name,
        min_distance_meters,
        max_distance_meters,
        delivery_fee,
        free_delivery_threshold,
        priority: n + 1,
        is_active: true,
      }),
    ),
  )
  // The radius equals the end of the last pricing tier, so both should move together.
  await inside.query('update stores set delivery_radius_meters = 25000 where id = $1', [store])
  // Day 0 is Sunday, as in shopWeekday, and has the shorter hours.
  const hours = (day: number) => (day === 0 ? ['09:00', '17:00'] : ['07:00', '20:00'])
  await insertRows(
    inside,
    'store_operating_hours',
    [0, 1, 2, 3, 4, 5, 6].map((day_of_week) => {
      const [open_time, close_time] = hours(day_of_week)
      return ownRow({ day_of_week, slot_number: 1, open_time, close_time, is_closed: false, is_active: true })
    }),
  )
  // A negative number of days takes shopTime forward, so exception(12, …) falls twelve days from
  // now. Noon keeps the moment well inside the shop's own date. Without a closing time the opening
  // time becomes null too, which is how a fully closed day is stored.
  const exception = (daysAhead: number, exception_type: string, reason: string, close_time: string | null) =>
    ownRow({
      exception_date: dateOf(shopTime(-daysAhead, 12)),
      exception_type,
      reason,
      open_time: close_time && '07:00',
      close_time,
      is_active: true,
    })
  await insertRows(inside, 'store_closure_exceptions', [
    exception(12, 'special_hours', 'Cupping evening for regulars', '16:00'),
    exception(33, 'closed', 'Stocktaking', null),
  ])

  // This collection is looked up and not created, so it has to exist for the store before this
  // point.
  const [featured] = await inside.query<{ id: string }>(
    `select id from product_collections where store_id = $1 and slug = 'featured'`,
    [store],
  )
  // Kept as a constant because the items below need its id.
  const gifts = ownRow({
    name: 'Gifts under 6,000',
    slug: 'gifts-under-6000',
    description: 'Wrapped on request, with a card in your words.',
    collection_type: 'custom',
    rules: {},
    is_active: true,
  })
  await insertRows(inside, 'product_collections', [gifts])
  // The index from map serves as the sort order, so each collection counts from 0 on its own.
  await insertRows(
    inside,
    'product_collection_items',
    [
      ...FEATURED.map((name, sort_order) => ({
        collection_id: featured?.id,
        product_id: idOf(name),
        sort_order,
      })),
      ...GIFTS.map((name, sort_order) => ({ collection_id: gifts.id, product_id: idOf(name), sort_order })),
    ].map((item) => ({ store_id: store, ...item })),
  )
  // The names in double braces are stored as they stand; nothing is filled in here.
  await insertRows(
    inside,
    'order_status_note_presets',
    [
      [
        'confirmed',
        'Order received',
        'Hello {{customer_name}}, we have {{order_number}} and roast for it today.',
      ],
      [
        'shipped',
        'On the way',
        'Good news: {{order_number}} has left {{store_name}}. The rider calls before arriving.',
      ],
      ['delivered', 'Enjoy', 'We hope that you enjoy {{items}}. Tell us how it tastes!'],
    ].map(([to_status, name, body]) => ownRow({ to_status, name, body, enabled: true, send_message: true })),
  )

  const guides = ownRow({ name: 'Brew guides', slug: 'brew-guides', icon: 'Coffee', sort_order: 1 })
  await insertRows(inside, 'cms_categories', [guides])
  // The product names stay beside each finished row, so the links below can use the id that ownRow
  // drew for the post. A story is created two days before it is published: one from 34 days ago
  // dates from 36 days ago.
  const posts = STORIES.map((story) => ({
    about: story.about,
    row: ownRow({
      category_id: guides.id,
      title: story.title,
      slug: story.slug,
      excerpt: story.excerpt,
      content: {
        time: shopTime(story.days, 9).getTime(),
        blocks: [header(story.excerpt, 0), ...story.text.map((text, n) => paragraph(text, n + 1))],
        version: '2.31.0',
      },
      author_id: author,
      author_type: 'user',
      status: 'published',
      published_at: shopTime(story.days, 9),
      view_count: story.views,
      updated_at: shopTime(story.days, 9),
      created_at: shopTime(story.days + 2, 15),
    }),
  }))
  await insertRows(
    inside,
    'cms_posts',
    posts.map(({ row }) => row),
  )
  // One row for each product named in a story, with its place in the list as the position.
  await insertRows(
    inside,
    'cms_post_products',
    posts.flatMap(({ about, row }) =>
      about.map((name, position) => ({
        store_id: store,
        post_id: row.id,
        product_id: idOf(name),
        display_type: 'card',
        position,
      })),
    ),
  )
  // Pins the first four gifts for searches that contain the word. The second argument that map
  // passes is ignored, since idOf takes only a name.
  await insertRows(inside, 'search_rules', [
    ownRow({
      query_pattern: 'gift',
      match_type: 'contains',
      action: 'pin',
      target_product_ids: GIFTS.slice(0, 4).map(idOf),
      priority: 1,
      is_active: true,
      note: 'Boxes first',
    }),
  ])
  const rule = ownRow({
    name: 'Gold regulars',
    description: 'Five per cent for customers of the gold tier.',
    rule_type: 'percentage',
    discount_value: 5,
    priority: 2,
    is_active: true,
    applies_to: 'all',
    created_by: author,
  })
  await insertRows(inside, 'pricing_rules', [rule])
  // The condition hangs on the rule's id, so the rule is inserted first. The value is spelled like
  // the tier name that runFirstShop writes.
  await insertRows(inside, 'pricing_rule_conditions', [
    ownRow({ rule_id: rule.id, condition_type: 'customer_tier', operator: 'equals', value: 'Gold' }),
  ])
}
