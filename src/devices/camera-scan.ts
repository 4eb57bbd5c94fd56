/*
 * Scans one barcode and turns each outcome, thrown errors included, into a result, so callers
 * check barcode for null instead of catching. The steps run from shell to plugin, permission and
 * scan, and the first that fails names the failure.
 */
import type { CameraScanFailure } from '@/devices/camera-scan-error'
import { isNativeShell } from '@/foundation/runtime/shell-kind'

export type CameraScanResult = { barcode: string } | { barcode: null; failure: CameraScanFailure }

const failedScan = (failure: CameraScanFailure): CameraScanResult => ({ barcode: null, failure })

export const isCameraScanAvailable = isNativeShell

/** Opens the phone's scanner for one code. Never throws. */
export async function scanBarcodeWithCamera(): Promise<CameraScanResult> {
  if (!isCameraScanAvailable()) return failedScan('unavailable')
  try {
    // Imported only after the shell check, so a browser does not load the plugin.
    const { BarcodeScanner } = await import('@capacitor-mlkit/barcode-scanning')
    // Only some phones need the module, and the others refuse the question.
    const { available } = await BarcodeScanner.isGoogleBarcodeScannerModuleAvailable().catch(() => ({
      available: true,
    }))
    // A failed install is not final: the scan is still tried, and its own error decides.
    if (!available) await BarcodeScanner.installGoogleBarcodeScannerModule().catch(() => undefined)
    const { camera } = await BarcodeScanner.requestPermissions()
    if (camera !== 'granted' && camera !== 'limited') return failedScan('permission_denied')
    const { barcodes } = await BarcodeScanner.scan()
    // Only the first code counts: [' 123 ', '456'] gives '123'. An empty list or a blank code
    // counts as cancelled.
    const barcode = barcodes[0]?.rawValue?.trim()
    return barcode ? { barcode } : failedScan('cancelled')
  } catch {
    return failedScan('failed')
  }
}
