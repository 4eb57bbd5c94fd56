import { useEffect, useState } from 'react'

const FOCUSABLE = 'a[href], button:enabled, input:enabled, select:enabled, [tabindex="0"]'

/** Whether a box scrolls but holds no control, so that the keyboard can scroll it only by focusing the box itself. */
export function useNeedsTabStop(box: HTMLElement | null): boolean {
  const [needsTabStop, setNeedsTabStop] = useState(false)
  useEffect(() => {
    if (!box || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(() => {
      const scrolls = box.scrollWidth > box.clientWidth || box.scrollHeight > box.clientHeight
      setNeedsTabStop(scrolls && !box.querySelector(FOCUSABLE))
    })
    for (const element of [box, ...box.children]) observer.observe(element)
    return () => observer.disconnect()
  }, [box])
  return needsTabStop
}
