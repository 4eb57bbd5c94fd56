export interface ReceiptPrinter {
  id: string
  name: string
  isSystemDefault?: boolean
}

/** A way to the receipt printers that this host reaches. */
export interface ReceiptTransport {
  isAvailable(): boolean
  listPrinters(): Promise<ReceiptPrinter[]>
  /** Each character of the data is one byte for the printer. */
  print(printer: ReceiptPrinter, data: string): Promise<void>
}

/** Its message is meant for the cashier. */
export class PrintUnavailableError extends Error {
  override readonly name = 'PrintUnavailableError'
}

export const toBytes = (data: string) => Uint8Array.from(data, (character) => character.charCodeAt(0))
