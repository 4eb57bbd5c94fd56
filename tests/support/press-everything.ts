import type { Page } from '@playwright/test'

interface Step {
  /** The kind of button that was pressed; none if all have been. */
  pressed: string | null
  /** How many other kinds wait in the open dialog or menu, or on the page. */
  waiting: number
  inDialog: boolean
}

/** Runs in the page: fills in the open form and presses the first kind of button that wasn't pressed yet. */
function pressNext(triedButtons: string[]): Step {
  const BUTTONS =
    'button, summary, tr[tabindex], [role=option], [role^=menuitem], input[type=checkbox], input[type=radio]'
  const isUsable = (one: Element) =>
    one.checkVisibility({ visibilityProperty: true }) &&
    !one.matches(':disabled, [aria-disabled=true], [data-disabled]') &&
    !one.closest('[inert], [aria-hidden=true]')
  const all = (scope: ParentNode, selector: string) =>
    [...scope.querySelectorAll<HTMLElement>(selector)].filter(isUsable)
  const nameOf = (one: Element) => {
    const label = one instanceof HTMLInputElement ? one.labels?.[0]?.textContent : one.textContent
    const name = (one.getAttribute('aria-label') ?? label ?? '').replace(/[^\p{L}\s]+/gu, ' ').trim()
    return name.split(/\s+/).slice(0, 2).join(' ')
  }

  const layer = all(document, '[role=listbox], [role=menu], [role=dialog], [role=alertdialog]').at(-1)
  const scope = layer ?? document.querySelector('main') ?? document.body
  const title = layer
    ? `${layer.role} ${nameOf(scope.querySelector('h1, h2, h3') ?? layer)}`
    : location.pathname

  const write = (field: Element, value: string) => {
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, value)
    field.dispatchEvent(new Event('input', { bubbles: true }))
    field.dispatchEvent(new Event('change', { bubbles: true }))
  }
  function fillIn(field: HTMLInputElement | HTMLTextAreaElement) {
    if (field.readOnly || /checkbox|radio|file|search/.test(field.type) || /^search/i.test(field.placeholder))
      return
    const label = `${field.type} ${field.inputMode} ${field.name} ${field.labels?.[0]?.textContent}`
    const formats: [RegExp, string][] = [
      [/^datetime/, '2030-01-31T10:00'],
      [/^date/, '2030-01-31'],
      [/^time/, '10:00'],
      [/number|decimal|numeric/, '1'],
      [/email/i, 'probe@example.com'],
      [/^tel|phone/i, '0712345678'],
      [/url|website|link/i, 'https://example.com'],
    ]
    const format = formats.find(([one]) => one.test(label))?.[1]
    if (!field.value) write(field, format ?? 'Probe')
    else if (!format && !field.dataset.edited) {
      // Some forms save only what was changed.
      field.dataset.edited = 'yes'
      write(field, `${field.value} B`)
    }
  }
  for (const field of all(scope, layer ? 'input, textarea, select' : 'form :is(input, textarea, select)')) {
    if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) fillIn(field)
    else if (field instanceof HTMLSelectElement && !field.value) {
      const option = [...field.options].find(({ value, disabled }) => value && !disabled)
      if (option) write(field, option.value)
    }
  }

  // Buttons that stand in the same place of several records, and are named after them, are one kind.
  const buttons = all(scope, BUTTONS)
  const placeOf = (button: Element) => {
    const row = [...(button.parentElement?.children ?? [])]
    const isRecord = row.length > 10 || /^(TR|LI)$/.test(button.tagName) || button.role === 'option'
    return `${button.tagName} ${isRecord ? '' : row.indexOf(button)} ${button.parentElement?.className}`
  }
  const names = new Map<string, Set<string>>()
  for (const button of buttons)
    names.set(placeOf(button), (names.get(placeOf(button)) ?? new Set()).add(nameOf(button)))
  const kindOf = (button: Element) =>
    `${title}/${(names.get(placeOf(button))?.size ?? 0) > 2 ? placeOf(button) : nameOf(button)}`

  // What leaves a form or a tab comes last.
  const isLeaving = (button: Element) =>
    /^(cancel|close|back|keep|dismiss|no|clear|reset|discard)\b/i.test(nameOf(button))
  const rankOf = (button: Element) => (isLeaving(button) ? 2 : button.role === 'tab' ? 1 : 0)
  const untried = buttons
    .map((button) => ({ button, kind: kindOf(button), rank: rankOf(button) }))
    .filter(({ kind }) => !triedButtons.includes(kind))
    .sort((a, b) => a.rank - b.rank)
  const [next] = untried
  if (next) {
    next.button.focus()
    // Menus open before the click.
    if (next.button.ariaHasPopup === 'menu')
      next.button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, cancelable: true }))
    next.button.click()
  }
  const waitingCount = untried.filter(({ kind, rank }) => kind !== next?.kind && rank === 0).length
  return { pressed: next?.kind ?? null, waiting: waitingCount, inDialog: Boolean(layer) }
}

/**
 * Runs in the page: answers the question that a form asks before what was typed is dropped. Such a form may be saving, and
 * take the question with it once it has: found and pressed in two steps, the button could be gone in between.
 */
function discardForm(): void {
  for (const button of document.querySelectorAll<HTMLElement>('[role=alertdialog] button'))
    if (button.textContent === 'Discard changes') button.click()
}

/** Some forms load the page anew when they have saved: its answer is lost then. */
export function unlessLoading(error: Error): null {
  if (!/context was destroyed|navigat/i.test(error.message)) throw error
  return null
}

/** More than any page has: it ends a page that opens one dialog after the other. */
const MAX_STEPS = 300

/**
 * Presses each kind of button of the open page, and of the dialogs and menus behind them, with their forms filled in.
 * `settle` waits until the page has its answers, and `reopen` comes back from another page.
 */
export async function pressEverything(
  page: Page,
  triedButtons: string[],
  settle: () => Promise<void>,
  reopen: () => Promise<void>,
): Promise<void> {
  const { pathname } = new URL(page.url())
  const openings = new Map<string, number>()
  let opener = ''
  let waitingCount = 0
  for (let step = 0; step < MAX_STEPS; step += 1) {
    const step = await page.evaluate(pressNext, triedButtons).catch(unlessLoading)
    if (!step) {
      await settle()
      continue
    }
    if (!step.inDialog && waitingCount > 0) {
      // The dialog closed before all of it was pressed, so it is opened again.
      const count = (openings.get(opener) ?? 0) + 1
      openings.set(opener, count)
      if (count < 4) triedButtons.splice(triedButtons.indexOf(opener), 1)
      waitingCount = 0
    }
    if (step.pressed) {
      triedButtons.push(step.pressed)
      if (step.inDialog) waitingCount = step.waiting
      else opener = step.pressed
    } else if (step.inDialog) {
      await page.keyboard.press('Escape')
      await page.evaluate(discardForm).catch(unlessLoading)
      waitingCount = 0
    } else if (new URL(page.url()).pathname === pathname) return
    else await reopen()
    await settle()
  }
}
