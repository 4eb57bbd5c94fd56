import { useRef, useState } from 'react'
import { useBarcodeScanner } from '@/devices/use-barcode-scanner'

/** A scanner that is switched on for one code. `fieldProps` are for the field that the code belongs in. */
export function useScannerSwitch(applyScannedCode: (code: string) => void) {
  const [isOn, setIsOn] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  const { isScanning } = useBarcodeScanner({
    enabled: isOn,
    minLength: 6,
    maxLength: 14,
    beepOnScan: true,
    onScan: (code) => {
      setIsOn(false)
      applyScannedCode(code)
    },
  })
  return {
    isOn,
    isScanning: isOn && isScanning,
    // Marked for good, it would lose its codes to the listener that begins sales.
    fieldProps: { ref: field, 'data-scanner-input': isOn },
    toggle: () => {
      setIsOn(!isOn)
      if (isOn) return
      // Serial numbers with a dash, or longer ones, can't be distinguished from typing: they go into the field.
      field.current?.focus()
      field.current?.select()
    },
    switchOff: () => setIsOn(false),
  }
}
