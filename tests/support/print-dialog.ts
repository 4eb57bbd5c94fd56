import type { Page } from '@playwright/test'

/**
 * A browser without a screen has no print dialog, and ends the page that asks for one; some can't show a PDF either.
 * This counts the receipts that were handed to it instead, in the attribute `data-printed` of the page's body.
 */
export async function standInForPrintDialog(page: Page): Promise<void> {
  await page.addInitScript(`{
    Object.defineProperty(Navigator.prototype, 'pdfViewerEnabled', { get: () => true })
    const frame = HTMLIFrameElement.prototype
    const { src, contentWindow } = Object.getOwnPropertyDescriptors(frame)
    const receipts = new WeakSet()
    const print = () => { document.body.dataset.printed = Number(document.body.dataset.printed ?? 0) + 1 }
    Object.defineProperties(frame, {
      src: {
        ...src,
        set(address) {
          if (String(address).startsWith('blob:')) receipts.add(this)
          else src.set.call(this, address)
        },
      },
      contentWindow: { get() { return receipts.has(this) ? { print } : contentWindow.get.call(this) } },
    })
  }`)
}
