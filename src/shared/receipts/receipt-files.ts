import { saveFile } from '@/foundation/files/save-file'
import { DEFAULT_STORE_TIME_ZONE } from '@/foundation/locale/default-time-zone'
import { getStoreDay } from '@/services/reports/report-periods'
import type { ReceiptData } from '@/shared/receipts/receipt-data'

/** The PDF library and its fonts load with the first receipt. */
async function build(receipt: ReceiptData): Promise<Blob> {
  const { buildReceiptPdf } = await import('@/shared/receipts/receipt-pdf')
  return buildReceiptPdf(receipt)
}

let clearLast = () => {}

/** Opens the print dialog on the receipt, and doesn't wait for it. */
export async function printReceiptPdf(receipt: ReceiptData): Promise<void> {
  // A browser that can't show a PDF, as on phones, would save it once more, under a name that says nothing.
  if (!navigator.pdfViewerEnabled) return
  const url = URL.createObjectURL(await build(receipt))
  const frame = document.createElement('iframe')
  frame.style.display = 'none'
  frame.src = url
  // The frame is not given the focus: it would keep the scanner's keys from the till.
  frame.addEventListener('load', () => {
    for (let copy = 0; copy < (receipt.printerSettings?.copies ?? 1); copy++) frame.contentWindow?.print()
  })
  // The dialog closes with its frame, so the frame stays until the next receipt.
  clearLast()
  clearLast = () => {
    frame.remove()
    URL.revokeObjectURL(url)
  }
  document.body.append(frame)
}

export async function downloadReceiptPdf(receipt: ReceiptData): Promise<void> {
  const { transactionId, saleTimestamp, storeDetails } = receipt
  const day = getStoreDay(storeDetails?.timeZone ?? DEFAULT_STORE_TIME_ZONE, {
    at: saleTimestamp ? Date.parse(saleTimestamp) : undefined,
  })
  const fileName = `receipt-${transactionId}-${day}.pdf`
  try {
    saveFile(new File([await build(receipt)], fileName, { type: 'application/pdf' }))
  } catch (error) {
    console.error('Error downloading receipt:', error)
    throw new Error('Failed to download receipt')
  }
}
