// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { printReceiptPdf } from './receipt-files.ts'

// Keeps the PDF library out of this test; an empty blob will do.
vi.mock('@/shared/receipts/receipt-pdf', () => ({ buildReceiptPdf: async () => new Blob() }))
afterEach(() => vi.unstubAllGlobals())

test('a browser that can not show a PDF is not sent to one, which it would save under a random name', async () => {
  vi.stubGlobal('navigator', { ...navigator, pdfViewerEnabled: false })
  await printReceiptPdf({ items: [], subtotal: 0, tax: 0, total: 0, paymentMethod: 'cash' })
  // printReceiptPdf adds its frame as the last step, so no frame means that it returned early.
  expect(document.querySelector('iframe')).toBeNull()
})
