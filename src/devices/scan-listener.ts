import { beep } from '@/devices/beep'
import { beginListening, endListening, isTextField, TICK_BOX } from '@/devices/unheard-keys'
import { isResumed, type KeyBurst, LONGEST_PAUSE_MS, scannedKey, typeInto } from '@/ui/scanner-keys'

export interface ScanOptions {
  /** Bounds on the code's length, without its prefix. */
  minLength?: number
  maxLength?: number
  /** Codes shorter than `minLength` count from this length on if they came quicker than anybody types. */
  minQuickLength?: number
  /** Codes may have hyphens between their letters and digits, as some of single units do. */
  allowHyphens?: boolean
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

/** Nobody's finger is as quick. Some scanners end a code twice within it. */
const ECHO_MS = 50

/** Fingers may roll two keys at that pace: with a pause, fewer keys may be an amount. */
const MIN_PAUSED_LENGTH = 5
/** One key of a keypad may send several zeros. */
const countKeys = (text: string) => text.replace(/0+$/, '0').length

const FIGURES = '[inputmode=numeric], [inputmode=decimal]'

/** What a marked field held before a burst of keys. */
interface FieldText {
  field: HTMLInputElement | HTMLTextAreaElement
  text: string
  /** All of it was selected, so that what is typed next replaces it. */
  isSelected: boolean
}

const readField = (field: HTMLInputElement | HTMLTextAreaElement): FieldText => {
  const { value: text, selectionStart, selectionEnd } = field
  return { field, text, isSelected: text !== '' && selectionStart === 0 && selectionEnd === text.length }
}

function giveBack({ field, text, isSelected }: FieldText): void {
  typeInto(field, text)
  // A count typed after the scan would join the old one.
  if (isSelected && field === document.activeElement) field.select()
}

interface Burst extends KeyBurst {
  /** Between two keys, but for the one pause. */
  longestGap: number
  /** What got the keys, each once: marked fields, and null for the rest of the page. The focus may move meanwhile. */
  places: (FieldText | null)[]
}

const startBurst = (firstKeyAt = 0): Burst => ({
  text: '',
  firstKeyAt,
  lastKeyAt: 0,
  longestGap: 0,
  hasPaused: false,
  places: [],
})

/**
 * A page may give way to the next amid a code, whose other keys that one's listener hears. A busy page hears keys long
 * after they were pressed.
 */
let cutOff: { burst: Burst; heardAt: number } | null = null

/** The scanner has ended a code with its key, so that a silence isn't yet the end. It is the same one on the next page. */
let sendsSuffix = false

/** Distinguishes a scanner's fast keystrokes from typing, anywhere in the page. */
export function listenForScans(
  {
    minLength = 8,
    maxLength = 13,
    minQuickLength = minLength,
    allowHyphens = false,
    scanTimeout = 100,
    prefix = '',
    suffix = 'Enter',
    beepOnScan = true,
    preventDefault = true,
  }: ScanOptions,
  { onScan, onScanning }: ScanHandlers,
) {
  let burst = startBurst()
  let scannedAt = Number.NEGATIVE_INFINITY
  let heardAt = 0
  let end: ReturnType<typeof setTimeout> | undefined

  const pattern = allowHyphens ? /^[A-Za-z0-9]+(-[A-Za-z0-9]+)*$/ : /^[A-Za-z0-9]+$/
  const codeOf = (text: string) => (prefix && text.startsWith(prefix) ? text.slice(prefix.length) : text)

  /** An amount ends with Enter as well, but neither it nor all of its digits come at a scanner's pace. */
  function isShortCode(code: string, endGap: number): boolean {
    // One key of a keypad may send several zeros.
    if (!/[1-9]/.test(code)) return false
    const { text, firstKeyAt, lastKeyAt, longestGap, hasPaused, places } = burst
    if (hasPaused && countKeys(text) < MIN_PAUSED_LENGTH && places.some(Boolean)) return false
    // Rolled after a digit, such a key's zeros still come all at once, and Enter later.
    const isRolled = longestGap > 20 && longestGap > 0.8 * (lastKeyAt - firstKeyAt) && endGap >= ECHO_MS
    if (isRolled && text.length > 2 && countKeys(text) === 2 && places.some(Boolean)) return false
    return longestGap < ECHO_MS || Math.max(longestGap, endGap) < 0.8 * scanTimeout
  }

  /** `endGap` is the time from the last key to the suffix, if that has come. */
  function isCode(text: string, endGap = Number.POSITIVE_INFINITY): boolean {
    const code = codeOf(text)
    if (code.length < minQuickLength || code.length > maxLength || !pattern.test(code)) return false
    if (code.length < minLength) return isShortCode(code, endGap)
    const pace = (burst.lastKeyAt - burst.firstKeyAt) / Math.max(1, text.length - 1)
    // Quick fingers write a word or an amount into a field nearly as fast as a slow scanner would.
    return burst.places.some(Boolean) ? pace < 0.8 * scanTimeout && /\d/.test(code) : pace < scanTimeout
  }

  /** Whether a scanner typed into a box for figures what isn't heard on this page, as a phone's long code may be. */
  function isStray(text: string): boolean {
    const { longestGap, hasPaused, places } = burst
    const length = hasPaused ? countKeys(text) : text.length
    const isQuick = length >= MIN_PAUSED_LENGTH && longestGap < ECHO_MS && /[1-9]/.test(text)
    return isQuick && places.some((place) => place?.field.matches(FIGURES))
  }

  const isScanned = (text: string, endGap?: number) => isCode(text, endGap) || isStray(text)

  function reset() {
    clearTimeout(end)
    burst = startBurst()
    onScanning(false)
  }

  /** The silence that ends a code. */
  const endMs = () => (sendsSuffix ? LONGEST_PAUSE_MS : 2 * scanTimeout)

  /** On a busy machine the rest of a code may still be queued: the next key's timestamp decides whether it belongs. */
  function awaitEnd() {
    clearTimeout(end)
    end = setTimeout(() => {
      if (!isScanned(burst.text)) return onScanning(false)
      sendsSuffix = false
      finish(burst.text)
    }, endMs())
  }

  function finish(text: string, endGap?: number) {
    const accepted = isCode(text, endGap)
    const isLost = !accepted && isStray(text)
    const { places, lastKeyAt } = burst
    const endedAt = lastKeyAt + (endGap ?? 0)
    reset()
    if (!accepted && !isLost) return
    for (const place of places) if (place && preventDefault) giveBack(place)
    scannedAt = endedAt
    if (isLost) return
    onScan(codeOf(text))
    // The line shows first.
    if (beepOnScan) requestAnimationFrame(() => setTimeout(beep))
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isTextField(event.target)) return
    const { target } = event
    const isTyped = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
    const field = isTyped && !target.matches(TICK_BOX) ? target : null
    // When the key was pressed, not when a busy page got round to it.
    const gap = event.timeStamp - burst.lastKeyAt
    if (event.key === suffix) {
      const isScan = isScanned(burst.text, gap)
      // Later, it is the cashier's own key.
      if (isScan) sendsSuffix = gap < scanTimeout
      else if (gap > 2 * scanTimeout) burst = startBurst()
      // What was only typed is the field's, and so is the key that sends it.
      const isScanners = burst.text ? !field || isScan : event.timeStamp - scannedAt < ECHO_MS
      if (preventDefault && isScanners) {
        event.preventDefault()
        event.stopPropagation()
      }
      return finish(burst.text, gap)
    }
    if (event.key.length > 1 || event.ctrlKey || event.altKey || event.metaKey) return
    // A busy page may get round to the next code before its timer ends the one before.
    if (gap > endMs() && isScanned(burst.text)) finish(burst.text)
    // A scan may follow close upon what was typed into a field.
    const isLate = gap > (field ? 1 : 2) * scanTimeout
    // In an empty field one key is the scanner's if the rest follows soon.
    const longestAfterOne = burst.places[0]?.text === '' ? 3 * scanTimeout : 0
    const resumed = isLate && !event.repeat && isResumed(burst, gap, longestAfterOne)
    if (!burst.text || (isLate && !resumed) || event.repeat) {
      burst = startBurst(event.timeStamp)
    } else if (gap < scanTimeout || resumed) {
      onScanning(true)
      // In a field the keys may be someone's typing: they stay there until they turn out to be a code.
      if (preventDefault && !field) event.preventDefault()
    }
    if (resumed) {
      burst.hasPaused = true
      // The pause says nothing about the pace.
      burst.firstKeyAt += gap
    } else if (burst.text) burst.longestGap = Math.max(burst.longestGap, gap)
    if (!burst.places.some((place) => (place?.field ?? null) === field)) {
      burst.places.push(field && readField(field))
    }
    burst.text += scannedKey(event)
    burst.lastKeyAt = event.timeStamp
    heardAt = performance.now()
    awaitEnd()
  }

  // Before the controls of the page, so that a scan's last key never presses one.
  window.addEventListener('keydown', onKeyDown, true)
  const unheard = beginListening()
  if (cutOff && (unheard[0]?.timeStamp ?? performance.now()) - cutOff.heardAt < LONGEST_PAUSE_MS) {
    burst = cutOff.burst
    heardAt = cutOff.heardAt
    awaitEnd()
  }
  cutOff = null
  for (const event of unheard) onKeyDown(event)
  return {
    reset,
    finish,
    stop() {
      window.removeEventListener('keydown', onKeyDown, true)
      endListening()
      if (burst.text) cutOff = { burst, heardAt }
      reset()
    },
  }
}
