/*
 * Does what follows a committed sale: `finishSale` writes the audit entry, works out the receipt
 * lines and subtotal once, reads the printer settings, prints a slip if the store wants one and
 * then makes the PDF. Slip and PDF get the same lines and subtotal, so they can't differ in these.
 * The settings, the slip and the PDF each catch their own errors, so a failure in one doesn't keep
 * the next from running. `loadReceipts` stands apart from this chain and has to run earlier.
 */
import { isPrintingAvailable } from '@/devices/receipt-transport'
import type { ThermalReceipt } from '@/devices/thermal-receipt-data'
import { type CurrencyDescriptor, roundToCents } from '@/foundation/money/money'
import { formatCount } from '@/foundation/text/plural'
import { logAuditEvent } from '@/foundation/users/audit-log-service'
import {
  type CartItem,
  cartSubtotal,
  fullName,
  lineAmount,
  type StoreDetails,
} from '@/services/checkout/cart'
import type { PosPaymentDetails } from '@/services/checkout/sale-payload'
import { getPrinterSettings, type PrinterSettings } from '@/services/settings/store-settings-service'
import type { ReceiptData, ReceiptItem } from '@/shared/receipts/receipt-data'
import { downloadReceiptPdf, printReceiptPdf } from '@/shared/receipts/receipt-files'
import { receiptLayout } from '@/shared/receipts/receipt-rules'
import { toastError } from '@/ui/toast'

/** A sale that the backend has just committed. */
export interface FinishedSale {
  /**
   * Also serves as the receipt number on the slip and the transaction id on the PDF.
   */
  saleId: string
  storeId: string
  /** Without what an offer gave away: that is in the details. */
  cartItems: Pick<
    CartItem,
    'name' | 'variant_name' | 'variant_attributes' | 'quantity' | 'price' | 'scannedBarcodes'
  >[]
  /**
   * Amounts here are taken as they are: apart from the subtotal, line totals and sum of discounts,
   * nothing is worked out again for the receipts.
   */
  details: PosPaymentDetails
  /** As the commit recorded it. */
  actualPaymentMethod: string
  /**
   * With null, the slip is headed "Store" and has no time zone, and the PDF gets no store details.
   */
  storeDetails: StoreDetails | null
  /**
   * Without a name the slip leaves the cashier out, while the PDF says "System".
   */
  processedByName: string | null
  saleTimestamp: string
  /** Null for a walk-in customer. */
  customerName: string | null
  customerPhone: string | null
  currency: CurrencyDescriptor
}

/**
 * A missing discount counts as 0. Rounding comes after the sum, because adding fractions leaves a
 * remainder: 0.1 + 0.2 gives 0.30000000000000004, not 0.3.
 */
const discountsOf = (details: PosPaymentDetails) =>
  roundToCents(
    (details.promotionDiscount || 0) +
      (details.campaignDiscount || 0) +
      (details.automationDiscount || 0) +
      (details.giftCardDiscount || 0),
  )

async function recordSale({
  saleId,
  storeId,
  cartItems,
  details,
  actualPaymentMethod,
  customerName,
}: FinishedSale) {
  const discounts = discountsOf(details)
  const customer = customerName ? ` to ${customerName}` : ' (walk-in)'
  // Counts cart lines, not units, and leaves out free items: five coffees on one line are "1
  // item".
  const items = formatCount(cartItems.length, 'item')
  // Stays empty without a discount, so that the summary doesn't end in "discounts 0".
  const less = discounts > 0 ? `, discounts ${discounts.toLocaleString()}` : ''
  await logAuditEvent(storeId, {
    action: 'sale.completed',
    entityType: 'sales',
    entityId: saleId,
    entityLabel: `#${saleId}`,
    summary: `Sale for ${details.total.toLocaleString()}${customer} — ${items}, paid by ${actualPaymentMethod}${less}`,
    metadata: {
      total: details.total,
      item_count: cartItems.length,
      payment_method: actualPaymentMethod,
      discounts,
      customer_name: customerName,
    },
  })
}

/** What was sold and, free of charge, what came with it. */
function receiptItems({ cartItems, details }: FinishedSale): ReceiptItem[] {
  // Paid lines come first, then the free ones at price 0, so the lines still add up to the
  // subtotal, which is taken from the cart alone. `Number` makes sure that the receipts calculate
  // with a numeric price.
  return [
    ...cartItems.map((line) => ({
      name: fullName(line),
      quantity: line.quantity,
      price: Number(line.price),
      unitCodes: line.scannedBarcodes,
    })),
    ...(details.freeItems ?? []).map(({ name, quantity, scannedBarcodes }) => ({
      name,
      quantity,
      price: 0,
      isFree: true,
      unitCodes: scannedBarcodes,
    })),
  ]
}

/**
 * Maps the sale to the data of the till's slip. Empty names become undefined or a general wording,
 * so no blank field is passed on.
 */
function toThermalReceipt(sale: FinishedSale, items: ReceiptItem[], subtotal: number): ThermalReceipt {
  const { saleId, details, storeDetails } = sale
  // Decided by the method in the details, though the slip names `actualPaymentMethod`. Only cash
  // has an amount paid and change; a paid amount of 0 is dropped, but change of 0 is kept.
  const isCash = details.method === 'cash'
  return {
    store: {
      name: storeDetails?.storeName || 'Store',
      address: storeDetails?.address,
      phone: storeDetails?.phone,
      email: storeDetails?.email,
    },
    saleId,
    receiptNumber: saleId,
    date: new Date(sale.saleTimestamp),
    timeZone: storeDetails?.timeZone,
    cashier: sale.processedByName || undefined,
    customerName: sale.customerName || 'Walk-in customer',
    customerPhone: sale.customerPhone || undefined,
    items: items.map(({ name, quantity, price, unitCodes }) => ({
      name,
      quantity,
      price,
      total: lineAmount({ price, quantity }),
      unitCodes,
    })),
    subtotal,
    discount: discountsOf(details),
    tax: details.tax || 0,
    isTaxIncluded: details.pricesIncludeTax,
    total: details.total,
    paymentMethod: sale.actualPaymentMethod,
    amountPaid: (isCash && details.amountPaid) || undefined,
    changeGiven: isCash ? details.change : undefined,
    currency: sale.currency,
  }
}

/**
 * Gives undefined both when loading fails and when no row belongs to the store. The caller then
 * prints no slip, and the PDF gets no printer settings.
 */
async function printerOf(storeId: string): Promise<PrinterSettings | undefined> {
  try {
    const settings = await getPrinterSettings(storeId)
    // Matched by id, so that a row of another store is never used.
    return settings.find(({ store_id }) => store_id === storeId)
  } catch (error) {
    console.error('Error printing receipt:', error)
    return undefined
  }
}

/** For stores that print a receipt with every sale. The cashier is not told when the printer fails. */
async function printReceipt(sale: FinishedSale, items: ReceiptItem[], subtotal: number) {
  try {
    // Imported inside the `try`, so that a script that fails to load is handled like a printer
    // that fails.
    const { printSaleReceipt } = await import('@/devices/receipt-printing')
    await printSaleReceipt(toThermalReceipt(sale, items, subtotal))
  } catch (error) {
    console.error('Error printing receipt:', error)
  }
}

/**
 * Loads what `finishSale` needs. The till calls it before the payment: an update of the program takes the scripts of the
 * version that is open away.
 */
export const loadReceipts = () =>
  Promise.all([
    import('@/shared/receipts/receipt-pdf'),
    isPrintingAvailable() && import('@/devices/receipt-printing').then(({ loadBuilder }) => loadBuilder()),
  ])

/**
 * Makes the PDF whether or not a slip was printed. Unlike a failed slip, a failure here is shown
 * to the cashier.
 */
async function downloadPdf(
  sale: FinishedSale,
  items: ReceiptItem[],
  subtotal: number,
  printer: PrinterSettings | undefined,
) {
  const { saleId, details, saleTimestamp } = sale
  const receipt: ReceiptData = {
    items,
    subtotal,
    tax: details.tax || 0,
    total: details.total,
    paymentMethod: sale.actualPaymentMethod,
    paymentDetails: details,
    storeDetails: sale.storeDetails ?? undefined,
    transactionId: saleId,
    saleTimestamp,
    servedByUser: sale.processedByName || 'System',
    pricesIncludeTax: details.pricesIncludeTax,
    taxRate: details.taxRate,
    currency: sale.currency,
    printerSettings: receiptLayout(printer),
  }
  try {
    // One after the other: if printing rejects, the download is not tried and the message below
    // appears.
    await printReceiptPdf(receipt)
    await downloadReceiptPdf(receipt)
  } catch (error) {
    console.error('Error downloading receipt:', error)
    toastError(
      'The sale is saved, but its receipt could not be made',
      'You find the receipt under Sales. Reload this page before the next sale.',
    )
  }
}

/** Records a committed sale and issues its receipts. Never rejects, because the sale is already committed. */
export async function finishSale(sale: FinishedSale): Promise<void> {
  await recordSale(sale)
  const items = receiptItems(sale)
  // Taken before discounts and without free items: 5 × 260 gives 1300, even where the total is
  // 1250.
  const subtotal = cartSubtotal(sale.cartItems)
  const printer = await printerOf(sale.storeId)
  // Awaited, so the slip is done or has failed before work on the PDF begins.
  if (printer?.autoprint) await printReceipt(sale, items, subtotal)
  await downloadPdf(sale, items, subtotal, printer)
}
