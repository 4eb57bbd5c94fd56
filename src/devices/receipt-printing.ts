import type { ReceiptPrinter } from '@/devices/receipt-printer'
import { getReceiptTransport } from '@/devices/receipt-transport'
import type { ThermalPrintSettings, ThermalReceipt } from '@/devices/thermal-receipt-data'
import { backendClient, getGlobalStoreContext } from '@/foundation/backend/backend-client'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import type { NewRow } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { nativeAppsPhrase } from '@/foundation/runtime/shell-kind'
import { getPrinterSettings, type PrinterSettings } from '@/services/settings/store-settings-service'

type PrintedReceiptLog = NewRow<'printed_receipts_log'>

export interface PrintContext {
  userId: string
  storeId: string
}

export type PrintResult = { success: true; receiptLogId?: string } | { success: false; error: string }

export interface PrintOptions {
  /** Puts the print into the store's log. */
  saleId?: string
  /** Another printer than the store's settings name. */
  printerId?: string
  userId?: string
  isReprint?: boolean
}

export const DEFAULT_THERMAL_SETTINGS: ThermalPrintSettings = {
  paperSize: '80mm',
  printLogo: true,
  printQRCode: true,
  printBarcode: true,
  footer: '',
}

/** What a store's settings hold before anyone has chosen a printer. */
const NO_PRINTER = 'thermal'

const chosenPrinter = (id: string | null | undefined) => {
  const trimmedId = id?.trim()
  return trimmedId && trimmedId !== NO_PRINTER ? trimmedId : undefined
}

const getErrorMessage = (error: unknown) =>
  normalizeBackendError(error).message || 'The receipt could not be printed.'

/** For whom and for which store receipts are printed now: the open store, else the person's own. */
export async function getPrintContext(): Promise<PrintContext | null> {
  const { data } = await backendClient.auth.getSession()
  const userId = data.session?.user.id
  if (!userId) return null
  const open = getGlobalStoreContext()
  if (open) return { userId, storeId: open }
  const { data: user } = await backendClient.from('users').select('store_id').eq('id', userId).maybeSingle()
  return user?.store_id ? { userId, storeId: user.store_id } : null
}

/** The printers that the host reaches now; none where it reaches none or can't say. */
export async function detectPrinters(): Promise<ReceiptPrinter[]> {
  const transport = getReceiptTransport()
  if (!transport.isAvailable()) return []
  try {
    return await transport.listPrinters()
  } catch (error) {
    console.error('[Printer] could not list printers:', error)
    return []
  }
}

const toThermalSettings = (row: PrinterSettings): ThermalPrintSettings => ({
  paperSize: row.paper_size || DEFAULT_THERMAL_SETTINGS.paperSize,
  printLogo: row.print_logo ?? true,
  printQRCode: row.print_qr_code ?? true,
  printBarcode: row.print_barcode ?? true,
  footer: row.footer ?? '',
})

export async function loadThermalPrintSettings(
  storeId?: string,
): Promise<{ settings: ThermalPrintSettings; savedPrinterId: string | undefined }> {
  const [row] = storeId ? await getPrinterSettings(storeId) : []
  if (!row) return { settings: DEFAULT_THERMAL_SETTINGS, savedPrinterId: undefined }
  return {
    settings: toThermalSettings(row),
    savedPrinterId: chosenPrinter(row.printer_address) ?? chosenPrinter(row.default_printer),
  }
}

/** The saved printer and no other, or without one the printer that there can be no doubt about. */
export async function choosePrinter(savedPrinterId?: string): Promise<ReceiptPrinter> {
  const transport = getReceiptTransport()
  if (!transport.isAvailable()) throw new Error(`Printing a receipt needs ${nativeAppsPhrase()}.`)
  const printers = await transport.listPrinters()
  if (printers.length === 0) throw new Error('No printer was found. Check it is connected and switched on.')
  if (savedPrinterId) {
    const savedPrinter = printers.find(({ id }) => id === savedPrinterId)
    if (savedPrinter) return savedPrinter
    throw new Error(
      'The printer saved in your settings was not found. Choose it again in Settings → Printer.',
    )
  }
  const printer = printers.find(({ isSystemDefault }) => isSystemDefault) ?? printers[0]
  if (printer && (printer.isSystemDefault || printers.length === 1)) return printer
  throw new Error('Several printers are available. Choose one in Settings → Printer.')
}

/** Notes a print of a sale, and returns the note's id. Never throws. */
export async function logPrintedReceipt(
  saleId: string,
  printerName: string,
  status: 'success' | 'failed',
  userId?: string,
  errorMessage?: string,
  isReprint = false,
): Promise<string | undefined> {
  try {
    const context = await getPrintContext()
    if (!context) return undefined
    const row: PrintedReceiptLog = {
      store_id: context.storeId,
      sale_id: saleId,
      printer_name: printerName,
      print_status: status,
      error_message: errorMessage ?? null,
      printed_by: userId ?? context.userId,
      is_reprint: isReprint,
    }
    const data = unwrap(await backendClient.from('printed_receipts_log').insert(row).select('id').single())
    return data.id
  } catch (error) {
    console.error('[Printer] could not log print:', error)
    return undefined
  }
}

/** Sends a receipt's commands to the printer. Never throws: the result says what went wrong. */
export async function sendReceiptToPrinter(
  commands: string[],
  { saleId, printerId, userId, isReprint }: PrintOptions = {},
): Promise<PrintResult> {
  let printer: ReceiptPrinter | undefined
  try {
    const context = await getPrintContext()
    const { savedPrinterId } = await loadThermalPrintSettings(context?.storeId)
    printer = await choosePrinter(chosenPrinter(printerId) ?? savedPrinterId)
    await getReceiptTransport().print(printer, commands.join(''))
  } catch (error) {
    const message = getErrorMessage(error)
    if (saleId) {
      await logPrintedReceipt(saleId, printer?.name ?? 'unknown', 'failed', userId, message, isReprint)
    }
    console.error('[Printer] print failed:', message)
    return { success: false, error: message }
  }
  const receiptLogId = saleId
    ? await logPrintedReceipt(saleId, printer.name, 'success', userId, undefined, isReprint)
    : undefined
  return { success: true, receiptLogId }
}

/** The builder loads with the first receipt, or ahead of it. */
export const loadBuilder = () => import('@/devices/thermal-receipt')

export async function printSaleReceipt(
  receipt: ThermalReceipt,
  printerId?: string,
  userId?: string,
): Promise<PrintResult> {
  const context = await getPrintContext()
  const { settings } = await loadThermalPrintSettings(context?.storeId)
  const { buildEscPosReceipt } = await loadBuilder()
  return sendReceiptToPrinter(buildEscPosReceipt(receipt, settings), {
    saleId: receipt.saleId,
    printerId,
    userId,
  })
}

export async function printTestReceipt(printerId: string): Promise<PrintResult> {
  const { buildTestReceipt } = await loadBuilder()
  return sendReceiptToPrinter(buildTestReceipt(), { printerId })
}
