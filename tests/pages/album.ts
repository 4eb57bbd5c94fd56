import { join } from 'node:path'
import type { Locator, Page, Request, ViewportSize } from '@playwright/test'
import type { Examples } from './page-tour.ts'

const DESK = { width: 1440, height: 900 }
const SIZES: ViewportSize[] = [DESK, { width: 390, height: 844 }]

/** What opens a dialog, a menu or a panel, and changes nothing by itself. */
const OPENERS =
  /^(Actions|Add|Adjust|Assign|Columns|Create|Details|Edit|Filter|Import|Invite|Issue|Manage|More|New|Open|Quick|Record|Schedule|View)\b/i

const PLACEHOLDERS =
  '[role=status][aria-label=Loading], [aria-busy=true], .animate-spin, .animate-pulse:empty'

/** Runs in the page: whether it has its heading and nothing that stands in for what is still to come. */
const isComplete = (placeholders: string) =>
  document.querySelector('h1:not([data-left])') !== null &&
  ![...document.querySelectorAll(placeholders)].some((one) => one.checkVisibility())

/** Returns a function that waits until the page is there. One that never finishes is worth its picture too. */
function watchLoading(page: Page) {
  const pending = new Set<Request>()
  page.on('request', (request) => pending.add(request))
  page.on('requestfinished', (request) => pending.delete(request))
  page.on('requestfailed', (request) => pending.delete(request))
  // Requests of a document that has been replaced may never report their end.
  page.on('domcontentloaded', () => pending.clear())
  return async function settle() {
    const deadline = Date.now() + 20_000
    // What has arrived may ask for more as soon as it is shown.
    for (let quiet = 0; quiet < 3 && Date.now() < deadline; ) {
      await page.waitForTimeout(100)
      const complete =
        pending.size === 0 && (await page.evaluate(isComplete, PLACEHOLDERS).catch(() => false))
      quiet = complete ? quiet + 1 : 0
    }
  }
}

/** One button of each kind: those of a list's rows begin with the same word, and go on with what they are about. */
async function kindsOf(buttons: Locator): Promise<Map<string, Locator>> {
  const kinds = new Map<string, Locator>()
  const started = new Map<string, number>()
  for (const button of await buttons.all()) {
    const name = (await button.getAttribute('aria-label')) ?? (await button.innerText())
    const [verb = '', about = ''] = name.trim().split(/\s+/)
    const count = started.get(verb) ?? 0
    if (kinds.has(`${verb} ${about}`) || count > 2) continue
    started.set(verb, count + 1)
    kinds.set(`${verb} ${about}`, button)
  }
  return kinds
}

/**
 * Returns a function that opens pages one after the other, and saves pictures of each at a desk's and a phone's width:
 * the page, each of its tabs, and the dialogs and menus behind their buttons.
 */
export function startAlbum(page: Page, folder: string, { dialogs = true } = {}) {
  const settle = watchLoading(page)
  // A button may have changed a form, which then asks before it is left.
  page.on('dialog', (dialog) => dialog.accept())
  const layers = page.locator('[role=dialog], [role=alertdialog], [role=menu]').filter({ visible: true })

  async function photograph(title: string) {
    const file = `${title} ${page.viewportSize()?.width}`.replace(/\W+/g, '-').replace(/^-/, '')
    await page.screenshot({ path: join(folder, `${file}.png`), animations: 'disabled' })
  }

  async function photographDialogs(title: string, seen: Set<string>) {
    const address = page.url()
    const headings = page.locator('h1')
    const heading = (await headings.allInnerTexts()).join()
    const buttons = page.locator('main').getByRole('button', { name: OPENERS, disabled: false })
    for (const [kind, button] of await kindsOf(buttons.filter({ visible: true }))) {
      if (seen.has(kind)) continue
      seen.add(kind)
      await button.click({ timeout: 2000 }).catch(() => undefined)
      await settle()
      if (page.url() !== address || (await layers.count())) await photograph(`${title} ${kind}`)
      await page.keyboard.press('Escape')
      // A button may also put another form in the page's place, such as the one for a new account.
      const isSamePage = page.url() === address && (await headings.allInnerTexts()).join() === heading
      if (isSamePage && (await layers.count()) === 0) continue
      await page.goto(address)
      await settle()
    }
  }

  /** A tab may hold a bar of its own, which goes when another tab is opened. */
  async function photographTabs(title: string, seen: Set<string>, depth: number) {
    const bar = page.locator('main').getByRole('tablist').filter({ visible: true }).nth(depth)
    if ((await bar.count()) === 0) return
    const tabs = bar.getByRole('tab', { disabled: false })
    for (const [index, name] of (await tabs.allInnerTexts()).entries()) {
      const tab = `${title} ${name}`
      if (index > 0) {
        await tabs
          .nth(index)
          .click({ timeout: 3000 })
          .catch(() => undefined)
        await settle()
        await photograph(tab)
        if (dialogs) await photographDialogs(tab, seen)
      }
      await photographTabs(tab, seen, depth + 1)
    }
    await tabs.first().click()
  }

  async function photographPage(route: string) {
    await settle()
    await photograph(route)
    const seenDialogs = new Set<string>()
    if (dialogs) await photographDialogs(route, seenDialogs)
    await photographTabs(route, seenDialogs, 0)
  }

  return async function visit(routes: string[], examples: Examples = {}) {
    for (const route of routes) {
      const example = examples[route] ?? route
      await page.setViewportSize(DESK)
      if (typeof example !== 'string') await example(page)
      // The frame stays, as with a link, and with it what can no longer be loaded.
      else if (await page.locator('h1').count())
        await page.evaluate((address) => {
          document.querySelector('h1')?.setAttribute('data-left', '')
          history.pushState(null, '', address)
          dispatchEvent(new PopStateEvent('popstate'))
        }, example)
      else await page.goto(new URL(example, page.url()).href)
      for (const size of SIZES) {
        await page.setViewportSize(size)
        await photographPage(route)
      }
    }
  }
}
