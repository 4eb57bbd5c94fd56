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

function beep(): void {
  try {
    const audio = new AudioContext()
    const tone = audio.createOscillator()
    const volume = audio.createGain()
    const { currentTime: now } = audio
    tone.type = 'sine'
    tone.frequency.value = 800
    volume.gain.setValueAtTime(0.3, now)
    volume.gain.exponentialRampToValueAtTime(0.01, now + 0.1)
    tone.connect(volume).connect(audio.destination)
    tone.onended = () => void audio.close()
    tone.start(now)
    tone.stop(now + 0.1)
  } catch {}
}

/** Where people type themselves; fields that wait for a scan are marked. */
const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || ['INPUT', 'TEXTAREA', 'SELECT'].includes(target.tagName)) &&
  target.dataset.scannerInput !== 'true'

/** Tells the fast keystrokes of a scanner from typing, anywhere in the page. */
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
  let lastKeyAt = 0
  let end: ReturnType<typeof setTimeout> | undefined

  const codeOf = (text: string) => (prefix && text.startsWith(prefix) ? text.slice(prefix.length) : text)

  function reset() {
    clearTimeout(end)
    buffer = ''
    lastKeyAt = 0
    onScanning(false)
  }

  function finish(text: string) {
    reset()
    const code = codeOf(text)
    if (code.length < minLength || code.length > maxLength || !/^[A-Za-z0-9]+$/.test(code)) return
    if (beepOnScan) beep()
    onScan(code)
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isTextField(event.target)) return
    const now = Date.now()
    const gap = now - lastKeyAt
    clearTimeout(end)
    if (event.key === suffix) {
      if (!buffer) return
      if (preventDefault) event.preventDefault()
      return finish(buffer)
    }
    if (event.key.length > 1 || event.ctrlKey || event.altKey || event.metaKey) return
    if (gap > 2 * scanTimeout) buffer = ''
    if (buffer && gap < scanTimeout) {
      onScanning(true)
      if (preventDefault) event.preventDefault()
    }
    buffer += event.key
    lastKeyAt = now
    if (codeOf(buffer).length > maxLength) return reset()
    end = setTimeout(() => (buffer.length >= minLength ? finish(buffer) : reset()), 2 * scanTimeout)
  }

  window.addEventListener('keydown', onKeyDown)
  return {
    reset,
    finish,
    stop() {
      window.removeEventListener('keydown', onKeyDown)
      reset()
    },
  }
}
