/*
 * Puts a fake Tauri bridge on the global object, whose `invoke` answers with the given printers or
 * decodes the bytes of a print. The returned array fills as jobs arrive, so tests can look at it
 * afterwards.
 */
import { vi } from 'vitest'
import { type Printout, readEscPos } from '@/devices/testing/read-escpos'
import type { ReceiptPrinter } from '../receipt-printer'

/** Stands in for the desktop shell with these printers, and keeps what they print. */
export function openDesktopShell(printers: ReceiptPrinter[]) {
  const printed: { printerId: string; printout: Printout }[] = []
  async function invoke(
    command: string,
    { printerId = '', bytes = [] }: { printerId?: string; bytes?: number[] },
  ) {
    if (command === 'list_printers') return printers
    if (command !== 'print_escpos') throw new Error(`unknown command ${command}`)
    // Rejects with a bare string instead of an `Error`.
    if (printerId === 'jammed') throw 'Paper jam'
    printed.push({ printerId, printout: readEscPos([String.fromCharCode(...bytes)]) })
    return null
  }
  vi.stubGlobal('__TAURI_INTERNALS__', { invoke })
  vi.stubGlobal('window', globalThis)
  return printed
}
