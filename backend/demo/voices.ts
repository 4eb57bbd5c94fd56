/*
 * Fills a demo shop with reviews, customer conversations and notifications built from the fixed
 * texts below. Reviews and conversations both draw on the online purchases that have a customer,
 * while times are counted back from the present so the shop looks recently used. The notifications
 * are then derived in SQL from rows already in the database, so seedNotifications has to run after
 * the orders, returns, reviews and conversations are written. All statements go through the
 * Queries object that the caller passes in.
 */
import type { Queries, Row } from '../server/database/database.ts'
import { DEMO_STORE } from './known.ts'
import type { Random } from './random.ts'
import { insertRows } from './rows.ts'
import { shopTime } from './shop-time.ts'
import type { Purchase } from './trade.ts'

/**
 * In milliseconds, so it can be added to and compared with getTime() values.
 */
const DAY = 86400000

/** Rating, title and text, by what the review is about. */
const OPINIONS: Record<string, [number, string, string][]> = {
  bag: [
    [
      5,
      'Fresh, really fresh',
      'Roasted four days before it reached me. The bloom nearly climbed out of the dripper.',
    ],
    [5, 'Third bag this month', 'My husband pretends that he doesn’t drink it. The bag says otherwise.'],
    [4, 'Lovely, a bit light for me', 'Beautiful as filter. For milk I’ll take the darker one next time.'],
    [5, 'Tastes like the label says', 'For once I found the fruit without being told where to look.'],
    [
      3,
      'Good beans, wrong grind',
      'Ordered whole beans and got espresso grind. The shop sorted it out the same day.',
    ],
    [4, 'Better in the second week', 'Let it rest. Day twelve was the best cup.'],
    [2, 'Too sour', 'Maybe it’s me, but I had to add sugar. Will stay with the house blend.'],
    [
      5,
      'The office stopped buying instant',
      'Three people asked me where it comes from before nine o’clock.',
    ],
    [4, 'Good, but order early', 'It was sold out twice when I wanted it. Worth the wait.'],
    [5, 'Smells like my uncle’s farm', 'He grows coffee in Nyeri and approved of this one. High praise.'],
    [4, 'Clean and sweet', 'Best at 93 degrees. Hotter and it gets a little dry.'],
    [5, 'Bought the kilo this time', 'Cheaper by the cup, and it won’t see its second month anyway.'],
  ],
  tin: [
    [5, 'Like at my grandmother’s', 'Strong enough for milk, and the tin is pretty enough to keep.'],
    [4, 'Whole leaves', 'You see what you pay for. I use them twice.'],
    [5, 'The evening tea in our house', 'Even the children ask for it.'],
    [3, 'Nice, but the lid is tight', 'Good tea. I need a spoon to open it.'],
    [5, 'Took it to London', 'My sister now wants a tin every time I visit.'],
    [4, 'Delicate', 'Don’t pour boiling water on it, as I did the first time.'],
  ],
  other: [
    [
      5,
      'Well made',
      'Heavier than it looks and nicely finished. Arrived in one piece, wrapped in newspaper.',
    ],
    [5, 'Use it every morning', 'I thought that I didn’t need it. I was wrong.'],
    [4, 'Does what it should', 'Simple and solid. One star less for the wait.'],
    [
      2,
      'Not what I expected',
      'Fine in itself, but I had pictured something else. They took it back without fuss.',
    ],
    [5, 'The perfect present', 'Bought one for my sister and then one for myself.'],
    [4, 'Smaller than I thought', 'Read the measurements! Otherwise very happy.'],
    [3, 'It is all right', 'Fine for the price.'],
    [5, 'Came the same afternoon', 'Ordered at ten, in use by four. The rider was charming, too.'],
    [5, 'Second one in the family', 'My brother kept borrowing mine.'],
    [4, 'Good value', 'I compared for weeks and should have done it sooner.'],
    [1, 'Never arrived', 'The parcel went to the wrong gate. Refunded after two calls.'],
    [5, 'Exactly as described', 'Nothing to add, which is rare enough.'],
  ],
}

/** Conversations about the latest orders. Lines that begin with ">" are the shop's. */
const THREADS: {
  subject: string
  /**
   * Decides whether the stored conversation points to its order: 'general' and 'product_inquiry'
   * get a null order_id, the others get the id of the order that was found.
   */
  type: string
  /**
   * Only 'active' conversations can end in an unread message, and only 'resolved' ones get a
   * satisfaction score.
   */
  status: string
  priority?: string
  /**
   * Age of the first line, counted back from now. The conversation is also attached only to an
   * order older than this, so nobody writes about an order before placing it. Keep it longer than
   * the script takes at 11 minutes a line: the shortest, 1.2 hours, is 72 minutes, and the longest
   * script of four lines ends after 33.
   */
  hours: number
  /**
   * The first line is the customer's. Where the shop answers, its first answer is the second line,
   * which the fixed response time of 11 minutes relies on.
   */
  lines: string[]
}[] = [
  {
    subject: 'Can I change the grind?',
    type: 'order_inquiry',
    status: 'active',
    hours: 1.2,
    lines: [
      'Hello! I just ordered and chose espresso by mistake. Can you grind it for a French press instead?',
    ],
  },
  {
    subject: 'Delivery to Karen this afternoon?',
    type: 'delivery',
    status: 'active',
    hours: 5,
    lines: [
      'Will the rider come before four? I have to leave the house then.',
      '> He leaves us at two and has two stops before you, so about three.',
      'Perfect, thank you.',
    ],
  },
  {
    subject: 'Kettle doesn’t hold the temperature',
    type: 'technical',
    status: 'escalated',
    priority: 'high',
    hours: 27,
    lines: [
      'My new kettle switches off at 80 degrees although I set 94.',
      '> I’m sorry to hear that. Could you hold the plus button for five seconds? That resets it.',
      'Tried it twice, no change.',
    ],
  },
  {
    subject: 'Beans for an office of twelve',
    type: 'product_inquiry',
    status: 'active',
    hours: 49,
    lines: [
      'We go through about three kilos a week. What would you recommend, and is there a better price?',
      '> Office Hours was made for exactly that. For twelve kilos a month we deliver with an invoice; shall I send you an offer?',
      'Yes please, to this address.',
      '> On its way. I’ve added a kilo of decaf to try.',
    ],
  },
  {
    subject: 'Chipped dripper',
    type: 'return',
    status: 'resolved',
    hours: 120,
    lines: [
      'The dripper has a chip on the rim. Photos attached to the return.',
      '> That should not happen. A new one leaves today, keep the old one for your pens.',
      'That’s very kind. It arrived this morning!',
    ],
  },
  {
    subject: 'Is the cold brew vegan?',
    type: 'product_inquiry',
    status: 'resolved',
    hours: 210,
    lines: [
      'Quick question before the party on Saturday.',
      '> Yes, all of them. The latte is made with oat drink.',
    ],
  },
  {
    subject: 'Thank you',
    type: 'general',
    status: 'closed',
    hours: 420,
    lines: [
      'Just wanted to say that the tasting flight was the best present I have given in years.',
      '> You made our Monday.',
    ],
  },
]

/** Writes reviews of products bought online, and conversations about orders. */
export async function writeReviewsAndMessages(
  inside: Queries,
  store: string,
  random: Random,
  purchases: Purchase[],
  kinds: Map<string, string>,
): Promise<void> {
  // The filter makes a new array, so reversing it leaves the caller's purchases in their order.
  // Given purchases from oldest to newest, both loops below meet the latest orders first.
  const onlineOrders = purchases.filter(({ channel, customer }) => channel === 'online' && customer).reverse()
  const reviews: Row[] = []
  const reviewedTitles = new Set<string>()
  for (const { at, customer, basket } of onlineOrders) {
    // The review is dated some days after the purchase, which leaves time for delivery. For a
    // recent order this can lie in the future, and the next check then drops the review.
    const writtenAt = new Date(at.getTime() + random.between(5, 12) * DAY)
    const line = basket[0]
    // Only the first article of a basket is reviewed, and about three in ten of the orders that
    // qualify get a review.
    if (!line || writtenAt.getTime() > Date.now() || !random.chance(0.3)) continue
    // A product without a kind, or with a kind that has no list of its own, takes its text from
    // 'other'.
    const opinions = OPINIONS[kinds.get(line.article.productId) ?? ''] ?? OPINIONS.other ?? []
    const [rating, title, body] = random.pick(opinions)
    // Each text appears once in the shop. A repeated pick is dropped rather than drawn again, so
    // there are at most 30 reviews (12 for bags, 6 for tins, 12 for the rest), however many orders
    // there are.
    if (reviewedTitles.has(title)) continue
    reviewedTitles.add(title)
    // Reviews of the last three days still wait for approval and have no helpful votes yet. One
    // written two days ago is 'pending' with 0 votes; one from four days ago is 'approved'.
    const fresh = Date.now() - writtenAt.getTime() < 3 * DAY
    reviews.push({
      id: random.uuid(),
      store_id: store,
      product_id: line.article.productId,
      rating,
      status: fresh ? 'pending' : 'approved',
      customer_name: customer?.name,
      title,
      body,
      verified_purchase: true,
      helpful_count: fresh ? 0 : random.between(0, 14),
      created_at: writtenAt,
    })
  }
  await insertRows(inside, 'product_reviews', reviews)

  const threads: Row[] = []
  const messages: Row[] = []
  // The index counts the scripts, not the rows written, so a script that is skipped doesn't move
  // the pinned place to another conversation.
  for (const [n, { subject, type, status, priority = 'normal', hours, lines }] of THREADS.entries()) {
    // Takes the first order that is old enough and whose customer has no conversation yet. The
    // search reads the threads collected so far, so each customer gets at most one, and the result
    // depends on the order of THREADS.
    const order = onlineOrders.find(
      ({ at, customer }) =>
        at.getTime() < Date.now() - hours * 3600000 &&
        !threads.some((thread) => thread.customer_id === customer?.id),
    )
    const customer = order?.customer
    // With too few customers or no order old enough, the script is left out and the next one is
    // tried.
    if (!customer) continue
    const id = random.uuid()
    const began = Date.now() - hours * 3600000
    // Lines follow each other at 11 minutes, and here 'at' is first the index and then the date. A
    // conversation of three lines that began 120 hours ago has its messages 0, 11 and 22 minutes
    // after that moment.
    const thread = lines.map((line, at) => ({
      shop: line.startsWith('> '),
      line,
      at: new Date(began + at * 11 * 60000),
    }))
    // Only its presence matters below; without an answer the response time stays null.
    const firstAnswer = thread.find(({ shop }) => shop)
    // Counts the customer's lines since the shop last wrote. For three lines with the shop's at
    // index 1 that is 3 - 1 - 1 = 1; for a single line without an answer findLastIndex gives -1,
    // so 1 - 1 + 1 = 1. The message loop only asks whether it is zero.
    const unread =
      status === 'active' && !thread.at(-1)?.shop
        ? thread.length - 1 - thread.findLastIndex(({ shop }) => shop)
        : 0
    // The summary columns repeat what the messages say: the last message's time and sender come
    // from the last line, so both change with the script. The pinned conversation is the one at
    // index 2, about the kettle.
    threads.push({
      id,
      store_id: store,
      store_name: DEMO_STORE.name,
      customer_id: customer.id,
      customer_name: customer.name,
      customer_email: customer.email,
      customer_phone: customer.phone,
      order_id: type === 'general' || type === 'product_inquiry' ? null : order.id,
      thread_type: type,
      subject,
      status,
      priority,
      last_message_at: thread.at(-1)?.at,
      last_message_by: thread.at(-1)?.shop ? DEMO_STORE.name : customer.name,
      is_pinned: n === 2,
      first_response_time_minutes: firstAnswer ? 11 : null,
      customer_satisfaction: status === 'resolved' ? 5 : null,
      created_at: new Date(began),
      updated_at: thread.at(-1)?.at,
    })
    // The leading marker is cut off once it has decided the sender. The test for the last message
    // compares Date objects by identity, which works because both sides come from the same array;
    // copying the dates would leave every message 'read'.
    for (const { shop, line, at } of thread) {
      messages.push({
        id: random.uuid(),
        store_id: store,
        thread_id: id,
        message_content: line.replace(/^> /, ''),
        message_type: 'text',
        sender_type: shop ? 'store' : 'customer',
        sender_id: shop ? store : customer.id,
        sender_name: shop ? DEMO_STORE.name : customer.name,
        message_status: unread && !shop && at === thread.at(-1)?.at ? 'delivered' : 'read',
        created_at: at,
        updated_at: at,
      })
    }
  }
  // Threads go in before the messages that carry their ids.
  await insertRows(inside, 'ecommerce_message_threads', threads)
  await insertRows(inside, 'ecommerce_messages', messages)
}

/** Replaces the notifications from seeding, which are all dated today, with those of the last few days. */
export async function seedNotifications(inside: Queries, store: string): Promise<void> {
  // Clearing the shop's log first also lets this run again without doubling its entries.
  await inside.query('delete from transactional_notification_logs where store_id = $1', [store])
  // Each branch gives an event, the record's id as text and a time, and the outer query keeps
  // those of the past seven days. A rating of 2 becomes 'low_review', a 3 'new_review'. A paid
  // order without paid_at drops out, since a null time fails the comparison. Empty stock has no
  // time of its own here, so those rows share the one passed as $2.
  await inside.query(
    `insert into transactional_notification_logs (store_id, trigger_key, record_id, created_at)
     select $1, event, record, at from (
       select 'order_received' as event, id::text as record, created_at as at from online_orders where store_id = $1
       union all select 'payment_received', id::text, paid_at from online_orders where store_id = $1 and payment_status = 'paid'
       union all select 'payment_failed', id::text, created_at from online_orders where store_id = $1 and payment_status = 'failed'
       union all select case when rating <= 2 then 'low_review' else 'new_review' end, id::text, created_at from product_reviews where store_id = $1
       union all select 'return_requested', id::text, created_at from returns where store_id = $1 and channel = 'online'
       union all select 'message_first', id::text, created_at from ecommerce_message_threads where store_id = $1
       union all select 'out_of_stock', v.product_id::text, $2::timestamptz from inventory_tracking t join product_variants v on v.id = t.variant_id
         where t.store_id = $1 and t.stock = 0
     ) news where at > now() - interval '7 days' and at <= now()`,
    [store, shopTime(1, 18).toISOString()],
  )
}
