// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { ignoreDoubleTaps } from './double-taps'

// Once for all cases: the listeners stay on the window, and the last press is remembered from one
// case to the next.
ignoreDoubleTaps()

let now = 0
/**
 * `detail` is 1 because a click with 0 counts as a key press and is let through. The clock is set
 * by hand, so no case has to wait.
 */
function press(target: Element, after: number): void {
  document.elementFromPoint = () => target
  const event = new MouseEvent('click', { bubbles: true, detail: 1, clientX: 50, clientY: 50 })
  now += after
  Object.defineProperty(event, 'timeStamp', { value: now })
  target.dispatchEvent(event)
}

const steps = '<button data-deliberate="Preview"></button>'
const rows = '<button data-deliberate="true"></button>'.repeat(2)

// The last two columns are the milliseconds between the presses and how many reach the body.
test.each([
  ['one button, as of a quantity', '<button></button>', (button: Element) => button, 200, 2],
  [
    'the next step of a wizard',
    steps,
    (button: Element) => button.setAttribute('data-deliberate', 'Import'),
    200,
    1,
  ],
  [
    'the same, once it was read',
    steps,
    (button: Element) => button.setAttribute('data-deliberate', 'Import'),
    600,
    2,
  ],
  ['the next row, which has moved up', rows, (button: Element) => button.remove(), 200, 1],
  ['that row, once it was read', rows, (button: Element) => button.remove(), 600, 2],
])('a second press on %s', (_, html, change, after, times) => {
  document.body.innerHTML = html
  const presses: Event[] = []
  document.body.onclick = (event) => presses.push(event)
  const button = () => document.querySelector('button') ?? document.body
  // 5000 ms keep this press clear of the previous case, beyond the 400 ms of a double tap.
  press(button(), 5000)
  change(button())
  press(button(), after)
  expect(presses).toHaveLength(times)
})
