const DOUBLE_TAP_MS = 400
const SAME_PLACE_PX = 20

const LAYER = '[role$=dialog],[role=listbox],[role=menu]'

const deliberateName = (target: Element) =>
  target.closest<HTMLElement>('[data-deliberate]')?.dataset.deliberate ?? ''

let last = {
  at: 0,
  x: 0,
  y: 0,
  name: '',
  control: document.documentElement as Element,
  layer: null as Element | null,
}

/**
 * For what takes a moment to appear: nobody has seen it yet, however long ago the last press was. Whoever expects it presses it
 * after 200 ms.
 */
export function countFromNow(): void {
  if (last.at) last.at = performance.now() + 200 - DOUBLE_TAP_MS
}

/**
 * The second press of a double tap isn't meant for what the first one has put in its own place. It is ignored there where it would do
 * harm (`data-deliberate`, with a name where the same button goes on to the next step), on what removes a row, since the next row
 * moves up, and on whatever lay beneath a dialog or list that the first one has closed.
 */
export function ignoreDoubleTaps(): void {
  const onClick = (event: MouseEvent) => {
    const { timeStamp: at, clientX: x, clientY: y } = event
    const target = event.target as Element
    const name = deliberateName(target)
    // A key has no place.
    if (!event.detail) return
    if (
      at - last.at < DOUBLE_TAP_MS &&
      Math.hypot(x - last.x, y - last.y) < SAME_PLACE_PX &&
      (last.layer?.isConnected === false ||
        target.closest('[aria-label^=Remove]') ||
        (name &&
          ((last.name && name !== last.name) ||
            !last.control.contains(document.elementFromPoint(last.x, last.y)))))
    ) {
      // Whoever goes on pressing hasn't looked yet.
      last.at = at
      event.preventDefault()
      event.stopImmediatePropagation()
    } else {
      const control = target.closest('button, a, label') ?? target
      last = { at, x, y, name, control, layer: target.closest(LAYER) }
    }
  }
  window.addEventListener('click', onClick, true)
  // Whoever fills in something between two presses means both.
  window.addEventListener('input', () => (last.at = 0), true)
}
