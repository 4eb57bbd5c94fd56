/*
 * Lists printers and prints receipts through Tauri commands, and turns their failures into
 * PrintUnavailableError.
 */
import { invoke } from '@tauri-apps/api/core'
import {
  PrintUnavailableError,
  type ReceiptPrinter,
  type ReceiptTransport,
  toBytes,
} from '@/devices/receipt-printer'

/** The printers of this computer, by the shell's own commands. */
export const desktopTransport: ReceiptTransport = {
  isAvailable: () => true,

  async listPrinters() {
    try {
      return await invoke<ReceiptPrinter[]>('list_printers')
    } catch {
      throw new PrintUnavailableError('Could not read the printers installed on this computer.')
    }
  },

  async print(printer, data) {
    try {
      // The bytes go as a plain array of numbers, which JSON can carry as a list.
      await invoke('print_escpos', { printerId: printer.id, bytes: Array.from(toBytes(data)) })
    } catch (error) {
      // A Tauri command can reject with a bare string, which is then shown; anything else gets the
      // general text.
      const hasMessage = typeof error === 'string' && error !== ''
      throw new PrintUnavailableError(hasMessage ? error : 'The receipt could not be printed.')
    }
  },
}
