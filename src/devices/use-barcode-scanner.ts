/*
 * Connects a component to the scan listener for as long as it is mounted and enabled. An accepted
 * code goes into state for display and then to the caller's latest handler, while refs let the
 * handler and the listener be reached without starting to listen anew.
 */
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { listenForScans, type ScanOptions } from '@/devices/scan-listener'

const SHOWN_MS = 3000

export interface BarcodeScannerOptions extends ScanOptions {
  onScan: (code: string) => void
  enabled?: boolean
}

/** Listens for a scanner that types its codes like a keyboard, in every shell and browser. */
export function useBarcodeScanner({ onScan, enabled = true, ...options }: BarcodeScannerOptions) {
  // Callers write them anew with each render.
  const settings = JSON.stringify(options)
  const [scannedBarcode, setScannedBarcode] = useState<string | null>(null)
  const [isScanning, setIsScanning] = useState(false)
  // Kept in a ref so that a new onScan function with each render doesn't restart the listener and
  // lose a half-typed code.
  const handler = useRef(onScan)
  const listener = useRef<ReturnType<typeof listenForScans> | null>(null)

  useEffect(() => {
    handler.current = onScan
  }, [onScan])

  // Before the page shows: somebody may scan the moment that it does.
  useLayoutEffect(() => {
    if (!enabled) return
    const accept = (code: string) => {
      setScannedBarcode(code)
      try {
        handler.current(code)
      } catch {}
    }
    // Options pass through JSON text, which compares by content between renders. They must
    // therefore be plain data: JSON drops functions.
    const listening = listenForScans(JSON.parse(settings) as ScanOptions, {
      onScan: accept,
      onScanning: setIsScanning,
    })
    listener.current = listening
    return () => {
      listening.stop()
      listener.current = null
      setScannedBarcode(null)
    }
  }, [enabled, settings])

  useEffect(() => {
    if (scannedBarcode === null) return
    // Scanning the same code again within the 3 seconds leaves the state equal, so the time still
    // counts from the first scan.
    const timer = setTimeout(() => setScannedBarcode(null), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [scannedBarcode])

  const resetScanner = useCallback(() => {
    listener.current?.reset()
    setScannedBarcode(null)
  }, [])
  const simulateScan = useCallback((code: string) => {
    console.log('[Barcode Scanner] Simulating scan:', code)
    // Does nothing while the scanner is disabled, as there is no listener then.
    listener.current?.finish(code)
  }, [])
  return { scannedBarcode, isScanning, resetScanner, simulateScan }
}
