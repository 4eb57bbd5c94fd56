/*
 * Runs the content services against a test backend, covering publishing, retries, access rights,
 * categories, figures, subscribers and simultaneous edits. Each test gets a newly opened shop and
 * acts as its owner unless it switches the user. Helpers write posts, list them and collect the
 * publication events. Because the backend and its clock are shared by the whole run, tests rely on
 * their own shop's data and clear earlier events before they start.
 */
import { randomUUID } from 'node:crypto'
import { QueryClient } from '@tanstack/react-query'
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { answerConflicts } from '@/shared/forms/merged-edits'
import { publishScheduledPosts } from '../../../backend/server/content/publish.jobs.ts'
import { actAs, dropNextResponse, openTestApp } from '../../../backend/testing/app-client.ts'
import { moveClock, recordEvents, runJobs } from '../../../backend/testing/jobs.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import type { CmsPost, PostSubmission } from './posts/posts-service'

/**
 * The services are imported dynamically after this has finished. Static imports would be evaluated
 * before the test app is open.
 */
const backend = await openTestApp()
const { cmsPostQuery, getCmsPosts, getPostLinks, postBreakdownQuery, saveCmsPost } = await import(
  './posts/posts-service'
)
const { saveCmsLookbook } = await import('./lookbooks/lookbooks-service')
const { createCmsCategory, getCmsCategories, updateCmsCategory } = await import(
  './categories/categories-service'
)
const { deleteContent, getCmsStats } = await import('./content-service')
const subscribers = await import('./subscribers-service')
const takeEvents = await recordEvents(backend)
const cache = new QueryClient()
let shop: Shop

// A shop per test keeps slugs and counts independent. Taking the events here discards those left
// by earlier tests or by opening the shop, and the console is silenced because several tests
// provoke failures.
beforeEach(async () => {
  shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  await takeEvents()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterAll(() => backend.close())

const NO_FILTERS = { search: '', status: '', category_id: '' }
/**
 * Returns the first page of the shop's posts, with the other filters blank and no sort order
 * chosen.
 */
const listed = async (search = '') =>
  (await getCmsPosts(shop.id, { filters: { ...NO_FILTERS, search }, sort: null, from: 0, to: 9 })).rows
/**
 * Each call takes the events recorded since the last one, so an expectation covers just the steps
 * in between.
 */
const published = async () =>
  (await takeEvents()).map(({ type }) => type).filter((type) => type.endsWith('.published'))

/**
 * Leaving out the id creates a post, while passing an earlier id edits that one. Null links leave
 * the stored links alone, unlike empty lists.
 */
async function write(
  postData: PostSubmission['postData'],
  id: string = randomUUID(),
  links: PostSubmission['links'] = null,
) {
  await saveCmsPost(shop.id, { id, postData, links })
  return id
}

test('a scheduled post is published when its time passes, with one event', async () => {
  // Moving the clock by nothing returns the backend's current time, which is the one the job
  // compares with. Adding 3,600,000 ms schedules the post one hour ahead.
  const inAnHour = new Date((await moveClock(backend, '0 minutes')).getTime() + 3_600_000).toISOString()
  const scheduled = { status: 'scheduled', scheduled_at: inAnHour } as const
  await write({ title: 'Soon', ...scheduled })
  // A scheduled post that is deleted beforehand must neither be published nor cause an event.
  await deleteContent(shop.id, 'post', await write({ title: 'Withdrawn', ...scheduled }))
  // The waits add up: 30 minutes is too early, 61 is just past the scheduled hour, and at 66 the
  // job runs again and must not emit a second event.
  for (const [wait, status, events] of [
    ['30 minutes', 'scheduled', []],
    ['31 minutes', 'published', ['post.published']],
    ['5 minutes', 'published', []],
  ] as const) {
    await moveClock(backend, wait)
    await runJobs(backend, { schedules: [publishScheduledPosts] })
    // Matching against an array also checks its length, so the deleted post would fail this if it
    // were listed.
    expect(await listed()).toMatchObject([{ status }])
    expect(await published()).toEqual(events)
  }
})

test('only a move into "published" stamps the time and emits', async () => {
  const id = await write({ title: 'Now', status: 'published' })
  const [first] = await listed()
  await write({ title: 'Now, edited', status: 'published' }, id)
  // Saving a post that is already published keeps its first publication time.
  expect(await listed()).toMatchObject([{ published_at: first?.published_at, author_name: 'Corner' }])
  const lookbook = await saveCmsLookbook(shop.id, { fields: { id: randomUUID(), title: 'Look' } })
  expect(lookbook.published_at).toBeNull()
  await saveCmsLookbook(shop.id, { fields: { id: lookbook.id, title: 'Look', status: 'published' } })
  // Three saves carried the published status, but the edit of the published post adds no event, so
  // two remain.
  expect(await published()).toEqual(['post.published', 'lookbook.published'])

  // Going back to draft and publishing again is a new move into the status. The clock is advanced
  // in between so that the new time differs from the first.
  await write({ title: 'Now', status: 'draft' }, id)
  await moveClock(backend, '1 hour')
  await write({ title: 'Now', status: 'published' }, id)
  expect((await listed())[0]?.published_at).not.toBe(first?.published_at)
})

test('a save retried after its links failed leaves one post with its links, which a refused change keeps', async () => {
  // Equal titles get the slugs look and look-1. The list is reversed so that the final check can
  // tell the chosen order from the order of creation.
  const lookbooks = [
    await saveCmsLookbook(shop.id, { fields: { id: randomUUID(), title: 'Look' } }),
    await saveCmsLookbook(shop.id, { fields: { id: randomUUID(), title: 'Look' } }),
  ].reverse()
  const id = randomUUID()
  // Makes the call that stores the links fail once. The post itself has been handled separately,
  // so the retry with the same id must not create a second one.
  dropNextResponse('set_post_links', { arrives: false })
  await expect(write({ title: 'Story' }, id, { products: [], lookbooks })).rejects.toThrow()
  await write({ title: 'Story' }, id, { products: [], lookbooks })
  expect(await listed()).toHaveLength(1)

  const rival = await openShop(backend, 'Rival')
  // Created through the rival's own client, because the lookbook must really exist in another
  // store for the refusal to mean anything.
  const foreign = await backend
    .client(rival.token)
    .from('cms_lookbooks')
    .insert({ store_id: rival.id, title: 'Theirs', slug: 'theirs' })
    .select()
    .single()
    .throwOnError()
  await expect(write({ title: 'Story' }, id, { products: [], lookbooks: [foreign.data] })).rejects.toThrow()
  // Saves without touching the links. The read that follows shows that the refused change did not
  // remove the earlier ones, and that their order held.
  await write({ title: 'Story' }, id)
  expect((await getPostLinks(shop.id, id)).lookbooks.map(({ slug }) => slug)).toEqual(['look-1', 'look'])
})

// The repeat uses the same id, as a client would after losing the answer. A second record would
// have been given the slug look-1, so getting look back shows that the first was updated.
test('a lookbook whose answer was lost is created once', async () => {
  const look = { id: randomUUID(), title: 'Look' }
  await saveCmsLookbook(shop.id, { fields: look })
  expect(await saveCmsLookbook(shop.id, { fields: { ...look, status: 'published' } })).toMatchObject({
    slug: 'look',
  })
})

test('visitors read what is published and not deleted; cashiers write nothing', async () => {
  await write({ title: 'Draft' })
  // The deleted post had the same title as the next one, which still receives the plain slug:
  // deletion frees it.
  await deleteContent(shop.id, 'post', await write({ title: 'Summer Sale — 2024!', status: 'published' }))
  const id = await write({ title: 'Summer Sale — 2024!', status: 'published' })
  // An explicitly chosen slug that is in use is refused instead of being given a number. The code
  // 23505 is PostgreSQL's unique violation.
  await expect(write({ title: 'Other', slug: 'summer-sale-2024' })).rejects.toMatchObject({ code: '23505' })
  // A client without a token is a visitor, and the header says which store is being visited. The
  // draft and the deleted post must both be missing from the answer.
  const seen = await backend
    .client()
    .from('cms_posts')
    .select('id, slug')
    .setHeader('x-store-context', shop.id)
  expect(seen.data).toEqual([{ id, slug: 'summer-sale-2024' }])

  // From here on the services act as a cashier, who can neither change the post nor read the
  // store's figures.
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  await expect(write({ title: 'Defaced' }, id)).rejects.toThrow()
  await expect(getCmsStats(shop.id)).rejects.toThrow()
})

test('visitors, cashiers and other stores reach neither drafts nor the procedures', async () => {
  const id = await write({ title: 'Draft' })
  await saveCmsLookbook(shop.id, { fields: { id: randomUUID(), title: 'Draft' } })
  const p_store_id = shop.id
  const rival = await openShop(backend, 'Rival')
  const links = { p_post_id: id, p_products: [], p_lookbook_ids: [] }
  const filters = { p_since: '2020-01-01', p_status: null, p_category_id: null, p_pattern: '%' }
  // Undefined stands for a visitor without a login. The rival's token belongs to a valid owner,
  // but of a different store.
  for (const token of [undefined, await addEmployee(backend, shop, 'cashier'), rival.token]) {
    const client = backend.client(token)
    // Either outcome passes: a refused read has null data, which becomes an empty list, and a
    // filtered read is empty already.
    for (const read of [
      client.from('cms_posts').select('id'),
      client.from('cms_posts_view').select('id'),
      client.from('cms_lookbooks').select('id'),
    ])
      expect((await read.setHeader('x-store-context', shop.id)).data ?? []).toEqual([])
    // These requests are sent when awaited, so the header can still be added in the loop. The
    // second link call names the rival's own store but a post of this shop, which must fail even
    // for the rival.
    for (const call of [
      client.from('cms_posts').insert({ store_id: shop.id, title: 'Planted', slug: 'planted' }),
      client.from('cms_settings').insert({ store_id: shop.id, storefront_domain: 'evil.example' }),
      client.rpc('set_post_links', { p_store_id, ...links }),
      client.rpc('set_post_links', { p_store_id: rival.id, ...links }),
      client.rpc('seed_cms_categories_for_store', { p_store_id }),
      client.rpc('get_cms_post_breakdown', { p_store_id, ...filters }),
    ])
      expect((await call.setHeader('x-store-context', shop.id)).error).not.toBeNull()
  }
})

test('system categories are seeded once and keep their name; new ones come last', async () => {
  // Two simultaneous first reads compete to seed the categories. The inner destructuring takes the
  // first category of the first result.
  const [[news]] = await Promise.all([getCmsCategories(shop.id), getCmsCategories(shop.id)])
  const fields = { name: 'Aardvarks', slug: 'aardvarks', description: null, icon: 'Bug' }
  // All fields are sent, but for a system category the name and slug stay as they were and the
  // icon changes.
  expect(await updateCmsCategory(shop.id, { ...fields, id: news?.id ?? '' })).toMatchObject({
    name: 'News',
    slug: 'news',
    icon: 'Bug',
  })
  await expect(deleteContent(shop.id, 'category', news?.id ?? '')).rejects.toThrow()
  await createCmsCategory(shop.id, { ...fields, id: newId() })
  // Skipping three leaves the last system category and the new one, so there are five in total and
  // a double seeding would show up here. Aardvarks comes last although it is first alphabetically.
  expect((await getCmsCategories(shop.id)).map(({ slug }) => slug).slice(3)).toEqual([
    'behind-the-scenes',
    'aardvarks',
  ])
})

test('the figures cover the store, the breakdown only the filtered posts', async () => {
  const [news] = await getCmsCategories(shop.id)
  // Three posts cover the cases: a draft and a published one in News, and an archived one whose
  // category is deleted afterwards.
  await write({ title: 'Tea, (iced)', category_id: news?.id })
  await write({ title: 'Coffee', status: 'published', category_id: news?.id })
  const deleted = await createCmsCategory(shop.id, {
    id: newId(),
    name: 'Old',
    slug: 'old',
    description: null,
    icon: null,
  })
  await write({ title: 'Cocoa', status: 'archived', category_id: deleted.id })
  await deleteContent(shop.id, 'category', deleted.id)
  // Set directly in the database, giving 3 posts × 6 views = 18 in total.
  await backend.database.query('update cms_posts set view_count = 6 where store_id = $1', [shop.id])
  // The search text contains a comma and an unclosed bracket, which must be matched literally, and
  // its capitals must not matter.
  expect(await listed('tea, (ICED')).toHaveLength(1)
  // The archived post counts towards the total, but its deleted category does not count as in use.
  expect(await getCmsStats(shop.id)).toMatchObject({
    totalPosts: 3,
    draftPosts: 1,
    totalViews: 18,
    categoriesInUse: 1,
  })
  // With the published filter just Coffee is left, so the weekly count and News both drop to 1
  // while the store-wide total stays at 3.
  expect(
    await cache.fetchQuery(postBreakdownQuery(shop.id, { ...NO_FILTERS, status: 'published' })),
  ).toMatchObject({
    added: 1,
    categories: [{ name: 'News', count: 1 }],
    top: [{ title: 'Coffee' }],
  })
})

test('staff can unsubscribe an address but not subscribe it again', async () => {
  // The row is inserted directly in the database and starts out as a subscribed address.
  const [row] = await backend.database.query<{ id: string }>(
    `insert into newsletter_subscribers (store_id, email) values ($1, 'ada@mail.example') returning id`,
    [shop.id],
  )
  await subscribers.unsubscribeNewsletterSubscriber(shop.id, { id: row?.id ?? '' })
  // The answer of this update is not examined. What decides is the count below, where the address
  // must still be inactive.
  await backend
    .client(shop.token)
    .from('newsletter_subscribers')
    .update({ status: 'subscribed' })
    .eq('store_id', shop.id)
  expect(await cache.fetchQuery(subscribers.subscriberCountsQuery(shop.id))).toEqual({
    active: 0,
    all: 1,
    synced: 0,
  })
})

test('two people edit one post and one lookbook: each keeps what only they changed, and is asked about the rest', async () => {
  const paragraphs = (...texts: string[]) => ({
    blocks: texts.map((text) => ({ type: 'paragraph', data: { text } })),
  })
  const id = await write({ title: 'Story', content: paragraphs('One'), status: 'draft' })
  // A stale time of zero forces a new read. Otherwise a cached copy could hide what the other
  // person has just saved.
  const open = () => cache.fetchQuery({ ...cmsPostQuery(shop.id, id), staleTime: 0 })
  // Both copies are taken before any save, so each editor starts from the same version.
  const [ada, bob] = [await open(), await open()]
  // Sends the title and excerpt from the opened copy plus the changes, along with that copy as
  // seen. Comparing against it is what separates a real edit from a value that was merely sent
  // back.
  const save = (post: CmsPost, changes: Partial<PostSubmission['postData']>) =>
    saveCmsPost(shop.id, {
      id,
      postData: { title: post.title, excerpt: post.excerpt, ...changes },
      links: null,
      seen: { post },
    })
  await save(ada, { content: paragraphs('One', 'Two') })
  // Bob's copy predates the second paragraph, yet his save must not undo it, because he changed
  // the excerpt alone.
  await save(bob, { excerpt: 'Short' })
  expect(await open()).toMatchObject({ content: paragraphs('One', 'Two'), excerpt: 'Short' })

  const mine = { title: 'Tale', content: paragraphs('One', 'Three') }
  // Bob still saves from his first copy, in which the content differs from both his version and
  // the stored one. Nobody is registered to answer the question yet, so the save fails.
  await expect(save(bob, mine)).rejects.toThrow('Somebody else has changed this meanwhile')
  const ask = vi.fn<(fields: string[]) => Promise<'mine' | 'theirs'>>()
  // Registering returns a function that removes the handler again, and it runs when this test
  // ends.
  onTestFinished(answerConflicts(ask))
  ask.mockResolvedValueOnce('theirs').mockResolvedValueOnce('mine')
  await save(bob, mine)
  // Answering theirs settles the content alone. The title, which only Bob changed, is saved in the
  // same step.
  expect(await open()).toMatchObject({ title: 'Tale', content: paragraphs('One', 'Two') })
  await save(bob, mine)
  expect(await open()).toMatchObject(mine)
  // The title never appears in a question, since no one else had changed it.
  expect(ask.mock.calls).toEqual([[['content']], [['content']]])

  const look = await saveCmsLookbook(shop.id, { fields: { id: randomUUID(), title: 'Look' } })
  const images = [{ url: 'https://pictures.example/1.png', hotspots: [] }]
  await saveCmsLookbook(shop.id, { fields: { ...look, images }, seen: look })
  // This save sends the old images back from the first copy. They equal what was seen, so they
  // count as unchanged and the newer stored images survive.
  expect(await saveCmsLookbook(shop.id, { fields: { ...look, title: 'Autumn' }, seen: look })).toMatchObject({
    title: 'Autumn',
    images,
  })
})
