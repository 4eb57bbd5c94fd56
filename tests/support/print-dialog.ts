import type { Page } from '@playwright/test'

/**
 * A browser without a screen has no print dialog, and ends the page that asks for one. This counts the receipts that
 * were handed to it instead, in the attribute `data-printed` of the page's body.
 */
export async function standInForPrintDialog(page: Page): Promise<void> {
  await page.addInitScript(`{
    const own = Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, 'contentWindow')
    const print = () => { document.body.dataset.printed = Number(document.body.dataset.printed ?? 0) + 1 }
    Object.defineProperty(HTMLIFrameElement.prototype, 'contentWindow', {
      get() { return this.src.startsWith('blob:') ? { print } : own.get.call(this) },
    })
  }`)
}
