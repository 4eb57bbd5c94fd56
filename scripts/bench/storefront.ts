/*
 * Times first visits to a shop's public pages in a real browser, with a very large store beside
 * the demo's own. stock fills the copied demo's database and closes it before the server starts on
 * the same folder. visit then opens one path after another and reports when the first product card
 * was there, the slowest data request and the size of the scripts.
 */
import { join } from 'node:path'
import { type Browser, chromium } from '@playwright/test'
import { openEmbedded } from '../../backend/server/database/embedded.ts'
import { copyDemo } from '../bench-folders.ts'
import { figure } from '../figures.ts'
import { startServer } from '../server-process.ts'
import { findChromium } from '../tools.ts'
import fillInventory from './large-store/inventory.ts'
import fillPricing from './large-store/pricing.ts'

/** The demo, and a store with 20,000 listed products under 50 pricing rules. Answers one product's slug. */
async function stock(folder: string): Promise<string> {
  const database = await openEmbedded(join(folder, 'database'))
  try {
    const [{ id: storeId } = { id: '' }] = await database.query<{ id: string }>(
      `insert into stores (store_name, store_code, currency) values ('Long Corridor', 'LONG01', 'KES') returning id`,
    )
    await database.query(`select app.provision_store($1, 'retail')`, [storeId])
    for (const fill of [fillInventory, fillPricing]) await fill({ database, storeId })
    // Without statistics, listing so many products takes minutes.
    await database.script('analyze')
    // The inner call lists the store's products, and its result goes straight to the word index.
    await database.query('select app.index_words(app.list_products($1, null, true))', [storeId])
    // The listing has added rows since the first analyze, so the planner's figures are renewed
    // before the pages are timed.
    await database.script('analyze')
    const [listedProduct] = await database.query<{ product_slug: string }>(
      'select product_slug from marketplace_products_view where store_id = $1 limit 1',
      [storeId],
    )
    return listedProduct?.product_slug ?? ''
  } finally {
    await database.close()
  }
}

/** A first visit, with an empty cache: the time until the first product card is there, and what was loaded. */
async function visit(browser: Browser, url: string, scriptLimit?: number): Promise<string> {
  // A page opened straight from the browser gets a context of its own, which is what makes the
  // cache empty.
  const page = await browser.newPage()
  const scripts: Promise<number>[] = []
  let slowest = 0
  page.on('requestfinished', (request) => {
    if (request.resourceType() === 'script')
      scripts.push(request.sizes().then((sizes) => sizes.responseBodySize))
    // responseEnd counts from the start of the request itself, so this is how long the request
    // took and not when it ended within the visit.
    if (request.url().includes('/rest/')) slowest = Math.max(slowest, request.timing().responseEnd)
  })
  // Returns as soon as the navigation is committed, so that the wait for the card begins while the
  // page is still loading.
  await page.goto(url, { waitUntil: 'commit' })
  // Until there is an article the expression is null and the wait goes on. Then it gives the
  // page's own clock, which counts from the start of the navigation: 640 means that the card was
  // found 640 ms into the visit.
  const shownAt = await page.waitForFunction(`document.querySelector('article') && performance.now()`)
  const milliseconds = Number(await shownAt.jsonValue())
  // Scripts may still arrive after the first card, so the sum waits for the network to fall quiet.
  await page.waitForLoadState('networkidle')
  const bytes = (await Promise.all(scripts)).reduce((sum, size) => sum + size, 0)
  await page.close()
  const loadedText = scriptLimit ? figure(bytes / 1024, scriptLimit, 'KB') : `${(bytes / 1024).toFixed(0)} KB`
  return `${figure(milliseconds, 1000)}, slowest request ${slowest.toFixed(0)} ms, gzipped JavaScript ${loadedText}`
}

export async function benchStorefront(): Promise<string[]> {
  const folder = await copyDemo()
  const slug = await stock(folder)
  const server = await startServer(folder)
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  try {
    const shop = server.address.replace(/\/\/[^:]+/, '//shop.localhost')
    const pages = {
      Home: '/',
      List: '/products',
      'List by price': '/products?sort=price_asc',
      Search: '/search?q=lamp',
      'Search that nothing matches in full': '/search?q=small+blue+lamp+for+the+kitchen',
      Product: `/product/${slug}`,
      Store: '/store/long01',
    }
    // Warms up the browser and the server, which a shopper finds running.
    await visit(browser, `${shop}/category/furniture`)
    const lines: string[] = []
    // The visits follow one another, so they don't compete for the machine. Just the home page has
    // its scripts held against a limit, 220 KB; for the others the size is merely printed.
    for (const [name, path] of Object.entries(pages))
      lines.push(`${name}: ${await visit(browser, shop + path, path === '/' ? 220 : undefined)}`)
    return lines
  } finally {
    await browser.close()
    await server.stop()
  }
}
