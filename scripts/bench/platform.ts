/*
 * Records what real pages ask of a running server and then replays those requests to time them. A
 * browser visits the back office as the demo owner and the storefront as a visitor, while
 * requestsOf collects each distinct backend request. These are sent again with fetch, outside the
 * browser, and the slowest of each surface are reported. Before that, the database is filled
 * through its own connection between two runs of the server.
 */
import { randomUUID } from 'node:crypto'
import { type Browser, chromium, type Request } from '@playwright/test'
import { DEMO_PEOPLE, DEMO_STORE, KNOWN_GOODS } from '../../backend/demo/known.ts'
import { DEFAULT_DEMO_PASSWORD } from '../../backend/server/settings.ts'
import { backOfficePaths, storefrontPaths } from '../../tests/pages/route-tables.ts'
import { newFolder } from '../bench-folders.ts'
import { figure, timeOf } from '../figures.ts'
import { fillPlatform } from '../fill-platform.ts'
import { startPostgres } from '../postgres.ts'
import { startServer } from '../server-process.ts'
import { findChromium } from '../tools.ts'

const STORES = 2000
const SHOWN = 10

/**
 * A request that can be sent repeatedly. The options come from a function, so that a request whose
 * body must differ each time can build a new one for every run.
 */
interface Asked {
  name: string
  url: string
  init: () => RequestInit
}

/** Headers that belong to the browser's connection. */
const CONNECTION = /^:|^(host|connection|content-length|accept-encoding)$/

/**
 * Turns a browser request into one that fetch can repeat with the same headers and body. The name
 * drops the path up to v1, so /rest/v1/rpc/create_pos_sale becomes rpc/create_pos_sale, followed
 * by the decoded query and the body, cut to 90 characters.
 */
async function askedBy(request: Request): Promise<Asked> {
  const url = new URL(request.url())
  const body = request.postData() ?? undefined
  const headers = Object.entries(await request.allHeaders()).filter(([name]) => !CONNECTION.test(name))
  const init = { method: request.method(), headers: Object.fromEntries(headers), body }
  const name = `${url.pathname.replace(/^.*\/v1\//, '')} ${decodeURIComponent(url.search)}${body ?? ''}`
  // Node.js may not know the storefront's local name.
  url.hostname = 'localhost'
  return { name: name.slice(0, 90), url: url.href, init: () => init }
}

/** What these pages ask the backend for, each request once. */
async function requestsOf(browser: Browser, address: string, paths: string[], person?: string) {
  const page = await browser.newPage({ baseURL: address, serviceWorkers: 'block' })
  // Keyed by method, address and body, so a repeated request is kept once, while the same function
  // called with other arguments counts separately.
  const distinctRequests = new Map<string, Request>()
  page.on('request', (request) => {
    if (/\/(rest|functions)\/v1\//.test(request.url()) && request.method() !== 'OPTIONS')
      distinctRequests.set([request.method(), request.url(), request.postData()].join(' '), request)
  })
  if (person) {
    await page.goto('/login')
    await page.getByLabel('Email').fill(person)
    await page.getByLabel('Password', { exact: true }).fill(DEFAULT_DEMO_PASSWORD)
    await page.getByRole('button', { name: 'Sign in' }).click()
    // Leaving the login page shows that the sign-in went through; visiting the paths earlier would
    // record them without a session.
    await page.waitForURL((url) => url.pathname !== '/login')
  }
  for (const path of paths) {
    await page.goto(path)
    // Some pages never stop asking.
    await page.waitForLoadState('networkidle', { timeout: 5000 }).catch(() => {})
  }
  // The headers come from the browser, so they are read before the page closes.
  const requests = await Promise.all([...distinctRequests.values()].map(askedBy))
  await page.close()
  return requests
}

/** A sale at the store's till, asked for by whoever sent the other request. */
async function saleAfter({ url, init }: Asked): Promise<Asked> {
  const { sku, price } = KNOWN_GOODS.mug
  // The lookup uses the captured headers, so it runs with the same session and store as the page's
  // request. If no variant has this SKU, taking apart the first row throws.
  const search = new URL(`/rest/v1/product_variants?select=id,store_id&sku=eq.${sku}`, url)
  const response = await fetch(search, { headers: init().headers })
  const [{ id: variant_id, store_id: p_store_id }] = await response.json()
  // Each call makes a new checkout key, so the three timed runs send three different sales.
  const sell = () => ({
    checkout_key: randomUUID(),
    items: [{ variant_id, quantity: 1, price }],
    total: price,
    payment_method: 'cash',
    payment_provider: 'cash',
  })
  return {
    name: 'a sale',
    url: new URL('/rest/v1/rpc/create_pos_sale', url).href,
    init: () => ({
      method: 'POST',
      headers: { ...init().headers, 'content-type': 'application/json' },
      body: JSON.stringify({ p_store_id, p_payload: sell() }),
    }),
  }
}

/** The least of three times, since the first finds nothing prepared. */
async function timeRequest({ name, url, init }: Asked): Promise<number> {
  const times: number[] = []
  for (let run = 0; run < 3; run++) {
    times.push(
      await timeOf(async () => {
        // The body is read within the measured time, so the transfer counts too. A captured
        // request may answer with a 4xx status, as it may have done for the page, but the sale
        // must succeed, or its time would mean nothing.
        const response = await fetch(url, init())
        const text = await response.text()
        if (response.status >= 500 || (name === 'a sale' && !response.ok)) throw new Error(`${name}: ${text}`)
      }),
    )
  }
  return Math.min(...times)
}

/**
 * Requests run one after another, so that they do not slow each other down, and are sorted with
 * the slowest first. The heading counts all of them, though only the first ten are listed.
 */
async function timeAll(surface: string, requests: Asked[], limit: number): Promise<string[]> {
  const timed: { name: string; time: number }[] = []
  for (const request of requests) timed.push({ name: request.name, time: await timeRequest(request) })
  timed.sort((a, b) => b.time - a.time)
  return [
    `${surface} sends ${timed.length} requests, of which the slowest are:`,
    ...timed.slice(0, SHOWN).map(({ name, time }) => `  ${figure(time, limit)} ${name}`),
  ]
}

/** What the pages of a small store and of the storefront ask for, on a server that is running. */
async function timePlatform(address: string): Promise<string[]> {
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  try {
    const pages = await backOfficePaths('marketplace', false)
    const ownRequests = await requestsOf(browser, address, pages, DEMO_PEOPLE.owner.email)
    // The sale needs headers that name a store, so it borrows those of the last request that
    // carried this one.
    const last = ownRequests.findLast(({ init }) => 'x-store-context' in (init().headers ?? {}))
    if (!last) throw new Error('No page has asked for anything of the store.')
    const shop = address.replace(/\/\/[^:]+/, '//shop.localhost')
    // Paths with a colon hold a route parameter and cannot be visited as they stand.
    const shopPages = (await storefrontPaths()).filter((path) => !path.includes(':'))
    const lists = ['/search?q=mug', '/search?q=m', '/products?sort=price_asc', `/store/${DEMO_STORE.code}`]
    return [
      ...(await timeAll('A small store', [await saleAfter(last), ...ownRequests], 100)),
      ...(await timeAll('The storefront', await requestsOf(browser, shop, [...shopPages, ...lists]), 300)),
    ]
  } finally {
    await browser.close()
  }
}

/** A marketplace of 2,000 stores with 300,000 products, on a PostgreSQL server. Takes 8 GB on the disk meanwhile. */
export async function benchPlatform(): Promise<string[]> {
  const postgres = await startPostgres({ shared_buffers: '1GB', max_wal_size: '4GB' })
  const folder = newFolder()
  // Both runs of the server share this folder and database, so the second finds what the first and
  // the filling have left.
  const start = () => startServer(folder, { DATABASE_URL: postgres.url, DEPLOYMENT_MODE: 'marketplace' })
  try {
    // The server opens the database once before the filling and is stopped again, so it neither
    // competes with the filling nor adds its start to the time.
    await (await start()).stop()
    const filled = await timeOf(() => fillPlatform(postgres.url, DEMO_STORE.code, STORES))
    const server = await start()
    try {
      return [
        `${STORES} stores filled in ${(filled / 1000).toFixed(0)} s`,
        ...(await timePlatform(server.address)),
      ]
    } finally {
      // The server stops before PostgreSQL does, as it still uses the database.
      await server.stop()
    }
  } finally {
    await postgres.stop()
  }
}
