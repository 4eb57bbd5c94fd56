import { type KeyboardEvent, useRef } from 'react'
import { isResumed, type KeyBurst, LONGEST_PAUSE_MS, scannedKey, typeInto } from '@/ui/scanner-keys'

/** An Enter that follows a character within this many milliseconds comes from a scanner. */
const TOO_FAST = 30

/** Scanners leave less between two keys of a code, and nobody types a long one at such a pace. */
const LONGEST_GAP_MS = 100
const SCANNER_PACE_MS = 50
const LONG_CODE = 6
/** Such as numbered gift cards. Two keys may be pressed at once. */
const SHORTEST_CODE = 3

interface Options {
  /** Enter sends the form, also the scanner's. */
  submits?: boolean
  /** Gets what was scanned into a field marked `data-no-code`, which keeps its text. */
  onStrayCode?: (code: string) => void
}

interface FieldBurst extends KeyBurst {
  field: EventTarget | null
  /** What came just before may belong to the same code, and must not be replaced by the rest of it. */
  isRest: boolean
  /** The field's text before. */
  oldText: string
}

/**
 * Barcode scanners end their input with Enter; this keeps it from submitting the form. In a field marked `data-code`, the
 * scanned code takes the place of what stood there, wherever the cursor was.
 */
export function useScannerEnter({ submits = false, onStrayCode }: Options = {}) {
  const burst = useRef<FieldBurst>(null)
  return (event: KeyboardEvent) => {
    const { key, target, timeStamp } = event
    const isText = target instanceof HTMLTextAreaElement && target.dataset.noCode !== undefined
    const field = isText || target instanceof HTMLInputElement ? target : null
    const last = burst.current?.field === field ? burst.current : null
    const gap = last ? timeStamp - last.lastKeyAt : Number.POSITIVE_INFINITY
    if (key.length === 1) {
      const hasPaused = gap >= LONGEST_GAP_MS
      burst.current =
        last && (!hasPaused || isResumed(last, gap, LONGEST_PAUSE_MS))
          ? {
              ...last,
              text: last.text + scannedKey(event),
              firstKeyAt: last.firstKeyAt + (hasPaused ? gap : 0),
              lastKeyAt: timeStamp,
              hasPaused: last.hasPaused || hasPaused,
            }
          : {
              text: scannedKey(event),
              firstKeyAt: timeStamp,
              lastKeyAt: timeStamp,
              hasPaused: false,
              isRest: gap < LONGEST_PAUSE_MS,
              field,
              oldText: field?.value ?? '',
            }
    }
    if (key !== 'Enter') return
    burst.current = null
    if (!last || !field) return
    const { text, firstKeyAt, lastKeyAt, hasPaused, isRest, oldText } = last
    const isSoon = gap < TOO_FAST
    const pace = (lastKeyAt - firstKeyAt) / (text.length - 1)
    const isCode =
      text.length >= LONG_CODE
        ? gap < LONGEST_GAP_MS && pace < SCANNER_PACE_MS
        : text.length >= SHORTEST_CODE && isSoon && pace < TOO_FAST
    // A key before the pause may have been somebody's own, whose letter is deleted by now.
    const isWhole = !isRest && (!hasPaused || field.value.toLowerCase().includes(text.toLowerCase()))
    if (isCode && isWhole) {
      if (field.dataset.code !== undefined && field.value !== text) typeInto(field, text)
      if (field.dataset.noCode !== undefined) {
        typeInto(field, oldText)
        onStrayCode?.(text)
      }
    }
    if ((isCode || isSoon) && !submits) event.preventDefault()
  }
}
