import { type KeyboardEvent, useRef } from 'react'
import { typeInto } from '@/devices/scan-listener'

/** An Enter that follows a character within this many milliseconds comes from a scanner. */
const TOO_FAST = 30

/** Scanners leave less between two keys of a code, and nobody types a long one at such a pace. */
const LONGEST_GAP_MS = 100
/** Some pause once within a code. What comes after the pause must not take the place of what came before it. */
const LONGEST_PAUSE_MS = 1000
const SCANNER_PACE_MS = 50
const LONG_CODE = 6
/** Such as numbered gift cards. Two keys may be pressed at once. */
const SHORTEST_CODE = 3

interface Options {
  /** Enter sends the form, also the scanner's. */
  submits?: boolean
}

/**
 * Barcode scanners end their input with Enter; this keeps it from submitting the form. In a field marked `data-code`, the
 * scanned code takes the place of what stood there, wherever the cursor was.
 */
export function useScannerEnter({ submits = false }: Options = {}) {
  const burst = useRef({ text: '', startedAt: 0, typedAt: 0, isRest: false })
  return (event: KeyboardEvent) => {
    const { key, target, timeStamp } = event
    const { text, startedAt, typedAt, isRest } = burst.current
    const gap = timeStamp - typedAt
    if (key.length === 1) {
      const isNext = gap < LONGEST_GAP_MS
      burst.current = {
        text: isNext ? text + key : key,
        startedAt: isNext ? startedAt : timeStamp,
        typedAt: timeStamp,
        isRest: isNext ? isRest : text !== '' && gap < LONGEST_PAUSE_MS,
      }
    }
    if (key !== 'Enter') return
    burst.current.text = ''
    if (!(target instanceof HTMLInputElement)) return
    const isSoon = gap < TOO_FAST
    const pace = (typedAt - startedAt) / (text.length - 1)
    const isCode =
      text.length >= LONG_CODE
        ? gap < LONGEST_GAP_MS && pace < SCANNER_PACE_MS
        : text.length >= SHORTEST_CODE && isSoon && pace < TOO_FAST
    if (isCode && !isRest && target.dataset.code !== undefined && target.value !== text)
      typeInto(target, text)
    if ((isCode || isSoon) && !submits) event.preventDefault()
  }
}
