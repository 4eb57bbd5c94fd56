import { inPlainDigits } from '@/ui/plain-digits'

/** Nobody types two keys as quickly, so what comes after such a pace and one pause may be the rest of a code. */
const SCANNER_PACE_MS = 35
export const LONGEST_PAUSE_MS = 1000

/** Keys that may become a code. */
export interface KeyBurst {
  text: string
  /** Later by the pause, which says nothing about the pace. */
  firstKeyAt: number
  lastKeyAt: number
  /** The scanner has paused once in this code. */
  hasPaused: boolean
}

/**
 * Whether a key after a long gap still belongs to the burst: a scanner may pause once in a code. One key has no pace, so the
 * caller says how long a pause may follow it.
 */
export const isResumed = (
  { text, firstKeyAt, lastKeyAt, hasPaused }: KeyBurst,
  gap: number,
  longestAfterOne: number,
) =>
  !hasPaused &&
  (text.length === 1
    ? gap < longestAfterOne
    : gap <= LONGEST_PAUSE_MS && lastKeyAt - firstKeyAt < SCANNER_PACE_MS * (text.length - 1))

/** Changes a field's text as if somebody had typed it. */
export function typeInto(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  // Past React's own setter, which would take the change for one that it made itself.
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/**
 * Scanners press the keys of digits, which type letters, a slash and a hyphen while the keyboard is set to Thai, and other
 * digits to Arabic.
 */
export const scannedKey = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>) =>
  ((key > '\u036f' || ['Digit2/', 'Digit3-'].includes(code + key)) && /^Digit(\d)$/.exec(code)?.[1]) ||
  inPlainDigits(key)
