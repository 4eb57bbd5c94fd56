import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page, ViewportSize } from '@playwright/test'
import type { Examples } from './page-tour.ts'

const SIZES: [ViewportSize, ...ViewportSize[]] = [
  { width: 1440, height: 900 },
  { width: 390, height: 844 },
]

/** What opens a dialog, a menu or a panel, and changes nothing by itself. */
const OPENERS =
  /^(Actions|Add|Adjust|Assign|Columns|Create|Details|Edit|Export|Filter|Import|Invite|Issue|Manage|More|New|Open|Preview|Quick|Record|Schedule|Set|View)\b/i

const layers = (page: Page) =>
  page.locator('[role=dialog], [role=alertdialog], [role=menu], [role=listbox]').filter({ visible: true })

async function settle(page: Page) {
  const placeholders =
    '[role=status][aria-label=Loading], [aria-busy=true], .animate-spin, .animate-pulse:empty'
  await page.waitForLoadState('networkidle', { timeout: 5000 }).catch(() => undefined)
  // A page that never finishes is worth its picture too.
  await page
    .waitForFunction(
      (selector) =>
        document.querySelector('h1') &&
        ![...document.querySelectorAll(selector)].some((one) => one.checkVisibility()),
      placeholders,
      { timeout: 8000 },
    )
    .catch(() => undefined)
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
  async function photograph(title: string) {
    const { width = 0 } = page.viewportSize() ?? {}
    const file = `${title} ${width}`.replace(/\W+/g, '-').replace(/^-/, '')
    const ids = await page.evaluate(() => {
      const text = `${document.body.innerText} ${[...document.querySelectorAll('input,textarea,select')].map((f: any) => `${f.value}|${f.placeholder ?? ''}`).join(' ; ')}`
      return [
        ...new Set(
          text.match(/.{0,30}(\b(?=[0-9a-f]*[a-f])(?=[0-9a-f]*\d)[0-9a-f]{8}\b|\{"|uuid|\bID\b).{0,30}/gi) ??
            [],
        ),
      ].slice(0, 6)
    })
    if (ids.length) console.log(`IDS ${title}: ${ids.join(' ## ')}`)
    await page.screenshot({ path: join(folder, `${file}.png`), animations: 'disabled' })
  }

  async function open(address: string) {
    await page.evaluate((address) => {
      history.pushState(null, '', address)
      dispatchEvent(new PopStateEvent('popstate'))
    }, address)
    await settle(page)
  }

  async function photographDialogs(title: string, seen: Set<string>) {
    const address = page.url()
    const buttons = page.locator('main').getByRole('button', { name: OPENERS, disabled: false })
    for (const [kind, button] of await kindsOf(buttons.filter({ visible: true }))) {
      if (seen.has(kind)) continue
      seen.add(kind)
      await button.click({ timeout: 2000 }).catch(() => undefined)
      await settle(page)
      if (page.url() !== address || (await layers(page).count())) await photograph(`${title} ${kind}`)
      for (let more = 0; more < 3 && (await layers(page).count()); more += 1) {
        await page.keyboard.press('Escape')
        await page.waitForTimeout(150)
      }
      if (page.url() !== address || (await layers(page).count())) {
        await page.goto(address)
        await settle(page)
      }
    }
  }

  return async function visit(routes: string[], examples: Examples = {}) {
    await page.setViewportSize(SIZES[0])
    let isFirst = true
    for (const route of routes) {
      if (process.env.SKIP_DONE && existsSync(join(folder, `${`${route} 390`.replace(/\W+/g, '-').replace(/^-/, '')}.png`))) continue
      const example = examples[route] ?? route
      if (typeof example !== 'string') await example(page)
      else if (isFirst && !(await page.locator('h1').count())) await page.goto(new URL(example, page.url()).href)
      else await open(example)
      isFirst = false
      await settle(page)
      for (const size of SIZES) {
        await page.setViewportSize(size)
        await settle(page)
        await photograph(route)
        const seen = new Set<string>()
        if (dialogs) await photographDialogs(route, seen)
        const tabs = page.locator('main').getByRole('tab', { disabled: false }).filter({ visible: true })
        const names = await tabs.allInnerTexts()
        for (const name of names.slice(1)) {
          const tab = tabs.filter({ hasText: name }).first()
          if (!(await tab.isVisible())) continue
          await tab.click({ timeout: 3000 }).catch(() => undefined)
          await settle(page)
          await photograph(`${route} ${name}`)
          if (dialogs) await photographDialogs(`${route} ${name}`, seen)
        }
        if (names[0])
          await tabs
            .first()
            .click({ timeout: 3000 })
            .catch(() => undefined)
      }
      await page.setViewportSize(SIZES[0])
    }
  }
}
