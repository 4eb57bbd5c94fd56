import type { Page } from '@playwright/test'
import type { DemoPerson } from '../../backend/demo/known.ts'
import { test as base, expect, signIn } from '../support/fixtures.ts'
import { pressEverything, unlessLoading } from '../support/press-everything.ts'
import { standInForPrintDialog } from '../support/print-dialog.ts'
import { openRehearsal } from '../support/rehearsal.ts'

const STANDARD_ROLES: DemoPerson[] = ['admin', 'manager', 'marketing', 'developer', 'cashier', 'staff']

/** Where the links lead. */
const pathsOf = (page: Page, links: string): Promise<string[]> =>
  page.locator(links).evaluateAll((all) => all.map((link) => link.getAttribute('href') ?? ''))

/** The addresses behind the whole menu, with its groups unfolded. */
async function menuPaths(page: Page): Promise<string[]> {
  const menu = page.getByRole('navigation', { name: 'Main' })
  await expect(menu.getByRole('link').or(menu.getByRole('button')).first()).toBeVisible()
  const folded = menu.locator('button[aria-expanded=false]')
  while ((await folded.count()) > 0) await folded.first().click()
  return pathsOf(page, 'nav[aria-label="Main"] a, header a[href^="/"]')
}

const subjectOf = (path: string) => path.split(/[/?]/)[1]

/** Follows a link without loading the program again. */
async function follow(page: Page, path: string) {
  const isNewPage = subjectOf(new URL(page.url()).pathname) !== subjectOf(path)
  await page.evaluate(
    ([path, isNewPage]) => {
      if (isNewPage) document.querySelector('h1')?.setAttribute('data-left', '')
      window.history.pushState({}, '', path)
      window.dispatchEvent(new PopStateEvent('popstate', { state: {} }))
    },
    [path, isNewPage] as const,
  )
  await expect(page.locator('h1:not([data-left])').first(), path).toBeVisible()
}

type Rehearsal = Awaited<ReturnType<typeof openRehearsal>>

/** No `beforeAll`, which would keep several of these long tests in one worker, one after the other. */
const test = base.extend<object, { rehearsal: Rehearsal }>({
  rehearsal: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's dependencies from this pattern
    async ({}, use) => {
      const rehearsal = await openRehearsal()
      await use(rehearsal)
      await rehearsal.close()
    },
    { scope: 'worker', timeout: 300_000 },
  ],
})

test.use({ contextOptions: { reducedMotion: 'reduce' } })

/** Runs in the page: whether it has its heading and waits for nothing, once it has been painted and has nothing to do. */
async function isComplete(): Promise<boolean> {
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  // What a link or a tab leads to is rendered in pieces, with other work between them.
  await new Promise((idle) => requestIdleCallback(idle, { timeout: 1000 }))
  return document.querySelector('h1') !== null && !document.querySelector('main [aria-busy=true]')
}

/** Opens what the menu and the pages offer this person, and presses whatever is there. Returns what was refused. */
async function refusedTo(rehearsal: Rehearsal, page: Page, role: DemoPerson, only = ''): Promise<string[]> {
  const { refused, finishAnswers } = await rehearsal.attach(page)
  await standInForPrintDialog(page)
  page.on('dialog', (dialog) => dialog.accept())
  await signIn(page, role, '/profile', rehearsal.client())

  async function settle() {
    for (let quiet = 0; quiet < 2; ) {
      const complete = await page.evaluate(isComplete).catch(unlessLoading)
      quiet = !(await finishAnswers()) && complete ? quiet + 1 : 0
    }
  }
  const pages = (await menuPaths(page)).filter((path) => path.startsWith(only))
  const pressed: string[] = []
  for (const path of pages) {
    const open = () => follow(page, path).then(settle)
    await open()
    await expect(page.getByRole('dialog'), path).toHaveCount(0)
    const isNew = (to: string) =>
      to.startsWith(only) && !pages.some((one) => one.split('?')[0] === to.split('?')[0])
    for (const to of await pathsOf(page, 'main a[href^="/"]:not([target=_blank])'))
      if (isNew(to)) pages.push(to)
    await pressEverything(page, pressed, settle, open)
  }
  return [...refused]
}

for (const role of STANDARD_ROLES) {
  test(`whatever ${role} is offered on any page is not refused`, async ({ page, rehearsal }) => {
    test.setTimeout(900_000)
    // Outside a step, each call to the page goes through all calls before it.
    const refused = await test.step('press everything', () => refusedTo(rehearsal, page, role))
    expect(refused).toEqual([])
  })
}

test('a button that is refused is found', async ({ page, rehearsal }) => {
  test.slow()
  // The page takes the cashier for somebody who may do everything.
  await page.addInitScript(() => {
    const send = window.fetch
    const roles = [{ name: 'cashier', label: 'Cashier', permissions: ['all'] }]
    window.fetch = async (input, init) =>
      String(input).includes('/rest/v1/roles?') ? Response.json(roles) : send(input, init)
  })
  expect(await refusedTo(rehearsal, page, 'cashier', '/gift-cards')).toContain(
    'POST /rest/v1/rpc/update_gift_card',
  )
})
