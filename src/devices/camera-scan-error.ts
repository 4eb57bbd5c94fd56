/** How a scan with the phone's camera can end without a code. */
export type CameraScanFailure = 'permission_denied' | 'unavailable' | 'failed' | 'cancelled'

const MESSAGES: ReadonlyMap<string, string> = new Map([
  ['permission_denied', 'Camera access is off for this app. Turn it on in your device settings to scan.'],
  ['unavailable', 'Camera scanning is available in the mobile app.'],
  ['failed', 'The scanner could not start. Enter the barcode manually.'],
])

/** What to tell the person; null where there is nothing to say, as when they closed the camera. */
export function cameraScanErrorMessage(code: string): string | null {
  return MESSAGES.get(code) ?? null
}
