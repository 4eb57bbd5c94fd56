/*
 * Visits the public content pages and checks what their moving parts do: the searchable questions,
 * the widgets worked by keyboard, and the layout on a narrow screen. The tests share no state and
 * need no account. Reduced motion is set for all of them, so that positions and states settle
 * without animation.
 */
import { expect, expectAccessible, test } from '../support/fixtures.ts'

test.use({ reducedMotion: 'reduce' })

test('the FAQ is searched, and a link leads to one answer', async ({ page }) => {
  await page.goto('/faq#payouts')
  const opened = page.getByRole('main').getByRole('button', { expanded: true })
  // A list of one text demands that exactly one entry is open, namely the one named in the
  // address.
  await expect(opened).toHaveText(['When and how do I get paid?'])
  await expect(page.locator('#faq-panel-payouts')).toBeInViewport()
  await expectAccessible(page)

  // This entry is closed, yet its answer must be in the document.
  await expect(page.locator('#faq-panel-status-page')).toContainText('There is no public status page.')

  const search = page.getByLabel('Search questions')
  // Blanks around the term and its capitals must not matter.
  await search.fill(' SPREADSHEET ')
  await expect(page.locator('.lp-acc-item')).toHaveCount(1)
  const entries = await page.evaluate(() => history.length)
  await page.getByRole('button', { name: 'Can I bring my existing store with me?' }).click()
  await expect(page).toHaveURL('/faq#migrate')
  // Opening an entry changes the address but replaces the history entry, so the back button does
  // not step through opened questions.
  expect(await page.evaluate(() => history.length)).toBe(entries)

  await search.fill('zeppelin')
  await expect(page.getByText('No questions match “zeppelin”.')).toBeVisible()
  const data = await page.locator('main script[type="application/ld+json"]').textContent()
  // The structured data lists all 39 questions even while the search shows none.
  expect(JSON.parse(data ?? '').mainEntity).toHaveLength(39)
  await search.clear()
  // Both entries opened so far, payouts and migrate, are open again once the filter is gone.
  await expect(opened).toHaveCount(2)
})

test('the commission slider, the deal tabs and the hub answer the keyboard', async ({ page }) => {
  await page.goto('/marketplaces')
  await page.getByLabel('Your commission rate').press('ArrowRight')
  await expect(page.getByText('$33.50')).toBeVisible()

  await page.goto('/wholesale')
  // From the first tab, the left arrow wraps round to the last.
  await page.getByRole('tab').first().press('ArrowLeft')
  await expect(page.getByRole('tab').last()).toBeFocused()
  await expect(page.getByRole('tabpanel')).toContainText('INV #2088')

  await page.goto('/integrations')
  // Also makes sure the hub is drawn, because all() below takes the nodes present at that moment
  // and does not wait.
  await expect(page.getByText('1 connected')).toBeVisible()
  for (const node of await page.locator('.hub-node').all()) await node.press('Enter')
  await expect(page.getByText('7 connected')).toBeVisible()
  await expect(page.locator('.hub-wires path')).toHaveCount(7)
  // The feed is cut off at five lines, although seven wires are drawn.
  await expect(page.locator('.hub-feed li')).toHaveCount(5)
})

test('on a phone no page is wider than the screen, and a document’s navigation folds away', async ({
  page,
}) => {
  await page.setViewportSize({ width: 360, height: 740 })
  for (const path of [
    'marketplaces',
    'wholesale',
    'agencies',
    'quarro',
    'integrations',
    'faq',
    'support',
    'downloads',
    'contact',
    'terms',
    'refunds',
    'privacy',
  ]) {
    await page.goto(`/${path}`)
    await expect(page.getByRole('heading', { level: 1 })).toBeVisible()
    // scrollWidth includes content that sticks out of the element, so it exceeds 360 as soon as
    // something is too wide.
    expect(await page.getByRole('main').evaluate((main) => main.scrollWidth), path).toBeLessThanOrEqual(360)
  }
  // Works on the last page of the loop, so "privacy" has to stay at the end of the list.
  const toggle = page.getByRole('button', { name: 'On this page 13 sections' })
  await toggle.click()
  await page.getByRole('link', { name: 'Your rights' }).click()
  await expect(page.getByRole('heading', { name: 'Your rights' })).toBeInViewport()
  await expect(toggle).toHaveAttribute('aria-expanded', 'false')
  // Jumping to a section leaves no fragment in the address.
  await expect(page).toHaveURL('/privacy')
})
