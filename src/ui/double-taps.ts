const DOUBLE_TAP_MS = 400
const SAME_PLACE_PX = 20

/**
 * The second press of a double tap isn't meant for what the first one has put in its own place, unless that does the same again
 * (`data-again`).
 */
export function ignoreDoubleTaps(): void {
  let last: { at: number; x: number; y: number; control: Element } | undefined
  const onClick = (event: MouseEvent) => {
    const { target, timeStamp: at, clientX: x, clientY: y } = event
    // A key has no place.
    if (!event.detail || !(target instanceof Element)) return
    if (
      last &&
      !target.closest('[data-again]') &&
      at - last.at < DOUBLE_TAP_MS &&
      Math.hypot(x - last.x, y - last.y) < SAME_PLACE_PX &&
      !last.control.contains(document.elementFromPoint(last.x, last.y))
    ) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else last = { at, x, y, control: target.closest('button, a, label') ?? target }
  }
  window.addEventListener('click', onClick, true)
  // Whoever fills in something between two presses means both.
  window.addEventListener('input', () => (last = undefined), true)
}
