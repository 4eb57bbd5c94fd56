/** Smooth, unless the visitor prefers reduced motion. */
export const scrollBehavior = (): ScrollBehavior =>
  matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth'

/**
 * Does nothing when no element has the id.
 */
export function scrollToId(id: string, block: ScrollLogicalPosition = 'start'): void {
  document.getElementById(id)?.scrollIntoView({ behavior: scrollBehavior(), block })
}

/**
 * Centres the element, and does nothing while the ref is still empty.
 */
export function scrollRefIntoView(ref: { current: Element | null }): void {
  ref.current?.scrollIntoView({ behavior: scrollBehavior(), block: 'center' })
}
