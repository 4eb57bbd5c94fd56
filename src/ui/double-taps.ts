const DOUBLE_TAP_MS = 400
const SAME_PLACE_PX = 20

let last = { at: 0, x: 0, y: 0, control: document.documentElement as Element }

/** For what takes a moment to appear: nobody has seen it yet, however long ago the last press was. */
export function countFromNow(): void {
  if (last.at) last.at = performance.now()
}

/**
 * The second press of a double tap isn't meant for what the first one has put in its own place. It is ignored there where it would do
 * harm (`data-deliberate`), and on what removes a row, since the next row moves up.
 */
export function ignoreDoubleTaps(): void {
  const onClick = (event: MouseEvent) => {
    const { timeStamp: at, clientX: x, clientY: y } = event
    const target = event.target as Element
    // A key has no place.
    if (!event.detail) return
    if (
      at - last.at < DOUBLE_TAP_MS &&
      Math.hypot(x - last.x, y - last.y) < SAME_PLACE_PX &&
      (target.closest('[title^=Remove]') ||
        (target.closest('[data-deliberate]') &&
          !last.control.contains(document.elementFromPoint(last.x, last.y))))
    ) {
      // Whoever goes on pressing hasn't looked yet.
      last.at = at
      event.preventDefault()
      event.stopImmediatePropagation()
    } else last = { at, x, y, control: target.closest('button, a, label') ?? target }
  }
  window.addEventListener('click', onClick, true)
  // Whoever fills in something between two presses means both.
  window.addEventListener('input', () => (last.at = 0), true)
}
