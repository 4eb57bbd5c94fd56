/*
 * Translates printer settings between the stored row and the form, and gives the form its schema
 * and type. `toPrinterForm` fills in defaults where the row or a column is missing, and
 * `toPrinterRow` replaces empty numbers before they are stored.
 */
import * as z from 'zod'
import type { RowChanges } from '@/foundation/backend/records'
import type { PrinterSettings } from '@/services/settings/store-settings-service'

/**
 * Null stands for a number field left empty, which the schema lets through.
 */
const margin = z.number().nullable()

export const printerSchema = z.object({
  defaultPrinter: z.string(),
  paperSize: z.string(),
  copies: z.number().nullable(),
  printLogo: z.boolean(),
  printQRCode: z.boolean(),
  printBarcode: z.boolean(),
  footer: z.string(),
  autoprint: z.boolean(),
  printerAddress: z.string(),
  margins: z.object({ top: margin, bottom: margin, left: margin, right: margin }),
})

export type PrinterSettingsForm = z.infer<typeof printerSchema>

/** Also what a store has that never saved any. */
export function toPrinterForm(row?: PrinterSettings): PrinterSettingsForm {
  // `??` replaces only what is missing, so a stored `false` or a margin of 0 survives. `copies`
  // uses `||` instead, which turns a stored 0 into 1 as well.
  return {
    defaultPrinter: row?.default_printer ?? 'thermal',
    paperSize: row?.paper_size ?? '80mm',
    copies: row?.copies || 1,
    printLogo: row?.print_logo ?? true,
    printQRCode: row?.print_qr_code ?? true,
    printBarcode: row?.print_barcode ?? true,
    footer: row?.footer ?? '',
    autoprint: row?.autoprint ?? false,
    printerAddress: row?.printer_address ?? '',
    margins: {
      top: row?.margin_top ?? null,
      bottom: row?.margin_bottom ?? null,
      left: row?.margin_left ?? null,
      right: row?.margin_right ?? null,
    },
  }
}

/**
 * Empty margins are written as 0 and empty copies as 1. A margin that was null in the form
 * therefore reads 0 once it has been saved and loaded again.
 */
export function toPrinterRow(form: PrinterSettingsForm): RowChanges<'printer_settings'> {
  return {
    default_printer: form.defaultPrinter,
    paper_size: form.paperSize,
    copies: form.copies ?? 1,
    print_logo: form.printLogo,
    print_qr_code: form.printQRCode,
    print_barcode: form.printBarcode,
    footer: form.footer,
    autoprint: form.autoprint,
    printer_address: form.printerAddress,
    margin_top: form.margins.top ?? 0,
    margin_bottom: form.margins.bottom ?? 0,
    margin_left: form.margins.left ?? 0,
    margin_right: form.margins.right ?? 0,
  }
}
