// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { ignoreConfirmingEnter } from './input-methods'

// Installs the listener once for all cases, then sends keydowns through a field and counts those
// that reach the body.
ignoreConfirmingEnter()

test.each([
  ['Enter', 13, 1],
  ['Enter', 229, 0],
  // Keyboards of phones send every letter like this.
  ['Unidentified', 229, 1],
])('a field hears %s with code %d %d times', (key, keyCode, times) => {
  document.body.innerHTML = '<input>'
  const keys: Event[] = []
  // Being a property, it replaces the handler of the case before, whose keys array would otherwise
  // fill up too.
  document.body.onkeydown = (event) => keys.push(event)
  const event = new KeyboardEvent('keydown', { key, bubbles: true })
  Object.defineProperty(event, 'keyCode', { value: keyCode })
  document.querySelector('input')?.dispatchEvent(event)
  expect(keys).toHaveLength(times)
})
