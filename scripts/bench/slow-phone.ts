/*
 * Measures first visits on an emulated slow phone: when the largest content was painted and how
 * far the layout jumped. benchSlowPhone looks up a product's address, then has visitOnce open each
 * page several times in a fresh browser context. The WATCH script collects the figures inside the
 * page as window.visit, and visitOnce reads them once the network is quiet.
 */
import { type Browser, chromium } from '@playwright/test'
import { copyDemo } from '../bench-folders.ts'
import { figure } from '../figures.ts'
import { startServer } from '../server-process.ts'
import { findChromium } from '../tools.ts'

const SLOWER = 4
const LATENCY_MS = 300
/**
 * The browser wants bytes, so a million bits a second is given as 125,000.
 */
const BYTES_PER_SECOND = 1_000_000 / 8
const RUNS = 3

interface Visit {
  /** When the largest picture or text of the first screen was there, in seconds. */
  painted: number
  /** How far things jumped, as browsers count it. */
  jumps: number
}

/**
 * Runs in the page as plain JavaScript. `buffered` also delivers entries from before the observer
 * began. A later largest paint replaces the earlier one, while shifts add up: 0.02 and 0.03 make
 * 0.05.
 */
const WATCH = `
window.visit = { painted: 0, jumps: 0 }
const watch = (type, note) =>
  new PerformanceObserver((list) => list.getEntries().forEach(note)).observe({ type, buffered: true })
watch('largest-contentful-paint', ({ startTime }) => { visit.painted = startTime / 1000 })
watch('layout-shift', ({ value }) => { visit.jumps += value })`

async function visitOnce(browser: Browser, address: string): Promise<Visit> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
  })
  try {
    const page = await context.newPage()
    await page.addInitScript(WATCH)
    const phone = await context.newCDPSession(page)
    // The limits have to be set before the page is opened, or its first requests would run at full
    // speed.
    await phone.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
    await phone.send('Network.emulateNetworkConditions', {
      offline: false,
      latency: LATENCY_MS,
      downloadThroughput: BYTES_PER_SECOND,
      uploadThroughput: BYTES_PER_SECOND,
    })
    // The slowed network may need more than Playwright's usual 30 seconds.
    await page.goto(address, { waitUntil: 'networkidle', timeout: 120_000 })
    return await page.evaluate<Visit>('visit')
  } finally {
    await context.close()
  }
}

/** First visits on a slow phone. The fastest of a few counts, since whatever else the machine does only adds. */
export async function benchSlowPhone(): Promise<string[]> {
  const server = await startServer(await copyDemo())
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  try {
    const at = (host: string) => server.address.replace(/\/\/[^:]+/, `//${host}.localhost`)
    const page = await browser.newPage()
    await page.goto(`${at('shop')}/products`)
    // The link is appended to the shop's address below, so it has to be a path that begins with a
    // slash.
    const product = await page.getByRole('article').getByRole('link').first().getAttribute('href')
    const lines: string[] = []
    for (const [name, address, limit] of [
      ["The public site's home page", at('www'), 4],
      ['A product', at('shop') + product, 3],
    ] as const) {
      const visits: Visit[] = []
      while (visits.length < RUNS) visits.push(await visitOnce(browser, address))
      // The two minimums are taken apart and may come from different visits: paints of 2.9, 2.6
      // and 3.4 seconds give 2.6.
      const painted = Math.min(...visits.map((visit) => visit.painted))
      const jumps = Math.min(...visits.map((visit) => visit.jumps))
      lines.push(`${name}: largest paint after ${figure(painted, limit, 's', 1)}`)
      lines.push(`${name}: layout jumps ${figure(jumps, 0.05, 'of the screen', 3)}`)
    }
    return lines
  } finally {
    await browser.close()
    await server.stop()
  }
}
