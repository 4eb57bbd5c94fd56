import { useState } from 'react'
import { useBarcodeScanner } from '@/devices/use-barcode-scanner'

/** A scanner that is switched on for one code; it types wherever the focus is. */
export function useScannerSwitch(onCode: (code: string) => void) {
  const [isOn, setIsOn] = useState(false)
  const { isScanning } = useBarcodeScanner({
    enabled: isOn,
    minLength: 6,
    maxLength: 14,
    beepOnScan: true,
    onScan: (code) => {
      setIsOn(false)
      onCode(code)
    },
  })
  return {
    isOn,
    isScanning: isOn && isScanning,
    toggle: () => setIsOn((now) => !now),
    switchOff: () => setIsOn(false),
  }
}
