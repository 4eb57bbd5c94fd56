import type { Page, Request, Route } from '@playwright/test'
import { accessibilityViolations, expect } from '../support/fixtures.ts'

export const DESKTOP = { width: 1280, height: 800 }
export const PHONE = { width: 360, height: 780 }

/** Runs in the page: its text once it has been painted with a heading and no placeholder, else null. */
async function finishedText(): Promise<string | null> {
  await new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted)))
  const placeholders =
    '[role=status][aria-label=Loading], [aria-busy=true], .animate-spin, .animate-pulse:empty'
  const isLoading = [...document.querySelectorAll(placeholders)].some((one) => one.checkVisibility())
  const isFading = document
    .getAnimations()
    .some((one) => one.playState === 'running' && one.effect?.getComputedTiming().endTime !== Infinity)
  return isLoading || isFading || !document.querySelector('h1') ? null : document.body.textContent
}

/** Runs in the page: scrolling areas that are wider than the window, and text that a box cuts off or a button can't hold. */
function overflows(): string[] {
  const problems = new Set<string>()
  const boxes = [...document.querySelectorAll('[role=dialog], [role=dialog] > *, [role=dialog] > form > *')]
  for (let box = document.querySelector('h1')?.parentElement; box; box = box.parentElement) boxes.push(box)
  for (const box of boxes) {
    const isArea = box === document.documentElement || /auto|scroll/.test(getComputedStyle(box).overflowY)
    if (isArea && box.scrollWidth > box.clientWidth + 1)
      problems.add(`${box.localName} is ${box.scrollWidth} px wide`)
  }
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  while (texts.nextNode()) {
    const { parentElement, textContent } = texts.currentNode
    const isRead = parentElement?.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    if (!isRead || !textContent?.trim() || parentElement?.closest('[aria-hidden=true], [role=img]')) continue
    range.selectNodeContents(texts.currentNode)
    const text = range.getBoundingClientRect()
    for (let box = parentElement; box; box = box.parentElement) {
      const { overflowX, textOverflow, position } = getComputedStyle(box)
      const { left, right, width } = box.getBoundingClientRect()
      // Text for screen readers alone stands in a box of one pixel.
      if (/auto|scroll/.test(overflowX) || textOverflow === 'ellipsis' || width <= 1) break
      const isEdge = overflowX !== 'visible' || box.localName === 'button'
      if (isEdge && (text.right > right + 1 || text.left < left - 1)) {
        problems.add(`cut off: ${textContent.trim()}`)
        break
      }
      if (position === 'fixed') break
    }
  }
  return [...problems]
}

/** The address to open for a route, or the clicks that lead to a page that can't be opened by its address. */
export type Examples = Record<string, string | ((page: Page) => Promise<void>)>

function isDeletion(request: Request): boolean {
  const words = /(^|[^a-z])(clear|delete|disconnect|discard|remove|revoke|unassign|void)/i
  const { pathname } = new URL(request.url())
  return request.method() === 'DELETE' || words.test(`${pathname} ${request.postData() ?? ''}`)
}

/**
 * Returns a function that opens pages one after the other and reports all faults of each. Buttons named like `deletions`
 * have to ask before they send anything.
 */
export function startTour(page: Page, deletions?: RegExp) {
  const pending = new Set<Request>()
  let started = 0
  let faults: string[] = []
  let shown: string | null = null
  let startsAfresh = false
  page.on('request', (request) => {
    pending.add(request)
    started += 1
  })
  page.on('requestfinished', (request) => pending.delete(request))
  page.on('requestfailed', (request) => {
    pending.delete(request)
    const reason = request.failure()?.errorText
    // The page itself cancels what it no longer needs.
    if (reason !== 'net::ERR_ABORTED') faults.push(`${reason}: ${request.url()}`)
  })
  page.on('response', (response) => {
    if (response.status() >= 400) faults.push(`HTTP ${response.status()}: ${response.url()}`)
  })
  page.on('pageerror', (error) => faults.push(`uncaught: ${error.message}`))
  // Requests of a document that has been replaced may never report their end.
  page.on('domcontentloaded', () => pending.clear())

  /** Waits until a page with another text than this is complete and has nothing left to ask for; returns its text. */
  async function settle(before: string | null): Promise<string | null> {
    let text: string | null = null
    async function state() {
      const count = started
      if (pending.size > 0) return `waiting for ${[...pending].map((one) => one.url()).join(', ')}`
      text = await page.evaluate(finishedText)
      return text === null || text === before || started > count ? 'loading' : 'complete'
    }
    await expect.poll(state, { message: page.url(), intervals: [25], timeout: 60_000 }).toBe('complete')
    return text
  }

  async function open(address: string) {
    if (shown === null || startsAfresh) {
      startsAfresh = false
      await page.goto(new URL(address, page.url()).href)
      return
    }
    // As a link does: starting the client anew for each page would triple the time.
    await page.evaluate((address) => {
      history.pushState(null, '', address)
      dispatchEvent(new PopStateEvent('popstate'))
    }, address)
  }

  /** Opens the forms behind the buttons beside the heading that begin something new. */
  async function inspectForms(route: string) {
    const buttons = page
      .locator('main header:has(h1)')
      .getByRole('button', { name: /^(Add|Create|Issue|New|Quick) /, disabled: false })
    for (const button of await buttons.all()) {
      const name = await button.innerText()
      await button.click()
      await settle(null)
      const dialog = page.getByRole('dialog')
      if (!(await dialog.isVisible())) {
        // It led to another page.
        await open(route)
        await settle(null)
        continue
      }
      const problems = [...(await page.evaluate(overflows)), ...(await accessibilityViolations(page))]
      faults.push(...problems.map((fault) => `${name}: ${fault}`))
      await dialog.locator('header button').last().click()
      await settle(null)
      if (!(await button.evaluate((element) => element === document.activeElement)))
        faults.push(`${name}: the focus doesn't return to the button`)
    }
  }

  /** Presses the buttons that delete, one of each kind, and returns those that sent something without a question. */
  async function pressDeletions(names: RegExp): Promise<string[]> {
    const unasked: string[] = []
    const kinds = new Set<string>()
    const buttons = page.locator('main').getByRole('button', { name: names, disabled: false })
    for (const button of await buttons.all()) {
      const label = (await button.getAttribute('aria-label')) ?? (await button.innerText())
      const kind = label.split(' ').slice(0, 2).join(' ')
      if (kinds.has(kind) || !(await button.isVisible())) continue
      kinds.add(kind)
      const refuse = (route: Route) => {
        if (!isDeletion(route.request())) return route.fallback()
        unasked.push(`"${label}" acts without a question`)
        return route.abort()
      }
      await page.route('**/*', refuse)
      await button.click()
      await settle(null)
      // Without a question it changed a form, which would ask before the next page opens.
      if (await page.getByRole('alertdialog').isVisible()) await page.keyboard.press('Escape')
      else startsAfresh = true
      await page.unroute('**/*', refuse)
    }
    return unasked
  }

  async function inspectDeletions(names: RegExp) {
    const before = [...faults]
    const unasked = await pressDeletions(names)
    const tabs = page.locator('main').getByRole('tab', { selected: false, disabled: false })
    for (const name of await tabs.allInnerTexts()) {
      const tab = page.locator('main').getByRole('tab', { name, exact: true }).first()
      if (!(await tab.isVisible())) continue
      await tab.click()
      // The panel before stays until the next one is ready.
      await expect(tab).toHaveAttribute('aria-selected', 'true')
      await settle(null)
      unasked.push(...(await pressDeletions(names)))
    }
    faults = [...before, ...unasked]
  }

  async function inspect(route: string) {
    const size = page.viewportSize() ?? DESKTOP
    const failure =
      /Access denied|hit a problem|could not be loaded|Failed to load|Page Not Found|Something went wrong/
    faults.push(...((await page.locator('body').innerText()).match(failure) ?? []))
    // Whatever a failed state says, it offers a retry.
    if (await page.getByRole('button', { name: 'Try again' }).count()) faults.push('something failed to load')
    const headings = await page.getByRole('heading', { level: 1 }).allInnerTexts()
    if (!headings.some((text) => text.trim())) faults.push('no heading')
    faults.push(...(await page.evaluate(overflows)))
    faults.push(...(await accessibilityViolations(page)))
    if (deletions) await inspectDeletions(deletions)
    if (size.width > PHONE.width) {
      await page.setViewportSize(PHONE)
      await settle(null)
    }
    faults.push(...(await page.evaluate(overflows)))
    if (size.width === PHONE.width) await inspectForms(route)
    await page.setViewportSize(size)
    shown = await settle(null)
  }

  return async function visit(routes: string[], examples: Examples) {
    expect(routes).not.toEqual([])
    shown = null
    for (const route of routes) {
      const example = examples[route] ?? route
      const path = typeof example === 'string' ? example.replace(/\?.+/, '') : route
      expect(path, 'a route with a parameter needs an example').not.toMatch(/[:*]/)
      faults = []
      await (typeof example === 'string' ? open(example) : example(page))
      await settle(shown)
      const { pathname } = new URL(page.url())
      if (pathname !== path) faults.push(`led to ${pathname}`)
      await inspect(route)
      expect.soft(faults, route).toEqual([])
    }
  }
}
