import { useEffect, useRef } from 'react'
import { usePrefersReducedMotion } from './use-prefers-reduced-motion'

/** The timers of one run of a demonstration; all are cancelled together. */
export interface DemoClock {
  /** The visitor prefers reduced motion: show a still state and start no loop. */
  reduced: boolean
  after: (ms: number, step: () => void) => void
  every: (ms: number, step: () => void) => void
  /** Asks for one animation frame. */
  frame: (step: (now: number) => void) => void
  onStop: (cleanUp: () => void) => void
}

export function createDemoClock(reduced: boolean): DemoClock & { stop: () => void } {
  const pending = new Set<() => void>()
  let stopped = false
  return {
    reduced,
    after(ms, step) {
      if (stopped) return
      const cancel = () => clearTimeout(timer)
      const timer = setTimeout(() => {
        pending.delete(cancel)
        step()
      }, ms)
      pending.add(cancel)
    },
    every(ms, step) {
      if (stopped) return
      const timer = setInterval(step, ms)
      pending.add(() => clearInterval(timer))
    },
    frame(step) {
      if (stopped) return
      const cancel = () => cancelAnimationFrame(request)
      const request = requestAnimationFrame((now) => {
        pending.delete(cancel)
        step(now)
      })
      pending.add(cancel)
    },
    onStop: (cleanUp) => void pending.add(cleanUp),
    stop() {
      stopped = true
      for (const cancel of pending) cancel()
      pending.clear()
    },
  }
}

/**
 * Runs a demonstration on the element that gets the returned ref. It writes to the DOM directly, so its ticks
 * render nothing. It stops on unmount and restarts when the motion preference changes. Declare `run` at module level.
 */
export function useDemo<Root extends Element = HTMLDivElement>(run: (root: Root, clock: DemoClock) => void) {
  const ref = useRef<Root>(null)
  const reduced = usePrefersReducedMotion()
  useEffect(() => {
    if (!ref.current) return
    const clock = createDemoClock(reduced)
    run(ref.current, clock)
    return clock.stop
  }, [run, reduced])
  return ref
}
