/*
 * Runs the category, subcategory and soft-deletion services against a test backend with two shops.
 * Rows are set up by SQL, the services are called as the app would call them, and a wrapper around
 * fetch notes the requests, so the tests can also check how often the cache is refreshed. The
 * database is shared by the whole file, so rows from earlier tests remain; only the request list
 * starts afresh.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

/**
 * Filled in beforeAll. The services appear here as types only, so that their modules are not
 * loaded before the test app is open.
 */
let backend: TestBackend
let shop: Shop
let rival: Shop
let categories: typeof import('./category-service.ts')
let subcategories: typeof import('./subcategory-service.ts')
let deletion: typeof import('../soft-deletion.ts')
/** The requests since the last test began, as "METHOD path". */
let requests: string[] = []

/**
 * Writes straight to the database, past the services, so it adds nothing to the noted requests.
 * The row always belongs to the first shop. For a name and a state the text reads
 * "(store_id,name,active) values ($1,$2,$3)", since a list in a template string is joined by
 * commas.
 */
const add = async (table: string, row: Record<string, unknown>): Promise<string> => {
  const names = ['store_id', ...Object.keys(row)]
  const [stored] = await backend.database.query<{ id: string }>(
    `insert into ${table} (${names}) values (${names.map((_, at) => `$${at + 1}`)}) returning id`,
    [shop.id, ...Object.values(row)],
  )
  return stored?.id ?? ''
}
const category = (name: string, active = true) => add('categories', { name, active })
/**
 * Top-level and active unless told otherwise.
 */
const branch = (name: string, category_id: string, parent_id: string | null = null, active = true) =>
  add('subcategories', { name, category_id, parent_id, active })

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  categories = await import('./category-service.ts')
  subcategories = await import('./subcategory-service.ts')
  deletion = await import('../soft-deletion.ts')
  actAs(backend, shop.token)
  // The fetch in place after actAs is kept and called by the wrapper, so the wrapper only adds the
  // noting.
  const authorised = globalThis.fetch
  globalThis.fetch = (input, init) => {
    // Built only to read the method and the full address, whichever form the call was made in; the
    // original arguments are passed on.
    const request = new Request(input, init)
    requests.push(`${request.method} ${new URL(request.url).pathname}`)
    return authorised(input, init)
  }
  // The caches ask for a session, which signing in would have left.
  const { backendClient } = await import('@/foundation/backend/backend-client')
  vi.spyOn(backendClient.auth, 'getSession').mockImplementation(
    async () => ({ data: { session: { access_token: shop.token } }, error: null }) as never,
  )
})
afterAll(() => backend.close())
// Several tests provoke failures that the services log, so warnings and errors are kept out of the
// output.
beforeEach(() => {
  requests = []
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
/**
 * Counts the calls to the cache endpoint since the list was last cleared.
 */
const refreshes = () => requests.filter((request) => request.endsWith('/catalog-cache')).length

describe('categories', () => {
  test('are listed with those that are off, which the table gives last', async () => {
    const off = await category('Art', false)
    await category('Toys')
    await category('Books')
    const names = (await categories.getAllCategories(shop.id)).map(({ name }) => name)
    // 'Art' would lead the alphabet but is off, so it comes last.
    expect(names).toEqual(['Books', 'Toys', 'Art'])
    expect((await categories.getCategories(shop.id)).find(({ id }) => id === off)?.active).toBe(false)
    // Forgets the requests made so far. An empty list afterwards shows that the missing store id
    // was caught before anything was sent.
    requests = []
    await expect(categories.getCategories('')).rejects.toThrow('storeId is required for fetching categories')
    expect(requests).toEqual([])
    // The category exists, but not for the other shop.
    expect(await categories.getCategoryById(off, rival.id)).toBeNull()
  })

  test('count the subcategories that are there, at every depth and below inactive ones', async () => {
    const tools = await category('Tools')
    const top = await branch('Drills', tools, null, false)
    await branch('Cordless', tools, top)
    const deletedBranch = await branch('Saws', tools)
    await subcategories.deleteSubcategory(deletedBranch, shop.id)
    // 'Drills' is off and 'Saws' is deleted. 'Cordless' still counts, although its parent is off.
    expect(await categories.getCategoryActiveSubcategoryCount(tools, shop.id)).toBe(1)
    const counted = await categories.getCategoriesWithSubcategoryCount(shop.id)
    // Two in total: 'Drills' and 'Cordless', without the deleted 'Saws'.
    expect(counted.find(({ id }) => id === tools)).toMatchObject({
      active_subcategory_count: 1,
      total_subcategory_count: 2,
    })
  })

  test('are switched on for a record that is saved into them, and only then', async () => {
    const pets = await category('Pets', false)
    expect(await categories.ensureCategoriesActive([null, ''], shop.id)).toBe(0)
    expect(requests).toEqual([])
    // The id is given twice but changes one row, so the answer is 1.
    expect(await categories.ensureCategoriesActive([pets, pets], shop.id)).toBe(1)
    expect(refreshes()).toBe(1)
    // By now the category is on. Neither this call nor the malformed id below changes a row, so
    // the number of refreshes stays at 1.
    expect(await categories.ensureCategoriesActive([pets], shop.id)).toBe(0)
    expect(await categories.ensureCategoriesActive(['no id'], shop.id)).toBe(0)
    expect(refreshes()).toBe(1)
    // The second round switches off what is off already and must still return the row instead of
    // failing.
    for (const _ of ['one', 'a colleague, whose page still shows it as on'])
      expect((await categories.setCategoryActive(pets, shop.id, false)).active).toBe(false)
    await expect(categories.setCategoryActive(pets, rival.id, true)).rejects.toThrow()
  })
})

describe('subcategories', () => {
  test('a name that the category has gives the subcategory that bears it, but never a deleted one', async () => {
    const shoes = await category('Shoes')
    const create = (name: string) => subcategories.createSubcategory({ name, category_id: shoes }, shop.id)
    // The name holds characters with a meaning in search patterns. The similar name created next
    // would match if the star stood for any text, so the lookup has to tell them apart.
    const first = await create('50% *sale*')
    await create('50% & sales')
    expect(first).toMatchObject({ active: true, categories: { name: 'Shoes' } })
    // Differs only in case, so the existing subcategory comes back.
    expect((await create('50% *SALE*')).id).toBe(first.id)
    await subcategories.deleteSubcategory(first.id, shop.id)
    expect(await subcategories.getSubcategoryById(first.id, shop.id)).toBeNull()
    await expect(subcategories.updateSubcategory(first.id, { name: 'Late' }, shop.id)).rejects.toThrow()
    // The deletion has freed the name, so a new row is made. That in turn blocks the restore of
    // the first one.
    const second = await create('50% *SALE*')
    expect(second.id).not.toBe(first.id)
    await expect(subcategories.restoreSubcategory(first.id, shop.id)).rejects.toThrow(
      'This subcategory could not be restored — it may already be back, or the 90-day window has passed.',
    )
    // A category id that exists nowhere breaks the foreign key. The error must reach the caller
    // with its code, not be taken for a name conflict.
    const elsewhere = { name: 'Lost', category_id: crypto.randomUUID() }
    await expect(subcategories.createSubcategory(elsewhere, shop.id)).rejects.toMatchObject({ code: '23503' })
  })

  test('many are created in slices, without those that are there', async () => {
    const books = await category('Novels')
    // More than two full batches of 100, so the last one is only partly filled.
    const rows = Array.from({ length: 250 }, (_, at) => ({ name: `Shelf ${at}`, category_id: books }))
    const inserts = () => requests.filter((request) => request === 'POST /rest/v1/subcategories').length
    const create = () => subcategories.batchCreateSubcategories(rows, shop.id)
    expect(await create()).toEqual({ created: 250, skipped: 0, errors: [] })
    // Three inserts for 250 rows, but one refresh.
    expect([inserts(), refreshes()]).toEqual([3, 1])
    expect(await create()).toEqual({ created: 0, skipped: 250, errors: [] })
    // The second run finds every name taken, so neither number has grown.
    expect([inserts(), refreshes()]).toEqual([3, 1])
    const foreign = [{ name: 'Lost', category_id: crypto.randomUUID() }]
    // The failure is listed in the result; the call itself does not reject.
    expect((await subcategories.batchCreateSubcategories(foreign, shop.id)).errors).toHaveLength(1)
  })

  test('a saved product switches its chain on', async () => {
    const games = await category('Games')
    const top = await branch('Board', games, null, false)
    const below = await branch('Family', games, top, false)
    const ensure = (id: string | null) => subcategories.ensureSubcategoryActiveChain(id, shop.id)
    expect(await ensure(null)).toEqual({ reactivated: 0, categoryIds: [] })
    // Both levels were off and are switched on. The category's id comes along so that the caller
    // can see to the category.
    expect(await ensure(below)).toEqual({ reactivated: 2, categoryIds: [games] })
    expect(refreshes()).toBe(1)
    // Nothing is left to switch, yet the category is still named.
    expect(await ensure(below)).toEqual({ reactivated: 0, categoryIds: [games] })
    expect(refreshes()).toBe(1)
  })
})

// 'Rakes' is on when it is deleted, and its parent is switched off only afterwards. Coming back as
// active would put it below an inactive parent.
test('a restored subcategory is off where what stands above it is off by now', async () => {
  const garden = await category('Garden')
  const top = await branch('Tools', garden)
  const below = await branch('Rakes', garden, top)
  await subcategories.deleteSubcategory(below, shop.id)
  await subcategories.setSubcategoryActiveCascade(top, shop.id, false)
  await subcategories.restoreSubcategory(below, shop.id)
  expect(await subcategories.getSubcategoryById(below, shop.id)).toMatchObject({
    parent_id: top,
    active: false,
  })
})

test('deleted rows are listed the latest first, live data only and only while they can be restored', async () => {
  const shelves = await category('Shelves')
  // Deleted one after the other, so 'High' is the later one and must be listed first.
  for (const name of ['Low', 'High']) {
    await subcategories.deleteSubcategory(await branch(name, shelves), shop.id)
  }
  const listed = await deletion.listDeletedRows('subcategories', shop.id, 'name, categories(name)')
  // Only the first two are compared, because earlier tests have left deleted subcategories in the
  // same shop.
  expect(listed.slice(0, 2)).toEqual([
    { name: 'High', categories: { name: 'Shelves' } },
    { name: 'Low', categories: { name: 'Shelves' } },
  ])
  // The deletion time is set directly, counted back in days of 86,400,000 milliseconds. The
  // default of 89 days lies just inside the 90-day window, and 91 just outside.
  const customer = (name: string, environment: string, daysAgo = 89) =>
    add('customers', { name, environment, deleted_at: new Date(Date.now() - daysAgo * 86_400_000) })
  await customer('Real', 'production')
  await customer('Trial', 'sandbox')
  await customer('Long gone', 'production', 91)
  // 'Trial' drops out for its environment and 'Long gone' for its age.
  expect(await deletion.listDeletedRows('customers', shop.id, 'name')).toEqual([{ name: 'Real' }])
})
