import { useState } from 'react'
import type { ReceiptPrinter } from '@/devices/receipt-printer'
import { detectPrinters, printTestReceipt } from '@/devices/receipt-printing'
import { formatCount } from '@/foundation/text/plural'
import { useNotify } from '@/ui/use-notify'

const getErrorMessage = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** The printers that this device reaches, and a page to try one with. */
export function usePrinters() {
  const [printers, setPrinters] = useState<ReceiptPrinter[]>([])
  const [detecting, setDetecting] = useState(false)
  const [testing, setTesting] = useState(false)
  const { notifyError, notifySuccess, notifyWarning } = useNotify()

  const detect = async () => {
    setDetecting(true)
    try {
      const found = await detectPrinters()
      setPrinters(found)
      if (found.length === 0) {
        notifyWarning('No printers found', 'Check your printer is switched on and connected to this device.')
      } else {
        const names = found.map(({ name }) => name).join(', ')
        notifySuccess(`Found ${formatCount(found.length, 'printer')}`, names)
      }
    } catch (error) {
      notifyError('Failed to detect printers', getErrorMessage(error))
    }
    setDetecting(false)
  }

  const testPrint = async (defaultPrinter: string) => {
    const printerId = defaultPrinter || printers[0]?.id
    if (!printerId) {
      notifyError('No printer selected', 'Please detect printers and select a default printer')
      return
    }
    setTesting(true)
    try {
      const result = await printTestReceipt(printerId)
      if (result.success) notifySuccess('Test receipt sent to printer')
      else notifyError('Test print failed', result.error)
    } catch (error) {
      notifyError('Test print failed', getErrorMessage(error))
    }
    setTesting(false)
  }
  return { printers, detecting, testing, detect, testPrint }
}
