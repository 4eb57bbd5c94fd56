/*
 * Writes a sale's receipt from top to bottom and returns it as a PDF blob. A single PageWriter
 * goes through all the write functions; each one writes at its cursor and moves it down, so the
 * order of the calls is the order on the paper. Amounts pass through one money function, bound to
 * the currency of the sale. A logo or QR code that fails is logged and the receipt goes on without
 * it, while other errors reject the promise of buildReceiptPdf.
 */
import type { PDFDocument, PDFImage, PDFPage } from '@cantoo/pdf-lib'
import { toDataURL } from 'qrcode'
import { getReceiptUrl } from '@/devices/receipt-url'
import { drawWithin } from '@/foundation/files/draw-within'
import { DEFAULT_CURRENCY, formatMoney } from '@/foundation/money/money'
import { serverNow } from '@/foundation/runtime/server-clock'
import { settings } from '@/foundation/runtime/settings'
import { lineAmount } from '@/services/checkout/cart'
import { taxLabel } from '@/services/checkout/totals'
import { grey, PageWriter, type TextStyle } from '@/shared/pdf/page-writer'
import type { ReceiptData, ReceiptItem } from '@/shared/receipts/receipt-data'
import {
  cityLine,
  formatReceiptTime,
  maskPhoneNumber,
  pageGeometry,
  paymentMethodLabel,
  pseudoBarcodePattern,
  receiptDeductions,
} from '@/shared/receipts/receipt-rules'
import { writeRow } from '@/shared/receipts/write-row'

type Money = (amount: number) => string

const ROW = { label: { size: 10 }, value: { size: 10 }, leading: 14 }
const LOGO_SIZE = 60
/** As sharp as a printer gets in the logo's box. */
const LOGO_PIXELS = 250
/** A larger logo is scaled down, or it would slow every sale and swell every file. */
const LOGO_BYTES = 50_000
/**
 * A logo that hasn't arrived by then is given up, so a slow server can't hold the receipt back for
 * longer.
 */
const LOGO_TIMEOUT_MS = 4000
const QR_SIZE = 50
const BARCODE_HEIGHT = 25

/** Midway between the lines above and below, whose letters stand on the cursor. */
function drawRule(out: PageWriter, thickness: number, level: number): void {
  out.keepTogether(0)
  out.rule(thickness, grey(level), { y: out.y + 5 })
}

const heavyRule = (out: PageWriter) => drawRule(out, 1, 0)
const lightRule = (out: PageWriter) => drawRule(out, 0.5, 0.5)

/**
 * Lines are 4 points further apart than the size of their letters: text of size 9 moves the cursor
 * 13 points a line.
 */
const writeCentred = (out: PageWriter, text: string, style: TextStyle) =>
  out.lines(text, { ...style, align: 'centre' }, style.size + 4)

/** Any picture that the browser can show, as one that a PDF can hold. */
async function toPng(picture: Blob): Promise<ArrayBuffer> {
  const canvas = await drawWithin(picture, LOGO_PIXELS)
  return (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer()
}

/**
 * Doesn't reject: a failure is logged and gives null, which writeHeader treats like a store
 * without a logo.
 */
async function embedLogo(document: PDFDocument, url: string): Promise<PDFImage | null> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(LOGO_TIMEOUT_MS) })
    // fetch also resolves for an answer such as 404, so that is turned into an error for the catch
    // below.
    if (!response.ok) throw new Error(`the server answered ${response.status}`)
    const picture = await response.blob()
    const bytes = new Uint8Array(await picture.arrayBuffer())
    // The type is told by the first two bytes and not by what the server claims: ff d8 opens a
    // JPEG, 89 50 a PNG. The await in each return is needed, or a picture that can't be embedded
    // would reject past the catch.
    if (bytes.length <= LOGO_BYTES) {
      if (bytes[0] === 0xff && bytes[1] === 0xd8) return await document.embedJpg(bytes)
      if (bytes[0] === 0x89 && bytes[1] === 0x50) return await document.embedPng(bytes)
    }
    // Reached by pictures over the limit and by other formats, such as WebP, which are redrawn as
    // PNG.
    return await document.embedPng(await toPng(picture))
  } catch (error) {
    console.error('Error loading logo for receipt:', error)
    return null
  }
}

/** A row of bars as wide as the box. */
export function drawPseudoBarcode(
  page: PDFPage,
  x: number,
  top: number,
  width: number,
  height: number,
  text: string,
): void {
  const pattern = pseudoBarcodePattern(text)
  // Each character of the pattern gets an equal share of the width, and only the bars are painted.
  // The pattern "| |  |  " has 8 characters, so in a box of 160 points a bar is 20 wide, and the
  // bars start at 0, 40 and 100.
  const unit = width / pattern.length
  for (const { index } of pattern.matchAll(/\|/g)) {
    page.drawRectangle({ x: x + index * unit, y: top - height, width: unit, height, color: grey(0) })
  }
}

export async function drawReceiptQr(
  page: PDFPage,
  document: PDFDocument,
  x: number,
  top: number,
  size: number,
  url: string,
): Promise<void> {
  // PDF coordinates count up from the bottom of the page, and a picture is placed by its lower
  // left corner, hence top less size.
  const box = { x, y: top - size, width: size, height: size }
  try {
    const picture = await toDataURL(url, {
      width: 200,
      margin: 1,
      color: { dark: '#000000', light: '#FFFFFF' },
      errorCorrectionLevel: 'M',
    })
    page.drawImage(await document.embedPng(picture), box)
  } catch (error) {
    console.error('Error generating QR code:', error)
    // The grey box fills the same square as the code would, so the lines below it don't move.
    page.drawRectangle({ ...box, color: grey(0.9) })
    page.drawText('QR Code', { x: x + 8, y: top - size / 2, size: 8 })
  }
}

async function writeHeader(out: PageWriter, store: ReceiptData['storeDetails'] = {}) {
  const logo = store.logo ? await embedLogo(out.pdf, store.logo) : null
  // For a square logo this is 60 + 20 = 80 points. A store name without a logo gets 10 points
  // above it instead.
  if (logo) out.down(out.picture(logo, LOGO_SIZE) + 20)
  if (store.storeName) {
    if (!logo) out.down(10)
    await writeCentred(out, store.storeName.toUpperCase(), { size: 16, bold: true })
    out.down(5)
  }
  for (const line of [store.address, cityLine(store)]) if (line) await writeCentred(out, line, { size: 10 })
  const contacts = [
    store.phone && `Tel: ${store.phone}`,
    store.email && `Email: ${store.email}`,
    store.website,
  ]
  for (const line of contacts) if (line) await writeCentred(out, line, { size: 9 })
  out.down(10)
}

async function writeBarcode(out: PageWriter, id: string) {
  const width = out.right - out.left
  drawPseudoBarcode(out.page, out.left, out.y, width, BARCODE_HEIGHT, id)
  // The bars are painted straight onto the page and leave the cursor where it was. The 12 points
  // beyond their height make room for the letters of the id, which stand on the cursor.
  out.down(BARCODE_HEIGHT + 12)
  // The whole id fits on one line on narrow paper too.
  await writeCentred(out, id, { size: width < 160 ? 7 : 8 })
}

async function writeItem(out: PageWriter, item: ReceiptItem, money: Money) {
  const { name, quantity, price, isFree, unitCodes } = item
  // Never cut: the size stands at the end.
  await out.lines(name, { size: 9, bold: isFree }, 12)
  if (unitCodes?.length) await out.lines(`S/N ${unitCodes.join(', ')}`, { size: 8, color: grey(0.3) }, 12)
  // A free item shows FREE in both places, whatever its price says.
  const [unit, amount] = isFree ? ['FREE', 'FREE'] : [money(price), money(lineAmount({ price, quantity }))]
  await writeRow(out, `  ${quantity} × ${unit}`, amount, {
    label: { size: 8, bold: isFree, color: grey(0.3) },
    value: { size: 9, bold: isFree },
    leading: 14,
  })
}

async function writeItems(out: PageWriter, items: ReceiptItem[], money: Money) {
  const head = { size: 9, bold: true }
  out.keepTogether(0)
  await out.text('ITEM', head)
  await out.text('QTY', { ...head, x: 2 * out.centre - 80 })
  await out.text('AMOUNT', { ...head, align: 'right' })
  // The three headings share one line, so the cursor moves only after the last of them.
  out.down(12)
  lightRule(out)
  out.down(8)
  for (const item of items) await writeItem(out, item, money)
}

async function writeTotals(out: PageWriter, receipt: ReceiptData, money: Money) {
  // The gift card is split off from the offers because it is printed after them, just above the
  // total. The default of 0 replaces only a missing taxRate; null, for goods with different rates,
  // goes on to taxLabel as it is.
  const { subtotal, tax, taxRate = 0, paymentDetails: { giftCardDiscount = 0, ...offers } = {} } = receipt
  // Deductions come as positive amounts and are printed as negative ones.
  const writeDeductions = async (details: ReceiptData['paymentDetails']) => {
    for (const { name, amount } of receiptDeductions(details))
      await writeRow(out, `${name}:`, money(-amount), ROW)
  }
  if (receipt.pricesIncludeTax) {
    await writeRow(out, 'Items Total:', money(subtotal), ROW)
    await writeDeductions(offers)
    const small = { size: 8, color: grey(0.4) }
    const part = { label: small, value: small, indent: 10 }
    // Offers lower the tax, while a gift card pays it.
    const net = receipt.total + giftCardDiscount - tax
    await writeRow(out, 'Subtotal (excl. VAT):', money(net), { ...part, leading: 12 })
    await writeRow(out, `${taxLabel('VAT', taxRate)}:`, money(tax), { ...part, leading: 14 })
  } else {
    await writeRow(out, 'Subtotal:', money(subtotal), ROW)
    await writeRow(out, `${taxLabel('Tax', taxRate)}:`, money(tax), ROW)
    await writeDeductions(offers)
  }
  await writeDeductions({ giftCardDiscount })
  out.down(5)
  heavyRule(out)
  out.down(10)
  await writeRow(out, 'TOTAL:', money(receipt.total), { ...ROW, label: { size: 10, bold: true } })
  out.down(10)
}

/**
 * The method is printed for each sale, and the rest depends on it: a reference for anything but
 * cash, the phone number and transaction code for mpesa alone, and change wherever it is above
 * zero.
 */
async function writePayment(out: PageWriter, { paymentMethod, paymentDetails }: ReceiptData, money: Money) {
  await writeRow(out, 'Payment Method:', paymentMethodLabel(paymentMethod), ROW)
  if (!paymentDetails) return
  const { reference, phoneNumber, transactionCode, change } = paymentDetails
  if (paymentMethod !== 'cash' && reference) {
    out.down(5)
    await out.lines('Transaction Ref:', ROW.label, 12)
    await out.lines(reference, { size: 9, color: grey(0.3) }, 12)
  }
  const mobile = [
    ['Phone Number:', phoneNumber && maskPhoneNumber(phoneNumber)],
    ['Transaction Code:', transactionCode],
  ] as const
  for (const [label, value] of mobile) {
    // An absent number stays empty, since the mask is applied only to one that is there, and its
    // row is skipped.
    if (paymentMethod !== 'mpesa' || !value) continue
    out.down(5)
    await writeRow(out, label, value, ROW)
  }
  if (change && change > 0) await writeRow(out, 'Change:', money(change), ROW)
}

async function writeFoot(out: PageWriter, receipt: ReceiptData) {
  lightRule(out)
  out.down(10)
  if (receipt.servedByUser) {
    await writeCentred(out, `You were served by ${receipt.servedByUser}`, { size: 9 })
    out.down(5)
    lightRule(out)
    out.down(10)
  }
  await writeCentred(out, `POS Software Provider: ${settings.makerUrl.replace(/^https?:\/\//, '')}`, {
    size: 8,
  })
  out.down(10)
  // A sale without an id gets no barcode, but it still gets a QR code, whose link is then made
  // from the word unknown.
  const link = getReceiptUrl(receipt.transactionId || 'unknown')
  // Comes before out.page and out.y are read, because the code is drawn at fixed coordinates on
  // that page.
  out.keepTogether(QR_SIZE)
  await drawReceiptQr(out.page, out.pdf, out.centre - QR_SIZE / 2, out.y, QR_SIZE, link)
  out.down(QR_SIZE + 10)
  await writeCentred(out, 'Scan for transaction lookup', { size: 7 })
  out.down(10)
  await writeCentred(out, 'Thank you for your business!', { size: 10, bold: true })
  await writeCentred(out, 'Please keep this receipt for your records', { size: 8 })
  const footer = receipt.printerSettings?.footer
  if (!footer) return
  out.down(10)
  await writeCentred(out, footer, { size: 8 })
}

/** The customer's receipt, on a page as wide as the paper and as long as the sale. */
export async function buildReceiptPdf(receipt: ReceiptData): Promise<Blob> {
  const out = await PageWriter.create(pageGeometry(receipt.printerSettings))
  const currency = receipt.currency ?? DEFAULT_CURRENCY
  const money: Money = (amount) => formatMoney(amount, currency)

  await writeHeader(out, receipt.storeDetails)
  if (receipt.transactionId) await writeBarcode(out, receipt.transactionId)
  heavyRule(out)
  out.down(15)
  await writeCentred(out, 'SALES RECEIPT', { size: 14, bold: true })
  out.down(5)
  // Without a time of its own the receipt takes the present one from serverNow, and not from the
  // device's clock.
  await writeCentred(
    out,
    formatReceiptTime(receipt.saleTimestamp ?? new Date(serverNow()), receipt.storeDetails),
    { size: 9 },
  )
  out.down(10)
  heavyRule(out)
  out.down(15)
  await writeItems(out, receipt.items, money)
  out.down(5)
  lightRule(out)
  out.down(10)
  await writeTotals(out, receipt, money)
  await writePayment(out, receipt, money)
  out.down(15)
  await writeFoot(out, receipt)

  return out.toBlob()
}
