/*
 * Animates a number by writing straight into a span, which avoids a React render per frame. An
 * observer waits until 40% of the span is visible, then hands over to a frame loop that ends
 * exactly on the target.
 */
import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react'
import { usePrefersReducedMotion } from './use-prefers-reduced-motion'

interface Props {
  to: number
  format?: (value: number) => string
  /** In milliseconds. */
  duration?: number
  className?: string
  style?: CSSProperties
}

const wholeNumber = (value: number) => Math.round(value).toLocaleString('en-US')

/** Counts from zero, once, when it comes into view. */
export function CountUp({ to, format = wholeNumber, duration = 1400, className, style }: Props) {
  const ref = useRef<HTMLSpanElement>(null)
  const reduced = usePrefersReducedMotion()
  // An effect event reads the latest format without being a dependency, so an inline formatter
  // does not restart the count on each render.
  const show = useEffectEvent((value: number) => {
    if (ref.current) ref.current.textContent = format(value)
  })
  useEffect(() => {
    // With reduced motion, or without observer support, the final value appears at once and there
    // is nothing to clean up.
    if (reduced || !ref.current || typeof IntersectionObserver === 'undefined') return show(to)
    show(0)
    let request = 0
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return
        // Stops observing before the count begins, so scrolling away and back does not replay it.
        observer.disconnect()
        const start = performance.now()
        const tick = () => {
          const progress = Math.min((performance.now() - start) / duration, 1)
          // Eases out: at half time the factor is 1 - 0.5³ = 0.875, so a target of 100 already
          // shows 88 with the default format.
          show(to * (1 - (1 - progress) ** 3))
          if (progress < 1) request = requestAnimationFrame(tick)
        }
        request = requestAnimationFrame(tick)
      },
      { threshold: 0.4 },
    )
    observer.observe(ref.current)
    // Covers both stages, as the effect may end while still waiting or in the middle of the count.
    return () => {
      observer.disconnect()
      cancelAnimationFrame(request)
    }
  }, [to, reduced, duration])
  // Left without children so that React does not overwrite the text set by the effect.
  return <span ref={ref} className={className} style={style} />
}
