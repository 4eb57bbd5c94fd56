import * as z from 'zod'
import type { RowChanges } from '@/foundation/backend/records'
import type { PrinterSettings } from '@/services/settings/store-settings-service'

/** Numbers are held as typed; the inputs' own limits validate them. */
export const printerSchema = z.object({
  defaultPrinter: z.string(),
  paperSize: z.string(),
  copies: z.string(),
  printLogo: z.boolean(),
  printQRCode: z.boolean(),
  printBarcode: z.boolean(),
  footer: z.string(),
  autoprint: z.boolean(),
  printerAddress: z.string(),
  margins: z.object({ top: z.string(), bottom: z.string(), left: z.string(), right: z.string() }),
})

export type PrinterSettingsForm = z.infer<typeof printerSchema>

/** Also what a store has that never saved any. */
export function toPrinterForm(row?: PrinterSettings): PrinterSettingsForm {
  const text = (number: number | null | undefined) => number?.toString() ?? ''
  return {
    defaultPrinter: row?.default_printer ?? 'thermal',
    paperSize: row?.paper_size ?? '80mm',
    copies: text(row?.copies) || '1',
    printLogo: row?.print_logo ?? true,
    printQRCode: row?.print_qr_code ?? true,
    printBarcode: row?.print_barcode ?? true,
    footer: row?.footer ?? '',
    autoprint: row?.autoprint ?? false,
    printerAddress: row?.printer_address ?? '',
    margins: {
      top: text(row?.margin_top),
      bottom: text(row?.margin_bottom),
      left: text(row?.margin_left),
      right: text(row?.margin_right),
    },
  }
}

export function toPrinterRow(form: PrinterSettingsForm): RowChanges<'printer_settings'> {
  return {
    default_printer: form.defaultPrinter,
    paper_size: form.paperSize,
    copies: Number(form.copies),
    print_logo: form.printLogo,
    print_qr_code: form.printQRCode,
    print_barcode: form.printBarcode,
    footer: form.footer,
    autoprint: form.autoprint,
    printer_address: form.printerAddress,
    margin_top: Number(form.margins.top),
    margin_bottom: Number(form.margins.bottom),
    margin_left: Number(form.margins.left),
    margin_right: Number(form.margins.right),
  }
}
