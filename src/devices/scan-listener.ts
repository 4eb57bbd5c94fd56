import { beep } from '@/devices/beep'

export interface ScanOptions {
  /** Bounds on the code's length, without its prefix. */
  minLength?: number
  maxLength?: number
  /** The longest pause between two keystrokes of one scan, in ms. */
  scanTimeout?: number
  /** A text that the scanner sends before every code. */
  prefix?: string
  /** The key that ends a scan. */
  suffix?: string
  beepOnScan?: boolean
  /** Keep what the scanner types from the focused control. */
  preventDefault?: boolean
}

interface ScanHandlers {
  onScan: (code: string) => void
  onScanning: (scanning: boolean) => void
}

/** Some scanners end a code twice; nobody's finger is as quick. */
const ECHO_MS = 50

/** Where people type themselves; fields that may get a scan are marked. */
const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || ['INPUT', 'TEXTAREA', 'SELECT'].includes(target.tagName)) &&
  target.dataset.scannerInput !== 'true'

/** What a marked field held before a burst of keys. */
interface FieldText {
  field: HTMLInputElement
  text: string
}

function giveBack({ field, text }: FieldText): void {
  // Past React's own setter, which would take the change for one that it made itself.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/** Distinguishes a scanner's fast keystrokes from typing, anywhere in the page. */
export function listenForScans(
  {
    minLength = 8,
    maxLength = 13,
    scanTimeout = 100,
    prefix = '',
    suffix = 'Enter',
    beepOnScan = true,
    preventDefault = true,
  }: ScanOptions,
  { onScan, onScanning }: ScanHandlers,
) {
  let buffer = ''
  let firstKeyAt = 0
  let lastKeyAt = 0
  let scannedAt = Number.NEGATIVE_INFINITY
  /** The field under the buffer's keys, if any. */
  let typedInto: FieldText | null = null
  let end: ReturnType<typeof setTimeout> | undefined

  const codeOf = (text: string) => (prefix && text.startsWith(prefix) ? text.slice(prefix.length) : text)

  function isCode(text: string): boolean {
    const code = codeOf(text)
    if (code.length < minLength || code.length > maxLength || !/^[A-Za-z0-9]+$/.test(code)) return false
    const pace = (lastKeyAt - firstKeyAt) / Math.max(1, text.length - 1)
    // Quick fingers write a word or an amount into a field nearly as fast as a slow scanner would.
    return typedInto ? pace < 0.8 * scanTimeout && /\d/.test(code) : pace < scanTimeout
  }

  function reset() {
    clearTimeout(end)
    buffer = ''
    lastKeyAt = 0
    typedInto = null
    onScanning(false)
  }

  function finish(text: string, endedAt = lastKeyAt) {
    const accepted = isCode(text)
    const touched = typedInto
    reset()
    if (!accepted) return
    if (touched && preventDefault) giveBack(touched)
    scannedAt = endedAt
    onScan(codeOf(text))
    // The line shows first.
    if (beepOnScan) requestAnimationFrame(() => setTimeout(beep))
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isTextField(event.target)) return
    const field = event.target instanceof HTMLInputElement ? event.target : null
    // When the key was pressed, not when a busy page got round to it.
    const gap = event.timeStamp - lastKeyAt
    if (event.key === suffix) {
      if (gap > 2 * scanTimeout && !isCode(buffer)) buffer = ''
      // What was only typed is the field's, and so is the key that sends it.
      const isScanners = buffer ? !field || isCode(buffer) : event.timeStamp - scannedAt < ECHO_MS
      if (preventDefault && isScanners) {
        event.preventDefault()
        event.stopPropagation()
      }
      return finish(buffer, event.timeStamp)
    }
    if (event.key.length > 1 || event.ctrlKey || event.altKey || event.metaKey) return
    // A scan may follow close upon what was typed into a field.
    if (!buffer || gap > (field ? 1 : 2) * scanTimeout || event.repeat) {
      buffer = ''
      firstKeyAt = event.timeStamp
      typedInto = field && { field, text: field.value }
    } else if (gap < scanTimeout) {
      onScanning(true)
      // In a field the keys may be someone's typing: they stay there until they turn out to be a code.
      if (preventDefault && !field) event.preventDefault()
    }
    buffer += event.key
    lastKeyAt = event.timeStamp
    clearTimeout(end)
    // On a busy machine the rest of a code may still be queued: the next key's timestamp decides whether it belongs.
    end = setTimeout(() => (isCode(buffer) ? finish(buffer) : onScanning(false)), 2 * scanTimeout)
  }

  // Before the controls of the page, so that a scan's last key never presses one.
  window.addEventListener('keydown', onKeyDown, true)
  return {
    reset,
    finish,
    stop() {
      window.removeEventListener('keydown', onKeyDown, true)
      reset()
    },
  }
}
