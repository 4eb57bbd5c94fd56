/*
 * Keeps the printers found on this device and offers two actions, detecting and test printing,
 * each as a mutation with its own busy flag and toasts. Detecting fills the list, and the test
 * print falls back on that list when no default is given.
 */
import { useState } from 'react'
import type { ReceiptPrinter } from '@/devices/receipt-printer'
import { detectPrinters, printTestReceipt } from '@/devices/receipt-printing'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { toastError } from '@/ui/toast'

const getErrorMessage = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** Detects this device's printers and prints a test receipt. */
export function usePrinters() {
  // Replaced as a whole by each successful detection, also by an empty one; a failed detection
  // leaves the earlier list standing.
  const [printers, setPrinters] = useState<ReceiptPrinter[]>([])

  const detection = useAppMutation({
    mutationFn: () => detectPrinters(),
    onSuccess: setPrinters,
    successToast: (foundPrinters) =>
      foundPrinters.length === 0
        ? {
            title: 'No printers found',
            description: 'Check your printer is switched on and connected to this device.',
            variant: 'warning',
          }
        : {
            title: `Found ${formatCount(foundPrinters.length, 'printer')}`,
            description: foundPrinters.map(({ name }) => name).join(', '),
            variant: 'success',
          },
    errorToast: (error) => ({ title: 'Failed to detect printers', description: getErrorMessage(error) }),
  })
  const test = useAppMutation({
    mutationFn: async (printerId: string) => {
      const result = await printTestReceipt(printerId)
      // A refused print comes back as a result and not as an exception. Throwing turns it into a
      // failed mutation, so the error toast appears in place of the success one.
      if (!result.success) throw new Error(result.error)
    },
    successToast: 'Test receipt sent to printer',
    errorToast: (error) => ({ title: 'Test print failed', description: getErrorMessage(error) }),
  })

  function testPrint(defaultPrinter: string) {
    // An empty default falls through to the first detected printer: '' with printers a and b
    // prints on a, '' with none gives the toast.
    const printerId = defaultPrinter || printers[0]?.id
    if (printerId) test.mutate(printerId)
    else toastError('No printer selected', 'Please detect printers and select a default printer')
  }
  return {
    printers,
    detecting: detection.isPending,
    testing: test.isPending,
    detect: () => detection.mutate(),
    testPrint,
  }
}
