import { createContext, type RefObject, use, useImperativeHandle, useRef, useState } from 'react'
import { useBarcodeScanner } from '@/devices/use-barcode-scanner'

/** Takes a code that was scanned into another field; returns false if the product has another one. */
export type TakeCode = (code: string) => boolean

/** Where the editor finds the field that takes the product's codes. */
export const CodeTakerContext = createContext<RefObject<TakeCode | null> | null>(null)

/** A barcode scanner that switches off after one code. Spread `fieldProps` on the input that receives it. */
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
  useImperativeHandle(use(CodeTakerContext), () => (code) => {
    const oldText = field.current?.value
    field.current?.focus()
    field.current?.select()
    if (oldText === '') applyScannedCode(code)
    return oldText === '' || oldText === code
  })
  return {
    isOn,
    isScanning: isOn && isScanning,
    // Only while on: a permanently marked input would lose its codes to the global scan listener.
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
