/*
 * Lays out an invoice as an A4 PDF, from the top of the page down. `generateInvoicePdf` passes a
 * single `PageWriter` through the drawing functions, and its cursor `y` and current page are their
 * shared state: each one starts where the previous one stopped, so their order is the order on
 * paper. Heights are in points from the bottom edge, so moving down lowers `y`. The closing lines
 * come last because they are placed at the foot of whichever page is then current.
 */
import { rgb } from '@cantoo/pdf-lib'
import { formatStoreDate } from '@/foundation/locale/dates'
import {
  type CurrencyDescriptor,
  DEFAULT_CURRENCY,
  formatMoney,
  roundToCents,
} from '@/foundation/money/money'
import { taxLabel } from '@/services/checkout/totals'
import type { Collection } from '@/services/receivables/receivables-service'
import type { InvoiceSettings } from '@/services/settings/store-settings-service'
import { loadItemPictures, loadLogoImage } from '@/shared/pdf/document-images'
import { grey, PageWriter } from '@/shared/pdf/page-writer'
import { type CustomerDetails, type DocumentLineItem, type StoreDetails, storeLines } from './document-input'
import { DOCUMENT_PAGE, LEFT, RIGHT } from './document-page'
import { drawPaymentInstructions, type PrintedMethod } from './payment-instructions-pdf'

export interface InvoiceDocumentInput {
  collection: Pick<
    Collection,
    | 'id'
    | 'reference_number'
    | 'issue_date'
    | 'due_date'
    | 'amount'
    | 'balance'
    | 'tax_amount'
    | 'tax_rate'
    | 'is_tax_included'
    | 'description'
  >
  storeDetails: StoreDetails
  customerDetails: CustomerDetails
  invoiceSettings: Partial<Pick<InvoiceSettings, 'show_logo' | 'terms' | 'footer'>>
  paymentMethods: readonly PrintedMethod[]
  lineItems: readonly DocumentLineItem[]
  currency?: CurrencyDescriptor
}

type Money = (amount: number | null) => string

/**
 * Left edges of the columns, in points. The `room` values used with them keep the columns apart:
 * an item text ends at 92 + 245.28 = 337.28, 8 points before the quantities, and a quantity ends
 * at 400.28, 5 points before the unit prices.
 */
const COLUMN = { picture: 55, item: 92, quantity: 345.28, unit: 405.28, label: 365.28 }
const AMOUNT = { x: RIGHT - 5, align: 'right' } as const
const TERMS_TOP = 130
/**
 * Lies inside the bottom margin of 100 that `DOCUMENT_PAGE` reserves for the closing lines.
 */
const FOOTER_BASELINE = 60

async function drawHeading(out: PageWriter, input: InvoiceDocumentInput): Promise<void> {
  const { collection, storeDetails, customerDetails: customer } = input
  // Only an explicit `false` hides the logo; a setting that was left out shows it.
  const logo = await loadLogoImage(
    out.pdf,
    input.invoiceSettings.show_logo === false ? null : storeDetails.logo,
  )
  if (logo) out.down(out.picture(logo, 75) + 15)
  await out.lines(
    storeDetails.name?.toUpperCase(),
    { size: 16, bold: true, align: logo ? 'centre' : undefined },
    20,
  )
  for (const line of storeLines(storeDetails)) await out.lines(line, { size: 9 }, 12)

  out.down(20)
  await out.text('INVOICE', { size: 24, bold: true })
  const right = { x: RIGHT, align: 'right', room: 370 } as const
  // `||` rather than `??`, so an empty reference number also falls back to the start of the id.
  const number = collection.reference_number || `INV-${collection.id.slice(0, 8)}`
  // The number and both dates are placed relative to one unmoved cursor, beside the title, and
  // only the `down(50)` after them passes the whole block. Without an issue date its place stays
  // blank and the due date doesn't move up.
  await out.text(`Invoice #: ${number}`, { ...right, size: 10, bold: true }, out.y + 5)
  if (collection.issue_date) {
    await out.text(`Date: ${formatStoreDate(collection.issue_date)}`, { ...right, size: 9 }, out.y - 10)
  }
  const due = `Due Date: ${formatStoreDate(collection.due_date)}`
  await out.text(due, { ...right, size: 9, color: rgb(0.8, 0, 0) }, out.y - 23)
  out.down(50)
  out.rule(2, grey(0))

  out.down(25)
  await out.lines('BILL TO:', { size: 11, bold: true }, 18)
  await out.lines(customer.name, { size: 10, bold: true }, 14)
  for (const line of [customer.email, customer.phone, customer.address])
    await out.lines(line, { size: 9 }, 12)
  out.down(25)
}

/**
 * Paints the grey strip behind column headings without moving the cursor, so the caller writes its
 * headings over it. The extra 40 points asked for keep a strip from standing alone at the foot of
 * a page. A rectangle is drawn from its lower left corner, hence `out.y - height`.
 */
function drawBand(out: PageWriter, height: number): void {
  out.keepTogether(height + 40)
  out.page.drawRectangle({ x: LEFT, y: out.y - height, width: RIGHT - LEFT, height, color: grey(0.95) })
}

async function drawItems(out: PageWriter, items: readonly DocumentLineItem[], money: Money): Promise<void> {
  const head = { size: 9, bold: true }
  drawBand(out, 22)
  out.down(15)
  await out.text('ITEM', { ...head, x: COLUMN.item })
  await out.text('QTY', { ...head, x: COLUMN.quantity })
  await out.text('UNIT', { ...head, x: COLUMN.unit })
  await out.text('TOTAL', { ...head, ...AMOUNT })
  out.down(17)

  // Matched to the items by index below, so both lists must keep the same order.
  const pictures = await loadItemPictures(out.pdf, items)
  const text = { size: 10, x: COLUMN.item, room: 245.28 }
  for (const [index, item] of items.entries()) {
    const description = item.description || 'Item'
    out.breakBelow(130)
    // Asks for the height of the whole wrapped description: three lines need 3 × 13 + 8 = 47
    // points.
    out.keepTogether((await out.wrap(description, text)).length * 13 + 8)
    // Taken after the possible page breaks, so `top` belongs to the page on which the row really
    // begins.
    const { page, y: top } = out
    const picture = pictures[index]
    if (picture) out.picture(picture, 30, { x: COLUMN.picture, top: top + 2 })
    // Capitals stand 7 points above their baseline, and must clear the rule above.
    out.down(8)
    // The figures come before the description because `lines` moves the cursor. This way they
    // share the baseline of its first line.
    await out.text(String(item.quantity), { size: 10, x: COLUMN.quantity, room: 55 })
    await out.text(money(item.unit_price), { size: 10, x: COLUMN.unit, room: 63 })
    await out.text(money(item.line_total), { size: 10, ...AMOUNT, room: 66 })
    await out.lines(description, text, 13)
    if (item.sku) await out.lines(`SKU: ${item.sku}`, { ...text, size: 8, color: grey(0.5) }, 12)
    // Gives a row at least 34 points, enough for the 30-point picture. A one-line item without SKU
    // has used only 8 + 13 = 21, so it is lowered to 34; two lines and a SKU use 46 and stay. If
    // the description ran on to a new page, `top` refers to the old one and means nothing here.
    if (out.page === page) out.y = Math.min(out.y, top - 34)
    out.rule(0.5, grey(0.9), { y: out.y + 4 })
  }
  out.down(8)
}

async function drawDescription(out: PageWriter, description: string, amount: string): Promise<void> {
  drawBand(out, 25)
  out.down(18)
  await out.text('DESCRIPTION', { size: 10, bold: true, x: 55 })
  await out.text('AMOUNT', { size: 10, bold: true, ...AMOUNT })
  out.down(22)
  await out.lines(description, { size: 10, x: 55, room: 395.28 }, 14)
  // Adding back one leading of 14 puts the amount level with the last line of the description.
  await out.text(amount, { size: 10, ...AMOUNT, room: 85 }, out.y + 14)
  out.down(16)
}

/**
 * Prints the tax and payment rows that apply, then the balance. For an amount of 1,160 with 160
 * tax and a balance of 500, the rows are 1,000, 160 and -660, above a total due of 500. The amount
 * contains the tax whether or not prices include it, so `is_tax_included` changes only the
 * subtotal's label.
 */
async function drawTotals(out: PageWriter, input: InvoiceDocumentInput, money: Money): Promise<void> {
  const { amount, balance, tax_amount: tax, tax_rate, is_tax_included } = input.collection
  const paidAmount = roundToCents(amount - balance)
  const rows: [label: string, amount: number][] = []
  const subtotal = is_tax_included ? 'Subtotal (excl. tax)' : 'Subtotal'
  // The business that pays it can reclaim the tax only from an invoice that names the rate.
  if (tax > 0) rows.push([subtotal, roundToCents(amount - tax)], [taxLabel('Tax', tax_rate || null), tax])
  if (paidAmount > 0) rows.push(['Amount Paid', -paidAmount])

  // 16 points a row, plus the 4 and 20 that lead to the total's baseline, so the rows and "TOTAL
  // DUE" aren't split over two pages.
  out.keepTogether(rows.length * 16 + 24)
  for (const [label, figure] of rows) {
    await out.text(label, { size: 10, x: COLUMN.label })
    // What is left of the 175 points between label and amount, less a gap of 5, so a large figure
    // can't run into a long label.
    const room = AMOUNT.x - COLUMN.label - 5 - (await out.widthOf(label, { size: 10 }))
    await out.text(money(figure), { size: 10, ...AMOUNT, room })
    out.down(16)
  }
  if (rows.length > 0) out.down(4)
  out.rule(1, grey(0.7))
  out.down(20)
  await out.text('TOTAL DUE:', { size: 12, bold: true, x: COLUMN.label })
  await out.text(
    money(balance),
    { size: 14, bold: true, color: rgb(0, 0.5, 0), ...AMOUNT, room: 98 },
    out.y - 2,
  )
  out.down(40)
}

/** The terms go at the foot of the last page; longer ones begin higher up, or on a page of their own. */
async function drawClosing(out: PageWriter, terms: string, footer: string): Promise<void> {
  const footerStyle = { size: 8, align: 'centre' } as const
  const termsStyle = { size: 8, color: grey(0.4) }
  const footerLines = await out.wrap(footer, footerStyle)
  const termsLines = await out.wrap(terms, termsStyle)
  // Baseline of the first footer line, counted up from the last: three lines start at 80 and end
  // at 60.
  const footerTop = FOOTER_BASELINE + Math.max(0, footerLines.length - 1) * 10

  if (termsLines.length > 0) {
    // High enough for the last term to end 15 points above the footer. Five terms lines over a
    // one-line footer give 60 + 16 + 55 = 131: the title stands at 131, the lines run from 119 to
    // 75.
    const top = Math.max(TERMS_TOP, footerTop + 16 + termsLines.length * 11)
    out.down(10)
    // Capped at 400, since terms longer than that may continue on another page and needn't fit as
    // a whole.
    out.breakBelow(Math.min(top, 400))
    out.y = Math.min(out.y, top)
    await out.text('Terms & Conditions:', { size: 9, bold: true })
    out.down(12)
    for (const line of termsLines) {
      // Uses its own limit of 75, below the usual page bottom of 100, because closing lines may
      // enter that margin.
      out.breakBelow(FOOTER_BASELINE + 15)
      out.draw(line, termsStyle)
      out.down(11)
    }
  }
  if (footerLines.length === 0) return
  // The cursor may have moved on past the last thing drawn, which never stands below the footer's own line.
  if (footerLines.length > 1) out.breakBelow(footerTop)
  out.y = footerLines.length > 1 ? Math.min(out.y, footerTop) : FOOTER_BASELINE
  for (const line of footerLines) {
    out.breakBelow(FOOTER_BASELINE)
    out.draw(line, footerStyle)
    out.down(10)
  }
}

/**
 * An invoice without line items shows its description and full amount instead. Payment
 * instructions appear only while something is still owed, and they quote the balance, not the
 * original amount.
 */
export async function generateInvoicePdf(input: InvoiceDocumentInput): Promise<Blob> {
  const { collection, lineItems, invoiceSettings, currency = DEFAULT_CURRENCY } = input
  const money: Money = (amount) => formatMoney(amount, currency)
  const out = await PageWriter.create(DOCUMENT_PAGE)
  await drawHeading(out, input)
  if (lineItems.length > 0) await drawItems(out, lineItems, money)
  else await drawDescription(out, collection.description || 'Payment Due', money(collection.amount))
  await drawTotals(out, input, money)
  if (collection.balance > 0)
    await drawPaymentInstructions(out, input.paymentMethods, money(collection.balance))
  await drawClosing(out, invoiceSettings.terms ?? '', invoiceSettings.footer ?? '')
  return out.toBlob()
}
