const DIALOGS = [
  '[data-state="open"][role="dialog"]',
  '[role="dialog"]:not([aria-hidden="true"])',
  '[role="alertdialog"]',
]
const CLOSERS = '[data-dismiss], [aria-label="Close"], [aria-label="close"], button[data-state="open"]'

const isVisible = (element: HTMLElement) =>
  element.offsetParent !== null || element.getClientRects().length > 0

/** The dialog that closes first: a question before the dialog that asked it. */
export function findTopmostOpenDialog(): HTMLElement | null {
  return (
    DIALOGS.flatMap((selector) => [...document.querySelectorAll<HTMLElement>(selector)])
      .filter(isVisible)
      .at(-1) ?? null
  )
}

export function dismissDialog(dialog: HTMLElement): true {
  const closer = dialog.querySelector<HTMLElement>(CLOSERS)
  if (closer) closer.click()
  else document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  return true
}

export function scrollFocusedFieldIntoView(): void {
  const field = document.activeElement
  if (!(field instanceof HTMLElement)) return
  if (!['INPUT', 'TEXTAREA'].includes(field.tagName) && !field.isContentEditable) return
  requestAnimationFrame(() => field.scrollIntoView({ block: 'center', behavior: 'smooth' }))
}
