// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { listenForScans, type ScanOptions } from './scan-listener'

beforeEach(() => {
  // The listener ends a code by `setTimeout`, so the clock has to be fake before a test starts
  // listening; pauses then cost no real time.
  vi.useFakeTimers()
  // The order matters, since `querySelector` takes the first match: 'input' must find the plain
  // field, not a marked one. There are two marked fields because the page-change test moves from
  // one to the other.
  document.body.innerHTML =
    '<button></button><input /><input type="checkbox" /><input data-scanner-input="true" /><input data-scanner-input="true" />'
})
afterEach(() => vi.useRealTimers())

/** Types on an element, answers the codes heard and the keys that never reached it. */
function type(text: string, { gap = 20, enter = true, on = 'button', ...options }: Typing = {}) {
  // A gap passes before the key at the same index, and the one after the last character belongs to
  // Enter; a missing entry counts as 0. With '500' and [0, 130, 2, 200] the zeros come 130 and 2
  // ms after the key before them, and Enter 200 ms after the last.
  const codes: string[] = []
  const scanner = listenForScans(options, { onScan: (code) => codes.push(code), onScanning: () => undefined })
  const held = [...text, ...(enter ? ['Enter'] : [])].filter((key, at) => {
    vi.advanceTimersByTime(typeof gap === 'number' ? gap : (gap[at] ?? 0))
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    document.querySelector(on)?.dispatchEvent(event)
    return event.defaultPrevented
  })
  // A code without Enter is reported only when the listener's silence timer fires, so time has to
  // pass before `stop()`, which clears that timer and keeps an unfinished burst for the next
  // listener.
  vi.advanceTimersByTime(1000)
  scanner.stop()
  return { codes, held: held.join('') }
}
type Typing = ScanOptions & { gap?: number | number[]; enter?: boolean; on?: string }

/**
 * Lets codes of 3 to 7 characters count, which then have to pass `isShortCode`. With the usual
 * `scanTimeout` of 100, gaps of 70 ms pass as they are below 0.8 * 100, and gaps of 85 ms don't.
 */
const CASH = { on: '[data-scanner-input]', minQuickLength: 3 }

// The pairs of equal texts show which gap decides. '5000' with [0, 35, 2, 2, 90] has its longest
// gap, 35, in a span of 39 ms, which is more than 80 % of it, and Enter comes 90 ms later: a
// rolled key that sends three zeros. With Enter after 8 ms, below `ECHO_MS`, the same keys are a
// code. For full-length codes the average pace counts: 90 ms a key is too slow in a field, where
// the bound is 80.
test.each<[string, string, Typing, string[]]>([
  ['twelve fast digits', '123456789012', {}, ['123456789012']],
  ['slow typing', '123456789012', { gap: 300 }, []],
  ['nine digits without an end', '123456789', { enter: false }, ['123456789']],
  ['seven digits', '1234567', {}, []],
  ['fourteen digits', '12345678901234', {}, []],
  ['a long code, whose end would pass for a short one', '1234567890123456789012', {}, []],
  ['a hyphen', '1234-5678', {}, []],
  ['hyphens where units have them', 'PX-2026-0001', { ...CASH, allowHyphens: true }, ['PX-2026-0001']],
  ['a prefix', 'X1234567890123', { prefix: 'X' }, ['1234567890123']],
  ['an ordinary field', '123456789012', { on: 'input' }, []],
  ['a box that was just ticked', '123456789012', { on: '[type=checkbox]' }, ['123456789012']],
  ['a field that waits for a scan', '123456789012', { on: '[data-scanner-input]' }, ['123456789012']],
  ['a word in such a field', 'grinders', { on: '[data-scanner-input]' }, []],
  ['a large amount there', '10000000', { on: '[data-scanner-input]', gap: 90 }, []],
  ['a short code there', '12345', CASH, ['12345']],
  ['a short code without an end', '12345', { ...CASH, enter: false }, ['12345']],
  ['a short code from a slow scanner', '12345', { ...CASH, gap: 70 }, ['12345']],
  ['an amount and Enter by quick fingers', '12345', { ...CASH, gap: 85 }, []],
  ['an amount by a key that sends three zeros', '1000', { ...CASH, gap: [90, 60, 2, 2, 90] }, []],
  ['only that key', '000', { ...CASH, gap: 2 }, []],
  ['an amount that ends with such a key', '500', { ...CASH, gap: [0, 130, 2, 200] }, []],
  ['an amount by such a key that is rolled', '5000', { ...CASH, gap: [0, 35, 2, 2, 90] }, []],
  ['that amount as a code', '5000', { ...CASH, gap: [0, 35, 2, 2, 8] }, ['5000']],
  ['such a code without an end', '5000', { ...CASH, gap: 8, enter: false }, ['5000']],
  ['an amount with two keys rolled, sent later', '250', { ...CASH, gap: [0, 28, 130, 1500] }, []],
  ['ten thousand with two keys rolled before it', '10000', { ...CASH, gap: [0, 28, 130, 2, 2, 200] }, []],
  ['a short code from a scanner that pauses', '12345', { ...CASH, gap: [0, 8, 300, 8, 8, 8] }, ['12345']],
])('%s: %s', (_, text, typing, codes) => {
  expect(type(text, typing).codes).toEqual(codes)
})

// The first key can't be told from typing and goes through; from the second on, a gap below
// `scanTimeout` holds the keys back, as the focus is on no field. A lone 'a' with Enter 500 ms
// later is dropped as a burst, so that Enter passes.
test('of a scan only its first character reaches the focused control', () => {
  expect(type('12345678').held).toBe('2345678Enter')
  expect(type('a', { gap: 500 }).held).toBe('')
})

// `dispatchEvent` answers false for a prevented key. The second Enter comes 5 ms after the scan's
// end, within `ECHO_MS`, and the third 105 ms after it, so that one counts as a person's.
test('a scanner that ends its code twice presses nothing, and the cashier’s own Enter does', () => {
  const scanner = listenForScans({}, { onScan: () => undefined, onScanning: () => undefined })
  const press = (key: string, pause = 5) => {
    vi.advanceTimersByTime(pause)
    return document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  }
  for (const key of '12345678') press(key)
  expect([press('Enter'), press('Enter'), press('Enter', 100)]).toEqual([false, false, true])
  scanner.stop()
})

test.each(['input', 'textarea'] as const)(
  'an %s that gets scans keeps what people type, and loses what the scanner typed',
  (tag) => {
    const field = document.body.appendChild(document.createElement(tag))
    field.dataset.scannerInput = 'true'
    field.id = 'field'
    const on = '#field'
    const sent: string[] = []
    // The listener hears keys first, in the capture phase on `window`. This handler doesn't look
    // at `defaultPrevented` for Enter, so `sent` stays the same after a scan only because the
    // listener also stops the event's propagation.
    field.onkeydown = ({ key, defaultPrevented }) => {
      if (key === 'Enter') sent.push(field.value)
      else if (!defaultPrevented) field.value += key
    }
    type('mug', { on })
    expect(sent).toEqual(['mug'])
    // The digits do enter the field while they come, giving 'mug12345678' for a moment. Once Enter
    // proves them a code, the listener puts back the text it read before the burst's first key.
    expect(type('12345678', { on }).codes).toEqual(['12345678'])
    expect(field.value).toBe('mug')
    expect(sent).toEqual(['mug'])

    field.value = ''
    type('6000', { on, gap: 120, enter: false })
    expect(type('12345678', { on }).codes).toEqual(['12345678'])
    expect(field.value).toBe('6000')
  },
)

test.each([
  ['a number that is selected', 0, '12'],
  ['a number with the cursor behind it', 3, '28312'],
])('%s is that again after a scan', (_, from, left) => {
  const field = document.body.appendChild(document.createElement('input'))
  Object.assign(field, { value: '283', inputMode: 'numeric', id: 'count' })
  field.dataset.scannerInput = 'true'
  // Dispatched events change no value by themselves, so this does what a browser would: it
  // replaces the selection and leaves the cursor behind the new character.
  field.onkeydown = ({ key, defaultPrevented }) => {
    if (!defaultPrevented && key.length === 1)
      field.setRangeText(key, field.selectionStart ?? 0, field.selectionEnd ?? 0, 'end')
  }
  field.focus()
  // From 0 all of '283' is selected and the scan's first digit wipes it out. The listener must
  // restore the selection with the text, or the typed 12 would give 28312 instead of 12. From 3
  // nothing is selected, and 28312 is right.
  field.setSelectionRange(from, 3)
  type('4006381333931', { on: '#count' })
  expect(field.value).toBe('283')
  type('12', { on: '#count', gap: 200, enter: false })
  expect(field.value).toBe(left)
})

// None of these is heard under the default options: 15 digits are above `maxLength`, hyphens
// aren't allowed, and five digits are below `minQuickLength`. At 8 ms a key they are still taken
// out of the box along with their Enter. At 70 ms they stay, since such a pace, above `ECHO_MS`,
// may be an amount.
test.each([
  ['356938035643817', 8, '1'],
  ['PX-2026-0001', 8, '1'],
  ['10023', 8, '1'],
  ['125000', 70, '1125000 Enter'],
  ['10000', [0, 28, 130, 2, 2, 200], '110000 Enter'],
])('%s, a key each %j ms, in a box for figures where it is not heard', (text, gap, left) => {
  const field = document.body.appendChild(document.createElement('input'))
  Object.assign(field, { value: '1', inputMode: 'numeric', id: 'figure' })
  field.dataset.scannerInput = 'true'
  field.onkeydown = ({ key }) => {
    field.value += key === 'Enter' ? ' Enter' : key
  }
  expect(type(text, { on: '#figure', gap }).codes).toEqual([])
  expect(field.value).toBe(left)
})

test('a code that a busy machine hands over in two pieces is one code, and a stray key holds no later Enter back', () => {
  const codes: string[] = []
  const scanner = listenForScans({}, { onScan: (code) => codes.push(code), onScanning: () => undefined })
  let pressedAt = 0
  // Sets the time of the press apart from the clock of the timers: `pressedAt` says when the key
  // went down, while only `advanceTimersByTime` says when the page gets to it.
  const press = (key: string, pause = 5) => {
    pressedAt += pause
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    return document.body.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: pressedAt }))
  }
  for (const key of '40063') press(key)
  // The silence timer may fire here, but five digits are no code, so the burst is kept. The next
  // key's timestamp is only 5 ms after the last one's, and so it joins.
  vi.advanceTimersByTime(500)
  for (const key of [...'81333931', 'Enter']) press(key)
  expect(codes).toEqual(['4006381333931'])

  press('x', 1000)
  vi.advanceTimersByTime(500)
  expect(press('Enter', 500)).toBe(true)
  scanner.stop()
})

// The scan before the pause matters: its Enter tells the listener that this scanner ends its codes
// with a key, so a silence of 200 ms no longer ends one. Otherwise the first nine digits of the
// second code, a valid length, would be reported alone.
test.each([
  ['after its first key', 1, 250],
  ['after five keys', 5, 600],
  ['after what would pass for a whole code', 9, 600],
])('a scanner that pauses %s leaves nothing in the field', (_, keys, pause) => {
  const field = document.querySelector<HTMLInputElement>('[data-scanner-input]')
  if (!field) throw new Error('no field')
  const codes: string[] = []
  const scanner = listenForScans({}, { onScan: (code) => codes.push(code), onScanning: () => undefined })
  const press = (key: string, gap = 8) => {
    vi.advanceTimersByTime(gap)
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    if (field.dispatchEvent(event) && key !== 'Enter') field.value += key
  }
  for (const key of [...'4006381333931', 'Enter']) press(key)
  for (const [at, key] of [...'6001000000001', 'Enter'].entries()) press(key, at === keys ? pause : 8)
  expect(codes).toEqual(['4006381333931', '6001000000001'])
  expect(field.value).toBe('')
  scanner.stop()
})

test.each([
  ['after its first key', 1, ''],
  ['amid the code', 9, ''],
  ['between the code and its Enter', 13, ''],
  ['amid a code without an end', 9, 'no Enter'],
])('a code is whole though the next page listens %s, and its search stays empty', (_, keys, end) => {
  // Keys before the change go to the first field and later ones to the second, so the burst that
  // `stop()` hands over has to remember both places, or one of them would keep its digits.
  const fields = document.querySelectorAll<HTMLInputElement>('[data-scanner-input]')
  const codes: string[] = []
  const listen = () =>
    listenForScans({ minQuickLength: 3 }, { onScan: (code) => codes.push(code), onScanning: () => undefined })
  let scanner = listen()
  for (const [at, key] of [...'4006381333931', ...(end ? [] : ['Enter'])].entries()) {
    if (at === keys) {
      scanner.stop()
      scanner = listen()
    }
    vi.advanceTimersByTime(8)
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    const field = fields[at < keys ? 0 : 1]
    if (field?.dispatchEvent(event) && key !== 'Enter') field.value += key
  }
  vi.advanceTimersByTime(1000)
  expect(codes).toEqual(['4006381333931'])
  expect([...fields].map(({ value }) => value)).toEqual(['', ''])
  scanner.stop()
})

// '123' at 20 ms a key would pass as a quick code for the second listener, which accepts three
// characters. It isn't reported because a burst handed over is taken up only if it was heard
// shortly before.
test('what was typed on an earlier page is no part of a code', () => {
  type('123', { enter: false })
  vi.advanceTimersByTime(2000)
  expect(type('', { minQuickLength: 3 }).codes).toEqual([])
})

// The timers stand still while both codes arrive, so no silence timer can part them. The 510 ms
// between the timestamps do, being more than the 200 ms that end a code while the scanner isn't
// known to send Enter.
test('two codes without an end that a busy page gets round to at once are two', () => {
  const codes: string[] = []
  const scanner = listenForScans({}, { onScan: (code) => codes.push(code), onScanning: () => undefined })
  let pressedAt = 5000
  for (const code of ['4006381333931', '6001000000001']) {
    pressedAt += 500
    for (const key of code) {
      pressedAt += 10
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
      document.body.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: pressedAt }))
    }
  }
  vi.advanceTimersByTime(1000)
  expect(codes).toEqual(['4006381333931', '6001000000001'])
  scanner.stop()
})

test('a code that a busy page heard late is not lost when the next page opens', () => {
  const codes: string[] = []
  const listen = () => listenForScans({}, { onScan: (code) => codes.push(code), onScanning: () => undefined })
  const scanner = listen()
  const pressedAt = performance.now()
  // The last key is pressed at 120 ms but heard at 1800, and the page changes at 1950. Measured
  // from the press the burst would look 1830 ms old; measured from the hearing it is 150 ms old
  // and is carried over.
  for (const [at, key] of [...'4006381333931'].entries()) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    document.body.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: pressedAt + 10 * at }))
    vi.advanceTimersByTime(150)
  }
  scanner.stop()
  const next = listen()
  vi.advanceTimersByTime(1000)
  expect(codes).toEqual(['4006381333931'])
  next.stop()
})
