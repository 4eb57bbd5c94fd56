/*
 * Chooses how a receipt reaches a thermal printer by the kind of shell. In a browser the transport
 * lists no printers and rejects each print, pointing to the PDF; elsewhere it imports the matching
 * device module inside the call, so a browser doesn't load either one.
 */
import { PrintUnavailableError, type ReceiptTransport } from '@/devices/receipt-printer'
import { getShellKind, nativeAppsPhrase } from '@/foundation/runtime/shell-kind'

export const browserReceiptTransport: ReceiptTransport = {
  isAvailable: () => false,
  listPrinters: async () => [],
  async print() {
    throw new PrintUnavailableError(
      `Printing a receipt to a thermal printer needs ${nativeAppsPhrase()}. In a browser, use the PDF receipt instead.`,
    )
  },
}

/**
 * Reached only through `shellReceiptTransport`, which `getReceiptTransport` hands out outside a
 * browser, so whatever isn't 'desktop' counts as a phone here.
 */
async function loadTransport(): Promise<ReceiptTransport> {
  return getShellKind() === 'desktop'
    ? (await import('@/devices/desktop-printers')).desktopTransport
    : (await import('@/devices/phone-printers')).mobileTransport
}

/** What the shell needs for printing loads with the first printer. */
const shellReceiptTransport: ReceiptTransport = {
  isAvailable: () => true,
  listPrinters: async () => (await loadTransport()).listPrinters(),
  print: async (printer, data) => (await loadTransport()).print(printer, data),
}

export const isPrintingAvailable = () => getShellKind() !== 'browser'

export const getReceiptTransport = (): ReceiptTransport =>
  isPrintingAvailable() ? shellReceiptTransport : browserReceiptTransport
