import { type KeyboardEvent, useRef } from 'react'

/** An Enter that follows a character within this many milliseconds comes from a scanner. */
const TOO_FAST = 30

/** Barcode scanners end their input with Enter; this keeps it from submitting the form. */
export function useScannerEnter() {
  const typedAt = useRef(0)
  return (event: KeyboardEvent) => {
    const isSoon = event.timeStamp - typedAt.current < TOO_FAST
    if (event.key.length === 1) typedAt.current = event.timeStamp
    if (event.key === 'Enter' && isSoon && event.target instanceof HTMLInputElement) event.preventDefault()
  }
}
