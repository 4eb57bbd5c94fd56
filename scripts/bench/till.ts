/*
 * Times what a cashier waits for in a real browser: scanning, paying, and opening the new-sale
 * page afresh. The demo shop gets its extra products before the server starts, and a stopwatch is
 * put into the page before it first loads. Two sales of 20 scans each are timed step by step; a
 * third cart is filled in one burst to count the scans that arrive. Each timing sets up a watch
 * for a change in the page, then presses the key, then reads the time. The order of the sales
 * matters, since the line counts assume an empty cart.
 */
import { join } from 'node:path'
import { type Browser, chromium, type Page } from '@playwright/test'
import { DEMO_PEOPLE } from '../../backend/demo/known.ts'
import { openEmbedded } from '../../backend/server/database/embedded.ts'
import { DEFAULT_DEMO_PASSWORD } from '../../backend/server/settings.ts'
import { standInForPrintDialog } from '../../tests/support/print-dialog.ts'
import { scan } from '../../tests/support/scanner.ts'
import { copyDemo } from '../bench-folders.ts'
import { figure, PAGE_LIMIT_MS } from '../figures.ts'
import { startServer } from '../server-process.ts'
import { findChromium } from '../tools.ts'

const PRODUCTS = 20_000
/**
 * Rounds 0 to 2 of codes() stay within the 20,000 products up to 21 scans; more would ask for
 * barcodes that don't exist.
 */
const SCANS = 20
/**
 * Keep to double quotes in here, since the conditions below put it between single ones.
 */
const CART = 'section[aria-label="Shopping Cart"]'

/**
 * Chained inserts: each step takes the ids that the one before returned. The rows are numbered
 * anew for the barcodes, which run without a gap from 7000000000001 to 7000000020000, so codes()
 * can work them out without asking the database. The remainder n % 200 spreads the products over
 * 200 brands.
 */
const GOODS = `
with store as (select store_id as id from user_stores where user_id = (select id from users where email = $1)),
  p as (insert into products (store_id, name, brand, category_id)
    select store.id, 'Product ' || n, 'Maker ' || n % 200, (select id from categories where store_id = store.id order by name limit 1)
    from store, generate_series(1, ${PRODUCTS}) n returning id, store_id),
  v as (insert into product_variants (store_id, product_id, sku, price, cost_price, is_default, barcode)
    select store_id, id, 'B-' || n, 50, 30, true, (7000000000000 + n)::text from (select *, row_number() over () as n from p) p
    returning id, store_id)
insert into inventory_tracking (store_id, variant_id, stock) select store_id, id, 100 from v`

/** The demo shop, with as many products more. */
async function stock(folder: string): Promise<void> {
  const database = await openEmbedded(join(folder, 'database'))
  await database.transaction(async (inside) => {
    // In this role PostgreSQL skips ordinary triggers and foreign key checks, which would run for
    // each of the many rows. The last argument limits it to this transaction, so it must stand in
    // the same one as the insert.
    await inside.query(`select set_config('session_replication_role', 'replica', true)`)
    await inside.query(GOODS, [DEMO_PEOPLE.cashier.email])
  })
  // Gives the query planner figures that count the new rows.
  await database.script('analyze')
  await database.close()
}

/** Codes from all over the catalogue, others for each round. */
const codes = (round: number) =>
  Array.from({ length: SCANS }, (_, n) => String(7_000_000_000_001 + n * 997 + round))

/** Notes in the page how long after the last Enter each thing that the till waits for was drawn. */
const STOPWATCH = `
  let enter = 0
  addEventListener('keydown', (event) => { if (event.key === 'Enter') enter = event.timeStamp }, true)
  window.drawn = (condition) => new Promise((done, fail) => {
    setTimeout(() => fail(new Error('The till never came to ' + condition)), 60000)
    const watcher = new MutationObserver(() => {
      if (!eval(condition)) return
      watcher.disconnect()
      requestAnimationFrame(() => setTimeout(() => done(performance.now() - enter)))
    })
    watcher.observe(document.body, { subtree: true, childList: true, attributes: true })
  })`

/**
 * The watch starts before the key is pressed, because it looks only when the page changes and
 * would miss a change that came earlier. The void keeps evaluate from waiting for the promise; the
 * last line does that.
 */
async function afterEnter(page: Page, act: () => Promise<void>, condition: string): Promise<number> {
  await page.evaluate(`void (window.time = drawn(${JSON.stringify(condition)}))`)
  await act()
  return page.evaluate<number>('time')
}

const ms = (time = Number.NaN) => `${time.toFixed(0)} ms`
/**
 * Code for the page to evaluate, not a result: hasLines(3) holds once the cart has exactly three
 * lines.
 */
const hasLines = (count: number) => `document.querySelectorAll('${CART} li').length === ${count}`

async function scanOneByOne(page: Page, round: number): Promise<string> {
  const times: number[] = []
  for (const [at, code] of codes(round).entries()) {
    // All codes of a round differ, so each scan adds a line, and the scan at index 0 waits for one
    // line.
    times.push(await afterEnter(page, () => scan(page, code), hasLines(at + 1)))
  }
  // Must be read before the sort, which changes the array itself. Of 20 sorted times, index 10 is
  // the upper of the two middle ones.
  const [first] = times
  times.sort((a, b) => a - b)
  return `the median ${figure(times[SCANS / 2] ?? Number.NaN, 50)}, the first ${ms(first)}, the slowest of ${SCANS} ${ms(times.at(-1))}`
}

/**
 * The first Enter leads from the cart to a form with a submit button that can be pressed, the
 * second one pays. The sale counts as done when the cart shows its status message.
 */
async function payCash(page: Page): Promise<string> {
  const enter = () => page.keyboard.press('Enter')
  const total = await afterEnter(page, enter, `document.querySelector('form [type=submit]:enabled')`)
  const next = await afterEnter(page, enter, `document.querySelector('${CART} [role=status]')`)
  return `${ms(total)} to the total, ${ms(next)} from the payment to the next customer, receipt included`
}

/** The new-sale page in a browser that has nothing of the app yet. */
async function openAnew(browser: Browser, signedIn: Page): Promise<string[]> {
  // The new page has a context of its own with an empty cache; the copied state spares it the
  // sign-in. Service workers are blocked so that none fetches or answers in its place.
  const storageState = await signedIn.context().storageState()
  const page = await browser.newPage({ storageState, serviceWorkers: 'block' })
  const scripts: Promise<number>[] = []
  page.on('requestfinished', (request) => {
    if (request.resourceType() === 'script') scripts.push(request.sizes().then((one) => one.responseBodySize))
  })
  const began = performance.now()
  await page.goto(signedIn.url())
  // Looks in every frame; a locator would soon look only twice a second.
  await page.waitForFunction(`document.querySelector('table[aria-label="Products"]')?.checkVisibility()`)
  const openingTime = performance.now() - began
  // Scripts may still arrive after the table shows. They belong to the size but not to the opening
  // time, which is taken above.
  await page.waitForLoadState('networkidle')
  const loadedBytes = (await Promise.all(scripts)).reduce((sum, size) => sum + size, 0)
  return [
    `a browser loads for the new-sale page: ${figure(loadedBytes / 1024, 280, 'KB')} gzipped`,
    `until it shows its 20,000 products: ${figure(openingTime, PAGE_LIMIT_MS)}`,
  ]
}

/** A cashier of the demo shop sells from 20,000 products, in a browser. */
export async function benchTill(): Promise<string[]> {
  const folder = await copyDemo()
  await stock(folder)
  const program = await startServer(folder)
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ['--disable-gpu'],
  })
  try {
    const page = await browser.newPage({ baseURL: program.address })
    await standInForPrintDialog(page)
    // Init scripts take effect from the next navigation on, so this comes before goto.
    await page.addInitScript(STOPWATCH)
    await page.goto('/login?redirect=/sales/new')
    await page.getByLabel('Email').fill(DEMO_PEOPLE.cashier.email)
    await page.getByLabel('Password', { exact: true }).fill(DEFAULT_DEMO_PASSWORD)
    await page.getByRole('button', { name: 'Sign in' }).click()
    await page.getByRole('table', { name: 'Products' }).waitFor()

    const first = await scanOneByOne(page, 0)
    const firstSale = await payCash(page)
    const second = await scanOneByOne(page, 1)
    const secondSale = await payCash(page)
    // Scans all 20 codes without waiting for the lines in between.
    await scan(page, ...codes(2))
    const lines = page.locator(`${CART} li`)
    // If the twentieth line never comes, the wait gives up quietly, and the count below reports
    // how many did.
    await lines
      .nth(SCANS - 1)
      .waitFor()
      .catch(() => undefined)
    return [
      `from the scanner's Enter to the line in the cart: ${first}`,
      `the same for the next customer: ${second}`,
      `${SCANS} scans in a row without a pause: ${await lines.count()} arrived`,
      `the first sale, of ${SCANS} lines: ${firstSale}`,
      `the second: ${secondSale}`,
      ...(await openAnew(browser, page)),
    ]
  } finally {
    await browser.close()
    await program.stop()
  }
}
