/*
 * Turns a finished sale into an ordered list of ESC/POS command strings, and builds a fixed page
 * for trying out a printer. Paper size decides the characters a line, and nearly all rows, rules
 * and wrapped paragraphs are laid out to that number. Amounts go through one formatter whose
 * currency is first made printable. Nothing is sent from here: the caller gets the strings and has
 * to print them in order, because alignment and text size stay in force until a later command
 * changes them.
 */
import {
  ESC_POS_ALIGN,
  ESC_POS_BARCODE_TYPE,
  ESC_POS_TEXT_SIZE,
  escposBarcode,
  escposBold,
  escposFeedAndCut,
  escposInit,
  escposItemLine,
  escposLabelValue,
  escposNewLines,
  escposOpenDrawer,
  escposParagraph,
  escposQrCode,
  escposRule,
  escposText,
} from '@/devices/escpos'
import { getReceiptUrl } from '@/devices/receipt-url'
import type { ThermalPrintSettings, ThermalReceipt } from '@/devices/thermal-receipt-data'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { type CurrencyDescriptor, DEFAULT_CURRENCY, formatMoney } from '@/foundation/money/money'
import { serverNow } from '@/foundation/runtime/server-clock'
import { knownPaymentLabel } from '@/services/payments/payment-methods'

/**
 * Keys are matched exactly, so a paper size that isn't listed here gets 42 characters, the same as
 * '80mm'.
 */
const LINE_WIDTHS: Record<string, number> = { '58mm': 32, '80mm': 42, a4: 80 }

/** Characters a line. */
export const receiptLineWidth = (paperSize: string) => LINE_WIDTHS[paperSize] ?? 42

export function thermalPaymentMethodLabel(method: string | null | undefined): string {
  // A sale without a method gives an empty text, so the receipt still prints its payment row, with
  // nothing as the value.
  if (!method) return ''
  // The lookup ignores case. A method without a known label is made readable instead:
  // 'bank_transfer' would become 'bank transfer' and then 'BANK TRANSFER'.
  const label = knownPaymentLabel(method.toLowerCase()) ?? method.replace(/[\s_-]+/g, ' ').trim()
  return label.toUpperCase()
}

/** Replaces a currency symbol that printers lack with the currency's code. */
function printableCurrency(currency: CurrencyDescriptor): CurrencyDescriptor {
  // The pattern takes the printable ASCII characters, from space to tilde. '$' therefore stays,
  // while '€' is replaced by 'EUR'. The copy leaves the caller's descriptor as it was.
  return /^[ -~]*$/.test(currency.symbol) ? currency : { ...currency, symbol: currency.code }
}

/** A code that can't be made is left out, and the rest of the receipt stands. */
function guarded(subject: string, make: () => string[]): string[] {
  try {
    // The commands have to be made inside this callback: an array built beforehand would throw
    // before the try begins. They also come all or none, so a QR code that fails takes its caption
    // with it.
    return make()
  } catch (error) {
    console.warn(`Failed to generate ${subject}:`, error)
    return []
  }
}

/** A sale's receipt as the commands that print it. */
export function buildEscPosReceipt(receipt: ThermalReceipt, settings: ThermalPrintSettings): string[] {
  const width = receiptLineWidth(settings.paperSize)
  const currency = printableCurrency(receipt.currency ?? DEFAULT_CURRENCY)
  const money = (amount: number) => formatMoney(amount, currency)
  const row = (label: string, value: string) => escposLabelValue(label, value, width)
  const { store, discount, tax, taxRate } = receipt
  // Case doesn't matter here. This one flag decides whether the paid amount and the change are
  // printed and whether the drawer opens.
  const isCash = receipt.paymentMethod?.toLowerCase() === 'cash'
  const taxLabel = receipt.isTaxIncluded ? 'Tax included' : 'Tax'
  // The barcode holds digits only and needs at least 8 of them. 'INV-2024-00017' gives
  // '202400017', which is 9 digits and is printed; 'R-1234' gives 4 and gets no barcode.
  const digits = receipt.receiptNumber.replace(/\D/g, '')

  // Optional parts spread an empty array, so they leave no blank line behind. The store's name
  // wraps at half the width because double-size characters take two columns: 21 on a line of 42.
  // The total is only double in height, so its row keeps the full width. Each enlarged part is
  // followed by the command for normal size, or what comes after would print large too. The drawer
  // command comes last, after the cut.
  return [
    escposInit(),
    ESC_POS_ALIGN.CENTER,
    ESC_POS_TEXT_SIZE.DOUBLE,
    escposBold(escposParagraph(store.name.toUpperCase(), width / 2)),
    ESC_POS_TEXT_SIZE.NORMAL,
    ...(store.address ? [escposParagraph(store.address, width)] : []),
    ...(store.phone ? [escposText(`Tel: ${store.phone}`)] : []),
    ...(store.email ? [escposText(`Email: ${store.email}`)] : []),
    ...(store.taxId ? [escposText(`PIN: ${store.taxId}`)] : []),
    escposNewLines(),
    ESC_POS_ALIGN.LEFT,
    escposRule('=', width),
    row('Receipt #', receipt.receiptNumber),
    row(
      'Date',
      receipt.timeZone ? formatStoreDateTime(receipt.date, receipt.timeZone) : receipt.date.toLocaleString(),
    ),
    ...(receipt.cashier ? [row('Cashier', receipt.cashier)] : []),
    ...(receipt.customerName ? [row('Customer', receipt.customerName)] : []),
    escposRule('=', width),
    ESC_POS_TEXT_SIZE.NORMAL,
    ...receipt.items.flatMap((item) => [
      escposItemLine(item.quantity, item.name, money(item.total), width),
      ...(item.unitCodes?.length ? [escposParagraph(`S/N ${item.unitCodes.join(', ')}`, width)] : []),
      ...(item.discount && item.discount > 0 ? [escposText(`  Discount: -${money(item.discount)}`)] : []),
    ]),
    escposRule('-', width),
    row('Subtotal:', money(receipt.subtotal)),
    ...(discount > 0 ? [row('Discount:', `-${money(discount)}`)] : []),
    ...(tax > 0
      ? [row(taxRate === undefined ? `${taxLabel}:` : `${taxLabel} (${taxRate}%):`, money(tax))]
      : []),
    escposRule('=', width),
    ESC_POS_TEXT_SIZE.DOUBLE_HEIGHT,
    escposBold(row('TOTAL:', money(receipt.total))),
    ESC_POS_TEXT_SIZE.NORMAL,
    escposRule('=', width),
    escposNewLines(),
    row('Payment Method:', thermalPaymentMethodLabel(receipt.paymentMethod)),
    ...(isCash && receipt.amountPaid ? [row('Amount Paid:', money(receipt.amountPaid))] : []),
    ...(isCash && receipt.changeGiven ? [row('Change:', money(receipt.changeGiven))] : []),
    ...(receipt.notes ? [escposNewLines(), escposParagraph(receipt.notes, width)] : []),
    escposNewLines(),
    ESC_POS_ALIGN.CENTER,
    ...(settings.footer ? [escposParagraph(settings.footer, width), escposNewLines()] : []),
    ...(settings.printBarcode && digits.length >= 8
      ? guarded('barcode', () => [escposBarcode(digits, ESC_POS_BARCODE_TYPE.CODE128), escposNewLines()])
      : []),
    ...(settings.printQRCode
      ? guarded('QR code', () => [
          escposQrCode(getReceiptUrl(receipt.saleId), 6),
          escposText('Scan for receipt details'),
          escposNewLines(),
        ])
      : []),
    ESC_POS_ALIGN.CENTER,
    escposText('Thank you for your business!'),
    escposText('Please come again'),
    escposNewLines(3),
    escposFeedAndCut(),
    ...(isCash ? [escposOpenDrawer()] : []),
  ]
}

/** A page that shows whether a printer works. */
export function buildTestReceipt(timeZone?: string): string[] {
  // It ends with the same feed and cut as a sale's receipt, but has no drawer command, so trying
  // out a printer doesn't open the till.
  return [
    escposInit(),
    ESC_POS_ALIGN.CENTER,
    ESC_POS_TEXT_SIZE.DOUBLE,
    escposBold('TEST RECEIPT'),
    ESC_POS_TEXT_SIZE.NORMAL,
    escposNewLines(),
    escposText('Printer is working correctly'),
    escposText(formatStoreDateTime(serverNow(), timeZone)),
    escposNewLines(),
    ESC_POS_ALIGN.LEFT,
    escposRule(),
    escposText('If you can read this, your printer'),
    escposText('is properly configured!'),
    escposRule(),
    escposNewLines(3),
    escposFeedAndCut(),
  ]
}
