/*
 * Checks each way a camera scan can end, against a fake phone whose state the cases set.
 */
import { expect, test, vi } from 'vitest'
import { scanBarcodeWithCamera } from './camera-scan'

/**
 * Hoisted because vi.mock moves above the imports, and its factories need this object. Null codes
 * make the scan throw, while an empty list is a scan without a result.
 */
const phone = vi.hoisted(() => ({ isThere: true, camera: 'granted', codes: [] as string[] | null }))
vi.mock('@/foundation/runtime/shell-kind', () => ({ isNativeShell: () => phone.isThere }))
vi.mock('@capacitor-mlkit/barcode-scanning', () => ({
  BarcodeScanner: {
    // Rejects in all cases, so the first one also shows that a refused question does not stop a
    // scan.
    isGoogleBarcodeScannerModuleAvailable: () => Promise.reject(new Error('not on this phone')),
    requestPermissions: async () => ({ camera: phone.camera }),
    async scan() {
      if (!phone.codes) throw new Error('the camera is in use')
      return { barcodes: phone.codes.map((rawValue) => ({ rawValue })) }
    },
  },
}))

test.each<[Partial<typeof phone>, object]>([
  [{ camera: 'limited', codes: [' 123 ', '456'] }, { barcode: '123' }],
  [{ codes: [] }, { failure: 'cancelled' }],
  [{ codes: null }, { failure: 'failed' }],
  [{ camera: 'denied' }, { failure: 'permission_denied' }],
  [{ isThere: false }, { failure: 'unavailable' }],
])('a scan with %j', async (state, result) => {
  // The cases share one object, so the defaults are restored before each case applies its changes.
  Object.assign(phone, { isThere: true, camera: 'granted', codes: ['1'] }, state)
  expect(await scanBarcodeWithCamera()).toMatchObject(result)
})
