/*
 * Draws the receipt of a payment as a PDF: heading with a paid badge, details, customer, items or
 * description, totals, notes and footer. The section functions share one PageWriter and draw from
 * its current height `out.y` downwards, so the order of the calls is the order on the page. The
 * entry point at the end draws the whole receipt anew for each scale until it fits one page, and
 * falls back to full size over several pages.
 */
import { rgb } from '@cantoo/pdf-lib'
import { formatStoreDate } from '@/foundation/locale/dates'
import { type CurrencyDescriptor, DEFAULT_CURRENCY, formatMoney } from '@/foundation/money/money'
import { serverNow } from '@/foundation/runtime/server-clock'
import type { Collection } from '@/services/receivables/receivables-service'
import { loadItemPictures, loadLogoImage } from '@/shared/pdf/document-images'
import { grey, type PageGeometry, PageWriter } from '@/shared/pdf/page-writer'
import {
  type CustomerDetails,
  type DocumentLineItem,
  labelled,
  type StoreDetails,
  storeLines,
} from './document-input'
import { CENTRE, DOCUMENT_PAGE, RIGHT } from './document-page'

export interface PaymentReceiptInput {
  collection: Pick<Collection, 'reference_number' | 'description' | 'amount' | 'tax_amount' | 'notes'>
  storeDetails?: StoreDetails
  customerDetails: CustomerDetails
  paymentMethod?: string | null
  /**
   * Printed as the receipt number, ahead of the collection's own reference.
   */
  transactionReference?: string | null
  /** Already formatted; today in `timeZone` without one. */
  paymentDate?: string
  /** What had come in before the payment that the receipt names. */
  previousPayments?: number
  /**
   * Read only when `paymentDate` is absent.
   */
  timeZone: string
  /**
   * When empty, the collection's description is printed in place of the table.
   */
  lineItems: readonly DocumentLineItem[]
  currency?: CurrencyDescriptor
}

type Money = (amount: number | null) => string

const GREEN = rgb(0.13, 0.7, 0.38)
const COLUMN = { picture: 50, item: 86, quantity: 335.28, unit: 385.28, summary: 445.28 }
/**
 * The room for a description ends 6 before the quantity column: 86 + 243.28 = 329.28 against
 * 335.28.
 */
const ITEM = { size: 9, color: grey(0.2), x: COLUMN.item, room: 243.28 }
const BADGE_SIZE = 60
const centred = (size: number, level: number) => ({ size, color: grey(level), align: 'centre' }) as const

/**
 * Leaves `out.y` where it is, so the caller must move down past the badge itself: its 80 are the
 * badge's 60 and a gap of 20.
 */
function drawPaidBadge(out: PageWriter): void {
  const y = out.y - BADGE_SIZE / 2
  out.page.drawCircle({ x: CENTRE, y, size: BADGE_SIZE / 2, borderWidth: 3, borderColor: GREEN })
  const length = 0.35 * BADGE_SIZE
  // Turns fractions of the tick's width into page coordinates. With a length of 21 the tick starts
  // 10.5 left of the centre, turns 2.1 left of it and ends 10.5 right of it.
  const point = (across: number, up: number) => ({
    x: CENTRE + (across - 0.5) * length,
    y: y + (up - 0.25) * length,
  })
  const stroke = { thickness: 3, color: GREEN }
  out.page.drawLine({ start: point(0, 0), end: point(0.4, -0.5), ...stroke })
  out.page.drawLine({ start: point(0.4, -0.5), end: point(1, 0.3), ...stroke })
}

async function drawHeading(out: PageWriter, store: StoreDetails): Promise<void> {
  const logo = await loadLogoImage(out.pdf, store.logo)
  // The logo gets half its longer side, at most 80: one of 120 by 60 is drawn at 60, one of 400 by
  // 100 at 80.
  if (logo) out.down(out.picture(logo, Math.min(80, Math.max(logo.width, logo.height) / 2)) + 20)
  await out.lines(store.name?.toUpperCase(), { ...centred(16, 0), bold: true }, 25)
  for (const line of storeLines(store)) await out.lines(line, centred(9, 0.3), 12)
  out.down(30)
  drawPaidBadge(out)
  out.down(80)
  await out.lines('PAYMENT RECEIVED', { size: 20, bold: true, color: GREEN, align: 'centre' }, 30)
  await out.lines('Thank you for your payment!', centred(12, 0.3), 14)
  await out.lines('Your payment has been successfully received and processed.', centred(10, 0.5), 26)
}

async function beginSection(out: PageWriter, title: string): Promise<void> {
  // The gap and the title take 45 of these 65. The other 20 are for a first row, so that a title
  // doesn't end a page alone.
  out.keepTogether(65)
  out.rule(1, grey(0.8))
  out.down(25)
  await out.lines(title, { size: 12, bold: true, color: grey(0.2) }, 20)
}

async function drawDetails(out: PageWriter, input: PaymentReceiptInput): Promise<void> {
  const reference = input.collection.reference_number
  await beginSection(out, 'RECEIPT DETAILS')
  // An empty reference falls through to the next choice because of `||`. A row that still has no
  // value, such as a missing invoice reference, is left out below.
  const pairs = {
    'Receipt Number:': input.transactionReference || reference || 'N/A',
    'Payment Date:': input.paymentDate ?? formatStoreDate(serverNow(), input.timeZone),
    'Invoice Reference:': reference,
    'Payment Method:': input.paymentMethod || 'Not specified',
  }
  for (const [label, value] of Object.entries(pairs)) {
    if (!value) continue
    // A page change has to come before the label, since its value is drawn afterwards at the same
    // height.
    out.keepTogether(0)
    await out.text(label, { size: 10, bold: true })
    await out.lines(value, { size: 10, x: 200 }, 16)
  }
  out.down(10)

  const { name, email, phone, address } = input.customerDetails
  await beginSection(out, 'BILL TO')
  await out.lines(name, { size: 10, bold: true }, 16)
  for (const line of [labelled('Email', email), labelled('Phone', phone), labelled('Address', address)]) {
    await out.lines(line, { size: 9 }, 14)
  }
  out.down(15)
}

async function drawItems(out: PageWriter, items: readonly DocumentLineItem[], money: Money): Promise<void> {
  const head = { size: 9, bold: true, color: grey(0.4) }
  const total = { x: RIGHT, align: 'right', room: 78 } as const
  await out.text('ITEM', { ...head, x: COLUMN.item })
  await out.text('QTY', { ...head, x: COLUMN.quantity })
  await out.text('UNIT', { ...head, x: COLUMN.unit })
  await out.text('TOTAL', { ...head, ...total })
  out.down(16)

  const pictures = await loadItemPictures(out.pdf, items)
  for (const [index, item] of items.entries()) {
    const picture = pictures[index]
    const description = item.description || 'Item'
    // Wrapped with the same style that draws it below, so the height kept together is the height
    // used: three lines need 33.
    const lineCount = (await out.wrap(description, ITEM)).length
    out.keepTogether(lineCount * 11)
    if (picture) out.picture(picture, 26, { x: COLUMN.picture, top: out.y + 6 })
    // The single-line cells come first, because drawing the description moves `out.y` down.
    await out.text(String(item.quantity), { size: 9, x: COLUMN.quantity, room: 45 })
    await out.text(money(item.unit_price), { size: 9, x: COLUMN.unit, room: 76 })
    await out.text(money(item.line_total), { size: 9, ...total })
    await out.lines(description, ITEM, 11)
    // A picture reaches from 6 above the row's start to 20 below it. A one-line description moves
    // only 11, so the SKU line or an empty one adds 11 more. With the gap of 5 the next row starts
    // 27 lower, and its picture 1 below this one.
    if (item.sku) await out.lines(`SKU: ${item.sku}`, { ...ITEM, size: 7, color: grey(0.55) }, 11)
    else if (picture && lineCount === 1) out.down(11)
    out.down(5)
  }
  out.down(4)
  out.rule(0.5, grey(0.8))
  out.down(14)
}

async function drawTotals(out: PageWriter, input: PaymentReceiptInput, money: Money): Promise<void> {
  const { amount, tax_amount: tax } = input.collection
  const rows: [label: string, amount: number][] = [['Original Amount:', amount]]
  if (tax > 0) rows.unshift(['Tax:', tax])
  if (input.previousPayments) rows.push(['Previous Payments:', input.previousPayments])
  // Rows of 16 each, then 5, 18 and the 20 down to the lower edge of the green box: three rows
  // need 91. This keeps the box on the page of its rows.
  out.keepTogether(rows.length * 16 + 43)
  for (const [label, figure] of rows) {
    await out.text(label, { size: 10 })
    await out.text(money(figure), { size: 10, x: COLUMN.summary })
    out.down(16)
  }
  out.down(5)
  out.rule(2, grey(0.2))
  out.down(18)
  out.page.drawRectangle({ x: 45, y: out.y - 20, width: 505.28, height: 28, color: rgb(0.95, 0.98, 0.95) })
  await out.text('TOTAL PAID', { size: 13, bold: true, color: GREEN }, out.y - 10)
  // The collection's amount as it stands; the rows above are not added up.
  await out.text(money(amount), { size: 14, bold: true, color: GREEN, x: COLUMN.summary - 10 }, out.y - 10)
  out.down(35)
  // The footer's top line stands at 90, so a rule this low would crowd it.
  if (out.y > 105) out.rule(1, grey(0.8))
  out.down(25)
}

async function drawReceipt(input: PaymentReceiptInput, geometry: PageGeometry): Promise<PageWriter> {
  const { collection, lineItems, storeDetails = {}, currency = DEFAULT_CURRENCY } = input
  const money: Money = (amount) => formatMoney(amount, currency)
  const out = await PageWriter.create(geometry)
  await drawHeading(out, storeDetails)
  await drawDetails(out, input)

  await beginSection(out, 'PAYMENT SUMMARY')
  if (lineItems.length > 0) await drawItems(out, lineItems, money)
  else if (collection.description) {
    await out.lines('Description:', { size: 10, bold: true }, 15)
    await out.lines(collection.description, { size: 9, color: grey(0.3), x: 60 }, 12)
    out.down(8)
  }
  await drawTotals(out, input, money)
  if (collection.notes) {
    out.keepTogether(15)
    await out.lines('NOTES', { size: 10, bold: true }, 15)
    await out.lines(collection.notes, { size: 9, color: grey(0.4) }, 12)
  }

  // The footer has fixed heights from the page's bottom, whatever `out.y` is, and goes on the page
  // that is current at the end.
  await out.text('This is an official payment receipt', centred(9, 0.5), 90)
  await out.text('Please keep this for your records', centred(8, 0.6), 78)
  if (storeDetails.website) {
    await out.text(storeDetails.website, { size: 8, color: rgb(0, 0.4, 0.8), align: 'centre' }, 58)
  }
  return out
}

/** The largest comes first. Any smaller, and nobody could read it. */
const SCALES = [1, 0.9, 0.8, 0.7]

/** One page that is drawn smaller if need be, or several where even that doesn't hold all items. */
export async function generatePaymentReceiptPdf(input: PaymentReceiptInput): Promise<Blob> {
  const { width, height = 0, top } = DOCUMENT_PAGE
  for (const scale of SCALES) {
    // A smaller scale gets a taller page to draw on. If `height` were 800 and `top` 50, 0.7 would
    // give 700 / 0.7 + 100 = 1100. A try that spills onto a second page is thrown away with its
    // whole document.
    const out = await drawReceipt(input, { ...DOCUMENT_PAGE, height: (height - 2 * top) / scale + 2 * top })
    if (out.pdf.getPageCount() > 1) continue
    out.page.setSize(width, height)
    out.page.scaleContent(scale, scale)
    // Scaling shrinks towards the lower left corner. This shift puts the centre back in place and
    // leaves `top` free at both ends: in the example above, a point at 1050 lands on 735 + 15 =
    // 750.
    out.page.translateContent(CENTRE * (1 - scale), top * (1 - scale))
    return out.toBlob()
  }
  return (await drawReceipt(input, DOCUMENT_PAGE)).toBlob()
}
