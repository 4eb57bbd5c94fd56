import { type KeyboardEvent, useRef } from 'react'

/** The delay in milliseconds below which an Enter after a letter is a scanner's. */
const TOO_FAST = 30

/** A scanner ends its codes with Enter, which would send the form around any field that it types into. */
export function useScannerEnter() {
  const typedAt = useRef(0)
  return (event: KeyboardEvent) => {
    const isSoon = event.timeStamp - typedAt.current < TOO_FAST
    if (event.key.length === 1) typedAt.current = event.timeStamp
    if (event.key === 'Enter' && isSoon && event.target instanceof HTMLInputElement) event.preventDefault()
  }
}
