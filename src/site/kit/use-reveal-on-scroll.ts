import { type DependencyList, useEffect } from 'react'

/** Reveals every `mv-reveal` and `lp-stagger` element once, when it scrolls into view. Each page calls it. */
export function useRevealOnScroll(dependencies: DependencyList = []): void {
  useEffect(() => {
    const elements = document.querySelectorAll('.mv-reveal, .lp-stagger')
    if (typeof IntersectionObserver === 'undefined') {
      for (const element of elements) element.classList.add('mv-in')
      return
    }
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, target } of entries) {
          if (!isIntersecting) continue
          target.classList.add('mv-in')
          observer.unobserve(target)
        }
      },
      { rootMargin: '0px 0px -10% 0px', threshold: 0.08 },
    )
    for (const element of elements) observer.observe(element)
    return () => observer.disconnect()
    // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says when its content has changed.
  }, dependencies)
}
