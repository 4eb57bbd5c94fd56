/*
 * Generates invoices and payment receipts from made-up collections, then reads the PDFs back to
 * check their text and layout. `input` builds one object that suits both generators, and `read`
 * extracts the text while asserting that it stays within the margins and doesn't overlap. A test
 * that calls `read` therefore checks the layout too, even where it only names expected strings.
 */
import { readFile } from 'node:fs/promises'
import { getDocumentProxy } from 'unpdf'
import { expect, test, vi } from 'vitest'
import { buildPaymentInstructions } from '@/services/receivables/payment-instructions'
import { generateInvoicePdf, type InvoiceDocumentInput } from './invoice-pdf'
import { generatePaymentReceiptPdf } from './payment-receipt-pdf'

// Answers fetches from disk: an address such as `/fonts/a.ttf` is read as `./fonts/a.ttf`,
// relative to the directory the tests run in.
vi.stubGlobal('fetch', async (address: string) => new Response(await readFile(`.${address}`)))

/**
 * Several scripts, plus two repeated names that are long enough to need wrapping. `input` cycles
 * through them, so a document needs at least five items to contain them all.
 */
const NAMES = [
  'Crème brûlée',
  'Чай зелёный',
  '龙井茶叶礼盒'.repeat(6),
  'قهوة عربية',
  'Grinder with a long name '.repeat(4),
]
/**
 * Only the card method asks for a QR code, so a document with both methods covers instructions
 * with and without one.
 */
const method = (method_name: string, type: string) => ({
  method_name,
  instructions: buildPaymentInstructions(type, { payment_url: 'https://pay.test/k', show_qr: true }),
  show_qr_code: type === 'card',
  qr_code_data: 'https://pay.test/k',
})

/**
 * Each line is worth 1,000 before tax and 160 tax, so 80 lines make an amount of 92,800. Zero
 * lines still give 1,160, with no tax and no items, which leads the invoice to its description
 * layout. `changes` is spread last and overrides any collection field, but the items aren't
 * recalculated to match.
 */
function input(lines: number, changes: Partial<InvoiceDocumentInput['collection']> = {}) {
  const amount = (lines || 1) * 1160
  const clauses = Array.from(
    { length: lines },
    (_, n) => `Clause ${n + 1}. ${'Goods stay ours until paid. '.repeat(7)}`,
  )
  return {
    collection: {
      id: '3f2a9c1e-7b45-4d10-9e8a-52c1d07b6e93',
      reference_number: 'KC-00007',
      issue_date: '2026-03-01',
      due_date: '2026-03-31',
      amount,
      balance: amount,
      tax_amount: lines * 160,
      tax_rate: null,
      is_tax_included: false,
      description: null,
      notes: clauses.join('\n'),
      ...changes,
    },
    storeDetails: {
      name: 'Café Zoë',
      address: 'Moi Avenue 12',
      city: 'Nairobi',
      phone: '0700',
      website: 'zoe.test',
    },
    customerDetails: { name: 'Дмитрий 王 محمد', email: 'd@buyer.test' },
    invoiceSettings: { terms: clauses.join('\n'), footer: 'Asante' },
    paymentMethods: [method('Bank', 'bank_transfer'), method('Card', 'card')],
    lineItems: Array.from({ length: lines }, (_, n) => ({
      description: NAMES[n % NAMES.length] ?? '',
      sku: `S-${n + 1}`,
      quantity: 2,
      unit_price: 500,
      line_total: 1000,
      image_url: null,
    })),
    timeZone: 'UTC',
  }
}

/** The document's text, after checking that none of it leaves the margins or runs into other text. */
async function read(pdf: Blob): Promise<string> {
  // Each call makes a fresh byte array from the blob, so the same PDF can be opened more than
  // once, as the one-page test does.
  const bytes = new Uint8Array(await pdf.arrayBuffer())
  const document = await getDocumentProxy(bytes)
  const texts: string[] = []
  // PDF pages are numbered from 1, hence the inclusive upper bound.
  for (let number = 1; number <= document.numPages; number++) {
    const { items } = await (await document.getPage(number)).getTextContent()
    const boxes = items.flatMap((item) =>
      'str' in item && item.str.trim()
        ? [{ ...item, x: Number(item.transform[4]), y: Number(item.transform[5]) }]
        : [],
    )
    // The text area runs from 50 to 545.28 points across, so these limits leave about 5 points of
    // tolerance at either side. Comparing with an empty array makes a failure print the offending
    // texts.
    expect(boxes.filter(({ x, y, width }) => x < 45 || x + width > 550 || y < 50)).toEqual([])
    // Two texts collide when their baselines are less than 6 points apart and they share more than
    // 3 points of width. The small allowance lets neighbouring pieces of one line touch.
    const overlapping = boxes.filter((a) =>
      boxes.some(
        (b) => a !== b && Math.abs(a.y - b.y) < 6 && a.x + 3 < b.x + b.width && b.x + 3 < a.x + a.width,
      ),
    )
    expect(overlapping).toEqual([])
    texts.push(...boxes.map(({ str }) => str))
  }
  return texts.join(' ')
}

test.each([1, 80])('an invoice and a receipt of %i lines print all of their text', async (lines) => {
  const total = `$${(lines * 1160).toLocaleString('en-US')}.00`
  const invoice = await read(await generateInvoicePdf(input(lines)))
  const receipt = await read(await generatePaymentReceiptPdf(input(lines)))
  // The last SKU and the last clause are looked for because they would be the first to go missing
  // if a long document were cut short.
  for (const text of ['Дмитрий', '王', `SKU: S-${lines}`, `Clause ${lines}.`]) {
    expect(invoice).toContain(text)
    expect(receipt).toContain(text)
  }
  for (const text of ['Date: Mar 1, 2026', `TOTAL DUE: ${total}`, `Amount: ${total}`, '-- OR --', 'Asante']) {
    expect(invoice).toContain(text)
  }
  expect(receipt).toMatch(/Tax: \S+ Original Amount:/)
  expect(receipt).toContain(`TOTAL PAID ${total}`)
})

test('a receipt of eight items is one page', async () => {
  // The eight long clauses that `input` puts in the notes are replaced below, so that the items
  // alone decide the page count.
  const paid = input(8)
  const receipt = await generatePaymentReceiptPdf({
    ...paid,
    collection: { ...paid.collection, notes: 'Thanks!' },
  })
  expect((await getDocumentProxy(new Uint8Array(await receipt.arrayBuffer()))).numPages).toBe(1)
  expect(await read(receipt)).toContain('TOTAL PAID')
})

test('an invoice tells the tax apart that its prices include, and names its rate', async () => {
  // The amount of 1,160 already contains the tax of 160, which leaves the expected subtotal of
  // 1,000. The rate is null here, so the label is a plain "Tax".
  const text = await read(await generateInvoicePdf(input(1, { is_tax_included: true })))
  expect(text).toContain('Subtotal (excl. tax) $1,000.00 Tax $160.00')
  const rated = await read(await generateInvoicePdf(input(1, { is_tax_included: true, tax_rate: 16 })))
  expect(rated).toContain('Tax (16%) $160.00')
})

test('large amounts stay clear of what they are about', async () => {
  const amounts = { amount: 2_282_280_000, balance: 1_282_280_000, tax_amount: 314_797_241.38 }
  const currency = { code: 'KES', symbol: 'KSh' }
  for (const generate of [generateInvoicePdf, generatePaymentReceiptPdf]) {
    const text = await read(await generate({ ...input(1, { ...amounts, is_tax_included: true }), currency }))
    expect(text).toContain('KSh 314,797,241.38')
  }
})

test('a paid invoice shows nothing as due', async () => {
  // With no lines, no tax and a balance of 0, the only rows are the fallback description, the full
  // payment and a zero total. The null reference number also brings out the number made from the
  // first eight characters of the id.
  const text = await read(await generateInvoicePdf(input(0, { balance: 0, reference_number: null })))
  expect(text).toContain('Invoice #: INV-3f2a9c1e')
  expect(text).toContain('Payment Due $1,160.00 Amount Paid -$1,160.00 TOTAL DUE: $0.00')
  expect(text).not.toContain('PAYMENT INSTRUCTIONS')
})
