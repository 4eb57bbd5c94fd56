/*
 * Checks the frame around the public site: its links, menu, sign-up path, redirects, analytics,
 * and what an agency's own host gets to see. Which site is served depends on the host name, so the
 * tests address pages through onHost or set the host header themselves. Most page checks go
 * through expectSitePage, which ties together address, visible heading and canonical link. Several
 * tests write to the database or intercept requests, and use random names where rows have to be
 * unique.
 */
import { randomBytes } from 'node:crypto'
import type { Page } from '@playwright/test'
import { connect, expect, keys, mailTo, signIn, test } from '../support/fixtures.ts'
import { onHost } from '../support/servers.ts'

/**
 * Keeps links within the site; outside addresses, bare fragments and anchors without a href drop
 * out.
 */
const pathsOf = (links: (string | null)[]) =>
  links.filter((link): link is string => link?.startsWith('/') ?? false)

/**
 * The canonical link carries no trailing slash, so for "/" it is the bare origin, while
 * "/features" stays as it is.
 */
async function expectSitePage(page: Page, path: string) {
  await expect(page).toHaveURL(onHost('www', path))
  await expect(page.locator('main [data-screen-label] h1')).toBeVisible()
  await expect(page.locator('link[rel=canonical]')).toHaveAttribute(
    'href',
    onHost('www', path).replace(/\/$/, ''),
  )
}

test('every link of header, footer and sitemap leads to a page', async ({ page, request }) => {
  const sitemap = await (await request.get('/sitemap.xml')).text()
  const listed = [...sitemap.matchAll(/<loc>(.+?)<\/loc>/g)].map(
    ([, address]) => new URL(address ?? '').pathname,
  )
  await page.goto(onHost('www'))
  await expectSitePage(page, '/')
  const linked = pathsOf(
    await page
      .locator('.mv-header a, .mv-footer a')
      .evaluateAll((links) => links.map((link) => link.getAttribute('href'))),
  )
  // Comparing sets works both ways: a sitemap page without a link fails, and so does a link
  // missing from the sitemap. Repeated links in header and footer count once. Sign-in and
  // registration are linked but not listed.
  expect(new Set(linked)).toEqual(new Set([...listed, '/login', '/register/owner']))

  for (const path of listed.toReversed()) {
    // Each page is reached by a click from the one before, so this covers navigation within the
    // running page and not just fresh loads.
    await page.locator(`:is(.mv-header, .mv-footer) a[href="${path}"]`).last().click()
    await expectSitePage(page, path)
    // The click scrolls its link into view first, so a link at the foot of a long page leaves it
    // scrolled down. The new page has to begin at the top again.
    await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(0)
    // One block of structured data must remain; a page that failed to remove its predecessor's
    // would raise the count.
    await expect(page.locator('#mv-jsonld')).toHaveCount(path === '/support' ? 0 : 1)
  }
  await page.getByRole('link', { name: 'Sign in' }).first().click()
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible()
  await page.goto(onHost('www', '/pricing'))
  await expect(page).toHaveURL(onHost('www', '/faq#cost'))
  await expect(page.getByText('Opening a store is free, and needs no card.').first()).toBeVisible()
})

test('"Start free" opens a store, whose owner then passes the home page by', async ({ page }) => {
  // Three random bytes give six hexadecimal digits. Code and email are new in each run, so
  // repeated runs do not collide.
  const code = randomBytes(3).toString('hex').toUpperCase()
  const email = `visitor-${code.toLowerCase()}@e2e.co.ke`
  const password = randomBytes(12).toString('hex')
  await page.goto(onHost('www'))
  await page.getByRole('main').getByRole('link', { name: 'Start free' }).first().click()
  await page.getByLabel('Full Name').fill('Ada Lovelace')
  await page.getByLabel('Email Address').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByLabel('Confirm Password').fill(password)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Continue to Store Setup' }).click()
  await page.getByLabel('Store Name').fill('Ada & Daughters')
  await page.getByLabel('Store Code').fill(code)
  // The code is checked while the form is open, so the test waits for the verdict before going on.
  await expect(page.getByText('Available')).toBeVisible()
  await page.getByLabel('Country').click()
  await page.keyboard.type('Kenya')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  await page.getByLabel('Verification Code').fill((await mailTo(email)).text?.match(/\b\d{6}\b/)?.[0] ?? '')
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/dashboard$/)
  await page.goto(onHost('www'))
  // With the session in place, the home page sends the owner on to the dashboard.
  await expect(page).toHaveURL(/\/dashboard$/)
})

test('on a phone the menu opens, navigates and releases the scroll', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 780 })
  await page.goto(onHost('www'))
  const body = page.locator('body')
  const open = page.getByRole('button', { name: 'Open menu' })
  // The order counts, as each way starts where the one before ended. The link leads to /features,
  // the click beside the menu and Escape stay there, and going back returns to the home page.
  // Widening the window comes last because the size is not set back.
  const waysOut = [
    () => page.getByRole('navigation', { name: 'Menu' }).getByRole('link', { name: 'Features' }).click(),
    () => page.mouse.click(200, 760),
    () => page.keyboard.press('Escape'),
    () => page.goBack(),
    () => page.setViewportSize({ width: 1280, height: 780 }),
  ]
  for (const [index, leave] of waysOut.entries()) {
    await open.click()
    await expect(body).toHaveCSS('overflow', 'hidden')
    await leave()
    await expect(body).not.toHaveCSS('overflow', 'hidden')
    // Indexes 0 to 2 end on /features, 3 and 4 on the home page.
    await expectSitePage(page, index < 3 ? '/features' : '/')
  }
})

test("an agency's host shows the legal pages and none of the marketing", async ({ page }) => {
  await page.route('**/rpc/resolve_branding', (route) =>
    route.fulfill({ json: { is_agency: true, brand_name: 'Tealworks' } }),
  )
  // The same page in several spellings: with a trailing slash, in capitals, and with %65 for the
  // letter e. A comparison with the raw path would let some of them through.
  for (const path of ['/features/', '/FEATURES', '/f%65atures', '/integrations/', '/']) {
    await page.goto(onHost('www', path))
    await expect(page).toHaveURL(onHost('www', '/login'))
  }
  // Waits until the network is quiet, so that a redirect following the branding reply would have
  // happened before the check.
  await page.goto(onHost('www', '/privacy'), { waitUntil: 'networkidle' })
  await expectSitePage(page, '/privacy')
})

test("the first page of an agency's address comes with its brand, and nothing of the public site", async ({
  request,
}) => {
  const host = `${crypto.randomUUID()}.test`
  const service = connect(keys().service)
  const { data } = await service.from('agencies').select('id').limit(1).single().throwOnError()
  await service
    .from('agency_domains')
    .insert({ agency_id: data.id, host, kind: 'custom', status: 'active' })
    .throwOnError()
  // A plain request runs no scripts, so this sees the HTML exactly as the server sends it for a
  // given host name.
  const sent = async (name: string) => (await request.get('/', { headers: { host: name } })).text()
  // The www name still gets the public site. It also proves that the marker exists, without which
  // its absence below would mean nothing.
  expect(await sent(`www.${host}`)).toContain('data-first-view=')
  const own = await sent(host)
  expect(own).toContain('window.merovantBranding = {"is_agency":true')
  expect(own).not.toContain('data-first-view=')
})

test('outside links and the analytics tag appear only with their settings', async ({ page }) => {
  const outside = page.locator('.mv-v2 a[target=_blank]')
  const tag = page.locator('script[src*=googletagmanager]')
  await page.goto(onHost('www', '/features'))
  await expectSitePage(page, '/features')
  await expect(outside.or(tag)).toHaveCount(0)

  // Answers with an empty script, so the tag can be present without reaching the real service.
  await page.route('https://www.googletagmanager.com/**', (route) => route.fulfill({ body: '' }))
  await page.addInitScript(() => {
    const value = {
      docsUrl: 'https://docs.example',
      statusPageUrl: 'https://status.example',
      analyticsMeasurementId: 'G-TEST',
    }
    let served = {}
    // The page assigns its own settings while it loads. The setter keeps them and the getter lays
    // the test's values on top; a plain property would simply be overwritten.
    Object.defineProperty(globalThis, 'merovantSettings', {
      get: () => ({ ...served, ...value }),
      set: (settings) => {
        served = settings
      },
    })
  })
  await page.goto(onHost('www', '/features?from=mail#top'))
  await expect(page.getByRole('link', { name: 'All systems operational' })).toHaveAttribute(
    'href',
    'https://status.example',
  )
  await page.getByRole('link', { name: 'Merovant home' }).click()
  await expectSitePage(page, '/')
  await expect(tag).toHaveCount(1)
  const commands = await page.evaluate<unknown[]>('dataLayer.slice(1).map((command) => command[2])')
  // Automatic page views are switched off, and each view is reported once by hand. The query is
  // part of the reported path, the fragment is not.
  expect(commands).toEqual([
    { send_page_view: false },
    { page_path: '/features?from=mail' },
    { page_path: '/' },
  ])
})

test("the sign-in page and the till load nothing of the site's", async ({ page }) => {
  const scripts: Promise<string>[] = []
  page.on('response', (response) => {
    // The listener is in place before signing in, so the scripts of the sign-in page are collected
    // too. A body that can no longer be read counts as empty instead of failing the test.
    if (response.request().resourceType() === 'script') scripts.push(response.text().catch(() => ''))
  })
  await signIn(page, 'cashier', '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  // Both patterns stand for text from the public site's code, which must not be bundled into what
  // a cashier loads.
  expect((await Promise.all(scripts)).join('')).not.toMatch(/lp-container|Edge-native/)
})
