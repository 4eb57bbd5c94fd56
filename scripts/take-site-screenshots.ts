// Retakes the screenshots of the public site and the README from a fresh demo shop:
// npx tsx scripts/take-site-screenshots.ts [dashboard] [checkout] [storefront]
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { DEMO_PEOPLE } from '../backend/demo/known.ts'
import { DEFAULT_DEMO_PASSWORD } from '../backend/server/settings.ts'
import { startServer } from './server-process.ts'
import { findChromium } from './tools.ts'

/** Each opens what its screenshot shows. */
const SCREENS: Record<string, (page: Page) => Promise<unknown>> = {
  async dashboard(page) {
    await page.goto('/dashboard')
    await page.getByLabel('Date range').selectOption('30d')
    await page.locator('.recharts-bar-rectangle').first().waitFor()
  },
  async checkout(page) {
    await page.goto('/sales/new')
    const add = page.getByRole('table', { name: 'Products' }).getByRole('button', { name: /^Add/ })
    for (const index of [0, 2, 4, 6]) await add.nth(index).click()
    await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
    await page.getByRole('button', { name: 'Cash' }).first().click()
  },
  async storefront(page) {
    await page.goto(`${server.address.replace('//localhost', '//shop.localhost')}/products`)
    await page.getByRole('heading', { name: 'Marketplace' }).waitFor()
  },
}

/** The site shows no picture of the storefront. */
const fileOf = (name: string) =>
  name === 'storefront' ? 'docs/storefront.png' : `public/landing/screens/${name}.png`

async function signIn(page: Page): Promise<void> {
  await page.goto('/login')
  await page.getByLabel('Email').fill(DEMO_PEOPLE.owner.email)
  await page.getByLabel('Password', { exact: true }).fill(DEFAULT_DEMO_PASSWORD)
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.waitForURL(/dashboard$/)
}

const DAY = 86400000
/** The demo trades in Nairobi's day, which the pictures show at its end: the last 18:00 there. */
const evening = Math.floor((Date.now() - 15 * 3600000) / DAY) * DAY + 15 * 3600000
const turnClocks = `const { now } = Date, behind = ${Date.now() - evening}
globalThis.Date = class extends Date {
  constructor(...given) { super(...(given.length ? given : [now() - behind])) }
  static now() { return now() - behind }
}`

const requestedNames = process.argv.slice(2)
const folder = mkdtempSync(join(tmpdir(), 'merovant-screenshots-'))
const server = await startServer(folder, {
  NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(turnClocks)}`,
})
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
try {
  const page = await browser.newPage({
    baseURL: server.address,
    viewport: { width: 1440, height: 900 },
    deviceScaleFactor: 1.5,
    locale: 'en-US',
    reducedMotion: 'reduce',
  })
  await page.clock.setSystemTime(evening)
  await signIn(page)
  for (const [name, open] of Object.entries(SCREENS)) {
    if (requestedNames.length > 0 && !requestedNames.includes(name)) continue
    await open(page)
    await page.waitForLoadState('networkidle', { timeout: 120_000 })
    // Leaves time for the launch panel to fade, and for charts to finish drawing.
    await page.waitForTimeout(2500)
    await page.screenshot({
      path: fileOf(name),
      style: '[data-sonner-toaster] { display: none }',
    })
  }
} finally {
  await browser.close()
  await server.stop()
  rmSync(folder, { recursive: true, force: true })
}
