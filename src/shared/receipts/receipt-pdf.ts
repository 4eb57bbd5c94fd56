import { PDFDocument, type PDFImage, type PDFPage } from '@cantoo/pdf-lib'
import { toDataURL } from 'qrcode'
import { getReceiptUrl } from '@/devices/receipt-url'
import { drawWithin } from '@/foundation/files/draw-within'
import { DEFAULT_CURRENCY, formatMoney } from '@/foundation/money/money'
import { settings } from '@/foundation/runtime/settings'
import { lineAmount } from '@/services/checkout/cart'
import { lettersOf } from '@/shared/pdf/letters'
import { createSheet, grey, type Sheet } from '@/shared/receipts/pdf-sheet'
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

type Money = (amount: number) => string

const ROW = { label: { size: 10 }, value: { size: 10 }, leading: 14 }
const LOGO_SIZE = 60
/** As sharp as a printer gets in the logo's box. */
const LOGO_PIXELS = 250
/** A larger logo is scaled down, or it would slow every sale and swell every file. */
const LOGO_BYTES = 50_000
const LOGO_TIMEOUT_MS = 4000
const QR_SIZE = 50
const BARCODE_HEIGHT = 25

const heavyRule = (sheet: Sheet) => sheet.rule(1, grey(0))
const lightRule = (sheet: Sheet) => sheet.rule(0.5, grey(0.5))

/** Any picture that the browser can show, as one that a PDF can hold. */
async function toPng(picture: Blob): Promise<ArrayBuffer> {
  const canvas = await drawWithin(picture, LOGO_PIXELS)
  return (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer()
}

async function embedLogo(document: PDFDocument, url: string): Promise<PDFImage | null> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(LOGO_TIMEOUT_MS) })
    if (!response.ok) throw new Error(`the server answered ${response.status}`)
    const picture = await response.blob()
    const bytes = new Uint8Array(await picture.arrayBuffer())
    if (bytes.length <= LOGO_BYTES) {
      if (bytes[0] === 0xff && bytes[1] === 0xd8) return await document.embedJpg(bytes)
      if (bytes[0] === 0x89 && bytes[1] === 0x50) return await document.embedPng(bytes)
    }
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
    page.drawRectangle({ ...box, color: grey(0.9) })
    page.drawText('QR Code', { x: x + 8, y: top - size / 2, size: 8 })
  }
}

async function writeHeader(sheet: Sheet, document: PDFDocument, store: ReceiptData['storeDetails'] = {}) {
  const logo = store.logo ? await embedLogo(document, store.logo) : null
  if (logo) {
    const size = logo.scaleToFit(LOGO_SIZE, LOGO_SIZE)
    const x = (sheet.width - size.width) / 2
    sheet.place((page, y) => page.drawImage(logo, { x, y: y - size.height, ...size }))
    sheet.fall(size.height + 20)
  }
  if (store.storeName) {
    if (!logo) sheet.fall(10)
    await sheet.writeCentred(store.storeName.toUpperCase(), { size: 16, bold: true })
    sheet.fall(5)
  }
  for (const line of [store.address, cityLine(store)]) if (line) await sheet.writeCentred(line, { size: 10 })
  const contacts = [
    store.phone && `Tel: ${store.phone}`,
    store.email && `Email: ${store.email}`,
    store.website,
  ]
  for (const line of contacts) if (line) await sheet.writeCentred(line, { size: 9 })
  sheet.fall(10)
}

async function writeBarcode(sheet: Sheet, id: string) {
  sheet.place((page, y) => drawPseudoBarcode(page, sheet.left, y, sheet.textWidth, BARCODE_HEIGHT, id))
  sheet.fall(BARCODE_HEIGHT + 12)
  // The whole id fits on one line on narrow paper too.
  await sheet.writeCentred(id, { size: sheet.textWidth < 160 ? 7 : 8 })
}

async function writeItem(sheet: Sheet, { name, quantity, price, isFree }: ReceiptItem, money: Money) {
  const letters = lettersOf(name)
  const shown = letters.length > 30 ? `${letters.slice(0, 27).join('')}...` : name
  await sheet.writeLines(shown, { size: 9, bold: isFree }, 12)
  const [unit, amount] = isFree ? ['FREE', 'FREE'] : [money(price), money(lineAmount({ price, quantity }))]
  await sheet.writeRow(`  ${quantity} × ${unit}`, amount, {
    label: { size: 8, bold: isFree, color: grey(0.3) },
    value: { size: 9, bold: isFree },
    leading: 14,
  })
}

async function writeItems(sheet: Sheet, items: ReceiptItem[], money: Money) {
  const head = { size: 9, bold: true }
  await sheet.writeLeft('ITEM', head)
  await sheet.writeLeft('QTY', head, sheet.width - 80 - sheet.left)
  await sheet.writeRight('AMOUNT', head)
  sheet.fall(12)
  lightRule(sheet)
  sheet.fall(8)
  for (const item of items) await writeItem(sheet, item, money)
}

async function writeTotals(sheet: Sheet, receipt: ReceiptData, money: Money) {
  const { subtotal, tax, taxRate = 0, paymentDetails: { giftCardDiscount = 0, ...offers } = {} } = receipt
  const writeDeductions = async (details: ReceiptData['paymentDetails']) => {
    for (const { name, amount } of receiptDeductions(details))
      await sheet.writeRow(`${name}:`, money(-amount), ROW)
  }
  if (receipt.pricesIncludeTax) {
    await sheet.writeRow('Items Total:', money(subtotal), ROW)
    await writeDeductions(offers)
    const small = { size: 8, color: grey(0.4) }
    const part = { label: small, value: small, indent: 10 }
    // Offers lower the tax, while a gift card pays it.
    const net = receipt.total + giftCardDiscount - tax
    await sheet.writeRow('Subtotal (excl. VAT):', money(net), { ...part, leading: 12 })
    await sheet.writeRow(`VAT (${taxRate}%):`, money(tax), { ...part, leading: 14 })
  } else {
    await sheet.writeRow('Subtotal:', money(subtotal), ROW)
    await sheet.writeRow(`Tax (${taxRate}%):`, money(tax), ROW)
    await writeDeductions(offers)
  }
  await writeDeductions({ giftCardDiscount })
  sheet.fall(5)
  heavyRule(sheet)
  sheet.fall(10)
  await sheet.writeRow('TOTAL:', money(receipt.total), { ...ROW, label: { size: 10, bold: true } })
  sheet.fall(10)
}

async function writePayment(sheet: Sheet, { paymentMethod, paymentDetails }: ReceiptData, money: Money) {
  await sheet.writeRow('Payment Method:', paymentMethodLabel(paymentMethod), ROW)
  if (!paymentDetails) return
  const { reference, phoneNumber, transactionCode, change } = paymentDetails
  if (paymentMethod !== 'cash' && reference) {
    sheet.fall(5)
    await sheet.writeLeft('Transaction Ref:', ROW.label)
    sheet.fall(12)
    await sheet.writeLines(reference, { size: 9, color: grey(0.3) }, 12)
  }
  const mobile = [
    ['Phone Number:', phoneNumber && maskPhoneNumber(phoneNumber)],
    ['Transaction Code:', transactionCode],
  ] as const
  for (const [label, value] of mobile) {
    if (paymentMethod !== 'mpesa' || !value) continue
    sheet.fall(5)
    await sheet.writeRow(label, value, ROW)
  }
  if (change && change > 0) await sheet.writeRow('Change:', money(change), ROW)
}

async function writeFoot(sheet: Sheet, document: PDFDocument, receipt: ReceiptData) {
  lightRule(sheet)
  sheet.fall(10)
  if (receipt.servedByUser) {
    await sheet.writeCentred(`You were served by ${receipt.servedByUser}`, { size: 9 })
    sheet.fall(5)
    lightRule(sheet)
    sheet.fall(10)
  }
  await sheet.writeCentred(`POS Software Provider: ${settings.makerUrl.replace(/^https?:\/\//, '')}`, {
    size: 8,
  })
  sheet.fall(10)
  const link = getReceiptUrl(receipt.transactionId || 'unknown')
  const x = (sheet.width - QR_SIZE) / 2
  sheet.place((page, y) => drawReceiptQr(page, document, x, y, QR_SIZE, link), QR_SIZE)
  sheet.fall(QR_SIZE + 10)
  await sheet.writeCentred('Scan for transaction lookup', { size: 7 })
  sheet.fall(10)
  await sheet.writeCentred('Thank you for your business!', { size: 10, bold: true })
  await sheet.writeCentred('Please keep this receipt for your records', { size: 8 })
  const footer = receipt.printerSettings?.footer
  if (!footer) return
  sheet.fall(10)
  await sheet.writeCentred(footer, { size: 8 })
}

/** The customer's receipt, on a page as wide as the paper and as long as the sale. */
export async function buildReceiptPdf(receipt: ReceiptData): Promise<Blob> {
  const document = await PDFDocument.create()
  const sheet = await createSheet(document, pageGeometry(receipt.printerSettings))
  const currency = receipt.currency ?? DEFAULT_CURRENCY
  const money: Money = (amount) => formatMoney(amount, currency)

  await writeHeader(sheet, document, receipt.storeDetails)
  if (receipt.transactionId) await writeBarcode(sheet, receipt.transactionId)
  heavyRule(sheet)
  sheet.fall(15)
  await sheet.writeCentred('SALES RECEIPT', { size: 14, bold: true })
  sheet.fall(5)
  await sheet.writeCentred(
    formatReceiptTime(receipt.saleTimestamp ?? new Date(), receipt.storeDetails?.timeZone),
    { size: 9 },
  )
  sheet.fall(10)
  heavyRule(sheet)
  sheet.fall(15)
  await writeItems(sheet, receipt.items, money)
  sheet.fall(5)
  lightRule(sheet)
  sheet.fall(10)
  await writeTotals(sheet, receipt, money)
  await writePayment(sheet, receipt, money)
  sheet.fall(15)
  await writeFoot(sheet, document, receipt)

  await sheet.draw()
  const bytes = new Uint8Array(await document.save())
  return new Blob([bytes], { type: 'application/pdf' })
}
